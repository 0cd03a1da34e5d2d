// Looks, overlays and the film burn: their catalogue, settings and clean forms.

import { clampNum, isPlain, roundTo } from './model/numbers.js';

export const VFX_GROUPS = [
  { id: 'looks', name: 'Looks' },
  { id: 'overlays', name: 'Overlays' },
];

export const OVERLAY_BLENDS = [
  ['screen', 'Screen'],
  ['add', 'Add'],
  ['overlay', 'Overlay'],
  ['multiply', 'Multiply'],
  ['normal', 'Normal'],
];

const BLEND_CSS = new Map(OVERLAY_BLENDS.map(([id]) => [id, id === 'add' ? 'plus-lighter' : id]));

/** An overlay's blend as CSS names it; an unknown one is drawn as "screen". */
export const blendCss = (blend) => BLEND_CSS.get(blend) || 'screen';

// --- Settings. `still` ones set the step clock or the pattern and can have no keyframes. ----------

const number = (key, label, min, max, step, def, hint, more = {}) => ({
  key,
  label,
  kind: 'number',
  min,
  max,
  step,
  def,
  hint,
  unit: '',
  mul: 1,
  dec: step < 1 ? 2 : 0,
  ...more,
});
const PERCENT = { unit: '%', mul: 100, dec: 0 };
const percent = (key, label, min, max, def, hint, step = 0.01) =>
  number(key, label, min, max, step, def, hint, PERCENT);
const perSecond = (key, label, min, max, def, hint) =>
  number(key, label, min, max, 1, def, hint, { unit: ' per second', still: true });
const color = (key, label, def, hint) => ({ key, label, kind: 'color', def, hint });
const choice = (key, label, options, def, hint) => ({
  key,
  label,
  kind: 'choice',
  options,
  def,
  hint,
});
const toggle = (key, label, def, hint) => ({ key, label, kind: 'toggle', def, hint });

const seed = () =>
  number('seed', 'Seed', 0, 999, 1, 1, 'Another number gives another random pattern.', {
    still: true,
  });
const steps = (min = 1) =>
  perSecond(
    'fps',
    'Steps per second',
    min,
    30,
    12,
    'How often the picture jumps to a new pattern.',
  );
const blend = () =>
  choice(
    'blend',
    'Blend',
    OVERLAY_BLENDS,
    'screen',
    'How the overlay mixes with the picture below it.',
  );
const opacity = (def) => percent('opacity', 'Opacity', 0, 1, def, 'How much of the overlay shows.');

export const LOOKS = [
  {
    id: 'halftone',
    label: 'Halftone',
    group: 'looks',
    text: 'Prints the picture as a screen of dots that slowly boil.',
    params: [
      number('size', 'Dot size', 3, 40, 1, 9, 'Distance between the dots.', { unit: ' px' }),
      number('angle', 'Angle', 0, 90, 1, 45, 'How far the rows of dots are turned.', { unit: '°' }),
      percent('contrast', 'Contrast', 0, 1, 0.35, 'How hard dark and light parts are told apart.'),
      color('ink', 'Ink colour', '#141414', 'The colour of the dots.'),
      color('paper', 'Paper colour', '#F2EEE4', 'The colour between the dots.'),
      perSecond('boil', 'Boil', 0, 24, 10, 'How often the dots move. 0 keeps them still.'),
      percent('mix', 'Mix', 0, 1, 1, 'How much of the print covers the picture.'),
      seed(),
    ],
  },
  {
    id: 'crt',
    label: 'CRT stripes',
    group: 'looks',
    text: 'An old screen: colour stripes, a warm cast, glowing lights and flicker.',
    params: [
      choice(
        'dir',
        'Stripes',
        [
          ['vertical', 'Up and down'],
          ['horizontal', 'Side to side'],
        ],
        'vertical',
        'Which way the stripes run.',
      ),
      number('width', 'Stripe width', 2, 24, 1, 6, 'Width of one group of stripes.', {
        unit: ' px',
      }),
      percent('mask', 'Stripe strength', 0, 1, 0.6, 'How clearly the stripes show.'),
      color('tint', 'Tint colour', '#FFB45A', 'The colour cast of the screen.'),
      percent('tintAmount', 'Tint amount', 0, 1, 0.35, 'How strong the colour cast is.'),
      percent('crush', 'Black crush', 0, 0.5, 0.12, 'How much of the dark parts turns black.'),
      percent('bloom', 'Bloom', 0, 1, 0.4, 'How much the bright parts glow.'),
      percent('fringe', 'Edge fringe', 0, 1, 0.5, 'How far the colours come apart at the sides.'),
      percent('flicker', 'Flicker', 0, 1, 0.15, 'How much the brightness jumps.'),
      perSecond('rate', 'Flicker rate', 1, 30, 12, 'How often the brightness jumps.'),
      seed(),
    ],
  },
  {
    id: 'duotone',
    label: 'Duotone',
    group: 'looks',
    text: 'Paints the shadows in one colour and the lights in another.',
    params: [
      color('shadows', 'Shadows colour', '#1B1464', 'The colour of the dark parts.'),
      color('highlights', 'Highlights colour', '#FFB86B', 'The colour of the bright parts.'),
      toggle('useMid', 'Middle colour', false, 'Gives the middle tones a colour of their own.'),
      color('mid', 'Middle tones colour', '#E8505B', 'The colour between dark and bright.'),
      percent('strength', 'Strength', 0, 1, 1, 'How much of the two colours covers the picture.'),
    ],
  },
];

