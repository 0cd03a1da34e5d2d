// Projects on disk: what is written, what lists show of it, and that no writer loses another's work.
import assert from 'node:assert/strict';
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { layout } from '../../ui/stage/model/time.js';
import { ffmpeg } from '../support/footage.mjs';
import { plantProject } from '../support/home.mjs';
import { startApp } from './harness.mjs';

let app;
before(async () => (app = await startApp()));
after(() => app?.stop());

const fileOf = (id) => path.join(app.projects, id, 'project.json');

test('a new project is written whole, in a fixed order', async () => {
  const { id, name } = await app.api('project.create', { name: '   ' });
  assert.equal(name, 'Untitled project');
  const text = readFileSync(fileOf(id), 'utf8');
  const keys =
    'audio canvas captions clips created id look media modified name overlays titles version';
  assert.equal(Object.keys(JSON.parse(text)).join(' '), keys);
  assert.ok(text.endsWith('\n}'));
  await assert.rejects(app.api('project.rename', { id, name: ' \u00a0\u3000' }), {
    message: 'Please type a name.',
  });
});

// The list of projects and the editor have to tell the same length.
const clip = { gap: 1, in: 2, out: 8, speed: 2 };
const words = (...list) => ({ captions: { words: list } });
const lengths = [
  ['nothing', {}, 0],
  ['a fast clip after a gap', { clips: [clip] }, 4],
  ['a clip turned inside out', { clips: [clip, { in: 5, out: 1 }] }, 4],
  [
    'an item on a hidden layer',
    { tracks: [{ id: 'v', hidden: true }], overlays: [{ track: 'v', start: 10, duration: 2 }] },
    0,
  ],
  ['a sound, and one that is off', { audio: [{ start: 1, duration: 2 }] }, 3],
  ['an item that is off', { titles: [{ disabled: true, start: 1, duration: 2 }] }, 0],
  ['a caption typed by hand', words({ free: true, text: 'Hi', start: 1, end: 6 }), 6],
  ['an empty caption', words({ free: true, text: ' ', start: 1, end: 99 }), 0],
  ['a spoken word without its clip', words({ text: 'Hi', start: 1, end: 99 }), 0],
];
test('lists show the length that the editor shows', async () => {
  for (const [i, [, project]] of lengths.entries()) plantProject(app.home, `p-l${i}`, project);
  const listed = new Map((await app.api('project.list')).map((one) => [one.id, one.duration]));
  for (const [i, [why, project, want]] of lengths.entries()) {
    assert.equal(layout(project).duration, want, why);
    assert.equal(listed.get(`p-l${i}`), want, why);
  }
});

test('what the page saves while an assistant works is kept, or the page is asked', async () => {
  const { id } = await app.api('project.create', { name: 'Shared' });
  const held = await app.api('project.open', { id });
  const ops = Array.from({ length: 10 }, (_, i) => ({ op: 'add-marker', args: { time: i } }));
  const update = app.api('agent.projectUpdate', { projectId: id, ops });
  const titles = [{ id: 't1', text: 'Mine', start: 0, duration: 2 }];
  const save = (base) => app.api('project.save', { project: { ...held, titles }, base });
  await save(held.modified);
  assert.equal((await update).ops.length, 10);
  const stored = await app.api('project.open', { id });
  assert.deepEqual([stored.markers.length, stored.titles[0].text], [10, 'Mine']);
  await assert.rejects(save(held.modified), {
    message: 'This project was changed somewhere else.',
  });
  const since = { id, since: stored.modified };
  assert.deepEqual(await app.api('project.open', since), { unchanged: true });
});

