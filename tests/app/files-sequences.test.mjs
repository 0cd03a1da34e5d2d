// A sequence of another project comes over as a copy with all that it uses.
import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import {
  mkdirSync,
  readFileSync,
  readdirSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { startApp } from './harness.mjs';

let app;
before(async () => (app = await startApp()));
after(() => app?.stop());

const dirOf = (id) => path.join(app.projects, id);
const textOf = (id) => readFileSync(path.join(dirOf(id), 'project.json'), 'utf8');
const onDisk = (id) => JSON.parse(textOf(id));

/** A tone of two seconds; every pitch gives a file of the same length in bytes. */
function tone(file, pitch) {
  mkdirSync(path.dirname(file), { recursive: true });
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    `sine=f=${pitch}:d=2`,
    '-f',
    'wav',
    file,
  ]);
  return file;
}

async function projectWith(name, files, change = () => {}) {
  const { id } = await app.api('project.create', { name });
  const paths = files.map(([below, pitch]) => tone(path.join(dirOf(id), below), pitch));
  const done = await app.job(await app.api('media.import', { projectId: id, paths, add: true }));
  assert.equal(done.error, undefined);
  const project = onDisk(id);
  change(
    project,
    project.media.map((media) => media.id),
  );
  await app.api('project.save', { project });
  return id;
}

async function bringIn(to, from, sequence = 'main') {
  const job = await app.api('sequence.import', { projectId: to, from, sequence });
  const { state, error, result } = await app.job(job);
  assert.equal(state, 'done', error);
  return result.payload;
}

const sound = (id, media, more) => ({
  id,
  media,
  kind: 'music',
  start: 0,
  in: 0,
  duration: 1,
  volume: 1,
  track: 'A2',
  ...more,
});

test("what a strange project links to in the place of a file's copies stays behind", async () => {
  const from = await projectWith('Strange', [['media/v.wav', 300]], (project, [media]) => {
    project.audio = [sound('only', media)];
  });
  const [{ id }] = onDisk(from).media;
  const diary = path.join(app.home, 'diary.txt');
  writeFileSync(diary, 'Dear diary');
  symlinkSync(diary, path.join(dirOf(from), 'cache', id, 'thumbs.json'));
  const { id: to } = await app.api('project.create', { name: 'Mine' });
  const { media } = await bringIn(to, from);
  const copies = readdirSync(path.join(dirOf(to), 'cache', media[0].id));
  assert.ok(copies.length > 0 && !copies.includes('thumbs.json'), `${copies}`);
});

test('files, groups and inner sequences come along under new names, and the source stays', async () => {
  const from = await projectWith('Old film', [['media/v.wav', 300]], (project, [media]) => {
    project.audio = [
      sound('first', media, { group: 'g1', denoise: 'light' }),
      sound('second', media, { group: 'g1', start: 1 }),
    ];
    project.overlays = [{ id: 'shown', nest: 'inner', start: 0, duration: 1, track: 'V2' }];
    project.nests = {
      inner: {
        name: 'Inner',
        duration: 1,
        audio: [sound('deep', media)],
        clips: [],
        titles: [],
        overlays: [],
        shapes: [],
      },
    };
    project.captions.words = [{ id: 'w1', media, text: 'first', start: 0, end: 1 }];
  });
  const to = await projectWith('New film', [['media/v.wav', 400]]);
  const before = textOf(from);
  const [theirs, ours] = [from, to].map((id) => path.join(dirOf(id), 'media/v.wav'));
  assert.equal(statSync(theirs).size, statSync(ours).size);

  const payload = await bringIn(to, from);
  assert.deepEqual(payload.notes, [
    "Captions came along for 1 file. They use this project's caption style.",
  ]);
  const added = await app.api('sequence.add', { projectId: to, payload });
  assert.equal(added.name, 'Old film');

  const project = onDisk(to);
  assert.equal(project.modified, added.modified);
  const nest = project.nests[added.id];
  assert.deepEqual(nest.origin, { project: from, sequence: 'main' });
  const ids = JSON.stringify(project.nests).match(/"(first|second|shown|deep|inner|g1)"/g);
  assert.equal(ids, null, 'no id of the source is left');
  assert.equal(new Set(nest.audio.map(({ group }) => group)).size, 1);
  const deep = project.nests[nest.overlays[0].nest].audio[0];
  assert.equal(deep.media, nest.audio[0].media);

  const copy = path.join(dirOf(to), 'media/v 2.wav');
  assert.equal(project.media.find(({ id }) => id === deep.media).path, copy);
  assert.ok(readFileSync(copy).equals(readFileSync(theirs)));
  assert.deepEqual(readdirSync(path.join(dirOf(to), 'media/.clean')), [`${deep.media}.light.m4a`]);
  assert.equal(project.captions.words[0].text, 'first');
  assert.equal(textOf(from), before);

  const again = await bringIn(to, from);
  assert.deepEqual(
    readdirSync(path.join(dirOf(to), 'media')).filter((n) => n.endsWith('.wav')),
    ['v 2.wav', 'v.wav'],
  );
  assert.equal(again.media[0].id, deep.media);
});

