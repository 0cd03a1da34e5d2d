// An assistant cuts the pauses of a talk while a person works on it: what the film plays afterwards, second by second.
import assert from 'node:assert/strict';
import test from 'node:test';
import { mergeProjects } from '../../ui/stage/model/merge.js';
import * as M from '../../ui/stage/model.js';
import { change } from '../../ui/stage/ops/run.js';
import { randomFrom } from '../support/random-edits.mjs';

const copy = (value) => JSON.parse(JSON.stringify(value));
const spans = (list) => list.map(([start, end]) => ({ start, end }));
const KEEP = [
  [[0, 2], [3, 6], [7, 11], [13, 20]],
  [[1, 5], [6.5, 9], [10, 14.5], [16, 19]],
  [[2, 20]],
].map(spans); // prettier-ignore

// Each clip is turned by an angle of its own, which its pieces keep: so they are told apart.
const clip = (media, from, to, rotation) => ({
  id: M.uid('c'),
  media,
  in: from,
  out: to,
  rotation,
});
const FILMS = [
  [['v', 0, 20]],
  [['w', 2, 5], ['v', 2, 20], ['w', 8, 12]],
  [['v', 8, 12], ['v', 0, 20]],
  [['v', 0, 6], ['v', 6, 13], ['v', 13, 20]],
]; // prettier-ignore
const start = (film) =>
  M.normalizeProject({
    id: 'p',
    media: ['v', 'w'].map((id) => ({ id, kind: 'video', duration: 30, hasAudio: true })),
    clips: film.map((args, i) => clip(...args, i + 1)),
  });

/** What a person does to a main clip, `at` one of its moments in the film. */
const EDITS = {
  quieter: (p, { id }) => M.setItemFields(p, id, { volume: 0.5 }),
  split: (p, { id }, at) => M.splitItems(p, [id], at),
  'second half quieter': (p, { id }, at) =>
    M.setItemFields(p, M.splitItem(p, id, at)?.id ?? id, { volume: 0.25 }),
  'trim the start': (p, { id }, at) => M.trimItem(p, id, { start: at }),
  'trim the end': (p, { id }, at) => M.trimItem(p, id, { end: at }),
  'cut a second out': (p, { id }, at) => {
    const second = M.splitItem(p, id, at);
    if (!second) return;
    M.splitItem(p, second.id, at + 1);
    M.deleteItems(p, [second.id]);
  },
  'its sound apart, and quieter': (p, one) => {
    const sound = p.audio.find(({ link }) => link && link === one.link);
    M.setItemFields(p, (sound ?? M.unlinkSound(p, one.id)).id, { volume: 0.5 });
  },
  'a clip before all': (p) => change(p, 'add-clip', { media: 'w', index: 0, in: 15, out: 18 }),
};
/** What leaves nothing else to do, or a second of a file would belong to two clips. */
const ALONE = {
  'two seconds more at the end': (p, { id }) =>
    M.trimItem(p, id, { end: M.layout(p).clips.find(({ clip }) => clip.id === id).end + 2 }),
  'into a sequence': (p, { id }) => M.nestItems(p, [id]),
};

/** Every half second of a clip that the film plays, how loud it is and how often it is heard. */
function played(project) {
  const seconds = new Map();
  const read = (timeline, volume) => {
    for (const { clip, start } of M.layout(timeline).clips) {
      if (clip.nest) read(M.openNest(project, [clip.nest]), volume * clip.volume);
      for (let s = Math.ceil(clip.in * 2) / 2 + 0.25; !clip.nest && s < clip.out; s += 0.5) {
        const at = start + s - clip.in;
        const isHeard = (one) => Math.abs(at - one.start + one.in - s) < 0.01 && at > one.start && at < one.start + one.duration; // prettier-ignore
        const sounds = timeline.audio.filter((one) => one.media === clip.media && isHeard(one));
        const heard = [...(clip.detached ? [] : [clip]), ...sounds].map((one) => one.volume * volume); // prettier-ignore
        const key = `${clip.media}${clip.rotation} ${s}`;
        seconds.set(key, [...(seconds.get(key) ?? []), heard.join('+')]);
      }
    }
  };
  read(project, 1);
  return new Map([...seconds].map(([key, all]) => [key, all.join(' and ')]));
}

