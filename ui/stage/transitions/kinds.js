// The transition kinds: what each one is called, how long it runs, where its clips change and what
// can be set. How they are drawn stands in ui/stage/draw/.
//
// cut      the share of the transition before the real change of clip
// overlap  both pictures show during the whole transition; else the change is hidden
// poses    made of two moves that GSAP bakes, even on both sides of the cut
// streak   blurs along a direction (true, or a test of the full settings)
// flash, canvas, glow, burn, pass   the shared layers and passes that it draws with
// peak     the largest zoom that it reaches

import { BURN_DURATION, BURN_PARAMS } from '../vfx.js';
import { LIGHT_PALETTES, lightPeak } from './light-palettes.js';
import {
  CUT,
  DIRS4,
  DIRS_DIAGONAL,
  HOLD,
  P_AMOUNT,
  P_BLUR,
  P_CAMERA_BLUR,
  P_CHOICE,
  P_COLOR,
  P_DIR,
  P_EASE,
  P_NUM,
  P_PERCENT,
  P_SEED,
  P_SOFT,
  P_TOGGLE,
} from './settings.js';

export const TRANSITION_GROUPS = [
  'Slide',
  'Camera',
  'Zoom and turn',
  'Wipe',
  'Shapes',
  'Blur',
  'Light',
  'Glitch',
];

/** The standard range of a kind's length, in seconds. */
export const TR_MIN = 0.1;
export const TR_MAX = 3;

const EIGHT_WAYS = [...DIRS4, ...DIRS_DIAGONAL];
const AXIS = [
  ['horizontal', 'Sideways'],
  ['vertical', 'Up and down'],
];

export const SHAPE_PAIRS = [
  ['Blue and violet', '#2F6BFF', '#7A3CF0'],
  ['Orange and red', '#FF9124', '#F0402E'],
  ['Green and lime', '#12A15E', '#B7E63A'],
  ['Black and white', '#101114', '#F7F8FA'],
];

const BURN_STYLES = [
  ['streaks', 'Painted streaks'],
  ['ragged', 'Ragged edge'],
  ['slip', 'Film slip'],
];
const ONLY_SLIP = { when: { style: ['slip'] } };

const fps = (hint) =>
  P_NUM('fps', 'Steps per second', 10, 30, 1, 20, { unit: ' per second', hint });

