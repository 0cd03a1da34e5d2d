// The catalogue of caption styles and the pieces that caption motion is made of.

export const CAPTION_MOTIONS = {
  inTypes: [
    { id: 'rise', label: 'Rise' },
    { id: 'drop', label: 'Drop' },
    { id: 'left', label: 'From left' },
    { id: 'right', label: 'From right' },
    { id: 'zoom', label: 'Zoom' },
    { id: 'none', label: 'Appear' },
  ],
  outTypes: [
    { id: 'none', label: 'Disappear' },
    { id: 'rise', label: 'Rise' },
    { id: 'drop', label: 'Drop' },
    { id: 'left', label: 'To left' },
    { id: 'right', label: 'To right' },
    { id: 'zoom', label: 'Zoom' },
  ],
  by: [
    { id: 'word', label: 'Word by word' },
    { id: 'line', label: 'Line by line' },
    { id: 'block', label: 'All at once' },
  ],
  eases: [
    { id: 'out', label: 'Smooth' },
    { id: 'inOut', label: 'Soft' },
    { id: 'back', label: 'Overshoot' },
    { id: 'spring', label: 'Spring' },
    { id: 'bounce', label: 'Bounce' },
    { id: 'linear', label: 'Even' },
  ],
  fx: [
    { id: 'blur', label: 'Blur' },
    { id: 'flicker', label: 'Flicker' },
    { id: 'wipe', label: 'Wipe' },
    { id: 'glow', label: 'Glow' },
    { id: 'tilt', label: 'Tilt' },
    { id: 'flash', label: 'Flash' },
  ],
};

/** How the spoken word is marked. */
export const CAPTION_ACTIVE = [
  { id: 'none', label: 'No marking' },
  { id: 'color', label: 'Colour' },
  { id: 'box', label: 'Box' },
  { id: 'underline', label: 'Underline' },
  { id: 'grow', label: 'Grow' },
];

export const CAPTION_MODES = [
  { id: 'caption', label: 'Lines' },
  { id: 'stack', label: 'Stacked' },
  { id: 'mixed', label: 'Stacked at start and end' },
];

const MOTION_IN = {
  type: 'rise',
  by: 'word',
  followSpeech: true,
  duration: 0.22,
  distance: 0.4,
  ease: 'out',
  fade: true,
  fx: [],
};
const MOTION_OUT = { type: 'none', duration: 0.12, fade: true, fx: [] };

// `base` holds the font, the layout and the colours; `into` and `out` what the motion changes. A style with a font
// of its own sets all its lines in it but for those that `lineFonts` names.
function style(id, label, description, base = {}, into = {}, out = {}) {
  const lineFonts = { all: base.font ? 'display' : 'sans', ...base.lineFonts };
  return {
    id,
    label,
    description,
    font: 'Instrument Sans',
    weight: 700,
    mode: 'caption',
    lines: 'auto',
    stack: 'key-mid',
    lineChars: 16,
    words: null,
    maxWords: 3,
    uppercase: false,
    color: '#FFFFFF',
    highlight: '#FFD84A',
    active: 'color',
    ...base,
    lineFonts,
    roles: [...new Set(Object.values(lineFonts))],
    motion: { in: { ...MOTION_IN, ...into }, out: { ...MOTION_OUT, ...out } },
  };
}

const QUIET = { active: 'none' };
const CAPITALS = { uppercase: true };
const LONG = { duration: 0.15 };

