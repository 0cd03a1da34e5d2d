// The ready-made transitions, and the built-in sounds that suit kinds and ready-made ones.

export const PRESET_GROUPS = [
  'Basic',
  'Move',
  'Camera',
  'Zoom',
  'Spin',
  'Wipe',
  'Shapes',
  'Light',
  'Film',
  'Glitch',
];

/** A kind just as it is. */
const own = (kind, group) => ({ id: kind, group, kind, params: {}, own: true });
const made = (id, label, group, kind, duration, cut, params) => {
  return { id, label, group, kind, duration, ...(cut === null ? {} : { cut }), params };
};

// prettier-ignore
export const PRESET_LIST = [
  own('none', ''),
  made('dip-black', 'Dip to black', 'Basic', 'dip', 1.33, 0.36, { colour: '#000000' }),
  made('dip-white', 'Dip to white', 'Basic', 'dip', 1.2, 0.4, { colour: '#FFFFFF' }),
  own('flash', 'Basic'),
  own('blur', 'Basic'),
  own('push', 'Move'),
  own('slide', 'Move'),
  own('whip', 'Move'),
  made('quick-pan', 'Quick pan', 'Camera', 'pan', 0.47, 0.21, { dir: 'left', distance: 0.27 }),
  made('hand-shake', 'Hand shake', 'Camera', 'camera-shake', 0.7, 0.38, {}),
  own('zoom', 'Zoom'),
  made('fly-in', 'Fly in', 'Zoom', 'zoom-through', 0.7, 0.33, { dir: 'in' }),
  made('fly-out', 'Fly out', 'Zoom', 'zoom-through', 0.87, 0.23, { dir: 'out' }),
  made('tunnel-out', 'Tunnel out', 'Zoom', 'zoom-through', 0.77, 0.26, { dir: 'out', bend: 1, strength: 0.6 }),
  own('spin', 'Spin'),
  made('whirl', 'Whirl', 'Spin', 'spin-through', 0.63, 0.37, { dir: 'ccw', angle: 145 }),
  made('whirl-out', 'Whirl out', 'Spin', 'spin-through', 0.67, 0.3, { dir: 'ccw', zoom: 1 }),
  made('clean-wipe', 'Clean wipe', 'Wipe', 'wipe', 1.33, null, { dir: 'up' }),
  made('soft-wipe', 'Soft wipe', 'Wipe', 'wipe', 1, null, { dir: 'right', softness: 0.25 }),
  made('colour-rings', 'Colour rings', 'Shapes', 'colour-shapes', 0.97, 0.55, { dir: 'center' }),
  made('corner-rings', 'Corner rings', 'Shapes', 'colour-shapes', 0.87, 0.67, { dir: 'up-right' }),
  made('colour-edge', 'Colour edge', 'Shapes', 'colour-shapes', 0.97, 0.6, { dir: 'up-right', shape: 'straight' }),
  made('violet-amber-leak', 'Violet amber leak', 'Light', 'light-leak', 0.67, 0.68, { dir: 'down-right', palette: 'violet-amber', seed: 3 }),
  made('cream-leak', 'Cream leak', 'Light', 'light-leak', 0.57, 0.44, { dir: 'up-right', palette: 'cream', seed: 5 }),
  made('two-tone-leak', 'Two-tone leak', 'Light', 'light-leak', 0.33, 0.6, { dir: 'right', palette: 'coral-cream', hold: 0.067, seed: 8 }),
  made('side-sun', 'Side sun', 'Light', 'light-leak', 0.63, 0.45, { mode: 'white-out', dir: 'left', palette: 'sun', hold: 0.067, seed: 2 }),
  made('honey-pulses', 'Honey pulses', 'Light', 'light-leak', 0.6, 0.78, { dir: 'left', palette: 'honey', seed: 11 }),
  made('quick-white-out', 'Quick white-out', 'Light', 'light-leak', 0.27, 0.38, { mode: 'white-out', dir: 'all', palette: 'sun', hold: 0.067, seed: 4 }),
  made('top-sun', 'Top sun', 'Light', 'light-leak', 0.6, 0.47, { mode: 'white-out', dir: 'up', palette: 'sun', hold: 0.067, seed: 6 }),
  made('rose-white-out', 'Rose white-out', 'Light', 'light-leak', 0.77, 0.39, { mode: 'white-out', dir: 'left', palette: 'rose', hold: 0.034, seed: 9 }),
  made('white-bloom', 'White bloom', 'Light', 'light-leak', 1.67, 0.54, { mode: 'bloom', dir: 'left', palette: 'white', softness: 0.4 }),
  made('violet-bloom', 'Violet bloom', 'Light', 'light-leak', 1.57, 0.45, { mode: 'bloom', dir: 'down-right', palette: 'violet', softness: 0.7 }),
  made('mint-bloom', 'Mint bloom', 'Light', 'light-leak', 1.2, 0.5, { mode: 'bloom', dir: 'right', palette: 'mint', softness: 0.75 }),
  made('ice-bloom', 'Ice bloom', 'Light', 'light-leak', 1.6, 0.42, { mode: 'bloom', dir: 'left', palette: 'ice', softness: 0.65 }),
  made('misty-bloom', 'Misty bloom', 'Light', 'light-leak', 3, 0.45, { mode: 'bloom', dir: 'down-right', palette: 'pale-green', softness: 0.6, haze: 1 }),
  own('film-burn', 'Film'),
  made('ragged-burn', 'Ragged burn', 'Film', 'film-burn', 0.27, 0.5, { style: 'ragged', dir: 'up', fps: 15 }),
  made('film-slip', 'Film slip', 'Film', 'film-burn', 0.93, 0.39, { style: 'slip', dir: 'down', fps: 24 }),
  made('old-film-light', 'Old film light', 'Film', 'light-leak', 0.93, 0.39, { mode: 'bloom', dir: 'left', palette: 'old-film', grain: 0.7, softness: 0.55 }),
  made('signal-tear', 'Signal tear', 'Glitch', 'tear', 0.27, 0.38, {}),
  made('green-code', 'Green code', 'Glitch', 'code', 0.3, 0.44, {}),
];

