// Teasers show words of the talk behind them in captions of their own. Whoever works on a caption of one clip, by
// hand or as an assistant, changes just that one: no other word is lost, and none is shown twice.
import assert from 'node:assert/strict';
import test from 'node:test';
import * as CE from '../../ui/js/captions/caption-edit.js';
import { Session } from '../../ui/js/session/session.js';
import * as M from '../../ui/stage/model.js';
import { change } from '../../ui/stage/ops/run.js';
import { randomFrom } from '../support/random-edits.mjs';

/** A talk with pauses, and one or two teasers that begin and end anywhere in it. */
function film(random) {
  const words = [];
  let end = 0.5;
  for (let i = 0; i < 16; i++) {
    const start = end + (random() < 0.2 ? random() : 0);
    end = start + 0.2 + random() * 0.3;
    words.push({
      id: `w${i}`,
      media: 'm',
      text: `word${i}${random() < 0.2 ? '.' : ''}`,
      start,
      end,
    });
  }
  const talk = { id: 'talk', media: 'm', in: 0, out: end + 1 };
  const teasers = ['a', 'b'].slice(random() * 2).map((id) => {
    const from = random() * (end - 1);
    return { id, media: 'm', in: from, out: from + 0.7 + random() * (end - from) };
  });
  return M.normalizeProject({
    media: [{ id: 'm', kind: 'video', duration: 60 }],
    clips: [...teasers, talk],
    captions: { words, maxWords: 2 + Math.floor(random() * 4) },
  });
}

const say = (captions) => captions.flatMap(({ words }) => words.map(({ text }) => text)).join(' ');

// What people and assistants do to a caption; each answers what that says then.
const BY_HAND = {
  type(S, { id }, text) {
    S.select('caption', id);
    // Each letter goes into what is picked by then.
    for (let i = 1; i <= text.length; i++)
      CE.setCaptionText(S, CE.groupById(S, S.sel.id), text.slice(0, i));
    return text;
  },
  move(S, one) {
    S.edit('Move', (project) => M.delayCaptions(project, [one.id], 0.05));
    return say([one]);
  },
  layer(S, one) {
    CE.moveToLayer(S, [one.id], null);
    return say([one]);
  },
  remove(S, { id }) {
    CE.removeCaptions(S, [id]);
    return '';
  },
};
const BY_WORD = {
  correct(S, { first, translated }, text) {
    S.edit('Correct', (project) => change(project, 'set-caption-line', { word: first, text }));
    return translated || text;
  },
  translate(S, { first }, text) {
    const lines = [{ word: first, text }];
    S.edit('Translate', (project) => change(project, 'set-translation', { lines }));
    return text;
  },
};

for (let seed = 1; seed <= 150; seed++)
  test(`random work on captions beside a teaser, seed ${seed}`, () => {
    const random = randomFrom(seed);
    const of = (list) => list[Math.floor(random() * list.length)];
    let now = 0;
    const S = new Session(film(random), { toast() {}, setTimeout() {}, now: () => now });
    for (let step = 0; step < 4 && S.captions.length; step++) {
      now += 1e5;
      const before = S.captions;
      const { captions } = structuredClone(S.root);
      const name = of(Object.keys({ ...BY_HAND, ...BY_WORD }));
      let own = of(before);
      // Of captions that begin with the same word, an assistant means the longest.
      for (const one of BY_WORD[name] ? before : [])
        if (one.first === own.first && one.source.length > own.source.length) own = one;
      const told = (BY_HAND[name] ?? BY_WORD[name])(S, own, `typed${step} text${step}`);

      const why = `step ${step}: ${name} "${say([own])}" in ${own.clip}`;
      const off = new Set(M.wordsHere(S.project).flatMap((word) => (word.off ? word.id : [])));
      for (const { id } of S.project.clips) {
        const [was, is] = [before, S.captions].map((all) => all.filter(({ clip }) => clip === id));
        const shown = (all) => all.flatMap(({ source }) => source).filter((one) => !off.has(one));
        assert.deepEqual(shown(is), shown(was), `${why}: the words of ${id}`);
        const others = was.filter(({ source }) => !source.some((one) => own.source.includes(one)));
        for (const one of others)
          assert.ok(` ${say(is)} `.includes(` ${say([one])} `), `${why}: ${say([one])} in ${id}`);
        if (id !== own.clip) continue;
        const want = was.map((one) => (one === own ? told : say([one]))).filter(Boolean);
        assert.equal(say(is), want.join(' '), why);
      }
      if (random() < 0.7) continue;
      S.undo();
      assert.deepEqual(S.root.captions, captions, `${why}, taken back`);
    }
  });
