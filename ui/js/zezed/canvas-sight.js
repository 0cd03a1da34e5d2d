// What lies where on the picture of a composition, as its page tells.
import {
  backdropHit,
  hitTest,
  isBackdrop,
  isPickedKind,
  isTextual,
  pickables,
  pictureDist,
  toPicture,
} from './zezed-pick.js';

const FRESH = 350; // ms that a measure of the whole picture serves the pointer
const PAD = 3; // px that every box is wider for the pointer

/**
 * `o` as for the layer (zezed-canvas.js). Answers
 * - `collect(items)`: what the page tells of them; `measure(fresh)`: of all that can be picked;
 * - `candidates(descs)`: those that can be picked now;
 * - `look(event, {fresh, picked})`: {found, top, descs, cands, point}, what is under the pointer; null while
 *   there is no picture. `lastHit` is the id of the last one found;
 * - `behind(looked)`: what fills the picture there, or null;
 * - `touch()`: measures anew the next time.
 */
export function createSight(o) {
  const { comp, frame, frameMap } = o;
  let known = { at: -Infinity, descs: [] }; // everything on the picture
  let lastHit = null;

  const collect = (items) =>
    frame.collect(
      items.map(({ id }) => id),
      items.filter(isTextual).map(({ id }) => id),
    );

  async function measure(fresh = true) {
    if (fresh || performance.now() - known.at > FRESH) {
      const descs = await collect(comp.items.filter(isPickedKind));
      known = { at: performance.now(), descs };
    }
    return known.descs;
  }
  const candidates = (descs) => pickables(descs, comp.byId, comp.canvas, comp.sels);

  async function look({ clientX, clientY }, { fresh = true, picked = true } = {}) {
    const map = frameMap();
    if (!map || !o.ready()) return null;
    const point = toPicture(map, clientX, clientY);
    const ids = comp.items.map(({ id }) => id);
    const [descs, stack] = await Promise.all([measure(fresh), frame.stack(point.x, point.y, ids)]);
    // Another page came into its place and will not answer: what is picked stays.
    if (!descs.length && comp.items.some(isPickedKind)) return null;
    const cands = candidates(descs);
    // What is picked is grabbed anywhere in its box, but not through everything that stands before it.
    const held = (d) => picked && comp.isSelected(d.id) && !isBackdrop(d, comp.canvas);
    const prefer = cands.filter(held).map(({ id }) => id);
    const pad = pictureDist(map, PAD);
    const found = hitTest(cands, point.x, point.y, { stack, prefer, pad });
    const top = prefer.length ? hitTest(cands, point.x, point.y, { stack, pad }) : found;
    lastHit = found?.id ?? null;
    return { found, top, descs, cands, point };
  }

  return {
    behind: ({ descs, point: { x, y } }) => backdropHit(descs, comp.byId, comp.canvas, x, y),
    collect,
    measure,
    candidates,
    look,
    touch: () => (known.at = -Infinity),
    get lastHit() {
      return lastHit;
    },
  };
}
