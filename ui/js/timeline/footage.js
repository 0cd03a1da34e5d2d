// The film strips and sounds of files, fetched once per file.
import { mediaJson, mediaUrl } from '../api.js';

const PLAIN_PEAK = 100;

/** The peak that counts as full height: the 98th percentile of the recording. */
export function fullPeak(peaks) {
  if (!peaks?.length) return PLAIN_PEAK;
  const sorted = Uint16Array.from(peaks).sort();
  return Math.max(8, sorted[Math.min(sorted.length - 1, Math.floor(sorted.length * 0.98))]);
}

/** The loudest peak of a stretch of a recording, 0..1. */
export function loudest({ peaks, rate, full }, from, to) {
  let most = 0;
  const last = Math.min(peaks.length - 1, Math.ceil(to * rate) - 1);
  for (let i = Math.max(0, Math.floor(from * rate)); i <= last; i++)
    if (peaks[i] > most) most = peaks[i];
  return Math.min(1, most / full);
}

/** `arrived()` is called when more can be drawn. */
export function createFootage(S, arrived) {
  const strips = new Map();
  const waves = new Map();
  const load = (map, file, read) => {
    const id = mediaUrl(S.id, file, ''); // another one once the file was written again
    if (!map.has(id)) {
      map.set(id, null);
      read()
        .then((value) => {
          map.set(id, value);
          if (!value) return;
          footage.version++;
          arrived();
        })
        .catch(() => {});
    }
    return map.get(id);
  };
  /** A picture that shows at once wherever its address is used, as long as somebody holds it. */
  const picture = async (url) => {
    const image = new Image();
    image.src = url;
    await image.decode();
    return image;
  };
  const footage = {
    /** Grows with everything that arrives. */
    version: 0,
    /** {image, count, width, height, step} of a file's film strip, or null while it is not there. */
    strip: (id) =>
      load(strips, id, async () => {
        const meta = await mediaJson(S.id, id, 'thumbsMeta');
        if (!meta?.count) return null;
        return { ...meta, image: await picture(mediaUrl(S.id, id, 'thumbs')) };
      }),
    /** {peaks, rate, full} of a file's sound, or null. */
    wave: (id) =>
      load(waves, id, async () => {
        const wave = await mediaJson(S.id, id, 'wave');
        return wave?.peaks ? { ...wave, full: fullPeak(wave.peaks) } : null;
      }),
    /** Asks again for files that were not there, as after an import. */
    retry() {
      for (const map of [strips, waves]) for (const [id, value] of map) if (!value) map.delete(id);
    },
  };
  return footage;
}
