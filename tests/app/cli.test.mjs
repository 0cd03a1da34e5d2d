// The command line as people type it: what it prints where, and its exit codes.
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import test from 'node:test';
import { dataIn, projectsIn } from '../support/assistant.mjs';
import { fakeApp } from '../support/fake-app.mjs';
import { isAlive, newHome, plantProject, until } from '../support/home.mjs';
import { plantTitles, rendererIn, withSlowRenderer } from '../support/slow-renderer.mjs';
import { program, startApp } from './harness.mjs';

/** Starts a command; `ended` answers {code, out, err}. */
function start(home, args, { env = {}, app = program } = {}) {
  const child = spawn(app, args, {
    cwd: home,
    env: { ...process.env, HOME: home, OVR_NO_REMOTE: '', ...env },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const text = { out: '', err: '' };
  child.stdout.setEncoding('utf8').on('data', (part) => (text.out += part));
  child.stderr.setEncoding('utf8').on('data', (part) => (text.err += part));
  const ended = new Promise((resolve) =>
    child.on('close', (code, signal) => resolve({ code: signal ?? code, ...text })),
  );
  return { child, text, ended };
}

const ovrel = (home, args, options) => start(home, args, options).ended;

test('wrong use is told on standard error, with code 2', async (t) => {
  const home = newHome(t);
  for (const [args, err] of [
    [['Help'], /^Unknown command: Help\. Try: ovrel --help\n$/],
    [['--json'], /^Unknown command: --json\n\nOvrel command line\n/],
    [['render', 'p-t', '--quality'], /^--quality needs a value\.\n\nUsage: ovrel render </],
    [['import', 'p-t'], /^Usage: ovrel import </],
    [
      ['autocut', 'p-t', '--min-pause', 'inf'],
      /^--min-pause needs a number of seconds, like 0\.5\.\n$/,
    ],
    [['snapshot', 'c-t', '--at', '1,x'], /^Give the times with --at, for example --at 1,2\.5,4\n$/],
    [['snapshot', 'c-t', '--at= , '], /^Give the times with --at/],
  ]) {
    const told = await ovrel(home, args);
    assert.match(told.err, err);
    assert.deepEqual([told.code, told.out], [2, ''], args.join(' '));
  }
});

test('help needs no display and names every command', async (t) => {
  const env = { DISPLAY: undefined, WAYLAND_DISPLAY: undefined };
  const { code, out } = await ovrel(newHome(t), ['--help'], { env });
  assert.equal(code, 0);
  assert.equal(out.match(/^ {2}[a-z]/gm).length, 13);
});

test('who has no project yet is told how to make one', async (t) => {
  const { out } = await ovrel(newHome(t), ['projects']);
  assert.equal(out, '0 project(s). Open Ovrel and press "New empty project" on the start page.\n');
});

test('an app that was killed is not waited for', async (t) => {
  const home = newHome(t);
  plantProject(home, 'p-t');
  const app = await startApp({ home });
  process.kill(app.pid, 'SIGKILL');
  await app.stop();
  const { code, out } = await ovrel(home, ['projects', '--json']);
  assert.equal(code, 0);
  assert.equal(JSON.parse(out)[0].id, 'p-t');
  const plain = await ovrel(home, ['projects']);
  assert.equal(plain.out, '1 project(s).\n  p-t  Trip  (0.0 s)\n');
});

test('what a command asks of the running app', async (t) => {
  const home = newHome(t);
  const app = await fakeApp(home);
  t.after(() => app.close());
  const job = { id: 'j-1', state: 'done', progress: 1, result: { code: 0, stdout: 'fine\n' } };
  Object.assign(app.answers, {
    'hf.run': { job: 'j-1' },
    'render.start': { job: 'j-1' },
    'jobs.get': job,
    'hf.list': [{ id: 'c-9', path: path.join(home, 'mine') }],
    'agent.show': (args) => (args.id === 'c-0' ? new Error('It is gone.') : {}),
  });
  mkdirSync(path.join(home, 'mine'));
  writeFileSync(path.join(home, 'mine/index.html'), '');
  const show = (kind, id) => ['agent.show', { kind, id }];
  const render = (options) => ['render.start', { projectId: 'p-1', options }];
  for (const [line, asked, out] of [
    [
      'hf c-1 lint --json -h',
      ['hf.run', { id: 'c-1', args: ['lint', '--json', '-h'] }],
      /code 0\.\nfine\n$/,
    ],
    ['open p-1', show('project', 'p-1'), /^Ovrel now shows it\.\n$/],
    ['open mine', show('composition', 'c-9'), /./],
    [
      'render p-1 --quality=high -o a.mp4 -o b.mp4 --fps +24',
      render({ quality: 'high', outPath: path.join(home, 'b.mp4'), fps: 24 }),
      /./,
    ],
    ['render p-1 --fps 2.5 -- --quality', render({}), /./],
  ]) {
    app.asked.length = 0;
    const told = await ovrel(home, line.split(' '));
    assert.deepEqual(
      app.asked.findLast(([method]) => method !== 'jobs.get'),
      asked,
      line,
    );
    assert.match(told.out, out);
    assert.equal(told.code, 0);
  }
  // A film has thousands of frames, and whoever reads the lines later would read them all.
  const steps = [3, 4].map((n) => `Saving frame ${n} of 900…`);
  app.answers['jobs.get'] = () => {
    const message = steps.shift();
    return message ? { id: 'j-1', state: 'running', progress: 0.1, message } : job;
  };
  const { err } = await ovrel(home, ['render', 'p-1']);
  assert.equal(err, ' 10 %  Saving frame 3 of 900…\n');
  const odd = 'render p-1 --resolutoin 4k --quality ultra --fps 2.5 --json'.split(' ');
  assert.deepEqual((await ovrel(home, odd)).err.split('\n'), [
    'Not understood: --resolutoin. Try: ovrel render --help',
    'Not understood: 4k. Try: ovrel render --help',
    'There is no quality "ultra" (draft, standard, high): standard is used.',
    '--fps needs a whole number, like 30: the film keeps its own.',
    '',
  ]);
  app.answers['project.list'] = Array.from({ length: 900 }, (_, i) => ({
    id: `p-${i}`,
    name: 'A long journey through the mountains and back again',
    thumb: '/films/a long journey/cache/thumb.jpg',
  }));
  const { out: list } = await ovrel(home, ['projects', '--json']);
  assert.equal(JSON.parse(list).at(-1).id, 'p-899', 'nothing is shortened for people');
  const refused = await ovrel(home, ['open', 'c-0', '--json']);
  assert.deepEqual(refused, {
    code: 1,
    out: '{"error":"It is gone.","ok":false}\n',
    err: 'It is gone.\n',
  });
});

for (const [signals, how, err] of [
  [1, 'one Ctrl-C stops the export in order', /\nStopping…\n(.*\n)*Stopped\.\n$/],
  [2, 'a second Ctrl-C ends the program at once', /\nStopping…\n/],
]) {
  test(`${how} and leaves no renderer`, async (t) => {
    const home = newHome(t);
    plantTitles(home, 'p-1');
    const run = start(home, ['render', 'p-1'], { app: withSlowRenderer(home) });
    t.after(() => run.child.kill('SIGKILL'));
    const renderer = await rendererIn(home);
    for (let i = 0; i < signals; i++) {
      run.child.kill('SIGINT');
      await until(() => run.text.err.includes('Stopping…'), 'it says so');
    }
    const told = await run.ended;
    assert.equal(told.code, 130);
    assert.match(told.err, err);
    assert.match(told.err, /^ {2}0 % {2}/m);
    assert.ok(!isAlive(renderer));
  });
}

test('a film whose page never answers ends with a reason, but not one that is drawn slowly', async (t) => {
  const home = newHome(t);
  plantTitles(home, 'p-1');
  const trace = (state) => `[INFO] [Render:trace] ${JSON.stringify(state)}`;
  const waits = (heartbeatIndex, framesCompleted, slept = 0) => {
    const stageElapsedMs = 1000 * ([0, 30, 60, 120, 240, 360][heartbeatIndex] + slept);
    return trace({
      message: 'stage still running',
      framesCompleted,
      heartbeatIndex,
      stageElapsedMs,
    });
  };
  const started = trace({ phase: 'browser_probe', status: 'end', durationMs: 150_000 });
  const slow = [waits(3, 0, 3600), started, waits(4, 0), waits(5, 9)];
  const run = start(home, ['render', 'p-1'], { app: withSlowRenderer(home, slow) });
  t.after(() => run.child.kill('SIGKILL'));
  const renderer = await rendererIn(home);
  await until(() => run.text.err.includes('Still waiting for the first picture…'), 'it says so');
  assert.ok(isAlive(renderer));
  run.child.kill('SIGINT');
  assert.equal((await run.ended).code, 130);

  const other = newHome(t);
  plantTitles(other, 'p-1');
  const app = withSlowRenderer(other, [waits(3, 0), waits(4, 0)]);
  const told = await start(other, ['render', 'p-1'], { app }).ended;
  assert.equal(told.code, 1);
  assert.match(
    told.err,
    /No picture came for several minutes.* A script in the video may never end/,
  );
});

test('without an app or a display, open says what is in the way', async (t) => {
  const home = newHome(t);
  const nowhere = { DISPLAY: undefined, WAYLAND_DISPLAY: undefined };
  plantProject(home, 'p-1');
  mkdirSync(path.join(home, 'my pictures'));
  for (const [what, err] of [
    ['p-1', 'Open Ovrel first, then try again.\n'],
    [path.join(projectsIn(home), 'p-1/'), 'Open Ovrel first, then try again.\n'],
    ['p-2', 'This project was not found. It may have been moved or deleted.\n'],
    ['c-2', 'This video is not in the list. It may have been removed.\n'],
    ['my pictures', 'This folder has no index.html, so it is not a video made with code.\n'],
    ['./gone', 'This folder was not found.\n'],
  ]) {
    const told = await ovrel(home, ['open', what], { env: nowhere });
    assert.deepEqual(told, { code: 1, out: '', err }, what);
  }
  assert.throws(() => readFileSync(path.join(dataIn(home), 'open-next.json')), { code: 'ENOENT' });
});
