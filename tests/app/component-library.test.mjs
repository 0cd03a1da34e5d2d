// Components that move: into the person's library, out of it, and from project to project.
import assert from 'node:assert/strict';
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
const colours = {};
const library = (...parts) => path.join(folder, 'Library', ...parts);

before(async () => {
  folder = mkdtempSync(path.join(tmpdir(), 'ovrel-lib-'));
  for (const name of ['red', 'green', 'blue']) colours[name] = photo(folder, name);
  app = await startApp({ env: { OVR_COMPONENTS_DIR: library() } });
});
after(async () => {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
});

const ask = (name, args) => app.api(`component.${name}`, args);
const create = async (name) => (await app.api('project.create', { name })).id;
const edit = async (projectId, ...ops) =>
  (await app.api('agent.projectUpdate', { projectId, ops })).ops.map(({ result }) => result);
const write = (projectId, logo, more = {}) =>
  ask('write', {
    projectId,
    component: badge(),
    files: [{ path: 'assets/logo.png', source: logo }],
    ...more,
  });
/** What a component's item shows for its picture: the bytes that the page gets. */
async function shown(projectId, item) {
  const { comps, compDefs } = app.stored(projectId);
  const { def, values } = comps.find(({ id }) => id === item);
  const { fileKey = def, controls, files } = compDefs[def];
  const file = values.logo ?? controls.find(({ id }) => id === 'logo').default;
  assert.ok(files.some((one) => one.path === file));
  const answer = await app.get(`comp/${projectId}/${fileKey}/${file}`);
  return Buffer.from(await answer.arrayBuffer()).toString('base64');
}
const bytes = (file) => readFileSync(file).toString('base64');

test('a newer version from the library changes the look and keeps words and photos', async () => {
  const [first, second] = [await create('First'), await create('Second')];
  const { key } = await write(first, colours.red);
  await ask('save', { projectId: first, key, name: '  Card ' });
  const used = await ask('use', { projectId: second, name: 'Card' });
  assert.equal((await ask('use', { projectId: second, name: 'Card' })).reused, true);

  const at = { projectId: second, key: used.key, path: 'assets/photo.png' };
  await ask('putFile', { ...at, fromPath: colours.green });
  const { files, ...def } = app.stored(second).compDefs[used.key];
  const values = { word: 'Mine', logo: 'assets/photo.png' };
  const [, own, plain] = await edit(
    second,
    { op: 'put-component', args: { key: used.key, def } },
    { op: 'add-component', args: { def: used.key, start: 0, values } },
    { op: 'add-component', args: { def: used.key, start: 4 } },
  );

  // The new version brings another picture under the name that the person's photo has.
  const extra = ['logo', 'photo'].map((name) => ({
    path: `assets/${name}.png`,
    source: colours.blue,
  }));
  const component = { ...badge(), css: `${badge().css} .b { opacity: 0.5 }` };
  await write(first, null, { key, component, files: extra });
  const save = { projectId: first, key, name: 'card' };
  await assert.rejects(ask('save', save), /^Error: There is already a component called "Card"/);
  const saved = await ask('save', { ...save, replace: true });
  assert.deepEqual([saved.folder, saved.rev, saved.replaced], ['Card', 2, true]);
  assert.deepEqual(readdirSync(library()), ['Card']);
  assert.equal((await ask('list', { projectId: second })).components[0].newer, 2);

  await ask('update', { projectId: second, key: used.key });
  assert.match(app.stored(second).compDefs[used.key].css, /opacity: 0.5/);
  assert.equal(app.stored(second).comps[0].values.word, 'Mine');
  assert.equal(await shown(second, own.id), bytes(colours.green));
  assert.equal(await shown(second, plain.id), bytes(colours.blue));
  const again = ask('update', { projectId: second, key: used.key });
  await assert.rejects(again, /already the newest version in My components \(version 2\)\.$/);
});

test('components and sequences that come from another project outlive it', async () => {
  const [first, second] = [await create('Source'), await create('Target')];
  const { key } = await write(first, colours.red);
  await edit(first, { op: 'add-component', args: { def: key, start: 0 } });
  const asked = { projectId: second, from: first, keys: [key] };
  const without = await ask('import', { ...asked, write: false });
  assert.deepEqual([without.added, app.stored(second).compDefs], [[key], undefined]);
  assert.deepEqual((await ask('import', asked)).keys, { [key]: key });
  assert.deepEqual((await ask('import', asked)).reused, [key]);
  // The same key with another content gets a key and a folder of its own.
  await write(first, colours.blue, { key });
  const { keys } = await ask('import', asked);
  assert.notEqual(keys[key], key);

  const third = await create('Third');
  const job = await app.api('sequence.import', { projectId: third, from: first, add: true });
  assert.equal((await app.job(job)).state, 'done');
  await app.api('project.delete', { id: first });
  const [item] = await edit(second, { op: 'add-component', args: { def: key, start: 0 } });
  assert.equal(await shown(second, item.id), bytes(colours.red));
  const { compDefs, nests } = app.stored(third);
  const [{ def }] = Object.values(nests)[0].comps;
  const file = `comp/${third}/${compDefs[def].fileKey ?? def}/assets/logo.png`;
  assert.equal((await app.get(file)).status, 200);
});

test('the library is read as it lies there, whatever the person put into it', async () => {
  rmSync(library(), { recursive: true, force: true });
  const id = await create('Shelf');
  const { key } = await write(id, colours.red);
  const save = (name) => ask('save', { projectId: id, key, name });
  await save('b: 1/2');
  await save('A');
  symlinkSync(folder, library('Outside'));
  mkdirSync(library('empty'));
  const broken = '{"contract": 2}';
  mkdirSync(library('Newer'));
  writeFileSync(library('Newer/component.json'), broken);
  const script = '<svg xmlns="http://www.w3.org/2000/svg"><script>1</script></svg>';
  writeFileSync(library('A/assets/x.svg'), script);

  const { components } = await ask('library');
  const reasons = components.map(({ folder: name, usable, reason }) => [name, usable || reason]);
  assert.deepEqual(reasons, [
    ['A', true],
    ['b- 1-2', true],
    ['empty', 'Cannot be used: component.json is missing.'],
    ['Newer', 'Cannot be used: it needs a newer Ovrel.'],
  ]);
  const use = ask('use', { projectId: id, name: 'A' });
  await assert.rejects(use, /^Error: The SVG file was not added\. assets\/x\.svg line 1/);
  assert.deepEqual(readdirSync(path.join(app.projects, id, 'components')), [key]);
  const svg = await app.get('complib/A/assets/x.svg');
  assert.match(svg.headers.get('content-security-policy'), /^sandbox/);
  assert.equal((await app.get('complib/Outside/assets/x.svg')).status, 404);

  const rename = (name, to) => ask('libraryRename', { name, to });
  await assert.rejects(rename('A', 'B- 1-2'), /called "b- 1-2" in My components\.$/);
  assert.equal((await rename('b- 1-2', 'B- 1-2')).folder, 'B- 1-2');
  writeFileSync(library('A/component.json'), 'no json');
  await assert.rejects(rename('A', 'A'), /^Error: Could not rename the component\.$/);
  await ask('libraryRemove', { name: 'A' });
  assert.ok(!existsSync(library('A')));
});