export const OVERLAYS = [
  {
    id: 'film-edge',
    label: 'Film edge',
    group: 'overlays',
    text: 'A glowing light-struck edge with sprocket holes, scratches and a slight frame wobble.',
    params: [
      choice(
        'side',
        'Side',
        [
          ['left', 'Left'],
          ['right', 'Right'],
          ['top', 'Top'],
          ['bottom', 'Bottom'],
        ],
        'left',
        'The side of the picture that the edge is on.',
      ),
      color('glow', 'Glow colour', '#FF8A2B', 'The colour of the light.'),
      percent('glowWidth', 'Glow width', 0.05, 0.6, 0.22, 'How far the light reaches in.'),
      toggle('holes', 'Sprocket holes', true, 'Shows the holes along the edge of the film.'),
      percent('scratches', 'Scratches', 0, 1, 0.4, 'How many scratches there are.'),
      percent('vignette', 'Dark corners', 0, 1, 0.4, 'How dark the corners are.'),
      percent('weave', 'Gate weave', 0, 1, 0.3, 'How much the picture wobbles.'),
      steps(),
      blend(),
      opacity(1),
      seed(),
    ],
  },
  {
    id: 'dust',
    label: 'Dust and scratches',
    group: 'overlays',
    text: 'Specks, hairs and the odd long line that jump every few frames.',
    params: [
      percent('density', 'Amount', 0, 1, 0.4, 'How many specks and hairs there are.'),
      percent('size', 'Size', 0.2, 3, 1, 'How big they are.', 0.05),
      percent('lines', 'Line chance', 0, 1, 0.25, 'How often a long line runs down the picture.'),
      choice(
        'color',
        'Colour',
        [
          ['light', 'Light on dark'],
          ['dark', 'Dark on light'],
        ],
        'light',
        'Whether the dust is brighter or darker than the picture.',
      ),
      steps(),
      blend(),
      opacity(0.9),
      seed(),
    ],
  },
  {
    id: 'light-leak',
    label: 'Light leak',
    group: 'overlays',
    text: 'Soft coloured light grows from a corner, drifts, turns from warm to cool and clears.',
    params: [
      choice(
        'corner',
        'Start corner',
        [
          ['tl', 'Top left'],
          ['tr', 'Top right'],
          ['bl', 'Bottom left'],
          ['br', 'Bottom right'],
        ],
        'tl',
        'The corner that the light comes from.',
      ),
      color('c1', 'First colour', '#FF9A3C', 'The colour of the light at its start.'),
      color('c2', 'Second colour', '#FF4F7B', 'The colour of the light half-way.'),
      color('c3', 'Last colour', '#6F7BFF', 'The colour of the light at its end.'),
      percent('size', 'Size', 0.3, 2, 1, 'How much of the picture the light covers.'),
      percent('peak', 'Brightest at', 0.1, 0.9, 0.35, 'When the light is at its brightest.'),
      percent('intensity', 'Intensity', 0, 1.5, 1, 'How bright the light is.'),
      toggle('loop', 'Repeat', false, 'Lets the light come again and again.'),
      number('cycle', 'Repeat every', 1, 10, 0.1, 3.6, 'How long one round takes.', {
        unit: ' s',
        dec: 1,
        still: true,
      }),
      blend(),
      opacity(1),
      seed(),
    ],
  },
];

