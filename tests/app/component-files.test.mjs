// Components on the disk: their pictures and fonts, and what assistants write into a project.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { badge, photo } from '../support/badge.mjs';
import { startApp } from './harness.mjs';

let app;
let folder;
let red;
let green;

before(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'ovrel-comp-'));
  [red, green] = [photo(folder, 'red'), photo(folder, 'green')];
  app = await startApp();
});
after(async () => {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
});

/** A new project with the badge in it: {id, key, put, at}. */
async function withBadge() {
  const { id } = await app.api('project.create', { name: 'Badges' });
  const files = [{ path: 'assets/logo.png', source: red }];
  const { key } = await app.api('component.write', { projectId: id, component: badge(), files });
  return {
    id,
    key,
    put: (file, more) =>
      app.api('component.putFile', { projectId: id, key, path: file, fromPath: green, ...more }),
    at: (...parts) => path.join(app.projects, id, 'components', key, ...parts),
  };
}
const text = (svg) => ({ fromPath: '', dataBase64: Buffer.from(svg).toString('base64') });

test('a refused write leaves the pictures that people see, and no folder of its own', async () => {
  const { id, key, at } = await withBadge();
  const write = (more) => app.api('component.write', { projectId: id, ...more });
  const logo = { path: 'assets/logo.png', source: green };
  const bad = { path: 'assets/b.png', source: path.join(import.meta.dirname, 'harness.mjs') };
  const files = [logo, bad];
  const refused = /^Error: assets\/b\.png: This file is not a PNG file\.$/;
  await assert.rejects(write({ key, component: badge(), files }), refused);
  // The picture is in place by then, but the project takes no 65th component.
  const stored = app.stored(id);
  for (let n = 1; n < 64; n += 1) stored.compDefs[`k-copy${n}`] = stored.compDefs[key];
  writeFileSync(path.join(app.projects, id, 'project.json'), JSON.stringify(stored));
  await assert.rejects(write({ component: badge({ name: 'More' }), files: [logo] }), /64 comp/);
  assert.ok(readFileSync(at('assets/logo.png')).equals(readFileSync(red)));
  assert.deepEqual(readdirSync(path.join(at(), '..')), [key]);
  const component = { ...badge(), html: `${badge().html}<b>`, css: 'b { behavior: url(x) }' };
  const problems = /Problems:\ntemplate\.html line 1.*\nstyle\.css line 1/;
  await assert.rejects(write({ component }), problems);
});

test('pictures that nobody shows any more take no room; shared ones keep their content', async () => {
  const { id, key, put, at } = await withBadge();
  for (let n = 1; n <= 25; n += 1) await put(`assets/photo-${n}.png`);
  const { files } = await app.api('component.files', { projectId: id, key });
  assert.equal(files.length, 26);
  const listed = () => app.stored(id).compDefs[key].files.map((file) => file.path);
  const write = (name, more) =>
    app.api('component.write', { projectId: id, key, component: badge({ name }), files: more });
  await write('Another');
  assert.deepEqual(listed(), ['assets/logo.png']);
  await write('One more', [{ path: 'assets/new.png', source: red }]);
  assert.deepEqual(listed(), ['assets/logo.png', 'assets/new.png']);

  const ops = [
    { op: 'add-component', args: { def: key, start: 0 } },
    { op: 'add-component', args: { def: key, start: 4 } },
  ];
  const placed = await app.api('agent.projectUpdate', { projectId: id, ops });
  const item = placed.ops[1].result.id;
  const separate = [{ op: 'separate-component', args: { id: item } }];
  await app.api('agent.projectUpdate', { projectId: id, ops: separate });
  await assert.rejects(put('assets/logo.png'), /^Error: Another component uses this picture\./);
  await put('assets/logo.png', { fromPath: red });
  assert.ok(readFileSync(at('assets/logo.png')).equals(readFileSync(red)));
  for (const all of [{}, { paths: null }]) {
    const remove = app.api('component.removeFiles', { projectId: id, key, ...all });
    await assert.rejects(remove, /^Error: A component in this project still uses these files\./);
  }
});

test('what somebody else made leads nowhere: links, pipes and pictures with programs', async () => {
  const { id, key, put, at } = await withBadge();
  const pipe = path.join(folder, 'pipe.png');
  execFileSync('mkfifo', [pipe]);
  await assert.rejects(put('assets/a.png', { fromPath: pipe }), /is not a file\.$/);
  await assert.rejects(put('assets/../../a.png'), /^Error: Give "path"/);
  await assert.rejects(put('assets/a.svg', text('<svg>\n<script/></svg>')), /a\.svg line 2: <scr/);

  const script = '<svg xmlns="http://www.w3.org/2000/svg"><script>alert(1)</script></svg>';
  writeFileSync(at('assets/own.svg'), script);
  const own = await app.get(`comp/${id}/${key}/assets/own.svg`);
  assert.match(own.headers.get('content-security-policy'), /^sandbox; default-src 'none'/);

  const outside = path.join(folder, 'outside');
  mkdirSync(path.join(outside, 'deep'), { recursive: true });
  writeFileSync(path.join(outside, 'deep/a.png'), readFileSync(red));
  symlinkSync(outside, at('assets/away'));
  await assert.rejects(put('assets/away/new.png'), /^Error: Could not save the file\.$/);
  await assert.rejects(put('assets/away/deep/a.png'), /^Error: Could not save the file\.$/);
  assert.ok(readFileSync(path.join(outside, 'deep/a.png')).equals(readFileSync(red)));
  assert.ok(!existsSync(path.join(outside, 'new.png')));
  assert.equal((await app.get(`comp/${id}/${key}/assets/away/deep/a.png`)).status, 404);
});