export const CAPTION_STYLES = [
  style(
    'bold-pop',
    'Bold pop',
    'Big words pop in as they are spoken; the spoken word turns yellow.',
    { lineChars: 14, ...CAPITALS },
    { type: 'zoom', distance: 0.45, duration: 0.17, ease: 'back' },
  ),
  style(
    'clean',
    'Clean',
    'One calm line with a soft shadow.',
    { lineChars: 22, maxWords: 5, highlight: '#FFFFFF', ...QUIET },
    { by: 'block', distance: 0.25, duration: 0.15 },
  ),
  style(
    'box',
    'Box',
    'The spoken word sits in a filled box.',
    { highlight: '#2468D8', active: 'box' },
    { type: 'zoom', by: 'block', distance: 0.08, duration: 0.12 },
  ),
  style(
    'outline',
    'Outline',
    'Heavy letters with a thick dark outline.',
    { font: 'Archivo Black', weight: 400, lineChars: 14, ...CAPITALS },
    { distance: 0.35, duration: 0.16 },
  ),
  style(
    'karaoke',
    'Karaoke',
    'The whole line shows; words light up as they are spoken.',
    { lineChars: 20, maxWords: 5, highlight: '#6AA6FF', sung: true },
    { by: 'block', distance: 0.2, duration: 0.14 },
  ),
  style(
    'minimal',
    'Minimal',
    'Small text on a soft dark strip.',
    { weight: 400, lineChars: 28, maxWords: 6, highlight: '#FFFFFF', ...QUIET },
    { by: 'block', distance: 0.25, duration: 0.15 },
  ),
  style(
    'tall',
    'Tall',
    'Tall narrow letters that slide up word by word.',
    { font: 'Oswald', lineChars: 12, maxWords: 2, ...CAPITALS, highlight: '#FF5A5F' },
    { distance: 1, duration: 0.2, ease: 'out' },
  ),
  style(
    'stack-classic',
    'Stack: thin, bold, serif',
    'A small thin line, one big bold word, then a line in italic serif.',
    { lineFonts: { post: 'serif' }, mode: 'stack', maxWords: 5, ...QUIET },
    { by: 'line', distance: 0.3, duration: 0.3, followSpeech: true },
    LONG,
  ),
  style(
    'stack-dense',
    'Stack: dense capitals',
    'Tall tight capitals in a left-aligned block, each line filling the width.',
    {
      font: 'League Gothic',
      weight: 400,
      mode: 'stack',
      stack: 'balanced',
      lineChars: 11,
      maxWords: 5,
      ...CAPITALS,
      ...QUIET,
    },
    { type: 'left', by: 'line', distance: 0.5, duration: 0.25 },
    LONG,
  ),
  style(
    'stack-editorial',
    'Stack: editorial',
    'Italic serif, a word in wide capitals and a line in an accent colour.',
    {
      lineFonts: { pre: 'serif', post: 'serif' },
      mode: 'stack',
      maxWords: 5,
      highlight: '#FF8A3D',
      ...QUIET,
    },
    { type: 'none', by: 'line', duration: 0.35, fx: ['blur'] },
    LONG,
  ),
  style(
    'stack-key-side',
    'Stack: big word aside',
    'The key word very large, the other words small beside it.',
    { mode: 'stack', stack: 'key-side', lineChars: 12, maxWords: 5, ...QUIET },
    { type: 'zoom', distance: 0.3, duration: 0.2, ease: 'back' },
    LONG,
  ),
  style(
    'stack-wide',
    'Stack: wide spaced',
    'Small capitals spread wide; long captions zig-zag over lines.',
    { mode: 'stack', stack: 'wide', lineChars: 16, maxWords: 4, ...CAPITALS, ...QUIET },
    { type: 'none', duration: 0.3, fx: ['blur'] },
    LONG,
  ),
  style(
    'highlighter',
    'Highlighter boxes',
    'Every word in its own bright highlighter box.',
    { lineChars: 14, maxWords: 4, color: '#111111', highlight: '#D8FF3C', active: 'grow' },
    { type: 'zoom', distance: 0.35, duration: 0.16, ease: 'back' },
  ),
  style(
    'soft-focus',
    'Soft focus',
    'Two centred lines that sharpen out of a blur.',
    { lines: 2, lineChars: 18, maxWords: 6, ...QUIET },
    { type: 'none', by: 'line', duration: 0.4, ease: 'inOut', fx: ['blur'] },
    { ...LONG, fx: ['blur'] },
  ),
  style(
    'duo',
    'Two words',
    'Two words at a time, big and punchy.',
    { lines: 1, lineChars: 14, words: 2, maxWords: 2, ...CAPITALS },
    { type: 'zoom', by: 'block', distance: 0.25, duration: 0.14, ease: 'back' },
  ),
  style(
    'solo',
    'One word',
    'One word at a time that blurs in.',
    { lines: 1, words: 1, maxWords: 1, ...CAPITALS, ...QUIET },
    { type: 'zoom', by: 'block', distance: 0.15, duration: 0.18, fx: ['blur'] },
  ),
  style(
    'invert',
    'Invert',
    'Letters that invert the picture behind them.',
    {
      font: 'Archivo Black',
      weight: 400,
      lineChars: 14,
      ...CAPITALS,
      ...QUIET,
    },
    { distance: 0.3, duration: 0.18 },
  ),
  style(
    'slide-in',
    'Slide in',
    'Words slide in from the side; the spoken word turns pale blue.',
    { lineChars: 16, maxWords: 4, highlight: '#A8D4FF' },
    { type: 'left', distance: 0.8, duration: 0.22, ease: 'out' },
  ),
  style(
    'plain',
    'Plain line',
    'A plain single line with no effect.',
    { lines: 1, lineChars: 30, maxWords: 6, ...QUIET },
    { type: 'none', by: 'block', fade: false, duration: 0.01 },
    { fade: false, duration: 0.01 },
  ),
  style(
    'red-bounce',
    'Red bounce',
    'Words bounce in one by one; the key word is red.',
    { lineChars: 14, ...CAPITALS, highlight: '#FF3B3B', ...QUIET },
    { type: 'drop', distance: 0.6, duration: 0.45, ease: 'bounce' },
  ),
  style(
    'neon',
    'Neon',
    'Glowing letters; the key word flickers like a neon sign.',
    { lineChars: 16, highlight: '#FF4FD8', ...QUIET, keyFlicker: true },
    { type: 'none', duration: 0.25, fx: ['glow'] },
  ),
  style(
    'blue-glow',
    'Blue glow',
    'Soft blue glow that comes out of a blur.',
    { lineChars: 16, highlight: '#6AA6FF', ...QUIET },
    { type: 'none', duration: 0.35, ease: 'inOut', fx: ['blur'] },
  ),
  style(
    'marker',
    'Marker',
    'The key word pops in on a yellow marker stroke.',
    { lineChars: 14, highlight: '#FFE14D', ...QUIET },
    { type: 'zoom', distance: 0.4, duration: 0.2, ease: 'back' },
  ),
  style(
    'bar',
    'Colour bar',
    'Text on a coloured bar that wipes in from the left.',
    { lineChars: 18, maxWords: 4, highlight: '#2468D8', ...QUIET },
    { type: 'none', by: 'block', duration: 0.3, ease: 'inOut', fade: false, fx: ['wipe'] },
  ),
  style(
    'pair',
    'Sans and serif',
    'A bold sans line paired with an italic serif line.',
    { lineFonts: { pairA: 'serif' }, mode: 'stack', stack: 'pair', maxWords: 5, ...QUIET },
    { by: 'line', distance: 0.3, duration: 0.28 },
    LONG,
  ),
];

export const CAPTION_STYLE_IDS = CAPTION_STYLES.map(({ id }) => id);

const BY_ID = new Map(CAPTION_STYLES.map((entry) => [entry.id, entry]));

/** The style with that id (or the style itself); the first one for an id that is not listed. */
export const captionStyleOf = (idOrStyle) =>
  (typeof idOrStyle === 'string' ? BY_ID.get(idOrStyle) : idOrStyle) ?? CAPTION_STYLES[0];