test('an update that fails changes nothing, and says why', async () => {
  const { id } = await app.api('project.create', { name: 'Strict' });
  const text = readFileSync(fileOf(id), 'utf8');
  const good = { op: 'add-marker', args: { time: 1 } };
  for (const [change, sentence] of [
    [
      { ops: [good, { op: 'delete' }] },
      /^delete \(2 of 2\): Unknown project operation: delete\. Use remove-item .* Nothing was changed\.$/,
    ],
    [{ ops: [{ op: 'add-imported-sequence' }] }, /^Unknown project operation/],
    [{ ops: [good, { op: 'remove-clip', args: { clip: 'gone' } }] }, /gone/],
    [{ patch: [1] }, /^The patch must be an object\.$/],
    [
      { patch: { clips: [{ id: 'c', media: 'gone', in: 0, out: 1 }] } },
      /^The change was not saved: /,
    ],
  ]) {
    const update = app.api('agent.projectUpdate', { projectId: id, ...change });
    await assert.rejects(update, { message: sentence });
  }
  assert.equal(readFileSync(fileOf(id), 'utf8'), text);
  await app.api('agent.projectUpdate', { projectId: id, patch: { id: 'p-other', name: 'New' } });
  const { name, ...stored } = await app.api('project.open', { id });
  assert.deepEqual([name, stored.id], ['New', id]);
});

test('a deleted project ends its work, lies in the Trash and does not come back', async () => {
  const { id } = await app.api('project.create', { name: 'Gone' });
  const [second, file] = ['second.mp4', 'long.mp4'].map((name) => path.join(app.home, name));
  ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=30:d=1', '-pix_fmt', 'yuv420p', second);
  ffmpeg('-stream_loop', '60', '-i', second, '-c', 'copy', file);
  const job = await app.api('media.import', { projectId: id, paths: [file], add: true });
  await app.api('project.delete', { id });
  assert.equal((await app.job(job)).state, 'cancelled');
  assert.ok(!existsSync(path.join(app.projects, id)));
  const trash = path.join(app.home, '.local/share/Trash/files');
  assert.ok(readdirSync(trash).some((name) => existsSync(path.join(trash, name, 'project.json'))));
});

test('backgrounds are copied into the project once; sounds are served by name', async () => {
  const { id: projectId } = await app.api('project.create', { name: 'Library' });
  const backgrounds = await app.api('library.backgrounds');
  assert.deepEqual([...new Set(backgrounds.map(({ kind }) => kind))].sort(), [
    'color',
    'image',
    'video',
  ]);
  const { name, label } = backgrounds.find(({ kind }) => kind === 'image');
  const add = async () => (await app.api('library.addBackground', { projectId, name })).media;
  const media = await add();
  assert.equal(media.name, label);
  assert.ok(media.path.startsWith(path.join(app.projects, projectId, 'library')));
  assert.deepEqual(await add(), media);
  await assert.rejects(app.api('library.addBackground', { projectId, name: '' }), {
    message: 'This background is not in the library.',
  });
  for (const one of backgrounds) assert.equal((await app.get(`library/${one.file}`)).status, 200);
  const sounds = await app.api('sfx.list');
  assert.ok(sounds.some((sound) => sound.name === 'lib-whoosh-01' && sound.duration > 0));
  const sound = await app.get('sfx/lib-whoosh-01.mp3');
  assert.equal(sound.headers.get('content-type'), 'audio/mpeg');
  assert.equal((await app.get('library/library.json')).status, 404);
});

test('clearing takes what can be made again, and nothing else', async () => {
  const { id } = await app.api('project.create', { name: 'Full' });
  const plant = (file) => {
    const full = path.join(app.projects, id, file);
    mkdirSync(path.dirname(full), { recursive: true });
    writeFileSync(full, 'x'.repeat(1000));
  };
  const again = ['build/a/b', 'cache/m/master-1920.mp4', 'cache/m/proxy-1920.mp4'];
  const kept = ['cache/m/proxy.mp4', 'cache/m/audio.wav', 'media/.clean/m.light.mp4'];
  [...again, 'cache/transcribe/audio.wav', ...kept].forEach(plant);
  const bytes = async () => (await app.api('storage.list')).find((one) => one.id === id).bytes;
  assert.equal(await bytes(), 4000);
  assert.deepEqual(await app.api('storage.clear', { id }), { freed: 4000, bytes: 0 });
  for (const file of kept) assert.ok(existsSync(path.join(app.projects, id, file)), file);
  for (const file of again) assert.ok(!existsSync(path.join(app.projects, id, file)), file);
  await assert.rejects(app.api('storage.clear', { id: '../x' }), {
    message: 'That project was not found.',
  });
});