test('each second of a talk is in the film once, as loud as it was set, and what was taken out stays out', () => {
  let asked = 0;
  for (let seed = 0; seed < 600; seed++) {
    const random = randomFrom(seed);
    const of = (list) => list[Math.floor(random() * list.length)];
    const was = start(of(FILMS));
    const done = [];
    const edited = (edit) => {
      const project = copy(was);
      edit(project);
      M.settleAll(project);
      return M.normalizeProject(project);
    };
    const theirs = edited((p) => M.cutPauses(p, 'v', of(KEEP)));
    const mine = edited((p) => {
      for (let i = of([1, 2, 3]); i > 0 && !(done[0] in ALONE); i--) {
        const laid = of(M.layout(p).clips.filter(({ clip: { nest } }) => !nest));
        if (!laid) return;
        const halves = Math.round(2 * (laid.end - laid.start));
        const at = laid.start + Math.ceil(random() * (halves - 1)) / 2;
        const edits = done.length ? EDITS : { ...EDITS, ...ALONE };
        done.push(of(Object.keys(edits)));
        edits[done.at(-1)](p, laid.clip, at);
      }
    });

    const [old, own, other] = [was, mine, theirs].map(played);
    const { conflicts } = mergeProjects(was, mine, theirs);
    for (const prefer of ['mine', 'theirs']) {
      const { project } = mergeProjects(was, mine, theirs, prefer);
      const now = played(project);
      const why = `seed ${seed}: ${done.join(', ')}`;
      assert.deepEqual(M.normalizeProject(project), project, `${why}: as it would be read`);
      for (const key of new Set([...old.keys(), ...own.keys(), ...now.keys()])) {
        const [a, b, c] = [old, own, other].map((side) => side.get(key));
        const want = b === a ? c : c === a ? b : b && c;
        // Where each side kept another part of a clip, somebody is asked, and the part of one side counts.
        const isOne = conflicts.length && [b, c].includes(now.get(key));
        if (!isOne) assert.equal(now.get(key), want, `${why}: ${key}`);
      }
    }
    asked += conflicts.length > 0;
  }
  assert.ok(asked < 30, `asked ${asked} times`);
});

const cutPauses = (p) => M.cutPauses(p, 'v', spans([[0, 1], [5, 14], [18, 28], [29, 33]])); // prettier-ignore
const word = (id, at) => ({ id, text: id, start: at, end: at + 1, free: true, br: true });
const text = (id, at) => ({ id, text: id, start: at, duration: 2 });
const put = (p) => {
  p.titles.push(text('new', 30));
  p.overlays.push({ id: 'picture', media: 'i', start: 30, duration: 2 });
  p.audio.push({ id: 'sound', media: 's', start: 30, duration: 2 });
  p.markers = [{ id: 'marker', t: 30, name: '' }];
  p.captions.words.push(word('caption', 30));
  p.renderRange = { in: 20, out: 30 };
};
const at = (name, more) => (p) => Object.assign(M.findItem(p, name).item, more);
const remove = (id) => (p) => void M.deleteItems(p, [id]);
const secondPass = (p) => (cutPauses(p), M.settleAll(p), remove(p.clips[1].id)(p));
const NEW = { new: 30, picture: 30, sound: 30, marker: 30, caption: 30, in: 20, out: 30 };

/** The seconds of a film behind its last clip. */
const black = (p) => M.layout(p).duration - M.layout(p).clips.at(-1).end;

/** [what one side does, the other one, which second of the talk is under things then] */
const WORDS = [
  ['puts things over a word', put, 'cuts the pauses', cutPauses, NEW],
  ['puts things over a word', put, 'cuts the pauses and deletes a sentence', secondPass, NEW],
  ['moves a text', at('old', { start: 30 }), 'cuts the pauses and deletes a sentence', secondPass, { old: 30 }], // prettier-ignore
  ['pulls a text longer', at('old', { duration: 10 }), 'cuts the pauses', cutPauses, { old: 24 }],
  [
    'ends the song earlier',
    at('song', { duration: 25 }),
    'cuts the pauses',
    cutPauses,
    { old: 24 },
  ],
  ['cuts other pauses', (p) => M.cutPauses(p, 'v', spans([[0, 1], [5.02, 14.4], [18, 29]])), 'cuts the pauses', cutPauses, { old: 24 }], // prettier-ignore
];
for (const [what, edit, other, otherEdit, want] of WORDS)
  test(`one side ${what} while the other ${other}: all stands over its words, and nobody is asked`, () => {
    const was = M.normalizeProject({
      id: 'p',
      media: [
        ...start([]).media.map((media) => ({ ...media, duration: 40 })),
        { id: 's', kind: 'audio', duration: 90 },
        { id: 'i', kind: 'image' },
      ],
      clips: [{ id: 'talk', media: 'v', in: 0, out: 34 }],
      titles: [text('old', 24)],
      audio: [{ id: 'song', media: 's', start: 0, duration: 34 }],
    });
    const edited = (fn) => {
      const project = copy(was);
      fn(project);
      M.settleAll(project);
      return M.normalizeProject(project);
    };
    const sides = [edited(edit), edited(otherEdit)];
    for (const [mine, theirs] of [sides, sides.toReversed()]) {
      const { project, conflicts } = mergeProjects(was, mine, theirs);
      assert.deepEqual(conflicts, []);
      assert.ok(black(project) <= Math.max(...sides.map(black)), 'no more black at the end');
      const { clips } = M.layout(project);
      const times = {
        ...project.renderRange,
        ...Object.fromEntries([
          ...[...project.titles, ...project.overlays, ...project.audio].map((one) => [one.id, one.start]), // prettier-ignore
          ...(project.markers ?? []).map((one) => [one.id, one.t]),
          ...project.captions.words.map((one) => [one.id, one.start]),
        ]),
      };
      const under = (t) => {
        const { clip, start: from } = clips.findLast((one) => one.start <= t);
        return Math.round((clip.in + t - from) * 100) / 100;
      };
      const now = Object.keys(want).map((name) => [name, under(times[name])]);
      assert.deepEqual(Object.fromEntries(now), want);
    }
  });

