// Marking the part of a sequence that is exported.
import { clampNum, roundMs } from './numbers.js';
import { refuse } from './refuse.js';
import { cleanRenderRange, frameTime, layout } from './time.js';

/** Marks the start and end of the part; a side that is null keeps its mark. Answers what is stored. */
export function setRenderRange(project, inSec, outSec) {
  const length = layout(project).duration;
  const side = (given, stored) => {
    if (given === null || given === undefined) return stored ?? null;
    if (!Number.isFinite(given)) refuse('Give the time in seconds.');
    return roundMs(clampNum(given, 0, length, 0));
  };
  const old = cleanRenderRange(project.renderRange);
  let [from, to] = [side(inSec, old?.in), side(outSec, old?.out)];
  if (from !== null && to !== null && from > to) [from, to] = [to, from];
  const frame = frameTime(project);
  if ((to ?? length) - (from ?? 0) < frame - 1e-6) {
    if (to === null) from = Math.max(0, length - frame);
    else to = (from ?? 0) + frame;
    if (to !== null && to > length && length >= frame) [from, to] = [length - frame, length];
  }
  project.renderRange = cleanRenderRange({ in: from, out: to });
  if (!project.renderRange) delete project.renderRange;
  return project.renderRange ?? null;
}

/** Takes away one side ("in" or "out") or the whole range; answers what is left. */
export function clearRenderRange(project, side) {
  const { [side]: gone, ...kept } = cleanRenderRange(project.renderRange) ?? {};
  const range = side === 'in' || side === 'out' ? cleanRenderRange(kept) : null;
  if (range) project.renderRange = range;
  else delete project.renderRange;
  return range;
}
