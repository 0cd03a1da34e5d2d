// Main clips that go on in the same sound: the film plays it in one piece, or every cut would click.
import { hasKeys, valueAt } from '../keyframes.js';
import { findMedia } from '../model/items.js';
import { itemSoundOn } from '../model/layers.js';
import { itemSource, loudest, sourceAsset } from './sources.js';

const JOIN = 0.002; // seconds of a file within which the sound goes on
const STEP = 1e-3; // a change of gain that is not heard as a jump

const fileOf = sourceAsset.bind(null, (type, id) => `${type} ${id}`);

/** The volume of a clip of `length` seconds as keys, from its beginning to its end. */
const volumeKeys = (clip, length) =>
  hasKeys(clip, 'volume')
    ? clip.keys.volume
    : [0, length].map((t) => ({ t, v: clip.volume ?? 1, ease: 'linear' }));

/**
 * The sounds that several main clips share: {first, last (indexes of the clips), item}, `item` being one
 * sound of the timeline with its `source`. A clip whose sound ends with it is in none.
 */
export function soundRuns(P, L) {
  const runs = [];
  let run = null;
  for (const { clip, index, start, end } of L.clips) {
    const media = findMedia(P, clip.media);
    const heard = !clip.nest && !clip.disabled && media && media.hasAudio !== false;
    if (!heard || !itemSoundOn(P, clip) || !(loudest(clip, 1) > 0) || media.kind === 'image') {
      run = null;
      continue;
    }
    const source = itemSource(clip, P);
    const length = end - start;
    const now = {
      file: fileOf(clip, source),
      speed: source.speed,
      end,
      place: source.start + length * source.speed,
      gain: valueAt(clip, 'volume', length),
    };
    const goesOn =
      run?.file === now.file &&
      run.speed === now.speed &&
      start === run.end &&
      Math.abs(source.start - run.place) <= JOIN * now.speed &&
      Math.abs(valueAt(clip, 'volume', 0) - run.gain) < STEP;
    if (goesOn) {
      const shift = start - run.start;
      const keyed = hasKeys(run.item, 'volume') || hasKeys(clip, 'volume');
      if (keyed) {
        const before = volumeKeys(run.item, shift);
        const after = volumeKeys(clip, length).map((key) => ({ ...key, t: key.t + shift }));
        run.item.keys = { volume: [...before, ...after] };
      }
      run.item.duration = end - run.start;
      Object.assign(run, now, { last: index });
    } else {
      const { out, ...item } = { ...clip, keys: { volume: clip.keys?.volume }, start, source };
      item.duration = length;
      run = { ...now, first: index, last: index, start, item };
      runs.push(run);
    }
  }
  return runs.filter(({ first, last }) => last > first);
}
