// What the library of components costs: node tests/bench/component-library.mjs
import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { badge } from '../support/badge.mjs';
import { inTurns, seconds, tell } from '../support/measure.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-bench-'));
const library = path.join(folder, 'Library');
const app = await startApp({ env: { OVR_COMPONENTS_DIR: library } });

// ---- 50 entries of 10 MB ------------------------------------------------------------------------

const png = () => Buffer.concat([Buffer.from('89504e470d0a1a0a', 'hex'), randomBytes(5 << 20)]);
const { json, html, css, motion } = badge();
for (let n = 1; n <= 50; n += 1) {
  const entry = path.join(library, `Badge ${n}`);
  mkdirSync(path.join(entry, 'assets'), { recursive: true });
  const texts = { 'component.json': JSON.stringify(json), 'template.html': html, 'style.css': css };
  texts['motion.json'] = JSON.stringify(motion);
  for (const [name, text] of Object.entries(texts)) writeFileSync(path.join(entry, name), text);
  for (const name of ['logo', 'other'])
    writeFileSync(path.join(entry, `assets/${name}.png`), png());
}
const empty = (await app.api('project.create', { name: 'Empty' })).id;
const first = await seconds(() => app.api('component.library'));
const [again, operation] = await inTurns(
  7,
  () => app.api('component.library'),
  () => app.api('component.list', { projectId: empty }),
);
console.log(`component.library, for the first time: ${first.toFixed(2)} s`);
tell('component.library again, against one operation', again / operation, 1.5);

// ---- copying pictures that must be cleaned --------------------------------------------------------

const shapes = '<path fill="#f00" d="M10 10L20 20"/>'.repeat(200);
const svg = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 99 99">${shapes}</svg>`;
const source = (await app.api('project.create', { name: 'Source' })).id;
async function component(count) {
  const names = Array.from({ length: count }, (_, i) => `assets/${i || 'logo'}.svg`);
  const own = badge({ name: `With ${count}` });
  own.json.controls[1].default = 'assets/logo.svg';
  const files = names.map((file) => ({ path: file, content: svg }));
  return (await app.api('component.write', { projectId: source, component: own, files })).key;
}
async function copy(key) {
  const { id } = await app.api('project.create', { name: 'Target' });
  return () => app.api('component.import', { projectId: id, from: source, keys: [key] });
}
const keys = [await component(1), await component(24)];
const copies = [[], []];
for (let i = 0; i < 7; i += 1) for (const k of [0, 1]) copies[k].push(await copy(keys[k]));
const [one, many] = await inTurns(7, ...copies.map((works) => (i) => works[i]()));
tell('copying 24 SVG pictures, against one', many / one, 3);

await app.stop();
rmSync(folder, { recursive: true, force: true });
