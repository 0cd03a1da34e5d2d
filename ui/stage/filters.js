// The colour filters: their catalogue, and which of them an item shows.

import { clampNum, isPlain, roundTo } from './model/numbers.js';

export const FILTER_GROUPS = [
  { id: 'basic', name: 'Basic' },
  { id: 'cinematic', name: 'Cinematic' },
  { id: 'quality', name: 'Quality' },
  { id: 'glow', name: 'Glow' },
  { id: 'night', name: 'Night' },
  { id: 'retro', name: 'Retro' },
];

const tone = (color, amount) => ({ color, amount });
const bend = (r, g, b) => ({ r, g, b });

// Recipes: exposure, contrast, saturation, temperature (warm is positive), tint (magenta is
// positive) and curves (more of that channel) run from -1 to 1; all other amounts from 0 to 1.
// prettier-ignore
export const FILTERS = [
  { id: 'none', name: 'None', group: 'basic', recipe: {} },
  { id: 'black-white', name: 'Black & White', group: 'basic', recipe: { mono: 1, contrast: 0.12 } },
  { id: 'bw-contrast', name: 'B&W Contrast', group: 'basic', recipe: { mono: 1, monoWeights: [0.36, 0.56, 0.08], contrast: 0.75, exposure: -0.05, vignette: 0.25 } },
  { id: 'sepia', name: 'Sepia', group: 'basic', recipe: { mono: 1, temperature: 0.55, tint: 0.05, fade: 0.12, contrast: 0.08, shadows: tone('#6a3a10', 0.8), highlights: tone('#f8d29a', 0.8), vignette: 0.2 } },
  { id: 'warm', name: 'Warm', group: 'basic', recipe: { temperature: 0.5, tint: 0.06, saturation: 0.06 } },
  { id: 'cool', name: 'Cool', group: 'basic', recipe: { temperature: -0.5, tint: -0.03, saturation: -0.04 } },
  { id: 'vivid', name: 'Vivid', group: 'basic', recipe: { saturation: 0.42, contrast: 0.22, exposure: 0.03 } },
  { id: 'teal-orange', name: 'Teal & Orange', group: 'cinematic', recipe: { contrast: 0.3, saturation: 0.12, shadows: tone('#0c6a7a', 0.7), highlights: tone('#ffa45a', 0.5), vignette: 0.2 } },
  { id: 'golden-hour', name: 'Golden Hour', group: 'cinematic', recipe: { temperature: 0.62, tint: 0.08, exposure: 0.06, contrast: 0.12, saturation: 0.12, highlights: tone('#ffcf73', 0.45), glow: 0.2 } },
  { id: 'autumn', name: 'Autumn Mood', group: 'cinematic', recipe: { temperature: 0.3, saturation: -0.1, contrast: 0.24, exposure: -0.04, curves: bend(0.08, 0.02, -0.16), shadows: tone('#4a2a12', 0.4), vignette: 0.35 } },
  { id: 'sunlit-fade', name: 'Sunlit Fade', group: 'cinematic', recipe: { temperature: 0.32, fade: 0.3, contrast: -0.1, saturation: -0.08, exposure: 0.1, highlights: tone('#ffe3b0', 0.45) } },
  { id: 'cool-portrait', name: 'Cool Portrait', group: 'cinematic', recipe: { temperature: -0.3, saturation: -0.38, contrast: 0.16, fade: 0.08, shadows: tone('#3a5b6e', 0.4) } },
  { id: 'deep-blue', name: 'Deep Blue', group: 'cinematic', recipe: { temperature: -0.45, exposure: -0.12, contrast: 0.3, saturation: -0.1, shadows: tone('#0e2f6a', 0.7), vignette: 0.4 } },
  { id: 'moody', name: 'Moody', group: 'cinematic', recipe: { exposure: -0.2, contrast: 0.38, saturation: -0.3, fade: 0.06, shadows: tone('#23403c', 0.45), vignette: 0.5 } },
  { id: 'silver', name: 'Silver Contrast', group: 'cinematic', recipe: { saturation: -0.55, contrast: 0.55, exposure: -0.03, sharpen: 0.3, shadows: tone('#2e3a40', 0.25) } },
  { id: 'clean', name: 'Clean', group: 'quality', recipe: { contrast: 0.12, saturation: 0.1, sharpen: 0.35, exposure: 0.03 } },
  { id: 'bright', name: 'Bright', group: 'quality', recipe: { exposure: 0.25, contrast: 0.06, saturation: 0.1 } },
  { id: 'crisp', name: 'Crisp', group: 'quality', recipe: { sharpen: 0.8, contrast: 0.2, saturation: 0.06 } },
  { id: 'rich', name: 'Rich', group: 'quality', recipe: { saturation: 0.3, contrast: 0.3, exposure: -0.04, sharpen: 0.3 } },
  { id: 'deep-hd', name: 'Deep HD', group: 'quality', recipe: { exposure: -0.2, contrast: 0.42, saturation: 0.18, sharpen: 0.4, vignette: 0.25 } },
  { id: 'airy', name: 'Light & Airy', group: 'quality', recipe: { exposure: 0.35, contrast: -0.18, fade: 0.06, saturation: -0.04, temperature: 0.06, sharpen: 0.2 } },
  { id: 'soft-glow', name: 'Soft Glow', group: 'glow', recipe: { glow: 0.55, soft: 0.25, exposure: 0.06, contrast: -0.04 } },
  { id: 'peach-glow', name: 'Peach Glow', group: 'glow', recipe: { glow: 0.5, soft: 0.2, temperature: 0.3, tint: 0.14, exposure: 0.1, highlights: tone('#ffb89a', 0.45) } },
  { id: 'pink-glow', name: 'Pink Glow', group: 'glow', recipe: { glow: 0.45, soft: 0.2, tint: 0.32, exposure: 0.08, fade: 0.06, highlights: tone('#ffa6c9', 0.4) } },
  { id: 'dreamy', name: 'Dreamy Haze', group: 'glow', recipe: { glow: 0.7, soft: 0.45, fade: 0.22, contrast: -0.18, saturation: -0.12, exposure: 0.1 } },
  { id: 'flash', name: 'Flash', group: 'glow', recipe: { exposure: 0.3, contrast: 0.3, saturation: -0.08, temperature: -0.08, glow: 0.35, vignette: 0.45, highlights: tone('#f4f8ff', 0.4) } },
  { id: 'warm-bloom', name: 'Warm Bloom', group: 'glow', recipe: { glow: 0.65, temperature: 0.45, saturation: 0.1, contrast: 0.08, highlights: tone('#ffc070', 0.4) } },
  { id: 'night-blue', name: 'Night Blue', group: 'night', recipe: { temperature: -0.7, exposure: -0.22, contrast: 0.22, saturation: -0.25, shadows: tone('#0a2a6e', 0.8), vignette: 0.45 } },
  { id: 'cyan-red', name: 'Cyan & Red', group: 'night', recipe: { contrast: 0.35, saturation: 0.2, exposure: -0.08, shadows: tone('#0096a8', 0.8), highlights: tone('#ff4a4a', 0.5), vignette: 0.3 } },
  { id: 'green-night', name: 'Green Night', group: 'night', recipe: { saturation: -0.5, contrast: 0.3, exposure: -0.15, tint: -0.3, shadows: tone('#1f4a3a', 0.6), fade: 0.05, vignette: 0.4 } },
  { id: 'black-gold', name: 'Black & Gold', group: 'night', recipe: { saturation: -0.6, contrast: 0.55, exposure: -0.18, curves: bend(0.06, 0, -0.2), highlights: tone('#ffb020', 1), vignette: 0.4 } },
  { id: 'city-lights', name: 'City Lights', group: 'night', recipe: { contrast: 0.3, saturation: 0.1, exposure: -0.12, shadows: tone('#1450a0', 0.75), highlights: tone('#ff9a3a', 0.32), glow: 0.3 } },
  { id: 'midnight', name: 'Midnight', group: 'night', recipe: { exposure: -0.32, contrast: 0.25, saturation: -0.55, temperature: -0.4, shadows: tone('#101a3a', 0.55), vignette: 0.55 } },
  { id: 'warm-mono', name: 'Warm Mono', group: 'retro', recipe: { mono: 1, monoWeights: [0.4, 0.5, 0.1], temperature: 0.22, contrast: 0.25, fade: 0.1, shadows: tone('#4a2e18', 0.45), highlights: tone('#f5d6a8', 0.55), grain: 0.45, vignette: 0.35 } },
  { id: 'pastel', name: 'Pastel Fade', group: 'retro', recipe: { fade: 0.35, contrast: -0.22, saturation: -0.22, exposure: 0.12, tint: 0.08, shadows: tone('#8a7aa8', 0.4), highlights: tone('#ffe6d0', 0.4) } },
  { id: 'retro-1980', name: '1980', group: 'retro', recipe: { temperature: 0.4, tint: 0.12, saturation: 0.22, contrast: 0.12, fade: 0.14, curves: bend(0.1, 0, -0.1), highlights: tone('#ffc48a', 0.35), grain: 0.5, vignette: 0.3, soft: 0.1 } },
  { id: 'vintage', name: 'Vintage', group: 'retro', recipe: { fade: 0.32, saturation: -0.35, contrast: 0.18, temperature: 0.05, curves: bend(-0.06, 0.04, 0.06), shadows: tone('#1f6f74', 0.55), highlights: tone('#f9dca6', 0.6), grain: 0.45, vignette: 0.45 } },
  { id: 'film', name: 'Film', group: 'retro', recipe: { contrast: 0.3, saturation: -0.1, fade: 0.14, temperature: 0.1, curves: bend(0.05, 0.03, -0.06), shadows: tone('#1e5058', 0.55), highlights: tone('#ffd9a6', 0.45), grain: 0.6, vignette: 0.25 } },
  { id: 'cross-process', name: 'Cross Process', group: 'retro', recipe: { contrast: 0.32, saturation: 0.15, curves: bend(0.04, 0.1, -0.2), shadows: tone('#1c5a3a', 0.55), highlights: tone('#fff2b0', 0.3), grain: 0.3 } },
  { id: 'paper', name: 'Paper Fade', group: 'retro', recipe: { fade: 0.4, saturation: -0.55, contrast: -0.12, exposure: 0.1, temperature: 0.18, highlights: tone('#f0e4cc', 0.5), grain: 0.35 } },
];

