// What new projects start with.
import { clamp } from './dom.js';
import { getSetting, setSetting } from './settings.js';
import { M } from './stage-api.js';

const shape = (id, label, width, height) => ({
  id,
  label: `${label} (${width} × ${height})`,
  width,
  height,
});

export const SHAPES = [
  shape('9:16', 'Vertical 9:16', 1080, 1920),
  shape('16:9', 'Landscape 16:9', 1920, 1080),
  shape('1:1', 'Square 1:1', 1080, 1080),
  shape('4:5', 'Portrait 4:5', 1080, 1350),
  shape('2k', '2K wide 16:9', 2560, 1440),
  shape('4k', '4K wide 16:9', 3840, 2160),
  shape('2k-v', '2K tall 9:16', 1440, 2560),
  shape('4k-v', '4K tall 9:16', 2160, 3840),
];
export const FPS = [24, 25, 30, 50, 60];
export const CAPTION_LANGUAGES = [
  ['id', 'Indonesian'],
  ['en', 'English'],
  ['auto', 'Detect automatically'],
];

/** The language of the desktop when captions know it. */
function desktopLanguage() {
  const [language] = (globalThis.navigator?.language ?? '').toLowerCase().split('-');
  return CAPTION_LANGUAGES.some(([id]) => id === language) ? language : 'auto';
}

export const BASE = {
  shape: '9:16',
  fps: 30,
  lang: desktopLanguage(),
  style: 'bold-pop',
  lead: 7, // frames
  size: 100, // percent
  safeArea: 'reels',
  workspace: 'editing',
};

export const getDefaults = () => ({ ...BASE, ...getSetting('defaults', {}) });
export const setDefault = (key, value) =>
  setSetting('defaults', { ...getDefaults(), [key]: value });

/** Gives a brand-new project what the person chose for new projects. */
export function applyDefaults(p) {
  const d = getDefaults();
  const { width, height } = SHAPES.find(({ id }) => id === d.shape) ?? SHAPES[0];
  const fps = FPS.includes(d.fps) ? d.fps : 30;
  p.canvas = { ...p.canvas, width, height, fps };
  p.captions = { ...M.captionDefaults(), ...p.captions };
  if (M.CAPTION_STYLES.some(({ id }) => id === d.style)) p.captions.style = d.style;
  if (CAPTION_LANGUAGES.some(([id]) => id === d.lang)) p.captions.language = d.lang;
  p.captions.lead = clamp((Number(d.lead) || 0) / fps, 0, 1);
  p.captions.size = clamp((Number(d.size) || 100) / 100, 0.5, 2);
  p.safeArea = d.safeArea === 'reels' ? 'reels' : null;
}
