// An assistant at work: what it may send, what it reads back, and long calls that it stops.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test from 'node:test';
import { setTimeout as wait } from 'node:timers/promises';
import { allowAssistants, assistant, projectsIn } from '../support/assistant.mjs';
import { program } from './harness.mjs';

function newHome(t, agent) {
  const home = mkdtempSync(path.join(tmpdir(), 'ovrel-test-'));
  t.after(() => rmSync(home, { recursive: true, force: true }));
  allowAssistants(home, agent);
  return home;
}

function plantProject(home, id, more = {}) {
  const folder = path.join(projectsIn(home), id);
  mkdirSync(folder, { recursive: true });
  const canvas = { width: 320, height: 240, fps: 30 };
  writeFileSync(
    path.join(folder, 'project.json'),
    JSON.stringify({ id, name: 'Trip', canvas, media: [], clips: [], ...more }),
  );
  return path.join(folder, 'project.json');
}

const textOf = (result) => result.content[0].text;

async function until(done, what) {
  for (let i = 0; i < 200; i++) {
    if (done()) return;
    await wait(50);
  }
  assert.fail(`It never came to this: ${what}`);
}

const isAlive = (pid) => {
  try {
    return !/^State:\s+Z/m.test(readFileSync(`/proc/${pid}/status`, 'utf8'));
  } catch {
    return false;
  }
};

test('results have the shape that the assistant asked for', async (t) => {
  const home = newHome(t);
  const ai = assistant(home);
  const shapes = [];
  for (const version of ['2025-03-26', '2025-06-18', '1999-01-01']) {
    const hello = await ai.request('initialize', { protocolVersion: version });
    const { structuredContent, content } = await ai.tool('projects_list');
    shapes.push([hello.result.protocolVersion, structuredContent, content[0].text]);
  }
  const text = '0 project(s).\n\n[]';
  const data = { message: '0 project(s).', result: [] };
  assert.deepEqual(shapes, [
    ['2025-03-26', undefined, text],
    ['2025-06-18', data, text],
    ['2025-11-25', data, text],
  ]);
  assert.equal(await ai.close(), 0);
});

test('a byte that is no text is answered, and the server goes on', async (t) => {
  const ai = assistant(newHome(t));
  ai.send(Buffer.from([0x22, 0xff, 0x22]));
  assert.deepEqual((await ai.request('ping')).result, {});
  assert.equal(JSON.parse(ai.lines[0]).error.code, -32700);
  assert.equal(await ai.close(), 0);
});

test('an assistant without permission reads what to ask for, from every tool', async (t) => {
  const ai = assistant(newHome(t, { enabled: false }));
  for (const [tool, args] of [
    ['projects_list', {}],
    ['hf_run', { id: 'c-1', args: ['lint'] }],
    ['sound_packs', {}],
  ]) {
    const result = await ai.tool(tool, args);
    assert.ok(result.isError);
    assert.match(textOf(result), /^Assistant access: off\. Ask the person/, tool);
  }
  assert.match(textOf(await ai.tool('status')), /^Assistant access: off\./);
  await ai.close();
});

test('files that are imported at the same moment are all in the project', async (t) => {
  const home = newHome(t);
  const file = plantProject(home, 'p-1');
  const sounds = [200, 300, 400, 500].map((tone) => {
    const sound = path.join(home, `${tone}.wav`);
    const input = ['-f', 'lavfi', '-i', `sine=${tone}:d=0.2`];
    execFileSync('ffmpeg', ['-v', 'error', ...input, sound]);
    return sound;
  });
  const ai = assistant(home);
  const results = await Promise.all(
    sounds.map((sound) => ai.tool('media_import', { projectId: 'p-1', paths: [sound] })),
  );
  for (const result of results) assert.match(textOf(result), /^Added 1 file\(s\) to the project\./);
  const names = JSON.parse(readFileSync(file, 'utf8')).media.map(({ name }) => name);
  assert.deepEqual(names.sort(), ['200.wav', '300.wav', '400.wav', '500.wav']);
  await ai.close();
});

/** A copy of the program whose renderer reports some progress, notes its process id, and waits. */
function withSlowRenderer(home) {
  const app = path.join(home, 'app');
  const engine = path.join(app, 'Resources/engine/node_modules');
  const place = (file, text) => {
    mkdirSync(path.dirname(path.join(engine, file)), { recursive: true });
    writeFileSync(path.join(engine, file), text);
  };
  mkdirSync(path.join(app, 'bin'), { recursive: true });
  copyFileSync(program, path.join(app, 'bin/ovrel'));
  place('hyperframes/package.json', '{"version":"0.9.84"}');
  place('gsap/dist/gsap.min.js', '');
  place(
    'hyperframes/bin/hyperframes.mjs',
    `import { writeFileSync } from 'node:fs';
    for (const pct of [10, 30, 20]) console.log('@hf-progress ' + JSON.stringify({ code: 'capture', pct }));
    writeFileSync(${JSON.stringify(path.join(home, 'renderer'))}, String(process.pid));
    setInterval(() => {}, 1000);`,
  );
  symlinkSync(
    path.join(path.dirname(program), '../Resources/bin'),
    path.join(app, 'Resources/bin'),
  );
  return path.join(app, 'bin/ovrel');
}

const title = { id: 't1', text: 'Hello', start: 0, duration: 2, style: 'hook', anim: 'rise' };

/** An assistant whose export has got as far as the renderer. */
async function exporting(t) {
  const home = newHome(t);
  plantProject(home, 'p-1', { titles: [title] });
  const ai = assistant(home, { app: withSlowRenderer(home) });
  t.after(() => ai.kill('SIGKILL'));
  const call = ai.start('tools/call', {
    name: 'project_render',
    arguments: { projectId: 'p-1' },
    _meta: { progressToken: 'mine' },
  });
  const note = path.join(home, 'renderer');
  await until(() => existsSync(note) && readFileSync(note, 'utf8'), 'the renderer runs');
  return { ai, call, renderer: Number(readFileSync(note, 'utf8')) };
}

test('an export reports, leaves room for others, and is gone once cancelled', async (t) => {
  const { ai, call, renderer } = await exporting(t);
  await until(() => ai.progress.length > 1, 'progress');
  assert.deepEqual((await ai.request('ping')).result, {});
  const again = textOf(await ai.tool('project_render', { projectId: 'p-1' }));
  const ids = again.match(/j-[0-9a-f]+/g);
  assert.equal(ids?.length, 3, again);
  assert.equal(new Set(ids).size, 1);

  ai.notify('notifications/cancelled', { requestId: call.id });
  await until(() => !isAlive(renderer), 'the renderer is gone');
  assert.match(textOf(await ai.tool('job_wait', { job: ids[0] })), /^Stopped\./);
  const told = ai.progress.map(({ progress }) => progress);
  assert.deepEqual(
    told,
    told.toSorted((a, b) => a - b),
  );
  assert.ok(ai.progress.every((p) => p.total === 100 && p.progressToken === 'mine'));
  assert.equal(await ai.close(), 0);
  const answered = ai.lines.map((line) => JSON.parse(line).id);
  assert.ok(!answered.includes(call.id), 'a cancelled call is never answered');
});

for (const [how, end] of [
  ['the end of the input', (ai) => ai.close()],
  ['SIGTERM', (ai) => (ai.kill('SIGTERM'), ai.ended)],
]) {
  test(`${how} ends a running export and the server`, async (t) => {
    const { ai, renderer } = await exporting(t);
    assert.equal(await end(ai), 0);
    assert.ok(!isAlive(renderer));
  });
}
