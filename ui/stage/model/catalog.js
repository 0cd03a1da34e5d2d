// The editor's vocabulary: an entry's id is what a project stores, its label what a person reads.

/** The entry with that id, else the first of the list. */
export const findById = (list, id) => list.find((entry) => entry.id === id) ?? list[0];

export const TITLE_STYLES = [
  {
    id: 'plain',
    label: 'Plain',
    font: 'Instrument Sans',
    weight: 700,
    color: '#FFFFFF',
    y: 0.5,
    description: 'Just the words. No box and no shadow.',
  },
  {
    id: 'hook',
    label: 'Hook',
    font: 'Instrument Sans',
    weight: 700,
    color: '#FFFFFF',
    description: 'Big bold words with a dark shadow.',
  },
  {
    id: 'banner',
    label: 'Banner',
    font: 'Instrument Sans',
    weight: 700,
    color: '#FFFFFF',
    description: 'White words on a blue strip.',
  },
  {
    id: 'lower-third',
    label: 'Name bar',
    font: 'Instrument Sans',
    weight: 700,
    color: '#FFFFFF',
    y: 0.76,
    description: 'Small bar at the side, for a name or a place.',
  },
  {
    id: 'quote',
    label: 'Quote',
    font: 'Playfair Display',
    weight: 700,
    color: '#FFFFFF',
    description: 'Elegant serif words.',
  },
  {
    id: 'label',
    label: 'Label',
    font: 'Oswald',
    weight: 700,
    color: '#111111',
    description: 'Short words in a bright pill.',
  },
];

/** The text style with that id; "hook" for one that is missing or not listed. */
export const titleStyleOf = (id) =>
  TITLE_STYLES.find((style) => style.id === id) ?? findById(TITLE_STYLES, 'hook');

/** Where the middle of a new text of a style stands, as a share of the height. */
export const titlePlace = (style) => titleStyleOf(style).y ?? 0.22;

export const TITLE_ANIMS = [
  { id: 'none', label: 'None' },
  { id: 'rise', label: 'Rise' },
  { id: 'pop', label: 'Pop' },
  { id: 'typewriter', label: 'Typewriter' },
  { id: 'slide', label: 'Slide', dir: true },
  { id: 'fade', label: 'Fade' },
];
export const TITLE_ANIMS_OUT = [
  { id: 'none', label: 'None' },
  { id: 'fade', label: 'Fade' },
  { id: 'pop', label: 'Pop' },
  { id: 'slide', label: 'Slide', dir: true },
];
export const TITLE_DIRS = ['left', 'right', 'top', 'bottom'];
export const TITLE_DIR_LABELS = { left: 'Left', right: 'Right', top: 'Top', bottom: 'Bottom' };
export const TITLE_ANIM_IN_DEFAULT = 'rise';
export const TITLE_ANIM_OUT_DEFAULT = 'fade';
export const TITLE_DIR_IN_DEFAULT = 'left';
export const TITLE_DIR_OUT_DEFAULT = 'right';

/** Motion effects of main clips; `amount` is the standard strength. */
export const EFFECTS = [
  { id: 'none', label: 'None', amount: 0 },
  { id: 'slow-zoom-in', label: 'Slow zoom in', amount: 0.08 },
  { id: 'slow-zoom-out', label: 'Slow zoom out', amount: 0.08 },
  { id: 'punch-in', label: 'Punch in', amount: 0.15 },
  { id: 'shake', label: 'Shake', amount: 0.5 },
];

export const OVERLAY_MODES = [
  { id: 'full', label: 'Full screen' },
  { id: 'top', label: 'Top half' },
  { id: 'card', label: 'Card' },
];

/** An item's `label` is the index into this list. */
export const LABEL_COLORS = [
  { name: 'Red', color: '#E5484D' },
  { name: 'Orange', color: '#F76B15' },
  { name: 'Amber', color: '#FFB224' },
  { name: 'Yellow', color: '#F5D90A' },
  { name: 'Lime', color: '#99D52A' },
  { name: 'Green', color: '#30A46C' },
  { name: 'Teal', color: '#12A594' },
  { name: 'Cyan', color: '#05A2C2' },
  { name: 'Blue', color: '#3E63DD' },
  { name: 'Violet', color: '#8E4EC6' },
  { name: 'Pink', color: '#D6409F' },
  { name: 'Brown', color: '#AD7F58' },
];

/** The names of the CSS blend modes. */
export const BLEND_MODES = [
  'normal',
  'multiply',
  'screen',
  'overlay',
  'darken',
  'lighten',
  'color-dodge',
  'color-burn',
  'hard-light',
  'soft-light',
  'difference',
  'exclusion',
  'hue',
  'saturation',
  'color',
  'luminosity',
];

/** Text effects: a number's default and limits as shares of the font size; a colour's default. */
export const TEXT_FX = {
  shadow: {
    color: { def: '#000000' },
    x: { def: 0.04, min: -1, max: 1 },
    y: { def: 0.06, min: -1, max: 1 },
    blur: { def: 0.08, min: 0, max: 1 },
    opacity: { def: 0.6, min: 0, max: 1 },
  },
  glow: {
    color: { def: '#FFFFFF' },
    size: { def: 0.25, min: 0, max: 1 },
    strength: { def: 0.6, min: 0, max: 1 },
  },
  outline: {
    color: { def: '#000000' },
    width: { def: 0.05, min: 0, max: 0.3 },
  },
};

export const SHAPE_KINDS = ['rect', 'ellipse', 'triangle', 'rounded'];
export const MASK_SHAPES = ['rect', 'ellipse', 'rounded', 'triangle'];
export const FIT_MODES = ['fit', 'fill'];
export const DENOISE_LEVELS = ['light', 'medium', 'strong'];
export const CUTOUT_KINDS = ['person', 'subject'];
export const BLUR_EDGE_DIRS = ['in', 'both', 'out'];
export const REFERENCE_STATES = ['new', 'ready', 'failed'];
/** Item kinds that take Motion. */
export const MOTION_TYPES = ['title', 'shape', 'overlay', 'comp'];

/** Layer kinds: a layer never sits above one of a lower band. */
export const TRACK = {
  text: { prefix: 'T', band: 0, name: 'Text', switches: ['locked', 'hidden'] },
  captions: { prefix: 'C', band: 0, name: 'Captions', switches: ['locked', 'hidden'] },
  video: { prefix: 'V', band: 1, name: 'Video', switches: ['locked', 'hidden'] },
  audio: { prefix: 'A', band: 2, name: 'Audio', switches: ['locked', 'muted', 'solo'] },
};
export const TRACK_KINDS = Object.keys(TRACK);

export const SAFE_AREAS = ['reels'];
/** The part of the canvas that an app's own buttons leave free, as fractions of its size. */
export const SAFE_AREA_BOXES = {
  reels: { left: 135 / 1080, right: 945 / 1080, top: 420 / 1920, bottom: 1500 / 1920 },
};
