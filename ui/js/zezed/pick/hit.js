// What a point or a box of the picture means. A candidate is what the page tells of an element (see
// `collect` in frame-client.js) with its item `it`.
import { containsPoint, encloses, touches } from './rects.js';

const UNSEEN = new Set(['audio', 'label']);
const CONTAINERS = new Set(['box', 'clip', 'shape']);
const BACKDROP = 0.95; // share of the picture in both directions
const SEEN = 0.05;
const SMALL = 0.5; // px

export const isPickedKind = ({ kind }) => !UNSEEN.has(kind);

/** Whether an item is words first of all. */
export const isTextual = ({ kind, editable }) =>
  kind === 'word' || kind === 'text' || (kind === 'clip' && editable.includes('fontSize'));

export const isBackdrop = ({ w, h }, { width, height }) =>
  w >= BACKDROP * width && h >= BACKDROP * height;

/** Whether a candidate can be seen now. Words of captions can long before and after they are spoken. */
export const isShown = ({ vis }) => vis >= SEEN;

/** What can be picked now, in the page's order; `keep` are ids that stay so although they fade in. */
export function pickables(descs, byId, canvas, keep = []) {
  const kept = new Set(keep);
  return descs
    .map((d) => ({ ...d, it: byId.get(d.id) }))
    .filter((d) => {
      if (!d.it || !isPickedKind(d.it) || d.w <= SMALL || d.h <= SMALL) return false;
      if (kept.has(d.id)) return true;
      if (!isShown(d) || isBackdrop(d, canvas)) return false;
      return d.paint || isTextual(d.it) || !!d.it.page || !CONTAINERS.has(d.it.kind);
    });
}

/** The picture, video or scene behind everything at a point, which only a plain click picks; or null. */
export function backdropHit(descs, byId, canvas, x, y) {
  return descs
    .map((d) => ({ ...d, it: byId.get(d.id) }))
    .filter((d) => d.it && (d.it.kind === 'image' || d.it.kind === 'video' || d.it.page))
    .filter((d) => isBackdrop(d, canvas) && isShown(d) && containsPoint(d, x, y))
    .reduce((top, d) => (!top || d.order > top.order ? d : top), null);
}

const area = ({ w, h }) => w * h;

/**
 * The candidate at a point, or null. `stack` are the ids under it as the page has them, the top-most
 * first; `prefer` ids that are picked already, and can be grabbed anywhere in their boxes; `pad` widens
 * every box.
 */
export function hitTest(cands, x, y, { stack = [], prefer = [], pad = 0 } = {}) {
  const inside = cands.filter((c) => containsPoint(c, x, y));
  const picked = inside.filter(({ id }) => prefer.includes(id));
  if (picked.length) return picked.reduce((a, b) => (area(b) < area(a) ? b : a));

  // A text right under the point is meant more than one beside it.
  const held = inside.some(({ it }) => isTextual(it))
    ? inside
    : cands.filter((c) => containsPoint(c, x, y, pad));
  // What the page does not list lets the pointer through, and mostly lies on top.
  const place = ({ id }) => stack.indexOf(id);
  const order = (a, b) => {
    const [at, bt] = [place(a), place(b)];
    if (at >= 0 && bt >= 0) return at - bt;
    if (at >= 0 || bt >= 0) return at - bt;
    return isTextual(b.it) - isTextual(a.it) || area(a) - area(b) || b.order - a.order;
  };
  return held.sort(order)[0] ?? null;
}

/** What a box picks, in the page's order: things that it touches, and containers that it holds whole. */
export const marqueeHits = (cands, rect) =>
  cands
    .filter((c) => {
      const holds = CONTAINERS.has(c.it.kind) && c.it.kind !== 'shape' && !isTextual(c.it);
      return holds ? encloses(rect, c) : touches(rect, c);
    })
    .sort((a, b) => a.order - b.order)
    .map(({ id }) => id);

/** The picks after `ids` came in: `mode` "set", "toggle" or "add". The last one is the main one. */
export function nextSelection(current, ids, mode) {
  const fresh = [...new Set(ids)];
  if (mode === 'set') return fresh;
  const added = fresh.filter((id) => !current.includes(id));
  if (mode === 'add') return [...current, ...added];
  return [...current.filter((id) => !fresh.includes(id)), ...added];
}
