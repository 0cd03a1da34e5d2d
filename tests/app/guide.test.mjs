// What assistants read before they work: every name in it exists, and every example runs as it stands.
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import test, { after, before } from 'node:test';
import { builtinDef, builtinKeys } from '../../ui/stage/components-builtin.js';
import { ITEM_FIELDS } from '../../ui/stage/model/item-fields.js';
import { CHANGE_NAMES } from '../../ui/stage/ops/run.js';
import { allowAssistants, assistant } from '../support/assistant.mjs';
import { startApp } from './harness.mjs';

const TOPICS = [
  'fields',
  'compositions',
  'zarerezav',
  'components',
  'motion',
  'explainer',
  'transitions',
];
// What the program itself runs on projects.
const INTERNAL = ['add-imported-sequence', 'add-component-defs', 'update-component'];
let home;
let app;
let client;
const guide = async (topic) => (await app.api('agent.guide', { topic })).text;

before(async () => {
  home = mkdtempSync(path.join(tmpdir(), 'ovrel #1 100%25 é-'));
  allowAssistants(home);
  app = await startApp({ home });
  client = assistant(home);
  await client.request('initialize', { protocolVersion: '2025-06-18', capabilities: {} });
});
after(async () => {
  await client.close();
  assert.equal(await app.stop(), 0);
  rmSync(home, { recursive: true, force: true });
});

test('the topic "fields" names every number that an item can be given', async () => {
  const text = await guide('fields');
  for (const name of Object.keys(ITEM_FIELDS).filter((one) => !one.includes('.')))
    assert.match(text, new RegExp(`\\b${name}\\b`));
});

test('each topic has its text; any other names the topics', async () => {
  for (const none of [undefined, '', 'all', 7])
    assert.match(await guide(none), /^Ovrel guide for AI assistants\n/);
  assert.ok((await guide()).length < 40_000);
  for (const topic of TOPICS) assert.ok((await guide(topic)).length > 500, topic);
  await assert.rejects(guide('Motion'), /no guide topic "Motion". Topics: operations, fields/);
});

test('no tool and no operation in the guides is made up, and none is left out', async () => {
  const { tools } = (await client.request('tools/list')).result;
  const names = new Set(tools.map((tool) => tool.name));
  const operations = new Set([...CHANGE_NAMES, 'add-text']);
  const lint = ['timeline_track_too_dense', 'nested_structure_needs_subcomposition'];
  const texts = await Promise.all([undefined, ...TOPICS].map(guide));
  const all = texts.join('\n');
  for (const [word] of all.matchAll(/(?<![\w/])[a-z]+(?:_[a-z]+)+(?![\w/])/g))
    assert.ok(
      names.has(word) || lint.includes(word) || word === 'node_modules',
      `the tool ${word}`,
    );
  const verbs =
    'add|set|remove|move|insert|paste|place|nest|un|pop|close|clear|separate|replace|put';
  for (const [word] of all.matchAll(new RegExp(`(?<![\\w"-])(?:${verbs})-[a-z]+(?:-[a-z]+)*`, 'g')))
    assert.ok(operations.has(word) || word === 'remove-background', `the operation ${word}`);
  for (const name of operations)
    if (!INTERNAL.includes(name)) assert.ok(texts[0].includes(name), `${name} is told`);
  for (const { name } of tools) assert.ok(new RegExp(`\\b${name}\\b`).test(all), `${name} is told`);
});

test('the example component passes its check as it stands', async () => {
  const text = await guide('components');
  const example = text.slice(text.indexOf('{\n  "json"'), text.indexOf('\nValues on an item'));
  const { cleanDef } = await import('../../ui/stage/components.js');
  const { errors } = cleanDef(JSON.parse(example));
  assert.deepEqual(errors, []);
});

test('the ready-made components of the guides exist, with the settings that they name', async () => {
  const text = (await Promise.all(['components', 'explainer'].map(guide))).join('\n');
  const known = builtinKeys();
  for (const [key] of text.matchAll(/\bk-(?:c|f|iso)[a-z]{3,}\b/g))
    assert.ok(known.includes(key), key);
  const told = new Map();
  for (const [, key, line] of text.matchAll(/^(?:- |  )(k-[a-z]+)(?: \([^)]*\))?: ([^;\n]+)/gm))
    told.set(key, line.replace(/\([^)]*\)|\{[a-z]+\}/g, ''));
  assert.deepEqual([...told.keys()].sort(), known.toSorted());
  for (const [key, line] of told) {
    const ids = builtinDef(key).controls.map(({ id }) => id);
    for (const [name] of line.matchAll(/(?<=^|, )[a-zA-Z]+/g)) assert.ok(ids.includes(name), `${key}: ${name}`); // prettier-ignore
  }
});

test('the example of an explainer runs as it stands', async () => {
  const text = await guide('explainer');
  const ops = JSON.parse(text.slice(text.indexOf('\n[') + 1, text.indexOf('\n]') + 2));
  const { id } = await app.api('project.create', { name: 'Explainer' });
  const answer = await app.api('agent.projectUpdate', { projectId: id, ops });
  assert.deepEqual(
    answer.ops.map(({ result }) => result.notes),
    ops.map(() => []),
  );
  const { comps } = app.stored(id);
  assert.deepEqual(
    comps.map(({ def, start, duration }) => [def, start, duration]),
    ops.map(({ args }) => [args.def, args.start, args.duration]),
  );
});

test('the catalogue fits into an assistant, and its ids are taken', async () => {
  const answer = await client.tool('catalog');
  assert.ok(JSON.stringify(answer.structuredContent).length < 40_000);
  const whole = await client.tool('catalog', { list: 'transitions' });
  assert.ok(whole.structuredContent.transitions[0].params);
  assert.ok((await client.tool('catalog', { list: 'pears' })).isError);

  const all = await app.api('agent.catalog');
  const ends = (list) => [all[list][0], all[list].at(-1)].map((entry) => entry.id);
  const { id } = await app.api('project.create', { name: 'Ids' });
  const add = { op: 'add-text', args: { text: 'Hi', start: 0, duration: 2 } };
  const made = await app.api('agent.projectUpdate', { projectId: id, ops: [add, add] });
  const item = made.ops[0].result.id;
  const ops = [
    ...ends('titleStyles').map((style) => ({
      op: 'add-text',
      args: { text: 'a', start: 3, duration: 1, style },
    })),
    ...ends('titleAnims').map((anim) => ({
      op: 'add-text',
      args: { text: 'a', start: 5, duration: 1, anim },
    })),
    ...ends('filters').map((filter) => ({ op: 'set-filter', args: { id: filter } })),
    ...ends('captionStyles').map((style) => ({ op: 'set-captions', args: { style } })),
    ...ends('easings').map((ease) => ({
      op: 'set-key',
      args: { id: item, prop: 'opacity', t: 1, v: 1, ease },
    })),
  ];
  await app.api('agent.projectUpdate', { projectId: id, ops });
});
