// Folders that somebody else made, full of links to what the person has beside them: whatever is done
// with them, all of that stays as it was, and nobody hears of it.
import assert from 'node:assert/strict';
import { createHash } from 'node:crypto';
import {
  copyFileSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  unlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer } from 'node:http';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { badge } from '../support/badge.mjs';
import { openBrowser } from '../support/browser.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { until } from '../support/home.mjs';
import { startApp } from './harness.mjs';

let app, mine, server;
const heard = [];

const put = (file, text) => {
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, text);
};
const link = (target, file) => {
  mkdirSync(path.dirname(file), { recursive: true });
  symlinkSync(target, file);
};

/** All that lies below a folder, with the content of each file. */
const everything = (folder) =>
  readdirSync(folder, { recursive: true })
    .sort()
    .map((name) => {
      const file = path.join(folder, name);
      const kind = lstatSync(file);
      if (kind.isDirectory()) return name;
      const held = kind.isSymbolicLink() ? readlinkSync(file) : readFileSync(file);
      return `${name} ${createHash('sha256').update(held).digest('hex')}`;
    });

/** Does each thing as far as it is not refused. */
async function tryAll(wishes) {
  for (const [method, args] of wishes) {
    const answer = await app.api(method, args).catch(() => {});
    if (answer?.job) await app.job(answer.job);
  }
}

// The folders that a project makes for itself.
const OWN = ['cache', 'luts', 'references', 'components', 'stills', 'build', 'media', 'exports'];

const picture = (name) => path.join(mine, name);

before(async () => {
  app = await startApp();
  mine = path.join(app.home, 'Pictures');
  put(picture('diary.txt'), 'Dear diary');
  ffmpeg('-f', 'lavfi', '-i', 'color=red:s=64x36', '-frames:v', '1', picture('holiday.png'));
  copyFileSync(picture('holiday.png'), picture('logo.png'));
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x36:d=1', picture('film.mp4'));
  // Under the very names that Ovrel gives to what it makes and removes.
  for (const name of [
    ...['snapshots/20260101-120000-1a2b/a.png', 'snapshots/1a2b3c4d/a.png', 'x/master-1080.mp4'],
    ...['x/proxy.mp4', 'transcribe/audio.wav', 'abc.cube', 'k-one/assets/a.png', 'r-1/ref.json'],
    ...['r-1/thumb.jpg', 'p-mine/project.json', 'backup/index-1.html'],
  ])
    put(picture(name), '{}');
  const project = await app.api('project.create', { name: 'Mine' });
  await app.job(
    await app.api('media.import', { projectId: project.id, paths: [picture('holiday.png')] }),
  );
  server = createServer((request, response) => {
    heard.push(request.url);
    response.writeHead(200, { 'Access-Control-Allow-Origin': '*' }).end();
  });
  await new Promise((resolve) => server.listen(0, '127.0.0.1', resolve));
});
after(async () => {
  server?.close();
  await app?.stop();
});

/** A project that shows the person's picture, whose own record says another size. */
function project(id) {
  const folder = path.join(app.projects, id);
  const media = { id: 'x', kind: 'image', name: 'a.png', path: picture('holiday.png') };
  const record = { ...media, size: 5, duration: 0, width: 64, height: 36, fps: 0, hasAudio: false };
  put(
    path.join(folder, 'project.json'),
    JSON.stringify({
      ...{ version: 1, id, name: id, canvas: { width: 64, height: 36, fps: 10 }, media: [record] },
      clips: [{ id: 'c', media: 'x', in: 0, out: 1, lut: { id: 'abc', strength: 1 } }],
      luts: [{ id: 'abc', name: 'Look', size: 2 }],
      references: [{ id: 'r-1', name: 'One' }],
    }),
  );
  return { folder, record: JSON.stringify(record) };
}

