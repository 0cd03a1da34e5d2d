// What a component's markup may hold, and why the rest is refused. Everything else reads these tables.

const words = (text) => text.trim().split(/\s+/);
const byLower = (names) => new Map(names.map((name) => [name.toLowerCase(), name]));

const HTML = words('div span p i b em strong br img svg');
const SVG = words(`g path rect circle ellipse line polyline polygon text tspan defs linearGradient
  radialGradient stop clipPath mask pattern use symbol`);

const HTML_TAGS = byLower(HTML);
const SVG_TAGS = byLower(SVG);

/** An allowed element by its name in any case: {tag, svg}, or null. */
export function allowedTag(name) {
  const lower = name.toLowerCase();
  const tag = HTML_TAGS.get(lower) ?? SVG_TAGS.get(lower);
  return tag ? { tag, svg: SVG_TAGS.has(lower) } : null;
}

export const VOID_TAGS = new Set(['br', 'img']);
export const PHRASING = new Set(words('span i b em strong br img svg'));
/** Elements whose content a browser reads as plain text up to their closing tag. */
export const RAW_TEXT = new Set(
  words('script style textarea title xmp noscript noembed noframes iframe plaintext'),
);

const NO_CODE = 'Components hold no program code.';
const NO_INPUT = 'A component can not take input.';
const PLUG_IN = 'It runs a plug-in.';
const OTHER_PAGE = 'It shows another page.';
const ON_CLOCK =
  'SVG animation runs on the clock and the export can not seek it. Describe the motion in motion.json.';
const ONE_ROOT = "template.html holds only the component's own elements, with one root element.";

const reasons = (rows) =>
  new Map(rows.flatMap(([names, reason]) => words(names).map((name) => [name, reason])));

const REFUSED_TAGS = reasons([
  ['script', `${NO_CODE} Describe the motion in motion.json.`],
  ['noscript', NO_CODE],
  ['style', 'Put the look in style.css.'],
  ['link', 'It loads things from outside the component.'],
  ['meta', 'It changes the page outside the component.'],
  ['base', 'It changes where every address points.'],
  ['iframe frame frameset portal', OTHER_PAGE],
  ['object embed applet', PLUG_IN],
  ['video', 'Video can not be inside a component. Put the video on a layer of the timeline.'],
  [
    'audio',
    'Sound can not be inside a component. Put the sound on a sound layer, grouped with the component.',
  ],
  ['canvas', 'Canvas drawing needs program code.'],
  ['foreignobject', 'It lets HTML hide inside SVG.'],
  ['form input button textarea select option', NO_INPUT],
  ['template', 'The export would read it as a scene file.'],
  ['a', 'A component can not hold links.'],
  ['image', 'Use <img src="assets/…"> outside the SVG for pictures.'],
  ['animate set animatemotion animatetransform', ON_CLOCK],
  ['filter', 'SVG filters are not supported. Use the CSS filter property.'],
  ['html head body', ONE_ROOT],
  ['title', 'A title is not needed: name the component in component.json.'],
]);

/** Why an element that is not allowed is refused. */
export const tagReason = (name) =>
  REFUSED_TAGS.get(name.toLowerCase()) ?? `Allowed elements: ${[...HTML, ...SVG].join(', ')}.`;

// ---- attributes of SVG ------------------------------------------------------------------------

const GEOMETRY = byLower(
  words(`viewBox preserveAspectRatio d points transform pathLength x y x1 y1 x2 y2 cx cy r rx ry fx
    fy fr dx dy rotate width height offset gradientUnits gradientTransform spreadMethod
    clipPathUnits maskUnits maskContentUnits patternUnits patternContentUnits patternTransform
    textLength lengthAdjust`),
);
const PRESENTATION = byLower(
  words(`fill fill-opacity fill-rule stroke stroke-width stroke-linecap stroke-linejoin
    stroke-miterlimit stroke-dasharray stroke-dashoffset stroke-opacity opacity clip-path clip-rule
    mask stop-color stop-opacity color display visibility vector-effect paint-order font-family
    font-size font-weight font-style text-anchor dominant-baseline alignment-baseline letter-spacing
    word-spacing transform-origin shape-rendering overflow`),
);

/** An SVG attribute by its name in any case: {name, css} (`css` for a presentation attribute). */
export function svgAttribute(name) {
  const lower = name.toLowerCase();
  if (GEOMETRY.has(lower)) return { name: GEOMETRY.get(lower), css: false };
  return PRESENTATION.has(lower) ? { name: PRESENTATION.get(lower), css: true } : null;
}

