// Where a caption that a person types goes: never over one that is there already.
import { captionGroups } from './captions.js';
import { meet, moveCaptions, setCaptionLine } from './captions-edit.js';
import { captionGeometry } from './captions-layout.js';
import { captionSettings } from './captions-settings.js';
import { captionStyleOf } from './captions-styles.js';
import { addTrack } from './layer-edit.js';
import { homeCaptionTrack, layersOf, trackLockReason } from './layers.js';
import { EDGE_TOL } from './limits.js';
import { roundMs } from './numbers.js';
import { laidEnd, mainLayout } from './time.js';

const LINE = 1.4; // of the size of the letters
const TOP = 0.06;

const sameTime = ({ words: a }, { words: b }) =>
  a[0].start < b.at(-1).end - 0.001 && b[0].start < a.at(-1).end - 0.001;

/** Whether both are seen, said or typed for the same time; on one layer the later one would win. */
export const collide = (a, b) => sameTime(a, b) || meet(a, b);

/** How far apart the middles of two captions stand at least, as a part of the frame's height. */
function stepBetween(project, a, b) {
  const settings = captionSettings(project);
  const { width, height } = project.canvas;
  const { base } = captionGeometry(captionStyleOf(settings.style), { settings, width, height });
  return ((a.lines.length + b.lines.length) / 2) * LINE * (base / height);
}

/** Where a caption stands above others, or below them when there is no room. */
function besides(project, own, others) {
  const steps = others.map((one) => [one.y, stepBetween(project, own, one)]);
  const above = Math.min(...steps.map(([y, step]) => y - step));
  const y = above >= TOP ? above : Math.max(...steps.map(([at, step]) => at + step));
  return Math.round(y * 1000) / 1000;
}

/** Where the film ends for a caption that begins at `t`: with its footage, or with what goes on behind that. */
function endFor(project, t) {
  const { mainEnd } = mainLayout(project);
  return t <= mainEnd + EDGE_TOL ? mainEnd : Math.max(mainEnd, laidEnd(project));
}

/**
 * Adds the words of one typed caption, where it can be seen and read: beside others that show at the same time,
 * and on a layer that shows. One that would end after the film begins earlier; behind that, captions go on.
 */
export function addTypedCaption(project, words) {
  const { start } = words[0];
  const end = endFor(project, start);
  const late = words.at(-1).end - end;
  const back = start <= end + EDGE_TOL && late > 0 ? Math.min(late, start) : 0;
  for (const word of words)
    for (const side of ['start', 'end']) word[side] = roundMs(word[side] - back);
  project.captions.words.push(...words);
  project.captions.enabled = true;
  besideOthers(project, words[0].id);
}

/** Puts a caption, named by a word of it, where no other one shows at the same time, and on a layer that shows. */
export function besideOthers(project, wordId) {
  const find = () => {
    const groups = captionGroups(project);
    const own = groups.find((group) => group.source.includes(wordId));
    return { own, others: groups.filter((one) => one !== own && shown(one) && collide(own, one)) };
  };
  const layers = layersOf(project).filter(({ kind }) => kind === 'captions');
  const shown = ({ track }) => !layers.find(({ id }) => id === track)?.hidden;
  const { own, others } = find();
  const taken = new Set(others.map(({ track }) => track));
  let made = null;
  if (taken.has(own.track) || !shown(own)) {
    const free = layers.find(
      ({ id, hidden }) => !hidden && !taken.has(id) && !trackLockReason(project, id),
    );
    if (!free) made = addTrack(project, 'captions', { before: homeCaptionTrack(project)?.id });
    moveCaptions(project, wordId, (free ?? made).id);
  }
  const now = find().own;
  const across = others.some(
    (one) => Math.abs(now.y - one.y) < stepBetween(project, now, one) - 0.001,
  );
  if (!across) return;
  const y = besides(project, now, others);
  if (made) made.y = y;
  else setCaptionLine(project, wordId, { y });
}
