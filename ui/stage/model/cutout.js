// See-through copies: which one an item with Remove background needs, and which one it draws.
import { itemLength } from '../keyframes.js';
import { normalizeCutout } from './clean-members.js';
import { findMedia } from './items.js';
import { speedOf } from './time.js';

const SLACK = 1e-6;
const COPY = /^cut-(person|subject)-(?:\d{1,9}-\d{1,9}-)?e-?\d{1,2}f\d{1,2}\.(mov|png)$/;

/** The file name of a see-through copy of that kind of media; nothing else becomes a path. */
export const isCutoutFile = (file, mediaKind) =>
  typeof file === 'string' && COPY.exec(file)?.[2] === (mediaKind === 'image' ? 'png' : 'mov');

/** The edge and softness of a cut-out as they stand in its copy's name, such as "e-3f2". */
export function cutoutLook(cutout) {
  const { edge = 0, feather = 0 } = normalizeCutout(cutout) ?? {};
  return `e${Math.round(edge * 10)}f${Math.round(feather * 10)}`;
}

/** The source seconds that an item plays, as [from, to]. */
function played(item) {
  const from = Math.max(0, item.in || 0);
  return [from, item.out ?? from + itemLength(item) * speedOf(item)];
}

/** The whole source seconds that a video item needs as a see-through copy: [from, to]. */
export function cutoutRange(item, media) {
  const [a, b] = played(item);
  const end = media?.duration > 0 ? Math.ceil(media.duration - SLACK) : Infinity;
  const to = Math.min(Math.ceil(b - SLACK), end);
  const from = Math.max(0, Math.min(Math.floor(a + SLACK), to - 1));
  return [from, Math.max(to, from + 1)];
}

/** Whether Remove background is on for an item that can have it; answers its media, else null. */
export function cutoutMedia(project, item) {
  if (!item.cutout || item.cutout.on === false || item.nest || item.reverse) return null;
  const media = findMedia(project, item.media);
  return media?.kind === 'video' || media?.kind === 'image' ? media : null;
}

const steps = (look) => /^e(-?\d+)f(-?\d+)$/.exec(look)?.slice(1).map(Number);

// How far a copy's look is from the wanted one: 0 for the very same.
function distance(look, wanted) {
  if (look === wanted) return 0;
  const [a, b] = [steps(look), steps(wanted)];
  return 1 + (a && b ? Math.abs(a[0] - b[0]) + Math.abs(a[1] - b[1]) : 99);
}

/**
 * The see-through copy that an item draws: {file, from, to, look, exact}, or null. While a new edge
 * is being made, the preview shows the nearest one that is ready; the film waits for the exact one.
 */
export function cutoutCopy(project, item) {
  const media = cutoutMedia(project, item);
  const cutout = media && normalizeCutout(item.cutout);
  const made = cutout && media.cutouts?.[cutout.kind];
  if (!Array.isArray(made)) return null;
  const wanted = cutoutLook(cutout);
  const video = media.kind === 'video';
  const [a, b] = played(item);
  let best = null;
  for (const entry of made) {
    if (!isCutoutFile(entry?.file, media.kind)) continue;
    const from = video ? Number(entry.from) || 0 : 0;
    const to = video ? Number(entry.to) || 0 : 0;
    if (video && (from > a + SLACK || to < b - SLACK)) continue;
    const off = distance(entry.look, wanted);
    if (off && media.cutoutsExport) continue;
    const order = best
      ? off - best.off || to - from - (best.to - best.from) || from - best.from
      : -1;
    if (order < 0) best = { off, file: entry.file, from, to, look: entry.look };
  }
  if (!best) return null;
  const { off, ...copy } = best;
  return { ...copy, exact: off === 0 };
}