const KINDS = [
  {
    id: 'push',
    label: 'Push',
    group: 'Slide',
    duration: 0.6,
    overlap: true,
    description: 'The next clip pushes the last one out of the frame.',
    streak: (t) => t.blur > 0,
    params: [P_DIR(DIRS4, 'left'), P_BLUR(0), P_EASE('cubic-in-out')],
  },
  {
    id: 'slide',
    label: 'Slide',
    group: 'Slide',
    duration: 0.4,
    poses: true,
    description: 'The picture slides away in a blur and the next one lands.',
    params: [P_DIR(DIRS4, 'up'), P_AMOUNT(), P_BLUR(1), P_EASE('quart-in-out')],
  },
  {
    id: 'whip',
    label: 'Whip',
    group: 'Slide',
    duration: 0.35,
    poses: true,
    description: 'A fast sweep of the camera with a streak of blur.',
    streak: (t) => t.streak,
    params: [
      P_DIR(DIRS4, 'left'),
      P_AMOUNT(),
      P_BLUR(1),
      P_TOGGLE('streak', 'Streaks', false, {
        hint: 'The blur runs along the move only, like a fast camera.',
      }),
      P_EASE('quart-in-out'),
    ],
  },
  {
    id: 'zoom',
    label: 'Zoom',
    group: 'Zoom and turn',
    duration: 0.4,
    poses: true,
    description: 'The picture pushes in or pulls back as the next clip arrives.',
    params: [
      P_DIR(['in', 'out'], 'in', { hint: 'Push in or pull back.' }),
      P_AMOUNT(),
      P_BLUR(1),
      P_EASE('quart-in-out'),
    ],
  },
  {
    id: 'spin',
    label: 'Spin',
    group: 'Zoom and turn',
    duration: 0.5,
    poses: true,
    description: 'The picture twists round into the next clip.',
    params: [
      P_DIR(['cw', 'ccw'], 'cw', { hint: 'Which way it turns.' }),
      P_AMOUNT(),
      P_BLUR(1),
      P_EASE('quart-in-out'),
    ],
  },
  {
    id: 'blur',
    label: 'Blur',
    group: 'Blur',
    duration: 0.5,
    poses: true,
    description: 'The picture blurs, then comes back sharp.',
    params: [P_AMOUNT({ hint: 'How strong the blur gets.' }), P_EASE('cubic-in-out')],
  },
  {
    id: 'flash',
    label: 'Flash',
    group: 'Light',
    duration: 0.3,
    poses: true,
    flash: true,
    description: 'A quick flash of light hides the cut.',
    params: [
      P_COLOR('colour', 'Colour', '#FFFFFF', { hint: 'The colour of the flash.' }),
      P_AMOUNT({ max: 1, hint: 'How bright the flash is.' }),
      P_EASE('cubic-in-out'),
    ],
  },
  {
    id: 'film-burn',
    label: 'Film burn',
    group: 'Light',
    duration: BURN_DURATION,
    min: 0.2,
    cut: 0.55,
    canvas: true,
    burn: true,
    description: 'Old film burns through to dark, and the next clip comes out of the glow.',
    params: [
      P_CHOICE('style', 'Style', BURN_STYLES, 'streaks', { hint: 'How the film burns.' }),
      ...BURN_PARAMS.map((p) => ({ ...p, kind: p.kind === 'number' ? 'num' : p.kind })),
      P_NUM('slip', 'Slip', 0, 2, 0.05, 1, {
        hint: 'How far the picture slips in the film gate.',
        ...ONLY_SLIP,
      }),
      P_TOGGLE('marks', 'Hand-drawn marks', false, {
        hint: 'White strokes of a pen on the film.',
        ...ONLY_SLIP,
      }),
    ],
  },
  {
    id: 'dip',
    label: 'Dip to colour',
    group: 'Light',
    duration: 1.2,
    cut: 0.36,
    flash: true,
    description: 'The picture fades to a colour, and the next clip fades up from it.',
    params: [
      P_COLOR('colour', 'Colour', '#000000', { hint: 'The colour in between.' }),
      HOLD(0.5, 0, 'How long only the colour shows.'),
      CUT(0.36),
    ],
  },
  {
    id: 'wipe',
    label: 'Wipe',
    group: 'Wipe',
    duration: 1,
    overlap: true,
    description: 'A straight edge uncovers the next clip. Both pictures stand still.',
    params: [
      P_DIR(EIGHT_WAYS, 'up', { hint: 'Which way the edge moves.' }),
      P_SOFT(0, { max: 0.5 }),
      P_EASE({ bezier: [0.29, 0.02, 0.22, 0.94] }),
    ],
  },
  {
    id: 'colour-shapes',
    label: 'Colour shapes',
    group: 'Shapes',
    duration: 1,
    cut: 0.55,
    description: 'Rings of flat colour grow over the picture and open on the next clip.',
    canvas: true,
    pairs: { keys: ['colour', 'colour2'], list: SHAPE_PAIRS },
    // prettier-ignore
    params: [
      P_DIR(['center', ...EIGHT_WAYS], 'center', { label: 'From / to', hint: 'Where it starts and which way it grows.' }),
      P_CHOICE(
        'shape',
        'Shape',
        [
          ['circle', 'Circle'],
          ['straight', 'Straight edge'],
        ],
        'circle',
        { hint: 'Round rings, or a straight edge.' },
      ),
      P_COLOR('colour', 'Colour 1', '#2F6BFF'),
      P_COLOR('colour2', 'Colour 2', '#7A3CF0'),
      P_NUM('rings', 'Rings', 1, 4, 1, 2, { hint: 'How many rings of colour follow each other.' }),
      P_PERCENT('gap', 'Gap', 0, 0.3, 0.01, 0.13, 'How far apart the rings start, as a share of the transition.'),
      CUT(0.55, { min: 0.3, max: 0.8 }),
    ],
  },
  {
    id: 'light-leak',
    label: 'Light leak',
    group: 'Light',
    duration: 0.6,
    canvas: true,
    glow: true,
    description: 'Coloured light floods the lens, and the next clip comes out of it.',
    params: [
      P_CHOICE(
        'mode',
        'Style',
        [
          ['leak', 'Leak'],
          ['white-out', 'White-out'],
          ['bloom', 'Bloom'],
        ],
        'leak',
        {
          hint: 'Leak: quick and jumpy. White-out: a hard white frame and a second wave. Bloom: slow and smooth.',
        },
      ),
      P_DIR(['all', ...EIGHT_WAYS], 'right', {
        label: 'Light from',
        hint: 'The side the light comes from.',
      }),
      P_CHOICE(
        'palette',
        'Colours',
        LIGHT_PALETTES.map(({ id, label }) => [id, label]),
        'cream',
        { hint: 'The colours of the light.' },
      ),
      P_COLOR('peak', 'Full-frame colour', null, {
        hint: 'The colour of the frame that hides the cut. Reset = from the colours above.',
        shown: (t) => lightPeak(t.palette),
      }),
      P_PERCENT(
        'strength',
        'Strength',
        0.2,
        1.5,
        0.05,
        1,
        'How bright the light is around the cut.',
      ),
      P_SOFT(0.5, { label: 'Softness', hint: 'How soft and wide the light is.' }),
      P_NUM('haze', 'Haze', 0, 1, 0.05, 0, { hint: 'Soft drifting mist in the light.' }),
      P_NUM('grain', 'Grain', 0, 1, 0.05, 0, { hint: 'Film grain in the light.' }),
      HOLD(0.3, 0.03, 'How long the full colour stays.'),
      CUT(0.5),
      P_SEED,
    ],
  },
  {
    id: 'pan',
    label: 'Pan',
    group: 'Camera',
    duration: 0.5,
    cut: 0.25,
    pass: true,
    description: 'The camera swings away from one clip and lands on the next.',
    params: [
      P_DIR(EIGHT_WAYS, 'left'),
      P_PERCENT(
        'distance',
        'Distance',
        0.1,
        1,
        0.01,
        0.27,
        'How far the next picture travels, in parts of the frame.',
      ),
      P_CAMERA_BLUR,
      CUT(0.25),
    ],
  },
  {
    id: 'zoom-through',
    label: 'Zoom through',
    group: 'Zoom and turn',
    duration: 0.75,
    cut: 0.28,
    pass: true,
    peak: 2,
    description: 'The camera flies through one clip and out into the next.',
    params: [
      P_DIR(['in', 'out'], 'in', { hint: 'Fly in or pull out.' }),
      P_NUM('strength', 'Strength', 0.2, 1.5, 0.05, 1, { hint: 'How far the camera zooms.' }),
      P_NUM('bend', 'Lens bend', 0, 1, 0.05, 0, {
        hint: 'Bends the edges outwards, like a tunnel.',
      }),
      P_CAMERA_BLUR,
      CUT(0.28),
    ],
  },
  {
    id: 'spin-through',
    label: 'Spin through',
    group: 'Zoom and turn',
    duration: 0.65,
    cut: 0.37,
    pass: true,
    description: 'The picture whirls round its middle into the next clip.',
    params: [
      P_DIR(['ccw', 'cw'], 'ccw', { hint: 'Which way it turns.' }),
      P_NUM('angle', 'Angle', 45, 360, 1, 145, {
        unit: '°',
        hint: 'How far the old picture turns.',
      }),
      P_NUM('zoom', 'Zoom', 0, 1, 0.05, 0, { hint: 'Pulls out while it turns.' }),
      P_CAMERA_BLUR,
      CUT(0.37),
    ],
  },
  {
    id: 'camera-shake',
    label: 'Camera shake',
    group: 'Camera',
    duration: 0.7,
    cut: 0.38,
    pass: true,
    description: 'A hand-held wobble that grows, jumps to the next clip and settles.',
    params: [
      P_CHOICE('axis', 'Mostly', AXIS, 'horizontal', { hint: 'The main way it shakes.' }),
      P_NUM('strength', 'Strength', 0, 2, 0.05, 1, { hint: 'How far it shakes.' }),
      P_NUM('bend', 'Lens bend', 0, 1, 0.05, 1, {
        hint: 'Bends the picture a little at the strongest moment.',
      }),
      P_CAMERA_BLUR,
      CUT(0.38),
      P_SEED,
    ],
  },
  {
    id: 'tear',
    label: 'Tear glitch',
    group: 'Glitch',
    duration: 0.3,
    cut: 0.38,
    pass: true,
    description: 'The picture tears into shifted bands and lines, like a bad signal.',
    params: [
      P_NUM('strength', 'Strength', 0.1, 2, 0.05, 1, { hint: 'How far the parts jump.' }),
      P_NUM('bands', 'Bands', 4, 40, 1, 14, { hint: 'How many parts are torn.' }),
      P_CHOICE('axis', 'Tears', AXIS, 'horizontal'),
      P_NUM('split', 'Colour split', 0, 1, 0.05, 0, { hint: 'Pulls red and blue apart.' }),
      fps('How often the pattern changes.'),
      CUT(0.38),
      P_SEED,
    ],
  },
  {
    id: 'code',
    label: 'Code glitch',
    group: 'Glitch',
    duration: 0.4,
    cut: 0.44,
    pass: true,
    description: 'The picture breaks up into black bars and glowing characters.',
    params: [
      P_COLOR('colour', 'Colour', '#35B53A', { hint: 'The colour of the characters.' }),
      P_NUM('size', 'Character size', 0.01, 0.06, 0.002, 0.022, {
        mul: 100,
        dec: 1,
        unit: '%',
        hint: 'The height of a character, in parts of the frame.',
      }),
      P_NUM('bars', 'Bars', 0, 12, 1, 12, { hint: 'How many black bars there are.' }),
      fps('How often the pattern changes.'),
      CUT(0.44),
      P_SEED,
    ],
  },
];

/** Every kind, "none" first. */
export const KIND_LIST = [
  {
    id: 'none',
    label: 'None',
    group: '',
    duration: 0,
    min: 0,
    max: 0,
    cut: 0.5,
    params: [],
    description: 'A plain cut, with nothing between the clips.',
  },
  ...KINDS.map((def) => ({ min: TR_MIN, max: TR_MAX, cut: 0.5, overlap: false, ...def })),
];

/** Ids of older versions: what they became, and the length they had when none was stored. */
export const ALIASES = new Map([
  ['zoom-in', { type: 'zoom', duration: 0.4, dir: 'in' }],
  ['zoom-out', { type: 'zoom', duration: 0.45, dir: 'out' }],
  ['whip-left', { type: 'whip', duration: 0.35, dir: 'left' }],
  ['whip-right', { type: 'whip', duration: 0.35, dir: 'right' }],
  ['slide-up', { type: 'slide', duration: 0.4, dir: 'up' }],
]);