export const isPresentation = (name) => PRESENTATION.has(name);

/** Dropped without a word: the written markup has no use for them. */
export const SILENT_ATTRIBUTES = new Set(['xmlns', 'xmlns:xlink', 'version', 'xml:space']);

// ---- CSS ---------------------------------------------------------------------------------------

const FUNCTIONS = new Set(
  words(`calc min max clamp var rgb rgba hsl hsla hwb lab lch oklab oklch color color-mix
    linear-gradient radial-gradient conic-gradient repeating-linear-gradient
    repeating-radial-gradient repeating-conic-gradient url translate translatex translatey translatez
    translate3d scale scalex scaley scalez scale3d rotate rotatex rotatey rotatez rotate3d skew skewx
    skewy matrix matrix3d perspective blur brightness contrast drop-shadow grayscale hue-rotate invert
    opacity saturate sepia inset circle ellipse polygon path rect xywh cubic-bezier steps linear repeat
    minmax fit-content counter counters abs sign round mod rem sin cos tan asin acos atan atan2 pow
    sqrt hypot log exp selector`),
);

const outside = (name) => `${name}() can load pictures from outside. Use url("assets/…").`;
const REFUSED_FUNCTIONS = new Map([
  ['expression', 'expression() runs code.'],
  ['image-set', outside('image-set')],
  ['-webkit-image-set', outside('image-set')],
  ['image', outside('image')],
  ['element', 'element() shows other parts of the page.'],
  ['-moz-element', 'element() shows other parts of the page.'],
  ['attr', "attr() reads the page's attributes."],
  ['src', 'src() is a web address. Use url("assets/…").'],
  [
    'random',
    'GSAP\'s random() is not seeded, so the preview and the export would differ. Use {"random": [min, max]}.',
  ],
  ['env', 'env() reads the device, so the preview and the export would differ.'],
  ['paint', 'paint() needs program code.'],
]);

/** Why a CSS function can not be used, or "". */
export function functionProblem(name) {
  const lower = name.toLowerCase();
  if (FUNCTIONS.has(lower)) return '';
  const reason = REFUSED_FUNCTIONS.get(lower);
  return reason
    ? `${lower}() is not allowed: ${reason}`
    : `${lower}() is not one of the CSS functions a component can use.`;
}

const KEYFRAMES =
  '@keyframes runs on the clock and the export can not seek it. Describe the motion in motion.json.';
const AT_RULES = new Map([
  ['import', '@import loads another file. Put all the look in style.css.'],
  ['font-face', '@font-face is not allowed: fonts are listed in component.json under "fonts".'],
  ['keyframes', KEYFRAMES],
  ['-webkit-keyframes', KEYFRAMES],
  [
    'media',
    '@media depends on the window, so the preview and the export would differ. Use @supports or plain rules.',
  ],
  ['namespace', '@namespace is not needed in a component.'],
  ['charset', '@charset is not needed: style.css is always UTF-8.'],
  ['property', '@property is not allowed. Use plain custom properties.'],
  ['layer', '@layer is not allowed. Use plain rules.'],
  ['page', '@page has no meaning in a component.'],
  ['container', '@container is not allowed. Use plain rules.'],
  ['scope', '@scope is not needed: the app scopes every rule to the component.'],
]);

/** Why an at-rule other than @supports is refused. */
export const atRuleProblem = (name) =>
  AT_RULES.get(name) ??
  `@${name} is not allowed. A component's CSS holds plain rules and @supports.`;

// ---- character references ----------------------------------------------------------------------

export const ENTITY_NAMES = new Map(
  Object.entries({
    amp: '&',
    lt: '<',
    gt: '>',
    quot: '"',
    apos: "'",
    nbsp: '\u00a0',
    copy: '©',
    reg: '®',
    trade: '™',
    hellip: '…',
    mdash: '—',
    ndash: '–',
    lsquo: '‘',
    rsquo: '’',
    ldquo: '“',
    rdquo: '”',
    bull: '•',
    middot: '·',
    times: '×',
    divide: '÷',
    deg: '°',
    zwj: '\u200d',
    zwnj: '\u200c',
    shy: '\u00ad',
    euro: '€',
    pound: '£',
    yen: '¥',
    cent: '¢',
    laquo: '«',
    raquo: '»',
    sect: '§',
    para: '¶',
    plusmn: '±',
    frac12: '½',
    hearts: '♥',
    larr: '←',
    rarr: '→',
    uarr: '↑',
    darr: '↓',
  }),
);
