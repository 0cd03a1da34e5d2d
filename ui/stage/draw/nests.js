// What a sequence shows and plays inside the item that shows it, as copies at timeline times.
import { hasKeys, valueAt } from '../keyframes.js';
import { ON_FRAME } from '../model/frames.js';
import { itemSoundOn, layersOf, mainTrack } from '../model/layers.js';
import { NEST_DEPTH_MAX } from '../model/limits.js';
import { nestFrame, sequenceProject } from '../model/nests.js';
import { roundTo } from '../model/numbers.js';
import { layout, speedOf } from '../model/time.js';
import { curveTimes, keyCorners, loudest } from './sources.js';

const MOST_POINTS = 500;

/** A copy whose volume is multiplied by `gain`, keys included. */
function louder(copy, volume, gain) {
  copy.volume = volume * gain;
  if (gain !== 1 && hasKeys(copy, 'volume'))
    copy.keys = {
      ...copy.keys,
      volume: copy.keys.volume.map((key) => ({ ...key, v: key.v * gain })),
    };
  return copy;
}

/** Multiplies the volume curve of the showing item, which starts at `start`, into a copy's own. */
function followVolume(copy, item, start) {
  const offset = copy.start - start;
  const length = copy.duration;
  const valueOf = (t) =>
    Math.max(0, valueAt(copy, 'volume', t) * valueAt(item, 'volume', t + offset));
  const corners = [
    ...(copy.keys?.volume ? keyCorners(copy.keys.volume) : []),
    ...keyCorners(item.keys.volume).map((t) => t - offset),
  ].filter((t) => t > 0 && t < length);
  const volume = curveTimes(valueOf, [0, ...corners, length], 1 / 15, MOST_POINTS).map((t) => ({
    t: roundTo(t, 3),
    v: roundTo(valueOf(t), 4),
    ease: 'linear',
  }));
  copy.keys = { ...copy.keys, volume };
  copy.volume = volume[0].v;
}

/** An item whose beginning is cut off does not come in again. */
function alreadyIn(copy) {
  if (copy.motion) copy.motion = { ...copy.motion, in: undefined };
  if (copy.text !== undefined) copy.anim = 'none';
  if (copy.fadeIn) copy.fadeIn = 0;
}

/** An item whose end is cut off does not go out before. */
function staysOn(copy) {
  if (copy.motion) copy.motion = { ...copy.motion, out: undefined };
  if (copy.text !== undefined) copy.animOut = 'none';
  if (copy.fadeOut) copy.fadeOut = 0;
}

/**
 * What the sequence of `item` gives from timeline second `start` on, for `length` seconds:
 * {list, sounds, key, layers, adjust, P, frame}, or null. `list` goes from the bottom to the top:
 * {type "ov" | "shape" | "comp" | "nest" | "title", item, key, layer, entries}; a "title" entry
 * holds `items`. `key` names the copies, `outer` is the project's own layer that they are heard with,
 * `muted` silences them. What the window cuts off is `held` on screen {before, after} it, in seconds.
 */
