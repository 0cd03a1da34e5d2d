// Curves of one's own on a keyframe: trying one in the player, and drawing one.
import { isSameTime } from '../../stage/model/frames.js';
import { LIST, K, findItem, span } from '../items/item-api.js';
import { pointAnchor } from '../ui/point-menu.js';
import { openEaseEditor } from './ease-editor.js';
import { curveFor, easeLabel } from './ease-model.js';
import { savedCurves } from './ease-store.js';
import { NO_NEXT_HINT, nextKeyOf, stopTry, trialProject, tryEase } from './ease-try.js';

/**
 * Plays the way from a key {type, id, props, t} to the next with an ease. Answers true, false while the
 * player is busy, or why there is nothing to see.
 */
export function tryKey(S, { type, id, props, t }, ease, label, alive) {
  const item = findItem(S.project, type, id);
  const next = props.map((prop) => nextKeyOf(item, prop, t)).filter(Boolean);
  if (!next.length) return NO_NEXT_HINT;
  const { start } = span(S, type, item);
  const project = trialProject(S.project, LIST[type], id, props, t, ease);
  const to = start + Math.min(...next.map((key) => key.t));
  return tryEase(S, { project, from: start + t, to, label: `Trying “${label}”`, alive });
}

const easeOf = (S, { type, id, props, t }) => {
  const item = findItem(S.project, type, id);
  const keys = props.flatMap((prop) => item?.keys?.[prop] ?? []);
  return keys.find((key) => isSameTime(key.t, t))?.ease ?? 'linear';
};

/** Opens the panel that draws a curve for a key; `use(ease)` puts it there. */
export function drawCurve(S, key, anchor, use) {
  const start = easeOf(S, key);
  return openEaseEditor({
    anchor,
    start,
    startLabel: easeLabel(start, savedCurves()),
    onUse: use,
    tryRun: (ease, label) => tryKey(S, key, ease, label),
    stopTry: () => stopTry(S),
  });
}

/** Rows for the menu of a keyframe on the timeline, which may stand for several properties. */
export function curveRows(S, { type, id, t, x, y, ease }) {
  const item = findItem(S.project, type, id);
  const at = ([, keys]) => keys.some((key) => isSameTime(key.t, t));
  const props = Object.entries(item?.keys ?? {})
    .filter(at)
    .map(([prop]) => prop);
  const key = { type, id, props, t };
  const now = K.easeKey(easeOf(S, key));
  const curves = savedCurves();
  const own = now.startsWith('curve:') && !curves.some((curve) => K.easeKey(curve) === now);
  return [
    ...(curves.length ? [{ title: 'My curves' }] : []),
    ...curves.map((curve) => ({
      label: curve.name,
      checked: K.easeKey(curve) === now,
      run: () => ease(curveFor(curve)),
    })),
    { label: 'Custom…', checked: own, run: () => drawCurve(S, key, pointAnchor(x, y), ease) },
  ];
}
