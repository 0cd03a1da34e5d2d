// A clip's own sound as an item of its own, and back.
import { withTracks } from './clean.js';
import { put } from './clean-items.js';
import { uid } from './ids.js';
import { findItem, findMedia } from './items.js';
import { itemStart } from './move.js';
import { mutedIds } from './muted.js';
import { roundMs } from './numbers.js';
import { openItem } from './open-item.js';
import { spotFinder } from './places.js';
import { refuse } from './refuse.js';
import { dropLoneTies, linked } from './ties.js';
import { clipDuration, speedOf } from './time.js';

/**
 * Separates a clip's sound: it becomes an item linked to the clip. A clip that is linked already is
 * set free from its sound, so that both move on their own. Answers the sound, or null.
 */
export function unlinkSound(project, clipId) {
  withTracks(project);
  const { type, item } = openItem(project, clipId);
  if (type !== 'clip' && type !== 'overlay') refuse('Only a video clip has a sound to unlink.');
  if (item.link) {
    const partners = linked(project, clipId).map((id) => findItem(project, id).item);
    for (const one of [item, ...partners]) delete one.link;
    return partners[0] ?? null;
  }
  if (item.detached) refuse("This clip's sound is already separate.");
  const media = findMedia(project, item.media);
  if (!media || media.kind === 'image' || media.hasAudio === false)
    refuse('This clip has no sound.');
  const link = uid('l');
  const muted = mutedIds(project).has(clipId);
  const sound = {
    id: uid('a'),
    kind: 'music',
    media: item.media,
    start: roundMs(itemStart(project, clipId)),
    in: item.in ?? 0,
    duration: roundMs(type === 'clip' ? clipDuration(item) : item.duration),
    speed: speedOf(item),
    volume: typeof item.volume === 'number' ? item.volume : 1,
    fadeIn: 0,
    fadeOut: 0,
    link,
  };
  if (item.keys?.volume) sound.keys = { volume: structuredClone(item.keys.volume) };
  for (const name of ['denoise', 'reverse', 'reversed'])
    if (item[name]) sound[name] = structuredClone(item[name]);
  // The clip's own sound makes room before a layer is looked for.
  item.detached = true;
  item.link = link;
  spotFinder(project).place('sound', sound, { prefer: ['A2'], muted });
  (project.audio ??= []).push(sound);
  return sound;
}

/**
 * Links a clip and a sound of the same file that play in step. With `merge` the clip plays its own
 * sound again and the item goes.
 */
export function linkSound(project, clipId, soundId, { merge = false } = {}) {
  withTracks(project);
  const clip = openItem(project, clipId);
  const sound = openItem(project, soundId);
  if (sound.type !== 'sound' || (clip.type !== 'clip' && clip.type !== 'overlay'))
    refuse('Pick a clip and a sound to link.');
  const apart =
    itemStart(project, clipId) -
    sound.item.start -
    ((clip.item.in ?? 0) - (sound.item.in ?? 0)) / speedOf(clip.item);
  if (clip.item.media !== sound.item.media || Math.abs(apart) > 0.02)
    refuse('The clip and the sound are not from the same media in step.');
  if (merge) {
    sound.list.splice(sound.list.indexOf(sound.item), 1);
    for (const name of ['detached', 'link']) delete clip.item[name];
    dropLoneTies(project);
    return null;
  }
  const link = clip.item.link ?? sound.item.link ?? uid('l');
  put(clip.item, 'link', link);
  put(sound.item, 'link', link);
  return link;
}