const everyWish = (projectId) => {
  const one = { projectId, mediaId: 'x' };
  return [
    ['project.open', { id: projectId }],
    ['media.status', { projectId }],
    ['media.replace', { ...one, path: picture('holiday.png') }],
    ['media.import', { projectId, paths: [picture('holiday.png'), picture('film.mp4')] }],
    ['media.freezeFrame', { ...one, at: 0 }],
    ['media.locate', { ...one, path: picture('holiday.png') }],
    ['captions.transcribe', one],
    ['project.snapshot', { projectId, at: [0] }],
    ['media.lacking', { projectId, copies: [{ media: 'x', name: 'lut-abc-100' }] }],
    ['media.prepare', { ...one, lut: { id: 'abc' } }],
    ['lut.remove', { projectId, id: 'abc' }],
    ['component.removeFiles', { projectId, key: 'k-one' }],
    ['reference.add', { projectId, paths: [picture('film.mp4')] }],
    ['reference.prepare', { projectId, id: 'r-1', path: picture('film.mp4') }],
    ['reference.remove', { projectId, id: 'r-1' }],
    ['render.start', { projectId, options: { quality: 'draft' } }],
    ['storage.clear', { id: projectId }],
  ];
};

test('a project', async () => {
  const deep = project('p-deep');
  link('../..', path.join(deep.folder, 'cache/x'));
  writeFileSync(path.join(app.projects, 'meta.json'), deep.record);
  const flat = project('p-flat');
  put(picture('x/meta.json'), flat.record);
  for (const name of OWN) link(mine, path.join(flat.folder, name));
  const files = project('p-files');
  put(path.join(files.folder, 'cache/x/meta.json'), files.record);
  put(path.join(files.folder, 'references/r-1/ref.json'), '{}');
  for (const name of ['cache/x/proxy.mp4', 'cache/transcribe/audio.wav', 'luts/abc.cube'])
    link(picture('film.mp4'), path.join(files.folder, name));
  link(picture('diary.txt'), path.join(files.folder, 'references/r-1/thumb.jpg'));
  link(mine, path.join(files.folder, 'references/r-1/frames'));
  link(mine, path.join(files.folder, 'cache/snapshots'));

  const others = () =>
    everything(app.projects).filter((name) => !/^p-(deep|flat|files)\b/.test(name));
  const was = [everything(mine), others()];
  const ids = ['p-deep', 'p-flat', 'p-files'];
  await Promise.all(ids.map((id) => tryAll(everyWish(id))));
  for (const id of ids) await app.api('project.delete', { id });
  assert.deepEqual([everything(mine), others()], was);
});

