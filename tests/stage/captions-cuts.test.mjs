// Captions were corrected and translated, and then the film is cut: whatever is heard is read once.
import assert from 'node:assert/strict';
import { test } from 'node:test';
import * as M from '../../ui/stage/model.js';
import { randomFrom } from '../support/random-edits.mjs';

const FILES = ['m', 'n'];
const textOf = (group) => group.words.map(({ text }) => text).join(' ');

/** Two files in which somebody speaks, with pauses: {project, spoken}, the stretches to keep. */
function talk(random) {
  const words = [];
  const spoken = [];
  for (const media of FILES) {
    let end = 0.5;
    for (let i = 0; i < 24; i += 1) {
      const pause = i && random() < 0.2 ? 1 + random() : 0;
      const start = end + pause;
      end = start + 0.15 + 0.3 * random();
      words.push({ id: `${media}${i}`, media, text: `${media}${i}`, start, end });
      if (!i || pause) spoken.push({ media, start: start - 0.1 });
      spoken.at(-1).end = end + 0.1;
    }
  }
  const project = M.normalizeProject({
    media: FILES.map((id) => ({ id, kind: 'video', duration: 40 })),
    clips: FILES.map((id) => ({ id: `c${id}`, media: id, in: 0, out: 20 })),
    captions: { words, maxWords: 4 },
  });
  return { project, spoken };
}

test('each clip shows what it says as it was corrected or translated, however the film is cut', () => {
  for (let seed = 0; seed < 24; seed += 1) {
    const random = randomFrom(seed);
    const of = (list) => list[Math.floor(random() * list.length)];
    const { project: p, spoken } = talk(random);
    if (seed % 3) M.applyCaptionStyle(p.captions, of(M.CAPTION_STYLE_IDS));

    const shown = new Map(p.captions.words.map(({ id, text }) => [id, text]));
    const rename = ({ source }, name) => {
      for (const id of source) if (random() < 0.7) shown.set(id, `${name}-${id}`);
      return source.map((id) => shown.get(id)).join(' ');
    };
    const half = M.captionGroups(p).filter(() => random() < 0.5);
    for (const group of half) M.setCaptionLine(p, group.first, { text: rename(group, 'right') });
    if (seed % 2) {
      const groups = M.captionGroups(p);
      const lines = groups.map((group) => ({ word: group.first, text: rename(group, 'neu') }));
      M.setTranslation(p, { lang: 'de', lines });
    }

    const film = () => M.captionGroups(p).map((g) => [g.start, g.end, textOf(g)]);
    const [before, uncut] = [film(), structuredClone(p.clips)];
    const cuts = {
      pauses: (media = of(FILES)) => M.cutPauses(p, media, spoken.filter((s) => s.media === media)), // prettier-ignore
      split: () => M.splitItems(p, p.clips.map(({ id }) => id), random() * M.layout(p).duration), // prettier-ignore
      pull({ clip, start, end } = of(M.layout(p).clips)) {
        const by = 6 * random() - 3;
        M.trimItem(p, clip.id, of([{ start: Math.max(0, start + by) }, { end: end + by }]));
      },
      move: () => M.moveItems(p, [of(p.clips).id], 20 * random() - 10),
      copy: () => M.copyItems(p, [of(p.clips).id], M.layout(p).duration),
      speed: () => M.setSpeed(p, of(p.clips).id, of([0.5, 1, 2])),
    };
    const done = [];
    for (let i = 0; i < 12; i += 1) {
      done.push(of(Object.keys(cuts)));
      try {
        cuts[done.at(-1)]();
      } catch (error) {
        if (!(error instanceof M.TrackError)) throw error;
      }
      for (const clip of p.clips) {
        const isHeard = ({ media, start, end }) =>
          media === clip.media && start + end >= 2 * clip.in && start + end < 2 * clip.out;
        const heard = p.captions.words.filter(isHeard).map(({ id }) => shown.get(id));
        const read = M.captionGroups(p).filter((group) => group.clip === clip.id).map(textOf); // prettier-ignore
        assert.equal(read.join(' '), heard.join(' '), `talk ${seed}: ${done}`);
      }
    }
    p.clips = uncut;
    assert.deepEqual(film(), before, `talk ${seed}, with all cuts taken back`);
  }
});

for (const [why, text, want] of [
  ['translated', 'Ich war letzten Sommer in Berlin', ['Ich', 'war letzten Sommer in', 'Berlin']],
  ['corrected', 'I went to Berlin last summer', ['I', 'went to Berlin', 'last summer']],
])
  test(`a ${why} caption loses no word when only fillers are cut out of it`, () => {
    const words = 'I um was in bering uh last summer'.split(' ').map((said, i) => ({
      ...{ id: `w${i}`, media: 'm', text: said, start: 0.4 * i, end: 0.4 * i + 0.4 },
      ...{ br: !i, nb: !!i },
    }));
    const p = M.normalizeProject({
      media: [{ id: 'm', kind: 'video', duration: 9 }],
      clips: [{ id: 'c', media: 'm', in: 0, out: 3.2 }],
      captions: { words },
    });
    if (why === 'corrected') M.setCaptionLine(p, 'w0', { text });
    else M.setTranslation(p, { lang: 'de', lines: [{ word: 'w0', text }] });
    const keep = [[0, 0.4], [0.8, 2], [2.4, 3.2]].map(([start, end]) => ({ start, end })); // prettier-ignore
    M.cutPauses(p, 'm', keep, ['w1', 'w5']);
    assert.deepEqual(M.captionGroups(p).map(textOf), want);
  });
