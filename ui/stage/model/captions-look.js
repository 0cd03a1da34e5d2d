// How large each caption style sets its lines, and which lines a stacked caption has.

/** Sizes of the line roles, times the style's size. */
export const ROLE_DEFAULT = {
  line: 1,
  pre: 0.5,
  key: 1.35,
  post: 0.55,
  side: 0.42,
  zig: 1,
  pairA: 0.6,
  pairB: 1,
};

/** The line roles of each recipe (a style's `stack`), top to bottom. */
export const STACK_ROLES = {
  'key-mid': ['pre', 'key', 'post'],
  balanced: ['line'],
  wide: ['zig'],
  'key-side': ['key', 'side'],
  pair: ['pairA', 'pairB'],
};

/** The most lines that a role may have in one caption. */
export const ROLE_LINES = { key: 1, pairA: 2, pairB: 3, pre: 2, post: 2, line: 3, zig: 3, side: 3 };

// size: text height as a share of the canvas's shorter side. roles: sizes over ROLE_DEFAULT.
// fill: how far a line of that role (or `all`) grows to fill the width; fillEach: each by itself.
// ceil: no line is larger than this share of its role's reference size. safe: the usable width.
// type: face, capitals, letter spacing and space around a word, for measuring.
// The program reads the sizes from this text: one style a line, `size` first.
// prettier-ignore
export const CAPTION_LOOK = {
  "bold-pop": { size: 0.088 },
  clean: { size: 0.06 },
  box: { size: 0.075 },
  outline: { size: 0.085 },
  karaoke: { size: 0.064 },
  minimal: { size: 0.046 },
  tall: { size: 0.1 },
  "stack-classic": { size: 0.085, roles: { pre: 0.62, key: 1.3, post: 0.74 }, fill: { key: 2.1 }, fillEach: true, type: { pre: { face: "sans4" }, key: { ls: -0.035 } } },
  "stack-dense": { size: 0.12, roles: { line: 1 }, fill: { line: 1.7, key: 1.7 }, fillEach: true, align: "left", safe: 0.78, type: { all: { upper: true } } },
  "stack-editorial": { size: 0.085, roles: { pre: 0.74, key: 0.95, post: 0.74 }, fill: { key: 1.7 }, type: { key: { upper: true, ls: 0.08 } } },
  "stack-key-side": { size: 0.085, roles: { key: 1.45, side: 0.56 }, fill: { all: 1.3 }, type: { key: { ls: -0.03 }, side: { upper: true, ls: 0.04 } } },
  "stack-wide": { size: 0.056, roles: { zig: 1, key: 1 }, type: { all: { upper: true, ls: 0.42, pad: 0.58 } } },
  highlighter: { size: 0.072 },
  "soft-focus": { size: 0.066 },
  duo: { size: 0.1 },
  solo: { size: 0.13 },
  invert: { size: 0.1 },
  "slide-in": { size: 0.075 },
  plain: { size: 0.052 },
  "red-bounce": { size: 0.085 },
  neon: { size: 0.08 },
  "blue-glow": { size: 0.08 },
  marker: { size: 0.08 },
  bar: { size: 0.064 },
  pair: { size: 0.085, roles: { pairA: 0.8, pairB: 1 }, fill: { pairB: 1.5 }, ceil: 1.3, type: { pairB: { upper: true } } },
};

const UNLISTED = { size: 0.07 };

/** The look of a caption style, also of one that the table lacks. */
export const captionLookOf = (id) =>
  Object.hasOwn(CAPTION_LOOK, id) ? CAPTION_LOOK[id] : UNLISTED;