export function nestEntries(
  P,
  item,
  { start, length, key, outer, depth = 1, muted = false, held = null },
) {
  const Q = depth > NEST_DEPTH_MAX ? null : sequenceProject(P, item.nest);
  if (!Q) return null;
  const from = item.in || 0;
  const to = from + length;
  const keyed = hasKeys(item, 'volume');
  const gain = muted ? 0 : keyed ? 1 : (item.volume ?? 1);
  let count = 0;

  /** A copy of what plays from `a` for `span` seconds of the sequence; null outside the window. */
  const copyOf = (one, a, span) => {
    const begin = Math.max(a, from);
    const end = Math.min(a + span, to);
    if (end <= begin + ON_FRAME) return null;
    const copy = structuredClone(one);
    const cut = begin - a;
    if (cut > 1e-4) {
      const played = cut * speedOf(copy);
      if (copy.in !== undefined) copy.in += played;
      if (copy.reversed) copy.reversed.out -= played;
      for (const prop in copy.keys) for (const point of copy.keys[prop]) point.t -= cut;
      alreadyIn(copy);
    }
    if (a + span - end > 1e-4) staysOn(copy);
    delete copy.out;
    copy.start = start + begin - from;
    copy.duration = end - begin;
    copy.nkey = `${key}.${count++}`;
    const before = begin - from <= ON_FRAME ? (held?.before ?? 0) : 0;
    const after = to - end <= ON_FRAME ? (held?.after ?? 0) : 0;
    if (before || after) copy.held = { before, after };
    return copy;
  };

  const list = [];
  const sounds = [];
  const inner = [];
  const addFootage = (one, a, span, layer, usual) => {
    const copy = copyOf(one, a, span);
    if (!copy) return;
    if (itemSoundOn(Q, one)) louder(copy, one.volume ?? usual, gain);
    else {
      copy.volume = 0;
      delete copy.keys?.volume;
    }
    copy.track = outer;
    if (!copy.nest) {
      list.push({ type: 'ov', item: copy, key: copy.nkey, layer });
      return;
    }
    const window = {
      start: copy.start,
      length: copy.duration,
      key: copy.nkey,
      outer,
      depth: depth + 1,
      held: copy.held,
    };
    const entries = depth < NEST_DEPTH_MAX ? nestEntries(Q, copy, window) : null;
    if (!entries) return;
    list.push({ type: 'nest', item: copy, key: copy.nkey, layer, entries });
    inner.push(...entries.sounds);
  };
  const addMain = (layer) => {
    for (const { clip, start: a, end } of layout(Q).clips) {
      if (clip.disabled) continue;
      const full = { ...clip, in: clip.in || 0, mode: 'full', cut: true, main: true };
      addFootage(full, a, end - a, layer, 1);
    }
  };
  const itemsOn = (kind, track) =>
    (Q[kind] ?? []).filter((one) => one.track === track.id && !one.disabled);

  const rows = [...layersOf(Q)].reverse();
  const shown = rows.filter((track) => track.kind === 'video' && (track.main || !track.hidden));
  if (!shown.some((track) => track.main)) addMain('~main');
  for (const track of shown) {
    if (track.main) {
      addMain(track.id);
      continue;
    }
    for (const one of itemsOn('overlays', track))
      addFootage(one, one.start, one.duration, track.id, 0);
    for (const [kind, type] of [
      ['shapes', 'shape'],
      ['comps', 'comp'],
    ])
      for (const one of itemsOn(kind, track)) {
        const copy = copyOf(one, one.start, one.duration);
        if (!copy) continue;
        // A component keeps its own time for its motion; the window only says when it is seen.
        if (type === 'comp')
          Object.assign(copy, { cstart: start + one.start - from, cdur: one.duration });
        list.push({ type, item: copy, key: copy.nkey, layer: track.id });
      }
  }
  for (const track of rows.filter((one) => one.kind === 'text' && !one.hidden)) {
    const items = itemsOn('titles', track)
      .map((one) => copyOf(one, one.start, one.duration))
      .filter(Boolean);
    if (items.length)
      list.push({ type: 'title', items, key: `${key}.${count++}`, layer: track.id });
  }

  const tracks = new Map(rows.map((track) => [track.id, track]));
  const solo = rows.some((track) => track.solo);
  for (const one of Q.audio ?? []) {
    const track = tracks.get(one.track);
    if (one.disabled || track?.muted || (solo && !track?.solo)) continue;
    const copy = copyOf(one, one.start, one.duration);
    if (!copy) continue;
    louder(copy, one.volume ?? 1, gain);
    Object.assign(copy, { track: outer, outer, nested: true });
    sounds.push(copy);
  }
  sounds.push(...inner);

  const layers = shown.map((track) => track.id);
  const adjust = (Q.adjust ?? [])
    .filter((one) => !one.disabled && layers.includes(one.track))
    .map((one) => copyOf(one, one.start, one.duration))
    .filter(Boolean);
  const made = { list, sounds, key, layers, adjust, P: Q, frame: nestFrame(P, item) };
  if (keyed && !muted) {
    for (const one of footageOf(made)) if (loudest(one, 0) > 0) followVolume(one, item, start);
    for (const sound of sounds) followVolume(sound, item, start);
  }
  return made;
}

/** The copies of footage in a sequence's entries, deeper sequences included. */
export const footageOf = (entries) =>
  entries.list.flatMap((entry) =>
    entry.type === 'ov' ? [entry.item] : entry.type === 'nest' ? footageOf(entry.entries) : [],
  );

/** The entries of a sequence on main clip `seg`, which transitions hold on screen as `held` says. */
export const clipEntries = (P, { clip, index, start, end }, held) =>
  nestEntries(P, clip, {
    held,
    start,
    length: end - start,
    key: `m${index}`,
    outer: mainTrack(P, 'video')?.id,
    muted: !itemSoundOn(P, clip),
  });

/** The entries of a sequence on the video layers; `index` is its place in the overlays. */
export const overlayEntries = (P, item, index) =>
  nestEntries(P, item, {
    start: item.start,
    length: item.duration,
    key: String(index),
    outer: item.track,
    muted: !itemSoundOn(P, item),
  });

/** What every sequence on the timeline gives: {item, entries} each. */
const shownSequences = (P) =>
  [
    ...layout(P).clips.map((seg) => ({ item: seg.clip, read: () => clipEntries(P, seg) })),
    ...P.overlays.map((item, i) => ({ item, read: () => overlayEntries(P, item, i) })),
  ].flatMap(({ item, read }) => {
    const entries = item.nest && !item.disabled ? read() : null;
    return entries ? [{ item, entries }] : [];
  });

/**
 * What is heard of the whole film beside its main clips: `sounds`, the project's own and those inside its
 * sequences, and `footage`, the items of the video layers and inside sequences.
 */
export function stageHeard(P) {
  const sequences = shownSequences(P);
  const inside = sequences.flatMap(({ entries }) => entries.sounds);
  const hidden = new Set(
    layersOf(P).flatMap(({ id, main, hidden }) => (hidden && !main ? id : [])),
  );
  const shown = (item) => !hidden.has(item.track);
  return {
    sounds: [
      ...(P.audio ?? []),
      ...inside.map((sound) => ({ ...sound, id: `${sound.id}-${sound.nkey}` })),
    ],
    footage: [
      ...P.overlays.filter((item) => !item.nest && !item.disabled && shown(item)),
      ...sequences.flatMap(({ item, entries }) => (shown(item) ? footageOf(entries) : [])),
    ],
  };
}

/** Every sound that the stage plays: the project's own and those inside its sequences. */
export const stageSounds = (P) => stageHeard(P).sounds;