const BY_ID = new Map(FILTERS.map((filter) => [filter.id, filter]));

/** The catalogue's filter with that id, or null. */
export const filterDef = (id) => BY_ID.get(id) || null;

/**
 * A stored filter in its clean form, or null. The id "none" means "no filter here, whatever the
 * project has". Ids that the catalogue does not hold stay: a later one may know them.
 */
export function cleanFilter(v) {
  if (!isPlain(v) || typeof v.id !== 'string' || !v.id) return null;
  if (v.id === 'none') return { id: 'none' };
  return { id: v.id, strength: roundTo(clampNum(v.strength, 0, 1, 1), 4) };
}

/** Cleans, in place, the filters of main clips, video-layer items and the project's look. */
export function normalizeFilters(project) {
  for (const holder of [...(project.clips || []), ...(project.overlays || []), project.look]) {
    if (!holder || !('filter' in holder)) continue;
    const clean = cleanFilter(holder.filter);
    if (clean) holder.filter = clean;
    else delete holder.filter;
  }
}

/** The filter that an item shows: its own, else the project's. Null when nothing is drawn. */
export function resolveFilter(project, item) {
  const own = cleanFilter(item?.filter);
  // An opened sequence follows the colour of the main project, which is the one that is drawn.
  const shown =
    own && BY_ID.has(own.id) ? own : cleanFilter((project?.root ?? project)?.look?.filter);
  return shown && shown.id !== 'none' && BY_ID.has(shown.id) && shown.strength > 0 ? shown : null;
}

/** One line for the description of a project. */
export function filterLabel(filter) {
  const f = cleanFilter(filter);
  if (!f) return 'none';
  if (f.id === 'none') return 'none (own)';
  const name = BY_ID.get(f.id)?.name ?? `${f.id} (unknown)`;
  return `${f.id} "${name}"${f.strength === 1 ? '' : ` ${Math.round(f.strength * 100)}%`}`;
}