test('who trims or deletes a clip leaves all else at its second, whatever the other side trims, deletes and adds', () => {
  const was = M.normalizeProject({
    id: 'p',
    media: [...start([]).media, { id: 's', kind: 'audio', duration: 90 }],
    clips: [clip('v', 0, 10), clip('w', 2, 10), clip('v', 12, 24)],
    titles: [text('a', 1), text('b', 12), text('c', 22)],
    audio: ['song', 'rest'].map((id, i) => ({ id, media: 's', in: 15 * i, start: 15 * i, duration: 15 })), // prettier-ignore
    markers: [{ id: 'marker', t: 20, name: '' }],
  });
  const [first, second, third] = was.clips.map(({ id }) => id);
  const edits = {
    'trims the first': (p) => M.trimItem(p, first, { end: 8 }),
    'trims the last': (p) => M.trimItem(p, third, { start: 20 }),
    'cuts a part out': (p) => M.deleteItems(p, M.splitItems(p, [third], 20).left),
    'deletes the first': remove(first),
    'deletes the second': remove(second),
    'adds a text': (p) => void p.titles.push(text('new', 26)),
  };
  const places = (p) =>
    [...p.titles, ...p.audio, ...p.markers].map((one) => [one.id, one.start ?? one.t, one.duration]).sort(); // prettier-ignore
  const edited = (edit) => {
    const project = copy(was);
    edit(project);
    M.settleAll(project);
    return M.normalizeProject(project);
  };
  for (const [what, edit] of Object.entries(edits))
    for (const [other, otherEdit] of Object.entries(edits)) {
      const { project, conflicts } = mergeProjects(was, edited(edit), edited(otherEdit));
      const isAdded = edit === edits['adds a text'] || otherEdit === edits['adds a text'];
      const want = places(isAdded ? edited(edits['adds a text']) : was);
      assert.deepEqual([places(project), conflicts], [want, []], `${what}, ${other}`);
    }
});

test('a text stays at its second where one trims the end of a film, or a clip and the music with it', () => {
  const was = M.normalizeProject({
    ...start([['v', 0, 8], ['v', 8, 15], ['v', 15, 22], ['v', 22, 30]]), // prettier-ignore
    titles: [text('old', 16)],
  });
  const withMusic = M.normalizeProject({
    ...was,
    media: [...was.media, { id: 's', kind: 'audio', duration: 90 }],
    audio: [{ id: 'song', media: 's', start: 0, duration: 30 }],
  });
  const trimBoth = (p) => {
    M.trimItem(p, p.clips[0].id, { end: 6 });
    M.trimItem(p, 'song', { end: 28 });
  };
  const trimLast = (p) => M.trimItem(p, p.clips[3].id, { start: 25 });
  const add = (p) => void p.titles.push(text('new', 25));
  for (const [base, edit, otherEdit, want] of [
    [was, trimLast, remove(was.clips[1].id), [16]],
    [withMusic, trimBoth, add, [16, 25]],
  ]) {
    const sides = [edit, otherEdit].map((change) => {
      const project = copy(base);
      change(project);
      M.settleAll(project);
      return M.normalizeProject(project);
    });
    const { titles } = mergeProjects(base, ...sides).project;
    const places = titles.map((one) => one.start);
    assert.deepEqual(places, want);
  }
});

test('a clip that one deletes and the other changes is back, and what lay over the film is where it was', () => {
  const was = M.normalizeProject({
    ...start([['v', 0, 10], ['v', 10, 22], ['v', 22, 40]]), // prettier-ignore
    titles: [text('old', 15)],
    audio: [{ id: 'song', media: 'v', start: 0, in: 0, duration: 40 }],
  });
  const makeQuieter = (p) => p.clips.forEach(({ id }) => M.setItemFields(p, id, { volume: 0.5 }));
  const cut = (p) => M.cutPauses(p, 'v', spans([[0, 4], [5, 14], [16, 40]])); // prettier-ignore
  for (const [who, edits, otherEdits, length, word] of [
    ['the other', [remove(was.clips[0].id)], [makeQuieter, cut], 37, 13],
    ['who deletes it', [remove(was.clips[0].id), cut], [makeQuieter], 38, 14], // its first pause is back with it
  ]) {
    const sides = [edits, otherEdits].map((all) => {
      const project = copy(was);
      for (const edit of all) edit(project);
      M.settleAll(project);
      return M.normalizeProject(project);
    });
    const { project } = mergeProjects(was, ...sides);
    const [song] = project.audio;
    assert.deepEqual([song.start, song.duration], [0, length], `${who} cuts the pauses`);
    const off = Math.abs(project.titles[0].start - word);
    assert.ok(off <= 1, `${who} cuts the pauses: the text is ${off} s from its word`);
  }
});
