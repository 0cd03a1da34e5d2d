// What a card from a panel becomes on a row.
import { roundMs } from '../../stage/model/numbers.js';
import { firstSound, isSpoken } from '../sounds/spoken.js';
import { M } from '../stage-api.js';
import { isMainVideo } from './cuts.js';

export const hasSound = (media) =>
  !!media && media.kind !== 'image' && (media.kind === 'audio' || media.hasAudio !== false);

/** The part {in, out} of a file that is marked in the Source panel, or null; pictures have none. */
export function usableRange(media, range) {
  if (!media || media.kind === 'image') return null;
  const from = Math.max(0, Number(range?.in));
  const to = Math.min(media.duration || Infinity, Number(range?.out));
  return to - from > 0 ? { in: from, out: to } : null;
}

const isAudio = (row) => row?.kind === 'audio';
const layerLength = (media) => (media.kind === 'image' ? 3 : Math.min(media.duration || 3, 4));

/** How long a file gets on a row; `left` is the time from the drop to the end of the film. */
export function mediaLength(media, row, left = 0, range = null) {
  const part = usableRange(media, range);
  if (part) return part.out - part.in;
  if (isAudio(row)) {
    const length = media.duration || (left > 0 ? left : 10);
    return left > 0 && !isSpoken(media) ? Math.min(length, left) : length;
  }
  if (isMainVideo(row)) return media.kind === 'image' ? 3 : media.duration || 1;
  return layerLength(media);
}

/** A new item {type, item} for a row; `take` is "video" or "audio" when only that part is wanted. */
export function newMediaItem(media, row, range, take) {
  const part = usableRange(media, range);
  const from = part?.in ?? 0;
  const pictureOnly = take === 'video' && media.kind === 'video' && hasSound(media);
  if (isAudio(row)) {
    return {
      type: 'sound',
      item: {
        kind: 'music',
        media: media.id,
        in: roundMs(from),
        duration: roundMs(part ? part.out - part.in : media.duration || 10),
        ...firstSound(media),
      },
    };
  }
  if (isMainVideo(row)) {
    const out = part?.out ?? (media.kind === 'image' ? 3 : media.duration || 1);
    const item = { media: media.id, in: roundMs(from), out: roundMs(out) };
    return { type: 'clip', item: pictureOnly ? { ...item, detached: true } : item };
  }
  const item = {
    media: media.id,
    in: roundMs(from),
    duration: roundMs(part ? part.out - part.in : layerLength(media)),
    mode: 'full',
    volume: hasSound(media) ? 1 : 0,
    cut: true,
  };
  return { type: 'overlay', item: pictureOnly ? { ...item, detached: true } : item };
}

/** A new item {type, item} that shows a sequence. */
export function newSequenceItem(nest, length, row) {
  const duration = roundMs(Math.max(0.1, length));
  if (isMainVideo(row))
    return {
      type: 'clip',
      item: { nest, media: null, in: 0, out: duration, speed: 1, volume: 1 },
    };
  return {
    type: 'overlay',
    item: {
      nest,
      in: 0,
      duration,
      mode: 'full',
      speed: 1,
      volume: 1,
      x: 0,
      y: 0,
      scale: 1,
      rotation: 0,
      opacity: 1,
    },
  };
}

/** The ghosts of a file that would land on a row: its picture and the sound on the partner row. */
export function mediaGhosts(project, media, track, start, duration, { audioRow, take } = {}) {
  const span = { start, duration };
  if (audioRow) return { ghosts: [{ type: 'audio', track, ...span }], sounds: [] };
  const ghosts = [{ type: 'overlay', track, ...span }];
  const loud = media.kind === 'video' && hasSound(media) && take !== 'video';
  const partner = loud ? M.audioPartner(project, track) : null;
  return { ghosts, sounds: partner ? [{ track: partner, ...span }] : [] };
}
