// Film strips and waveforms of the boxes, drawn only where they can be seen.
import { speedOf } from '../adv.js';
import { mediaJson, mediaUrl } from '../api.js';
import { M } from '../stage-api.js';

const TILES_MAX = 400;
const DEPTH_MAX = 4;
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

/** What the strips are made of, fetched once per file; `arrived()` is called when more can be drawn. */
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

/** The file and its second that a sequence shows at `t`: the front overlay, else the main clip. */
function shownIn(root, nestId, t, depth = 0) {
  const nest = root.nests && Object.hasOwn(root.nests, nestId) ? root.nests[nestId] : null;
  if (!nest || depth > DEPTH_MAX) return null;
  const over = (nest.overlays ?? []).find((o) => t >= o.start && t < o.start + o.duration);
  const main = over ? null : M.layout({ ...nest }).clips.find((c) => t >= c.start && t < c.end);
  const item = over ?? main?.clip;
  if (!item) return null;
  const at = (item.in ?? 0) + (t - (over ? over.start : main.start)) * speedOf(item);
  return item.nest ? shownIn(root, item.nest, at, depth + 1) : { media: item.media, at };
}

/**
 * Draws the part [from, to] (seconds from the box's start) of a box into `canvas`, `pps` px a second.
 */
export function drawStrip(canvas, box, { from, to, pps, height, footage, root }) {
  const { strip } = box;
  const scale = Math.min(2, globalThis.devicePixelRatio || 1);
  const width = Math.max(1, Math.ceil((to - from) * pps));
  canvas.width = Math.ceil(width * scale);
  canvas.height = Math.ceil(height * scale);
  const g = canvas.getContext('2d');
  g.scale(scale, scale);
  const length = box.end - box.start;
  const sourceAt = (t) => strip.in + (strip.back ? length - t : t) * strip.speed;

  if (strip.kind === 'wave') {
    const wave = footage.wave(strip.media);
    if (!wave) return;
    const step = width > 3000 ? 3 : 2;
    g.fillStyle = 'rgba(255, 255, 255, 0.55)';
    for (let x = 0; x < width; x += step) {
      const [a, b] = [sourceAt(from + x / pps), sourceAt(from + (x + step) / pps)];
      const h = Math.max(0.5, loudest(wave, Math.min(a, b), Math.max(a, b)) * (height - 4));
      g.fillRect(x, (height - h) / 2, step - 0.6, h);
    }
    return;
  }

  const first = strip.kind === 'nest' ? shownIn(root, strip.nest, strip.in) : strip;
  const shape = first?.media && footage.strip(first.media);
  if (!shape) return;
  const tile = Math.max(8, (height * shape.width) / shape.height);
  // Tiles begin at the start of the box, so that they stand still while the view scrolls.
  const start = Math.floor((from * pps) / tile);
  const end = Math.min(start + TILES_MAX, Math.ceil((to * pps) / tile));
  for (let i = start; i < end; i++) {
    const t = sourceAt(((i + 0.5) * tile) / pps);
    const shown =
      strip.kind === 'nest' ? shownIn(root, strip.nest, t) : { media: strip.media, at: t };
    const film = shown?.media && footage.strip(shown.media);
    if (!film) continue;
    const n = Math.max(0, Math.min(film.count - 1, Math.floor(shown.at / film.step)));
    const w = Math.min(tile, (height * film.width) / film.height);
    const { image } = film;
    // The strip may be scaled down: its tiles are equal parts of the picture.
    const part = image.naturalWidth / film.count;
    g.drawImage(image, n * part, 0, part, image.naturalHeight, i * tile - from * pps, 0, w, height);
  }
}
