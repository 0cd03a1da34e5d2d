// The rows of the timeline: one for every layer on show, with its height and colour. No page needed.
import { shownTracks } from '../captions/captions-gate.js';
import { clamp } from '../dom.js';
import { MAX_H, MIN_H, defaultRowHeight } from '../tracks.js';

/** Height of the line of one keyframed property under an opened item. */
export const KROW = 15;
const STRETCH = 110; // px that the main video row may grow by in a high panel

const COLORS = {
  text: '#E0A93B',
  captions: '#D8C46A',
  video: '#C583D6',
  audio: '#5CC98B',
  'main video': '#4C93F5',
  'main audio': '#47B8A6',
};

export const rowColor = ({ kind, main }) => COLORS[`${main ? 'main ' : ''}${kind}`] ?? '#8A93A3';

export const rowHeight = (track, compact) =>
  track.height ? clamp(track.height, MIN_H, MAX_H) : defaultRowHeight(track, compact);

/**
 * [{track, id, color, y, h, lines}], top to bottom; `h` is the height of the items, `lines` that of the
 * opened keyframe lines below. `room`: the height that the panel has for them.
 */
export function timelineRows(project, { captions, compact, editing, room = 0, linesOn }) {
  const tracks = shownTracks(project, captions);
  const rows = tracks.map((track) => ({
    track,
    id: track.id,
    color: rowColor(track),
    h: rowHeight(track, compact),
    lines: (linesOn?.(track.id) ?? 0) * KROW,
  }));
  const main = rows.find(({ track }) => track.main && track.kind === 'video');
  if (editing && main && !main.track.height) {
    const used = rows.reduce((sum, row) => sum + row.h + row.lines, 0);
    main.h += clamp(Math.floor(room - used), 0, STRETCH);
  }
  let y = 0;
  for (const row of rows) {
    row.y = y;
    y += row.h + row.lines;
  }
  return rows;
}

export const rowsHeight = (rows) => {
  const last = rows.at(-1);
  return last ? last.y + last.h + last.lines : 0;
};

const EDGE = 4;

/** The "New layer" strip for a kind at `y`: {ref, side: "before" | "after", y} or null. */
export function newLayerAt(rows, y, kind) {
  const own = rows.filter(({ track }) => track.kind === kind);
  if (!own.length) return null;
  const strip = (row, side) => ({
    ref: row.id,
    side,
    y: side === 'before' ? row.y : row.y + row.h + row.lines,
  });
  const [first, last] = [own[0], own.at(-1)];
  if (first === rows[0] && y < EDGE) return strip(first, 'before');
  if (last === rows.at(-1) && y > last.y + last.h + last.lines - EDGE) return strip(last, 'after');
  for (const row of own) {
    if (Math.abs(y - row.y) <= EDGE) return strip(row, 'before');
    if (Math.abs(y - (row.y + row.h + row.lines)) <= EDGE) return strip(row, 'after');
  }
  return null;
}
