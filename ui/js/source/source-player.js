// Which file the Source panel has open, and which part of every file is marked. It goes on while the
// panel is hidden.
import { $$ } from '../dom.js';
import { elementAt } from '../drag.js';
import { dragging } from '../tracks.js';
import { toast } from '../ui.js';
import { canMark, cleanRange, fromRecord, lengthOf, toRecord } from './media-range.js';

export const WORDS = {
  empty: '(Nothing open) Double-click a file in Project to look at it here.',
  noSimple: 'Source is in the Editing workspace. Switch to Editing to use it.',
  notShown: 'That file can not be shown in Source.',
  notReady: 'This file is not ready to play yet. Wait a moment and try again.',
  whole: 'Whole file',
  pictureNote: 'A picture is put on the timeline for 3 seconds. You can change that there.',
  dragTip:
    'Drag the picture onto the timeline to put the file there, with its sound. Only the marked range goes in.',
  markTip: 'I and O mark a part. Drag the ends of the blue band to change it.',
  clearTip: 'Use the whole file again',
};

const KINDS = ['video', 'image', 'audio'];

/** The open file and what the person chose in this page. `panel` is the one on screen, or null. */
export const source = {
  id: '',
  time: 0,
  muted: false,
  ranges: new Map(), // "project/media" → a range, or null for the whole file
  open: null, // {S, ctx}
  panel: null,
  area: false, // whether keys go to Source
};

const keyOf = (id) => `${source.open.S.id}/${id}`;
export const currentMedia = () => (source.open && source.open.S.media(source.id)) || null;

/** The marked part of a file; null for all of it. */
export function rangeOf(id) {
  const media = source.open?.S.media(id);
  if (!media) return null;
  const chosen = source.ranges.get(keyOf(id));
  return chosen === undefined ? fromRecord(media) : cleanRange(chosen, lengthOf(media));
}

/** Marks a part; it is saved with the project unless `persist` is false, as in a drag. */
export function setRange(id, range, { persist = true } = {}) {
  const { S } = source.open;
  const media = S.media(id);
  if (!media) return;
  const clean = canMark(media) ? cleanRange(range, lengthOf(media)) : null;
  source.ranges.set(keyOf(id), clean);
  if (persist && toRecord(media, clean)) S.touch();
}

/** Shows a file; a `range` marks it, null marks all of it, none keeps what was marked. */
export function openInSource(mediaId, range) {
  const { S, ctx } = source.open;
  const media = S.media(mediaId);
  if (!KINDS.includes(media?.kind)) return void toast(WORDS.notShown);
  if (!ctx.hasPanel('source')) return void toast(WORDS.noSimple);
  source.id = mediaId;
  source.time = 0;
  if (range !== undefined) setRange(mediaId, range);
  source.area = true;
  if (source.panel) source.panel.load();
  ctx.showPanel('source', true);
  source.panel?.el.focus({ preventScroll: true });
}

/** Gives a key press to Source; true when it was used. */
export function handleKey(event) {
  const { panel } = source;
  const media = currentMedia();
  if (!source.area || !panel || !media || event.metaKey || event.ctrlKey || event.altKey)
    return false;
  const put = { ',': panel.insert, '.': panel.onTop };
  const play = {
    ' ': panel.toggle,
    arrowleft: () => panel.step(-1, event.shiftKey),
    arrowright: () => panel.step(1, event.shiftKey),
    ...(!event.shiftKey && { i: () => panel.mark('in'), o: () => panel.mark('out') }),
  };
  const keys = { __proto__: null, ...put, ...(media.kind !== 'image' && play) };
  const run = keys[event.key.toLowerCase()];
  if (!run) return false;
  run();
  return true;
}

// --- A card that is dragged onto Source -----------------------------------------------------------------------

function followDrops() {
  const places = () => [...$$('.tab[data-tab="source"]'), source.panel?.el].filter(Boolean);
  return ({ detail: { phase, clientX, clientY } }) => {
    const id = dragging.media;
    const media = id && id !== source.id ? source.open.S.media(id) : null;
    const under = phase !== 'end' && media && elementAt(clientX, clientY);
    const over = !!under && KINDS.includes(media.kind) && places().some((el) => el.contains(under));
    for (const place of places()) place.classList.toggle('drop', over && phase === 'move');
    if (over && phase === 'drop') openInSource(id);
  };
}

/** Starts to listen for an open project; answers the function that ends it. */
export function initSource(S, ctx) {
  Object.assign(source, { id: '', time: 0, ranges: new Map(), open: { S, ctx }, area: false });
  const open = ({ detail }) => openInSource(detail.mediaId, detail.range);
  const drag = followDrops();
  const press = ({ target }) => {
    if (!target.closest?.('#layer, #stack')) source.area = !!source.panel?.el.contains(target);
  };
  const stops = [
    S.on('playstate', (playing) => playing && source.panel?.pause()),
    S.on('change', () => {
      if (!source.id || S.media(source.id)) return;
      source.id = '';
      source.panel?.load();
    }),
  ];
  ctx.keyHooks.add(handleKey);
  window.addEventListener('ovr-source-open', open);
  window.addEventListener('ovr-mdrag', drag);
  document.addEventListener('pointerdown', press, true);
  document.addEventListener('focusin', press, true);
  return () => {
    for (const stop of stops) stop();
    ctx.keyHooks.delete(handleKey);
    window.removeEventListener('ovr-source-open', open);
    window.removeEventListener('ovr-mdrag', drag);
    document.removeEventListener('pointerdown', press, true);
    document.removeEventListener('focusin', press, true);
    source.open = null;
  };
}