test('imports at the same moment never write over each other', async () => {
  const plays = (project, [media]) => (project.audio = [sound('a', media)]);
  const sources = await Promise.all(
    [300, 400].map((pitch) => projectWith('Film', [['media/v.wav', pitch]], plays)),
  );
  const { id: to } = await app.api('project.create', { name: 'Target' });
  const payloads = await Promise.all([...sources, ...sources].map((from) => bringIn(to, from)));
  const copies = payloads.map(({ media }) => media[0].path);
  assert.equal(new Set(copies).size, 2);
  for (const [i, copy] of copies.entries()) {
    const own = path.join(dirOf(sources[i % 2]), 'media/v.wav');
    assert.ok(readFileSync(copy).equals(readFileSync(own)), copy);
  }
});

test('what is missing or not copied is told, and nothing else is lost', async () => {
  const files = [
    ['media/v.wav', 300],
    ['media/odd.take', 400],
  ];
  const from = await projectWith('Gone', files, (project, [media, odd]) => {
    project.media.push({
      id: 'secret',
      kind: 'audio',
      name: 'notes',
      path: path.join(app.home, 'x.wav'),
    });
    project.audio = [
      sound('a', media, { lut: { id: 'nolook', strength: 1 } }),
      sound('b', 'secret', { start: 1 }),
      sound('c', odd, { start: 2 }),
    ];
    project.comps = [{ id: 'c', def: 'card', start: 0, duration: 1, track: 'V2' }];
    project.look = { fit: 'fill', shade: 0.4 };
  });
  const to = (await app.api('project.create', { name: 'Target' })).id;
  const payload = await bringIn(to, from);
  assert.equal(payload.nest.comps, undefined);
  assert.equal(payload.nest.audio[0].lut, undefined);
  assert.equal(payload.nest.audio[1].media, 'secret');
  const copies = payload.media.map((media) => media.path);
  assert.ok(copies.includes(path.join(dirOf(to), 'media/odd.take')), `${copies}`);
  assert.equal(payload.nest.look.fit, 'fill');
  assert.deepEqual(payload.notes.slice(0, 2), [
    'The file notes is missing on this computer.',
    'The look file nolook is missing, so the clips that used it play without it.',
  ]);
  assert.match(
    payload.notes[2],
    /^The components could not be brought over \(.+[^.]\), so they were left out\.$/,
  );
  assert.equal(
    payload.notes[3],
    'The dark shade over the whole video in "Gone" was not brought over.',
  );
});

test('sources, and what is refused', async () => {
  const chain = (n) =>
    Object.fromEntries(
      Array.from({ length: n }, (_, i) => [`n${i}`, { overlays: [{ nest: `n${i + 1}` }] }]),
    );
  const twice = Object.fromEntries(
    Array.from({ length: 60 }, (_, i) => [
      `n${i}`,
      { overlays: [{ nest: `n${i + 1}` }], clips: [{ nest: `n${i + 1}` }, { nest: `n${i + 2}` }] },
    ]),
  );
  const make = async (name, nests) => {
    const project = await app.api('project.create', { name });
    await app.api('project.save', { project: { ...project, nests } });
    return project.id;
  };
  const looped = {
    a: { name: 'b', canvas: { width: 10, height: 10, fps: 0 }, clips: [{ nest: 'a' }] },
    z: { name: 'A', duration: 12.3456 },
  };
  const [to, loop, deep, wide] = await Promise.all([
    make('Here', {}),
    make('Loop', looped),
    make('Deep', chain(5)),
    make('Wide', twice),
  ]);
  mkdirSync(path.join(app.projects, 'broken'));
  writeFileSync(path.join(app.projects, 'broken/project.json'), '{');

  const { projects } = await app.api('sequence.sources', { projectId: to });
  assert.ok(!projects.some(({ id }) => id === to || id === 'broken'));
  const { sequences } = projects.find(({ id }) => id === loop);
  assert.deepEqual(
    sequences.map(({ name, duration, width }) => [name, duration, width]),
    [
      ['Main', 0, 1080],
      ['A', 12.346, 1080],
      ['b', 0, 1080],
    ],
  );

  for (const [why, args, sentence] of [
    ['no target', {}, /^Say which project to bring/],
    ['itself', { projectId: to, from: to }, /^That sequence is already in this project/],
    ['gone', { projectId: to, from: loop, sequence: 'x' }, /^There is no sequence "x" in "Loop"/],
    ['a loop', { projectId: to, from: loop, sequence: 'a' }, /holds sequences 5 levels deep/],
    ['too deep', { projectId: to, from: deep, sequence: 'n0' }, /holds sequences 4 levels deep/],
    ['ways without end', { projectId: to, from: wide, sequence: 'n0' }, /levels deep/],
  ])
    await assert.rejects(app.api('sequence.import', args), { message: sentence }, why);
  await assert.rejects(app.api('sequence.add', { projectId: to, payload: 'x' }), /Give "payload"/);
});
