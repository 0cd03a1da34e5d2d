// Problems of layers and of how items lie on them, of groups, links and markers.
import { TRACK } from '../model/catalog.js';
import { ITEM, ITEM_TYPES } from '../model/items.js';
import { TRACK_HEIGHT_MAX, TRACK_HEIGHT_MIN } from '../model/limits.js';
import { isPlain } from '../model/numbers.js';
import { overlaps } from '../model/sounds.js';
import { given, isNumber, LABELS, placeOf, report, written, writtenItems } from './report.js';

export function tieProblems(raw) {
  const { problems, add } = report();
  for (const [tie, name] of [
    ['group', 'Group'],
    ['link', 'Link'],
  ]) {
    const count = new Map();
    for (const { item } of writtenItems(raw, ITEM_TYPES))
      if (item[tie]) count.set(item[tie], (count.get(item[tie]) ?? 0) + 1);
    for (const [id, members] of count)
      add.when(members === 1, `${tie}s`, `${name} "${id}" has only one item.`);
  }
  return problems;
}

export function markerProblems(raw) {
  const { problems, add } = report();
  for (const { item, where } of written(raw, 'markers'))
    add.when(!item.id || !isNumber(item.t, 0), where, 'Marker has no proper id or time.');
  return problems;
}

// ---- layers ---------------------------------------------------------------------------------

const SWITCHES = ['hidden', 'muted', 'solo'];

function checkTrack(add, track, where) {
  const kind = TRACK[track.kind];
  for (const name of SWITCHES)
    add.when(
      track[name] && !kind.switches.includes(name),
      where,
      `A ${track.kind} layer has no "${name}" switch.`,
    );
  add.when(
    given(track.height) && !isNumber(track.height, TRACK_HEIGHT_MIN, TRACK_HEIGHT_MAX),
    where,
    'Row height must be 22 to 200 pixels.',
  );
  add.when(
    track.main && !['video', 'audio'].includes(track.kind),
    where,
    'Only a video and an audio layer can be main.',
  );
  if (track.kind === 'captions')
    for (const side of ['x', 'y'])
      add.when(
        given(track[side]) && !isNumber(track[side], 0, 1),
        where,
        `A caption layer's ${side} must be a number from 0 to 1.`,
      );
}

function checkTracks(add, tracks) {
  const seen = new Map();
  let lowest = 0;
  let audioAbove = false;
  tracks.forEach((track, i) => {
    const where = placeOf('tracks', i, track);
    if (!isPlain(track) || !track.id) {
      add(where, 'Layer has no id.');
      return;
    }
    add.when(seen.has(track.id), where, `Layer id "${track.id}" is used twice.`);
    seen.set(track.id, track);
    if (!Object.hasOwn(TRACK, track.kind)) {
      add(where, `Unknown layer kind "${track.kind}".`);
      return;
    }
    const { band } = TRACK[track.kind];
    add.when(
      band < lowest,
      where,
      audioAbove
        ? 'An audio layer is above a video or text layer.'
        : 'A text layer is below a video layer.',
    );
    lowest = Math.max(lowest, band);
    audioAbove ||= track.kind === 'audio';
    checkTrack(add, track, where);
  });
  add.when(
    seen.get('C')?.kind !== 'captions',
    'tracks',
    'There must be a captions layer with the id "C".',
  );
  for (const kind of ['video', 'audio'])
    add.when(
      tracks.filter((track) => track?.kind === kind && track.main).length !== 1,
      'tracks',
      `There must be exactly one main ${kind} layer.`,
    );
  return seen;
}

const ON_LAYERS = ['title', 'overlay', 'shape', 'sound'];

export function layerProblems(raw) {
  const { problems, add } = report();
  if (!given(raw.tracks)) return problems;
  if (!Array.isArray(raw.tracks)) {
    add('tracks', '"tracks" must be a list.');
    return problems;
  }
  const tracks = checkTracks(add, raw.tracks);
  for (const { type, item, where } of writtenItems(raw, ON_LAYERS)) {
    if (!given(item.track)) continue;
    const track = tracks.get(item.track);
    const label = LABELS[type];
    if (!track) add(where, `${label} is on layer "${item.track}", which does not exist.`);
    else
      add.when(
        track.kind !== ITEM[type].kind || track.main,
        where,
        `${label} is on layer "${item.track}", which is not a ${ITEM[type].kind} layer for it.`,
      );
  }
  add.when(
    given(raw.gapTrack) && tracks.get(raw.gapTrack)?.kind !== 'video',
    'gapTrack',
    `The reference layer for Close gaps "${raw.gapTrack}" is not a video layer (the main one is used).`,
  );
  return problems;
}

// ---- overlaps -------------------------------------------------------------------------------

/** Items that play at the same time on one layer; each must start before the others' ends. */
function checkSpans(add, entries, label) {
  const sorted = [...entries].sort((a, b) => a.start - b.start);
  sorted.forEach((a, i) => {
    for (const b of sorted.slice(i + 1)) {
      if (b.start >= a.end) break;
      add.when(
        overlaps(a.start, a.end, b.start, b.end),
        b.where,
        `${label} ${a.id} and ${b.id} overlap.`,
      );
    }
  });
}

export function overlapProblems(raw, project) {
  const { problems, add } = report();
  const spans = (type) =>
    written(raw, ITEM[type].list).map(({ item, where }, i) => {
      const { start, duration } = project[ITEM[type].list][i];
      return { id: item.id, item, where, start, end: start + duration };
    });
  if (!Array.isArray(raw.tracks)) {
    checkSpans(add, spans('title'), 'Text');
    const music = spans('sound').filter(({ item }) => item.kind !== 'sfx');
    checkSpans(add, music, 'Music');
    return problems;
  }
  for (const [type, label] of [
    ['title', 'Text'],
    ['overlay', 'B-roll'],
    ['sound', 'Sounds'],
    ['adjust', 'Adjustment layers'],
  ]) {
    for (const [track, entries] of byLayer(spans(type)))
      if (given(track)) checkSpans(add, entries, `${label} on ${track}:`);
  }
  return problems;
}

function byLayer(entries) {
  const map = new Map();
  for (const entry of entries) {
    const list = map.get(entry.item.track) ?? [];
    list.push(entry);
    map.set(entry.item.track, list);
  }
  return map;
}