export const VFX = [...LOOKS, ...OVERLAYS];

/** Colour pairs for the duotone look, one click each. */
export const DUOTONE_PAIRS = [
  { id: 'ink-peach', label: 'Ink and peach', shadows: '#1B1464', highlights: '#FFB86B' },
  { id: 'teal-gold', label: 'Teal and gold', shadows: '#073B4C', highlights: '#F6D55C' },
  { id: 'plum-mint', label: 'Plum and mint', shadows: '#3A0CA3', highlights: '#9EF0C8' },
  { id: 'night-rose', label: 'Night and rose', shadows: '#10002B', highlights: '#FF8FAB' },
  { id: 'forest-cream', label: 'Forest and cream', shadows: '#1E3D2F', highlights: '#F1E9D2' },
  { id: 'black-red', label: 'Black and red', shadows: '#0B0B0B', highlights: '#FF3B30' },
  {
    id: 'sunset',
    label: 'Sunset (three colours)',
    shadows: '#2B0F3A',
    mid: '#E8505B',
    highlights: '#FFE29A',
  },
];

const BY_ID = new Map(VFX.map((def) => [def.id, def]));

export const vfxDef = (id) => BY_ID.get(id) || null;
export const isLookId = (id) => BY_ID.get(id)?.group === 'looks';
export const isOverlayId = (id) => BY_ID.get(id)?.group === 'overlays';

// --- Clean forms --------------------------------------------------------------------------------

/** A colour as "#RRGGBB", or `def` when it is none. */
function cleanColor(v, def) {
  const hex = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(typeof v === 'string' ? v : '')?.[1];
  if (!hex) return def;
  return `#${hex.length === 3 ? hex.replace(/./g, '$&$&') : hex}`.toUpperCase();
}

function cleanParam(p, v) {
  if (p.kind === 'number') return roundTo(clampNum(v, p.min, p.max, p.def), 4);
  if (p.kind === 'color') return cleanColor(v, p.def);
  if (p.kind === 'toggle') return typeof v === 'boolean' ? v : p.def;
  return p.options.some(([value]) => value === v) ? v : p.def;
}

function cleanSpec(v, group) {
  const def = isPlain(v) ? BY_ID.get(v.id) : null;
  if (def?.group !== group) return null;
  const out = { id: def.id };
  for (const p of def.params) out[p.key] = cleanParam(p, v[p.key]);
  return out;
}

/** A stored look {id, every setting}, or null. */
export const cleanVlook = (v) => cleanSpec(v, 'looks');

/** A stored overlay {id, every setting}, or null. */
export const cleanVover = (v) => cleanSpec(v, 'overlays');

const cleanVfx = (v) => cleanVlook(v) || cleanVover(v);

/** The standard settings of a look or overlay, or null for an unknown id. */
export const vfxDefaults = (id) => cleanVfx({ id });

/** What is wrong with settings that somebody gives to a look or overlay; "" when nothing. */
export function vfxSettingProblem(id, patch) {
  const def = vfxDef(id);
  if (!def || !isPlain(patch)) return '';
  for (const [key, v] of Object.entries(patch)) {
    const p = def.params.find((param) => param.key === key);
    if (key === 'id' || (p && (v === null || v === undefined))) continue;
    if (!p)
      return `${def.label} has no setting "${key}". It has: ${def.params.map((one) => one.key).join(', ')}.`;
    if (p.kind === 'number' ? !Number.isFinite(v) : cleanParam({ ...p, def: null }, v) === null)
      return `"${key}" of ${def.label} can not be ${JSON.stringify(v)}.`;
  }
  return '';
}

/**
 * A look or overlay with some settings changed; null and missing ones keep their value. Dark dust
 * can not be seen with the blend "Screen", nor light dust with "Multiply": picking the other
 * colour takes the blend along, unless a person chose one.
 */
export function patchVfx(spec, patch) {
  const was = cleanVfx(spec);
  if (!was) return null;
  const next = { ...was };
  for (const { key } of vfxDef(was.id).params)
    if (patch?.[key] !== null && patch?.[key] !== undefined) next[key] = patch[key];
  const now = cleanVfx(next);
  if (now.id === 'dust' && now.color !== was.color && (patch.blend ?? null) === null) {
    const standard = (dust) => (dust.color === 'dark' ? 'multiply' : 'screen');
    if (was.blend === standard(was)) now.blend = standard(now);
  }
  return now;
}

