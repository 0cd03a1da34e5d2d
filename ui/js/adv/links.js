import { roundMs } from '../../stage/model/numbers.js';
import { M } from '../stage-api.js';
import { speedOf } from './items.js';

const same = (a, b) => Math.abs((a || 0) - (b || 0)) <= 0.0005;

export const soundOfClip = (p, clip) =>
  (clip?.link && (p.audio ?? []).find((sound) => sound.link === clip.link)) || null;
export const clipOfSound = (p, sound) =>
  (sound?.link && (p.clips ?? []).find((clip) => clip.link === sound.link)) || null;

const copy = (value) => (value === undefined ? undefined : structuredClone(value));
const equal = (a, b) => a === b || JSON.stringify(a) === JSON.stringify(b);

/** Brings the separated sounds of main clips in line with their clips; whether something changed. */
export function syncLinks(p) {
  const sounds = new Map();
  for (const sound of p.audio ?? []) {
    if (sound.link && !sounds.has(sound.link)) sounds.set(sound.link, sound);
  }
  if (!sounds.size || !(p.clips ?? []).some((clip) => clip.link)) return false;
  let changed = false;
  for (const { clip, start, end } of M.layout(p).clips) {
    const sound = clip.link && sounds.get(clip.link);
    if (!sound) continue;
    const want = {
      start: roundMs(start),
      in: roundMs(clip.in || 0),
      duration: roundMs(end - start),
    };
    for (const [key, value] of Object.entries(want)) {
      if (same(sound[key], value)) continue;
      sound[key] = value;
      changed = true;
    }
    if (speedOf(sound) !== speedOf(clip)) {
      if (speedOf(clip) === 1) delete sound.speed;
      else sound.speed = clip.speed;
      changed = true;
    }
    for (const key of ['reverse', 'reversed']) {
      if (equal(sound[key], clip[key])) continue;
      if (clip[key] === undefined) delete sound[key];
      else sound[key] = copy(clip[key]);
      changed = true;
    }
  }
  return changed;
}

/** After a trim of an item that plays backwards: the part of the source it plays follows its edges. */
export function fixReversed(item, orig) {
  if (!item?.reversed || !orig?.reversed) return;
  const end = (it) =>
    Number.isFinite(it.out) ? it.out : (it.in || 0) + (it.duration || 0) * speedOf(it);
  item.reversed = {
    ...item.reversed,
    in: roundMs(orig.reversed.in + (end(orig) - end(item))),
    out: roundMs(orig.reversed.out - ((item.in || 0) - (orig.in || 0))),
  };
}
