// Where a film is black although it has pictures: told before an export, and when gaps are closed.
import { eachItem } from '../../stage/model/items.js';
import { mainTrack } from '../../stage/model/layers.js';
import { frameTime } from '../../stage/model/time.js';
import { clock } from '../format.js';
import { isSpoken } from '../sounds/spoken.js';
import { M } from '../stage-api.js';
import { isGround } from './ground.js';

const PICTURES = ['clip', 'overlay', 'comp', 'title', 'shape'];

const SHORT = 1; // seconds; a title over black is meant, a flash of black behind it is not

/**
 * The stretches of a film in which nothing is seen, and the short ones in which something stands before
 * nothing: [{start, end}].
 */
export function blackStretches(project) {
  const { clips, duration } = M.layout(project);
  const hidden = new Set((project.tracks ?? []).filter((t) => t.hidden).map((t) => t.id));
  const main = mainTrack(project, 'video')?.id;
  const starts = new Map(clips.map(({ clip, start, end }) => [clip.id, { start, end }]));
  const seen = [...eachItem(project, PICTURES)]
    .filter(({ type, item }) => !item.disabled && !hidden.has(type === 'clip' ? main : item.track))
    .map(({ type, item }) => ({
      ground: isGround(type, item),
      ...(starts.get(item.id) ?? { start: item.start, end: item.start + item.duration }),
    }))
    .sort((a, b) => a.start - b.start);
  const without = (spans) => {
    const holes = [];
    let end = 0;
    for (const span of [...spans, { start: duration, end: duration }]) {
      if (span.start - end > 0.75 * frameTime(project)) holes.push({ start: end, end: span.start });
      end = Math.max(end, span.end);
    }
    return spans.length ? holes : [];
  };
  const black = without(seen);
  const flashes = without(seen.filter(({ ground }) => ground)).filter(
    ({ start, end }) =>
      end - start < SHORT && !black.some((one) => one.start < end && one.end > start),
  );
  return [...black, ...flashes].sort((a, b) => a.start - b.start);
}

/**
 * The sounds {ids, from} that go on behind the last picture, so that the film ends black, and that may end
 * with it; null when there are none, when something begins only there, or when it is spoken.
 */
export function lateSounds(project) {
  const last = blackStretches(project).at(-1);
  if (!last || last.end < M.layout(project).duration) return null;
  const late = [...eachItem(project, ['sound'])]
    .map(({ item }) => item)
    .filter(({ start, duration }) => start + duration > last.start + frameTime(project));
  const mayEnd = ({ start, media }) => start < last.start && !isSpoken({ id: media });
  return late.length && late.every(mayEnd)
    ? { ids: late.map(({ id }) => id), from: last.start }
    : null;
}

/** Where a film is black although it has pictures, or "". */
export function blackNote(project) {
  const [first, ...more] = blackStretches(project);
  if (!first) return '';
  const seconds = Math.max(0.1, Math.round(10 * (first.end - first.start)) / 10);
  const times = more.length ? `${more.length + 1} times, first` : '';
  const why = !more.length && lateSounds(project) ? ', where only sound goes on' : '';
  return ['The picture is black', times, `at ${clock(first.start)} for ${seconds} s${why}.`]
    .filter(Boolean)
    .join(' ');
}