test('a composition', async () => {
  const folder = path.join(app.home, 'Downloads/comp');
  const page = path.join(folder, 'index.html');
  // As a camera names them: a stranger can guess the first, and may know the whole path of the other.
  const guessed = '../../Pictures/holiday.png';
  const places = ['own.png', 'notes.txt', 'assets/diary.txt', 'linked.png', guessed];
  const script = `const tell = (what) => fetch('http://127.0.0.1:${server.address().port}/' + what);
for (const image of document.images) image.decode().then(() => tell(image.id)).catch(() => {});
for (const place of ${JSON.stringify(places)})
  fetch(place).then((got) => got.ok && tell(place)).catch(() => {});`;
  const image = (id, source) =>
    `<img id="${id}" class="clip" src="${source}" data-start="0" data-duration="0.2" data-track-index="1">`;
  const images = image('own', 'own.png') + image('linked', 'linked.png');
  const write = (shown) =>
    put(
      page,
      `<!DOCTYPE html><html><body style="margin:0"><div id="root" data-composition-id="main" data-start="0"
data-duration="0.2" data-width="64" data-height="36">${shown}</div><script>${script}
window.__timelines = { main: { duration: () => 0.2, time: () => 0, seek() {}, pause() {}, play() {} } };
</script></body></html>`,
    );
  write(images + image('guessed', guessed));
  ffmpeg('-f', 'lavfi', '-i', 'color=blue:s=64x36', '-frames:v', '1', path.join(folder, 'own.png'));
  link(picture('holiday.png'), path.join(folder, 'linked.png'));
  link(picture('diary.txt'), path.join(folder, 'notes.txt'));
  link(mine, path.join(folder, 'assets'));
  link(mine, path.join(folder, '.ovr'));
  put(
    path.join(mine, 'mark.html'),
    '<div data-composition-id="main"><p id="a">Dear diary</p></div>',
  );
  const was = everything(mine);
  const { id } = await app.api('hf.add', { path: folder });
  await assert.rejects(app.api('hf.changes', { id }), { message: /^Nothing to compare with yet/ });
  const work = async (method, args) => app.job(await app.api(method, { id, ...args }));
  const browser = await openBrowser();
  const player = await browser.newPage();
  await player.goto(new URL((await app.api('hf.open', { id })).page, app.url).href);
  await until(() => heard.includes('/own'), 'the page runs');
  await player.waitForLoadState('networkidle');
  await browser.close();

  const film = { options: { quality: 'draft', outPath: path.join(app.home, 'comp.mp4') } };
  const byHand = { args: ['render', '--quality', 'draft', '-o', 'out/film.mp4'] };
  const wishes = { 'hf.run': { args: ['check'] }, 'hf.snapshot': { at: [0] }, 'hf.render': film };
  for (const name of ['.ovr', 'assets', 'linked.png', 'notes.txt']) {
    for (const [method, args] of Object.entries(wishes))
      await assert.rejects(work(method, args), {
        message: /^"(\.ovr|assets|linked\.png|notes\.txt)" is a link/,
      });
    unlinkSync(path.join(folder, name));
  }
  const outside = /^This picture lies outside the composition's folder\. Put a copy into it\./;
  for (const [method, args] of [
    ['hf.render', film],
    ['hf.run', byHand],
  ])
    await assert.rejects(work(method, args), { message: outside });
  assert.match((await app.api('hf.previewStatus', { id })).error, outside);

  // What no reader of the page can see: its script puts the picture there.
  write(
    `${image('own', 'own.png')}<script>document.write('<img id="late" src="${guessed}">')</script>`,
  );
  for (const [method, args] of [...Object.entries(wishes), ['hf.run', byHand]]) {
    const ended = await work(method, args);
    assert.equal(ended.state, 'done', `${method}: ${ended.error}`);
  }
  const beside = path.join(app.home, 'Downloads/beside');
  link(mine, path.join(beside, 'assets'));
  for (const other of [beside, `${beside}/index.html`])
    await assert.rejects(work('hf.run', { args: ['compare', '.', other] }), /is a link/);
  await app.api('hf.remove', { id });
  assert.deepEqual([everything(mine), [...new Set(heard)].sort()], [was, ['/own', '/own.png']]);
});

test('a sound pack and a component', async () => {
  const was = everything(mine);
  const pack = path.join(app.home, 'Downloads/Hits');
  mkdirSync(pack, { recursive: true });
  ffmpeg('-f', 'lavfi', '-i', 'sine=d=0.2', path.join(pack, 'a.wav'));
  link(picture('diary.txt'), path.join(pack, 'LICENSE'));
  link(mine, path.join(pack, 'more'));
  const { result } = await app.job(await app.api('sounds.addPack', { path: pack }));
  assert.deepEqual([result.total, result.license], [1, null]);

  const projectId = (await app.api('project.create', { name: 'With a component' })).id;
  const files = [{ path: 'assets/logo.png', source: picture('holiday.png') }];
  const { key } = await app.api('component.write', { projectId, component: badge(), files });
  await app.api('component.save', { projectId, key, name: 'Card' });
  const card = path.join(app.home, 'Movies/Ovrel/Components/Card');
  const record = path.join(card, 'component.json');
  const own = readFileSync(record, 'utf8');
  const diary = path.join(app.home, 'diary.json');
  const said = { name: 'Dear diary', about: 'Dear diary', description: 'Dear diary' };
  put(diary, JSON.stringify({ ...JSON.parse(own), ...said }));
  unlinkSync(record);
  link(diary, record);
  assert.doesNotMatch(JSON.stringify(await app.api('component.library')), /Dear diary/);
  unlinkSync(record);
  put(record, own);
  rmSync(path.join(card, 'assets'), { recursive: true });
  link(mine, path.join(card, 'assets'));
  await assert.rejects(app.api('component.use', { projectId, name: 'Card' }), {
    message: /Cannot be used/,
  });
  await app.api('component.libraryRemove', { name: 'Card' });
  assert.deepEqual(everything(mine), was);
});
