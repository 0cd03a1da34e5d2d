// The transcript: every word of the film, to go to, correct, take out and put back.
import { drawAround } from '../away.js';
import { $, el, raf } from '../dom.js';
import { M } from '../stage-api.js';
import { hasOverlay, toast } from '../ui.js';
import { mountCaptionCard } from './caption-card.js';
import {
  groupOfWord,
  groups,
  joinWithNext,
  lockedText,
  setBigWord,
  setWordOff,
  setWordText,
  splitLineAt,
} from './caption-edit.js';
import { createLongList } from './long-list.js';
import { drawLine, typeOver } from './transcript-line.js';
import { transcriptLines, wordFinder, wordTime } from './transcript-model.js';
import { createSearch } from './transcript-search.js';

const CUT = 'This word was cut out of the video, so it has no place on the timeline.';
const DOUBLE = 500; // ms between the presses of a double click, at most

/** `kept` is what the panel remembers for as long as the page lives: {word, find, repl, frOpen}. */
export function createTranscript(S, host, { pause, playing, kept }) {
  const root = el(`
    <div class="trs">
      <div class="trs-find" hidden>
        <input class="input" type="text" aria-label="Find" placeholder="Find" autocomplete="off" spellcheck="false" />
        <input class="input" type="text" aria-label="Replace with" placeholder="Replace with" autocomplete="off" spellcheck="false" />
        <output></output><button class="btn sm" type="button">Replace all</button>
      </div>
      <div class="trs-list"></div>
      <div class="trs-bar" hidden></div>
      <div class="trs-card"></div>
    </div>`);
  host.append(root);
  const list = $('.trs-list', root);
  const bar = $('.trs-bar', root);
  const card = mountCaptionCard(S, $('.trs-card', root), () => kept.word);
  const search = createSearch(S, $('.trs-find', root), { kept, changed: () => mark() });
  const nodes = new Map(); // word id to its button
  let finder = () => null;
  let now; // the id of the word at the playhead
  let ending = null; // the last line
  let fixed = null; // the word in whose place somebody types
  let deletes = false; // whether Delete means the picked word
  let typing = null; // ends the correction of a word

  const words = () => M.wordsHere(S.project);
  const wordById = (id) => words().find((word) => word.id === id) ?? null;
  const timeOf = (word) => wordTime(word, (media, t) => M.sourceToTimeline(S.project, media, t));

  // --- Drawing -----------------------------------------------------------------------------------

  const keyOf = (line) =>
    JSON.stringify([
      line.group?.id,
      line.group?.start ?? timeOf(line.words[0]),
      line === ending,
      ...line.words.map((w) => [w.id, w.text, w.off, w.key, timeOf(w) === null]),
    ]);

  const lines = createLongList(list, {
    keyOf,
    draw: (line) => drawLine(line, { timeOf, nodes, isLast: line === ending }),
    changed: mark,
  });

  function draw() {
    if (typing) return; // what is being typed stays; its end draws
    const all = transcriptLines(S.project, groups(S));
    ending = all.at(-1);
    lines.set(all);
    finder = wordFinder(words(), groups(S));
    follow();
    paintBar();
    search.paint();
    card.refresh();
  }

  /** Marks the words that are in the page. */
  function mark() {
    const [picked] = S.selection.filter(({ type }) => type === 'caption');
    const group = picked && groups(S).find(({ id }) => id === picked.id);
    const ing = new Set(group?.source);
    for (const [id, node] of nodes) {
      // The panel itself may not stand in the page yet.
      if (!list.contains(node)) {
        if (node !== fixed) nodes.delete(id);
        continue;
      }
      node.classList.toggle('ing', ing.has(id));
      node.classList.toggle('sel', id === kept.word);
      node.classList.toggle('hit', search.hits.has(id));
      node.classList.toggle('now', id === now);
    }
  }

  function show(id) {
    lines.reveal((line) => line.words.some((word) => word.id === id));
    nodes.get(id)?.scrollIntoView({ block: 'nearest' });
  }

  function follow() {
    const t = S.time;
    const id = finder(M.timelineToSource(S.project, t), t)?.id;
    if (id === now) return;
    nodes.get(now)?.classList.remove('now');
    nodes.get(id)?.classList.add('now');
    now = id;
    // Whoever reads or corrects elsewhere is left alone.
    if (id && playing?.()) show(id);
  }
  const followSoon = raf(follow);

  // --- The picked word -----------------------------------------------------------------------------

  function pick(id) {
    const word = wordById(id);
    if (!word) return;
    kept.word = id;
    deletes = true;
    pause?.();
    const t = timeOf(word);
    const group = groupOfWord(S, id);
    if (t === null) toast(CUT);
    else S.seekStart(group ? M.captionReadable(S.project, group, id) : t);
    const alone = S.selection.length === 1 && S.isSelected('caption', group?.id);
    if (group && !alone && !lockedText(S, group)) S.select('caption', group.id);
    mark();
    paintBar();
    card.refresh();
    show(id); // what belongs to the word takes room from the list
  }

  const ACTIONS = {
    off: (word) => setWordOff(S, word.id, !word.off),
    fix: (word) => fix(word.id),
    split: (word) => splitLineAt(S, word.id) && pick(word.id), // the new caption is the picked one
    big: (word) => setBigWord(S, word.id, !word.key),
  };

  function paintBar() {
    const word = wordById(kept.word);
    bar.hidden = !word;
    if (!word) return;
    const gone = word.off || timeOf(word) === null;
    const first = groupOfWord(S, word.id)?.source[0] === word.id;
    const rows = [
      ['off', word.off ? 'Put back' : 'Remove word', false],
      ['fix', 'Fix spelling', false],
      ['split', 'New line here', first || gone],
      ['big', 'Big word', gone],
    ];
    bar.innerHTML = `<b></b>${rows
      .map(
        ([id, label, off]) =>
          `<button class="btn sm" type="button" data-act="${id}" ${off ? 'disabled' : ''}>${label}</button>`,
      )
      .join('')}`;
    bar.firstElementChild.textContent = word.text;
    $('[data-act="big"]', bar).setAttribute('aria-pressed', String(!!word.key));
  }

  /** The word becomes a box to type in. */
  function fix(id) {
    typing?.();
    const node = nodes.get(id);
    if (!node) return;
    fixed = node;
    const key = Symbol(id);
    typing = typeOver(node, {
      write: (text) => setWordText(S, id, text, key),
      done() {
        typing = fixed = null;
        draw();
        show(id); // the caption has another id now, and its card went and came back
      },
    });
  }

  // --- Presses and keys --------------------------------------------------------------------------------

  // The first press of a double click makes room for what belongs to the word. Near the end of the
  // list the second one then falls on that, "Remove caption" among it, and still means the word.
  let pressed = null; // {id, at, x, y}
  root.addEventListener(
    'click',
    (event) => {
      const { target, timeStamp: at, clientX: x, clientY: y } = event;
      const first = pressed;
      const id = target.closest('.w')?.dataset.w;
      pressed = id ? { id, at, x, y } : null;
      if (!first || first.id === id || at - first.at > DOUBLE) return;
      if (Math.hypot(x - first.x, y - first.y) > 4) return;
      event.preventDefault();
      event.stopPropagation();
      pressed = null;
      fix(first.id);
    },
    true,
  );
  root.addEventListener('click', ({ target }) => {
    const join = target.closest('[data-join]');
    const word = target.closest('.w');
    const act = target.closest('[data-act]');
    if (join) {
      const group = groups(S).find(({ id }) => id === join.dataset.join);
      if (group) joinWithNext(S, group);
    } else if (word) pick(word.dataset.w);
    else if (act && wordById(kept.word)) {
      const { id } = wordById(kept.word);
      ACTIONS[act.dataset.act](wordById(id));
      show(id);
    }
  });
  list.addEventListener('dblclick', ({ target }) => {
    const word = pressed && target.closest('.w');
    if (word) fix(word.dataset.w);
  });
  const leave = ({ target }) => {
    if (!root.contains(target)) deletes = false;
  };
  const key = (event) => {
    const plain = !event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey;
    const field = event.target.closest?.('input, textarea, select, [contenteditable]');
    if (!deletes || !plain || field || hasOverlay()) return;
    if (event.key !== 'Delete' && event.key !== 'Backspace') return;
    const word = wordById(kept.word);
    if (!word) return;
    event.preventDefault();
    event.stopPropagation();
    if (!word.off) setWordOff(S, word.id, true);
  };
  // Pressed or reached by Tab: from there on Delete means what is picked there.
  const LEAVING = ['pointerdown', 'focusin'];
  for (const name of LEAVING) document.addEventListener(name, leave, true);
  document.addEventListener('keydown', key, true);

  function selected() {
    const [picked] = S.selection;
    const group = picked?.type === 'caption' && groups(S).find(({ id }) => id === picked.id);
    if (group && !group.source.includes(kept.word)) kept.word = '';
    mark();
    paintBar();
    card.refresh();
    if (group && !list.contains(document.activeElement)) show(group.source[0]);
  }
  const ends = [
    S.on('change', ({ live, src, external } = {}) => {
      const id = external && fixed?.dataset.w;
      if (id) drawAround(typing, () => fix(id));
      if (!live && src !== 'capmove') draw();
    }),
    S.on('select', selected),
    ...['time', 'seek'].map((name) => S.on(name, followSoon)),
  ];
  draw();
  show(now); // also where another sequence was left
  return {
    draw,
    toggleFind: search.toggle,
    destroy() {
      typing?.();
      ends.forEach((end) => end());
      followSoon.cancel();
      card.destroy();
      lines.destroy();
      for (const name of LEAVING) document.removeEventListener(name, leave, true);
      document.removeEventListener('keydown', key, true);
      root.remove();
    },
  };
}
