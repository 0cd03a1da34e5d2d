// The transcript: every word of the film, to go to, correct, take out and put back.
import { ic } from '../../icons/icons.js';
import { $, $$, el, esc, raf } from '../dom.js';
import { clock } from '../format.js';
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
import {
  findWords,
  replaceInWords,
  transcriptLines,
  wordFinder,
  wordTime,
} from './transcript-model.js';

const CUT = 'This word was cut out of the video, so it has no place on the timeline.';
const LOOKS = ['capset', 'capstyle', 'capmove'];

/** `kept` is what the panel remembers for as long as the page lives: {word, find, repl, frOpen}. */
export function createTranscript(S, host, { pause, kept }) {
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
  const found = $('.trs-find', root);
  const card = mountCaptionCard(S, $('.trs-card', root));
  const nodes = new Map(); // word id to its button
  const drawn = new Map(); // line id to {key, element}
  let finder = () => null;
  let now = null; // the word at the playhead
  let deletes = false; // whether Delete means the picked word

  const words = () => S.project.captions.words;
  const wordById = (id) => words().find((word) => word.id === id) ?? null;
  const timeOf = (word) => wordTime(word, (media, t) => M.sourceToTimeline(S.project, media, t));

  // --- Drawing -----------------------------------------------------------------------------------

  const lineKey = (line, last) =>
    JSON.stringify([line.group?.start, last, line.words.map((w) => [w.id, w.text, w.off, w.key])]);

  function drawLine(line, last) {
    const start = timeOf(line.words[0]);
    const element = el('<div class="trs-line"><time></time><p></p></div>');
    element.firstElementChild.textContent = start === null ? 'cut' : clock(start);
    const text = element.lastElementChild;
    for (const word of line.words) {
      const button = document.createElement('button');
      button.type = 'button';
      button.className = 'w';
      button.dataset.w = word.id;
      button.textContent = word.text;
      button.classList.toggle('off', !!word.off);
      button.classList.toggle('cut', start === null || timeOf(word) === null);
      button.classList.toggle('keyw', !!word.key);
      nodes.set(word.id, button);
      text.append(button, ' ');
    }
    if (line.group && !last) {
      const join = el(
        `<button class="ib trs-join" type="button" title="Join with the next line" aria-label="Join with the next line">${ic('link', 13)}</button>`,
      );
      join.dataset.join = line.group.id;
      element.append(join);
    }
    return element;
  }

  /** Only lines that changed are drawn again: an hour of speech has thousands. */
  function draw() {
    const captions = groups(S);
    const lines = transcriptLines(S.project, captions);
    const same = drawn.size === lines.length;
    const fresh = new Map();
    lines.forEach((line, i) => {
      const last = i === lines.length - 1;
      const key = lineKey(line, last);
      const before = drawn.get(line.id);
      fresh.set(line.id, before?.key === key ? before : { key, element: drawLine(line, last) });
    });
    const elements = [...fresh.values()].map(({ element }) => element);
    if (same && [...drawn.keys()].every((id, i) => id === lines[i].id)) {
      for (const [id, { element }] of fresh)
        if (drawn.get(id).element !== element) drawn.get(id).element.replaceWith(element);
    } else {
      const top = list.scrollTop;
      list.replaceChildren(...elements);
      list.scrollTop = top;
    }
    drawn.clear();
    for (const [id, entry] of fresh) drawn.set(id, entry);
    for (const id of nodes.keys()) if (!nodes.get(id).isConnected) nodes.delete(id);
    finder = wordFinder(words());
    now = null;
    mark();
    follow();
    paintBar();
    paintFound();
    card.refresh();
  }

  function mark() {
    for (const node of $$('.w.ing, .w.sel', list)) node.classList.remove('ing', 'sel');
    const [picked] = S.selection.filter(({ type }) => type === 'caption');
    const group = picked && groups(S).find(({ id }) => id === picked.id);
    for (const id of group?.source ?? []) nodes.get(id)?.classList.add('ing');
    nodes.get(kept.word)?.classList.add('sel');
  }

  function follow() {
    const t = S.time;
    const word = finder(M.timelineToSource(S.project, t), t);
    if (word?.id === now?.dataset.w) return;
    now?.classList.remove('now');
    now = nodes.get(word?.id) ?? null;
    now?.classList.add('now');
    // Whoever reads or corrects elsewhere is left alone.
    if (now && S.playing) now.scrollIntoView({ block: 'nearest' });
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
    if (t === null) toast(CUT);
    else S.seek(t);
    const group = groupOfWord(S, id);
    const alone = S.selection.length === 1 && S.isSelected('caption', group?.id);
    if (group && !alone && !lockedText(S, group)) S.select('caption', group.id);
    mark();
    paintBar();
    card.refresh();
  }

  const ACTIONS = {
    off: (word) => setWordOff(S, word.id, !word.off),
    fix: (word) => fix(word.id),
    split: (word) => splitLineAt(S, word.id),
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
    const node = nodes.get(id);
    if (!node) return;
    const input = el(
      '<input class="input trs-fix" type="text" aria-label="Word" spellcheck="false" />',
    );
    input.value = node.textContent;
    const fit = () => (input.style.width = `${Math.max(4, input.value.length + 2)}ch`);
    fit();
    node.replaceWith(input);
    input.select();
    let open = true;
    const done = (save) => {
      if (!open) return;
      open = false;
      const text = input.value.trim().toWellFormed();
      input.replaceWith(node);
      if (save && text && text !== node.textContent) setWordText(S, id, text, false);
    };
    input.addEventListener('input', fit);
    input.addEventListener('blur', () => done(true));
    input.addEventListener('keydown', (event) => {
      event.stopPropagation();
      if (event.isComposing || !['Enter', 'Escape'].includes(event.key)) return;
      event.preventDefault();
      done(event.key === 'Enter');
    });
  }

  // --- Find and replace ------------------------------------------------------------------------------

  const [find, by, count, all] = found.children;
  function paintFound() {
    found.hidden = !kept.frOpen;
    const hits = findWords(kept.frOpen ? words() : [], find.value);
    for (const node of $$('.w.hit', list)) node.classList.remove('hit');
    for (const id of hits.ids) nodes.get(id)?.classList.add('hit');
    count.textContent = find.value.trim()
      ? `${hits.count} ${hits.count === 1 ? 'match' : 'matches'}`
      : '';
  }
  function replaceAll() {
    const locked = lockedText(S);
    if (locked) return toast(locked);
    const text = find.value;
    if (!findWords(words(), text).count) return toast('Nothing to replace.', { timeout: 2600 });
    let changed = 0;
    S.edit(
      'Replace words',
      (project) =>
        (changed = replaceInWords(project.captions.words, text, by.value.toWellFormed())),
      { src: 'captions' },
    );
    const what = changed === 1 ? 'word' : 'words';
    toast(`Replaced in ${changed} ${what}. You can undo it.`, { timeout: 2600 });
    find.value = by.value = kept.find = kept.repl = '';
    return paintFound();
  }
  find.value = kept.find;
  by.value = kept.repl;
  found.addEventListener('input', () => {
    kept.find = find.value;
    kept.repl = by.value;
    paintFound();
  });
  found.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter' || event.isComposing) return;
    event.preventDefault();
    replaceAll();
  });
  all.addEventListener('click', replaceAll);

  // --- Presses and keys --------------------------------------------------------------------------------

  root.addEventListener('click', ({ target }) => {
    const join = target.closest('[data-join]');
    const word = target.closest('.w');
    const act = target.closest('[data-act]');
    if (join) {
      const group = groups(S).find(({ id }) => id === join.dataset.join);
      if (group) joinWithNext(S, group);
    } else if (word) pick(word.dataset.w);
    else if (act && wordById(kept.word)) ACTIONS[act.dataset.act](wordById(kept.word));
  });
  list.addEventListener('dblclick', ({ target }) => {
    const word = target.closest('.w');
    if (word) fix(word.dataset.w);
  });
  const press = ({ target }) => {
    if (!root.contains(target)) deletes = false;
  };
  const key = (event) => {
    const plain = !event.ctrlKey && !event.metaKey && !event.altKey && !event.shiftKey;
    const typing = event.target.closest?.('input, textarea, [contenteditable]');
    if (!deletes || !plain || typing || hasOverlay()) return;
    if (event.key !== 'Delete' && event.key !== 'Backspace') return;
    const word = wordById(kept.word);
    if (!word) return;
    event.preventDefault();
    event.stopPropagation();
    if (!word.off) setWordOff(S, word.id, true);
  };
  document.addEventListener('pointerdown', press, true);
  document.addEventListener('keydown', key, true);

  function selected() {
    const [picked] = S.selection;
    const group = picked?.type === 'caption' && groups(S).find(({ id }) => id === picked.id);
    if (group && !group.source.includes(kept.word)) kept.word = '';
    mark();
    paintBar();
    card.refresh();
    const first = group && nodes.get(group.source[0]);
    if (first && !list.contains(document.activeElement)) first.scrollIntoView({ block: 'nearest' });
  }
  const ends = [
    S.on('change', ({ live, src } = {}) => {
      // What only changes the look of captions leaves their words alone.
      if (!live && !LOOKS.includes(src)) draw();
    }),
    S.on('select', selected),
    ...['time', 'seek'].map((name) => S.on(name, followSoon)),
  ];
  draw();
  return {
    draw,
    toggleFind() {
      kept.frOpen = !kept.frOpen;
      paintFound();
      if (kept.frOpen) find.focus();
    },
    destroy() {
      ends.forEach((end) => end());
      followSoon.cancel();
      card.destroy();
      document.removeEventListener('pointerdown', press, true);
      document.removeEventListener('keydown', key, true);
      root.remove();
    },
  };
}
