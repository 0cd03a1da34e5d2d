// Where a phone app covers a video: the guides that the player can show, as numbers only.
import { SAFE_AREA_BOXES } from '../../stage/model/catalog.js';

export const MODES = ['none', 'basic', 'tiktok', 'meta', 'custom'];
export const MODE_LABELS = {
  none: 'None',
  basic: 'Reels',
  tiktok: 'TikTok',
  meta: 'Meta Ads',
  custom: 'Your own picture…',
};
export const MADE_FOR = 'Made for vertical 9:16 video';
export const MODE_TIPS = {
  none: 'No guide on the picture.',
  basic: 'A box that keeps text clear of the phone buttons.',
  tiktok: `A phone feed layout: top bar, buttons on the right, text at the bottom left. ${MADE_FOR}.`,
  meta: `The top and bottom bands that Meta Ads cover. ${MADE_FOR}.`,
  custom: 'Show a PNG picture of your own, stretched over the whole picture.',
};
export const DEFAULT_MODE = 'tiktok';
export const OPACITY_MIN = 10;
export const OPACITY_MAX = 100;
export const OPACITY_DEFAULT = 60;

/** The layouts are drawn for this shape. */
export const REF_RATIO = 9 / 16;
const SAME_RATIO = 0.002;

export const cleanOpacity = (value) => {
  const n = value === null || value === '' ? NaN : Math.round(Number(value));
  return Number.isFinite(n) ? Math.min(OPACITY_MAX, Math.max(OPACITY_MIN, n)) : OPACITY_DEFAULT;
};

/** A mode by its name, also by the old one. */
export const modeOfName = (name) => (name === 'reels' ? 'basic' : name);

/** The saved choice {mode, opacity, path} made usable; `safeArea` is the project's. */
export function guideChoice(saved, safeArea) {
  const wanted = modeOfName(saved?.mode);
  const path = typeof saved?.path === 'string' ? saved.path : '';
  let mode = MODES.includes(wanted) ? wanted : safeArea === 'reels' ? DEFAULT_MODE : 'none';
  if (mode === 'custom' && !path) mode = 'none';
  return { mode, opacity: cleanOpacity(saved?.opacity), path };
}

/** What the player's button says: {value, on}. */
export function guideWords({ mode }) {
  const value = { none: 'Off', custom: 'Your picture' }[mode] ?? MODE_LABELS[mode];
  return { value, on: mode !== 'none' };
}

export const isVerticalOnly = (mode) => mode === 'tiktok' || mode === 'meta';
export const isVertical = (cw, ch) => Math.abs(cw / ch - REF_RATIO) <= SAME_RATIO;

/** The 9:16 frame inside a picture, as fractions of it: as large as fits, centred. */
export function guideBox(cw, ch) {
  const whole = { x: 0, y: 0, w: 1, h: 1 };
  if (!(cw > 0 && ch > 0) || isVertical(cw, ch)) return whole;
  const ratio = cw / ch;
  if (ratio > REF_RATIO) {
    const w = REF_RATIO / ratio;
    return { x: (1 - w) / 2, y: 0, w, h: 1 };
  }
  const h = ratio / REF_RATIO;
  return { x: 0, y: (1 - h) / 2, w: 1, h };
}

export const TIKTOK_REF = { w: 941, h: 1672 };
export const TIKTOK_PARTS = [
  ['status', 'bar', 66, 47, 828, 36],
  ['tabs', 'bar', 197, 147, 673, 59],
  ['tab-underline', 'bar', 629, 216, 65, 10],
  ['search', 'icon', 815, 147, 55, 59],
  ['avatar', 'circle', 796, 704, 106, 106],
  ['like', 'icon', 813, 888, 72, 63],
  ['like-count', 'bar', 813, 963, 76, 30],
  ['comment', 'icon', 816, 1046, 67, 65],
  ['comment-count', 'bar', 815, 1121, 75, 30],
  ['save', 'icon', 821, 1205, 60, 62],
  ['save-count', 'bar', 815, 1279, 75, 28],
  ['share', 'icon', 818, 1367, 66, 52],
  ['share-count', 'bar', 815, 1434, 75, 28],
  ['disc', 'circle', 805, 1511, 95, 95],
  ['name', 'bar', 35, 1429, 257, 44],
  ['text', 'bar', 40, 1510, 595, 33],
  ['small', 'bar', 38, 1573, 176, 35],
].map(([id, kind, x, y, w, h]) => ({ id, kind, x, y, w, h }));

const share = ({ w: W, h: H }, { x, y, w, h, ...rest }) => ({
  ...rest,
  x: x / W,
  y: y / H,
  w: w / W,
  h: h / H,
});

export const tiktokZones = () => TIKTOK_PARTS.map((part) => share(TIKTOK_REF, part));

export const META_REF = { w: 1080, h: 1920 };
export const META_COLOUR = '#FFE748';
const META_TOP = 267;
const META_BOTTOM = 1540;

/** In pixels of `META_REF`. */
export const metaBands = () => [
  { id: 'top', kind: 'band', x: 0, y: 0, w: META_REF.w, h: META_TOP },
  { id: 'bottom', kind: 'band', x: 0, y: META_BOTTOM, w: META_REF.w, h: META_REF.h - META_BOTTOM },
];

export const basicZone = ({ left, right, top, bottom } = SAFE_AREA_BOXES.reels) => ({
  id: 'safe',
  kind: 'safe',
  x: left,
  y: top,
  w: right - left,
  h: bottom - top,
});

/** The zones of a guide as fractions of a picture of `cw` by `ch`. */
export function zonesOf(mode, cw, ch) {
  if (mode === 'basic') return [basicZone()];
  if (mode === 'custom') return [{ id: 'picture', kind: 'image', x: 0, y: 0, w: 1, h: 1 }];
  const zones = {
    tiktok: tiktokZones,
    meta: () => metaBands().map((band) => share(META_REF, band)),
  }[mode]?.();
  const box = guideBox(cw, ch);
  return (zones ?? []).map((zone) => ({
    ...zone,
    x: box.x + zone.x * box.w,
    y: box.y + zone.y * box.h,
    w: zone.w * box.w,
    h: zone.h * box.h,
  }));
}

/** Whether the app covers a point of the picture, given as fractions of it. */
export const coveredAt = (mode, cw, ch, x, y) =>
  zonesOf(mode, cw, ch).some(
    (zone) =>
      zone.kind !== 'safe' &&
      zone.kind !== 'image' &&
      x >= zone.x &&
      x <= zone.x + zone.w &&
      y >= zone.y &&
      y <= zone.y + zone.h,
  );