/** One line for the description of a project. */
export function vfxSummary(spec) {
  const v = cleanVfx(spec);
  if (!v) return '';
  const { label } = vfxDef(v.id);
  const whole = (n) => `${Math.round(n * 100)}%`;
  const parts = {
    halftone: () => [`dots ${v.size} px`, ...(v.boil > 0 ? [`boil ${v.boil}/s`] : [])],
    crt: () => [`${v.width} px`],
    duotone: () => [`${v.shadows} to ${v.highlights}${v.useMid ? ` via ${v.mid}` : ''}`],
    'film-edge': () => [v.side],
    dust: () => [whole(v.density)],
    'light-leak': () => [v.loop ? `every ${v.cycle} s` : `brightest at ${whole(v.peak)}`],
  };
  return [label, ...parts[v.id]()].join(' · ');
}

/** What is wrong with a stored look ("looks") or overlay ("overlays"); "" when nothing. */
export function vfxProblem(v, group) {
  if (v === null || v === undefined || cleanSpec(v, group)) return '';
  return `must be one of ${VFX.filter((def) => def.group === group)
    .map((def) => def.id)
    .join(', ')}`;
}

// --- Keyframes ----------------------------------------------------------------------------------

const PREFIX = { looks: 'vlook.', overlays: 'vover.' };
const canMove = (p) => p.kind === 'number' && !p.still;

/** The keyframe properties of one look or overlay, such as "vlook.size". */
export function vfxKeyProps(id) {
  const def = vfxDef(id);
  return def ? def.params.filter(canMove).map((p) => PREFIX[def.group] + p.key) : [];
}

/** Every keyframe property of looks, then of overlays. */
export const VFX_KEY_PROPS = [...new Set(VFX.flatMap((def) => vfxKeyProps(def.id)))];

function keyParam(spec, prop) {
  const def = vfxDef(spec?.id);
  return def?.params.find((one) => canMove(one) && PREFIX[def.group] + one.key === prop);
}

/** The range {min, max} of the setting that a keyframe property drives on `spec`, or null. */
export function vfxKeyParam(spec, prop) {
  const p = keyParam(spec, prop);
  return p ? { min: p.min, max: p.max } : null;
}

/** What that setting is called; "" when there is none. */
export const vfxKeyLabel = (spec, prop) => keyParam(spec, prop)?.label ?? '';

// --- Film burn, a transition between two main clips ---------------------------------------------

export const BURN_DURATION = 1.5;

export const BURN_DIRS = [
  ['right', 'Left to right'],
  ['left', 'Right to left'],
  ['down', 'Top to bottom'],
  ['up', 'Bottom to top'],
];

export const BURN_PALETTES = {
  warm: { label: 'Warm', dark: '#140400', mid: '#8A1E00', hot: '#FF7A1A', flash: '#FFE0A0' },
  magenta: { label: 'Magenta', dark: '#14000E', mid: '#7A0A4A', hot: '#FF3D8B', flash: '#FFC8E4' },
  cool: { label: 'Cool', dark: '#000814', mid: '#0A3A7A', hot: '#3DB8FF', flash: '#CFF2FF' },
};

export const BURN_PARAMS = [
  choice('dir', 'Direction', BURN_DIRS, 'right', 'Which way the burn runs over the picture.'),
  choice(
    'palette',
    'Colours',
    Object.entries(BURN_PALETTES).map(([id, { label }]) => [id, label]),
    'warm',
    'The colours of the burn.',
  ),
  percent('cut', 'Cut point', 0.3, 0.8, 0.55, 'When the next clip takes over.'),
  percent('texture', 'Texture', 0, 1, 0.6, 'How rough the burn is.'),
  steps(4),
];

/** A film burn {type, duration, dir, palette, cut, texture, fps} from any stored value. */
export function cleanBurn(v) {
  const from = isPlain(v) ? v : {};
  const out = {
    type: 'film-burn',
    duration: roundTo(clampNum(from.duration, 0.4, 3, BURN_DURATION), 4),
  };
  for (const p of BURN_PARAMS) out[p.key] = cleanParam(p, from[p.key]);
  return out;
}

/** How long a burn lasts before and after the cut, between clips of these lengths. */
export function burnSpan(burn, lenA, lenB) {
  const { duration, cut } = cleanBurn(burn);
  return {
    pre: Math.min(duration * cut, lenA / 2),
    post: Math.min(duration * (1 - cut), lenB / 2),
  };
}