// Best first; "-" first: silent by itself, the others are only offered.
// prettier-ignore
const FITS = [
  ['none', ''],
  ['dip', '- impact-20 whoosh-08 power-06'],
  ['dip-black', '- impact-20 power-06 whoosh-08'],
  ['dip-white', '- whoosh-27 sparkle-06 swoosh-13'],
  ['flash', 'impact-09 everyday-01 swoosh-17 sparkle-02'],
  ['blur', '- whoosh-13 paper-06 whoosh-25'],
  ['push', 'whoosh-05 swoosh-16 paper-05 swoosh-14'],
  ['slide', 'swoosh-16 swoosh-06 swoosh-09 swoosh-12'],
  ['whip', 'swoosh-21 swoosh-20 swoosh-09 whoosh-17'],
  ['pan', 'whoosh-17 swoosh-17 whoosh-20 swoosh-08'],
  ['quick-pan', 'swoosh-17 whoosh-17 swoosh-21 whoosh-20'],
  ['camera-shake', 'impact-20 impact-24 glitch-09 impact-28'],
  ['hand-shake', 'impact-24 impact-20 glitch-09 swoosh-18'],
  ['zoom', 'whoosh-26 whoosh-19 swoosh-02 riser-16'],
  ['zoom:out', 'swoosh-06 whoosh-22 whoosh-30 power-13'],
  ['zoom-through', 'whoosh-18 whoosh-26 swoosh-02 whoosh-03'],
  ['zoom-through:out', 'whoosh-22 whoosh-30 swoosh-06 power-13'],
  ['fly-in', 'whoosh-18 swoosh-02 whoosh-26 riser-16'],
  ['fly-out', 'whoosh-22 whoosh-20 swoosh-06 power-13'],
  ['tunnel-out', 'whoosh-30 whoosh-22 power-17 power-13'],
  ['spin', 'swoosh-29 transform-07 swoosh-15 transform-10'],
  ['spin-through', 'whoosh-16 swoosh-29 swoosh-15 whoosh-21'],
  ['whirl', 'swoosh-15 whoosh-16 swoosh-29 transform-07'],
  ['whirl-out', 'swoosh-24 whoosh-20 whoosh-16 swoosh-29'],
  ['wipe', 'whoosh-13 paper-06 whoosh-12 swoosh-13'],
  ['clean-wipe', 'paper-06 whoosh-13 paper-05 swoosh-05'],
  ['soft-wipe', 'whoosh-12 whoosh-13 swoosh-13 paper-06'],
  ['colour-shapes', 'pop-03 swoosh-05 pop-02 swoosh-12'],
  ['colour-rings', 'pop-02 pop-03 swoosh-05 pop-05'],
  ['corner-rings', 'swoosh-05 pop-03 swoosh-16 pop-04'],
  ['colour-edge', 'swoosh-12 paper-07 swoosh-05 pop-03'],
  ['light-leak', 'whoosh-27 swoosh-13 sparkle-06 whoosh-12'],
  ['violet-amber-leak', 'whoosh-27 swoosh-13 whoosh-12 sparkle-01'],
  ['cream-leak', 'sparkle-06 whoosh-27 sparkle-04 swoosh-13'],
  ['two-tone-leak', 'swoosh-09 swoosh-17 whoosh-27 sparkle-04'],
  ['side-sun', 'swoosh-13 whoosh-27 power-01 sparkle-01'],
  ['honey-pulses', 'sparkle-04 sparkle-06 whoosh-27 swoosh-13'],
  ['quick-white-out', 'swoosh-17 impact-09 swoosh-09 everyday-01'],
  ['top-sun', 'whoosh-27 power-01 swoosh-13 sparkle-01'],
  ['rose-white-out', 'whoosh-12 whoosh-27 swoosh-13 sparkle-06'],
  ['white-bloom', 'transform-04 whoosh-12 whoosh-27 sparkle-01'],
  ['violet-bloom', 'swoosh-13 whoosh-12 transform-04 whoosh-13'],
  ['mint-bloom', 'sparkle-01 transform-04 whoosh-12 whoosh-27'],
  ['ice-bloom', 'sparkle-06 transform-04 sparkle-04 whoosh-27'],
  ['misty-bloom', 'whoosh-13 whoosh-12 transform-04 swoosh-13'],
  ['film-burn', 'whoosh-21 whoosh-11 paper-14 paper-24'],
  ['ragged-burn', 'paper-17 paper-21 whoosh-11 paper-20'],
  ['film-slip', 'paper-15 paper-13 paper-17 everyday-10'],
  ['old-film-light', 'paper-14 paper-24 whoosh-21 whoosh-27'],
  ['tear', 'glitch-14 glitch-11 glitch-02 glitch-23'],
  ['signal-tear', 'glitch-11 glitch-15 glitch-14 glitch-19'],
  ['code', 'glitch-24 glitch-07 glitch-06 texture-06'],
  ['green-code', 'glitch-06 glitch-24 texture-06 data-02'],
];

/**
 * By id of a kind or a ready-made transition: the names of built-in sounds that suit it, the best
 * first. An empty first name means that it is silent by itself.
 */
export const SOUND_FITS = Object.fromEntries(
  FITS.map(([id, names]) => {
    const list = names ? names.split(' ') : [];
    return [id, list.map((name) => (name === '-' ? '' : `lib-${name}`))];
  }),
);
