// Sizes of the Source player's picture, and the shape of its waveform.
import { clamp } from '../dom.js';
import { fullPeak, loudest } from '../timeline/footage.js';

export const COLUMNS = 480; // heights of a waveform
export const WAVE_HEIGHT = 40;
export const SOUND_BOX = 96;
export const TALL_SHARE = 0.45;

/** How high the box for a file is, in px. */
export function stageHeight({ boxW, panelH, w, h, kind }) {
  if (kind === 'audio') return SOUND_BOX;
  const width = Math.max(40, boxW);
  const low = (width * 9) / 16;
  const high = Math.max(low, panelH * TALL_SHARE);
  return Math.round(clamp(w > 0 && h > 0 ? (width * h) / w : low, low, high));
}

/** Where a picture of w × h that is shown whole lands in a box. */
export function containedRect(boxW, boxH, w, h) {
  const k = Math.min(boxW / w, boxH / h);
  const [width, height] = [w * k, h * k];
  return { x: (boxW - width) / 2, y: (boxH - height) / 2, width, height };
}

/** The peak that is drawn at full height. */
export const topOf = (wave) => (wave._top ??= wave.peaks?.length ? fullPeak(wave.peaks) : 8);

/** `n` heights from 0 to 1 for a recording of `length` seconds, or null. */
export function columns(wave, length, n) {
  if (!wave?.peaks || !wave.rate || !(length > 0) || !(n >= 2)) return null;
  const sound = { peaks: wave.peaks, rate: wave.rate, full: topOf(wave) };
  return Array.from({ length: n }, (_, i) =>
    loudest(sound, (i / n) * length, ((i + 1) / n) * length),
  );
}

/** The points of a polygon round the middle line of a box `height` high; silence shows a line. */
export function polygon(cols, height) {
  const middle = height / 2;
  const reach = cols.map((c) => Math.max(0.5, c * (middle - 1)));
  const top = reach.map((r, x) => `${x},${(middle - r).toFixed(1)}`);
  const bottom = reach.map((r, x) => `${x},${(middle + r).toFixed(1)}`);
  return [...top, ...bottom.reverse()].join(' ');
}
