import { roundMs } from '../stage/model/numbers.js';

/** A sound of a sound pack, copied into the project as `media`, as an item of an audio layer. */
export function packSoundItem(media, sound, at, uid) {
  return {
    id: uid('a'),
    kind: 'music',
    pack: true,
    media: media.id,
    start: roundMs(at),
    in: 0,
    duration: roundMs(media.duration || sound?.duration || 1),
    volume: 0.8,
    fadeIn: 0,
    fadeOut: 0,
  };
}

export const isSfxSound = (item) => item?.kind === 'sfx' || item?.pack === true;
