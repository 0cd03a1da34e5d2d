// The lines of one caption and their font sizes. The stage draws what this module works out, and
// the breaks between captions ask it how well a stacked caption would fit.
import { SAFE_AREA_BOXES } from './catalog.js';
import { captionLookOf, ROLE_DEFAULT, ROLE_LINES, STACK_ROLES } from './captions-look.js';
import { captionStyleOf } from './captions-styles.js';
import { numberAndUnit, wordClass } from './captions-words.js';
import { CAPTION_FLOOR } from './limits.js';
import { clampNum } from './numbers.js';
import { spaceEm, textEm } from './text-width.js';

export const MAX_LINES = 4;
/** What each line beyond a recipe's fewest costs. */
export const EXTRA_LINE = 12;

const LONE_WORD = 12;
const LINE_HEIGHT = 1.12;
/** The gap between a big word and the small ones beside it, times the base size. */
const SIDE_GAP = 0.3;
// Two six-letter words: what a line of every role is sized with for reference.
const REFERENCE = ['uangmu', 'banyak'];

const textOf = (word) => (typeof word === 'string' ? word : word.text);
const classOf = (word) => wordClass(textOf(word));
const charsOf = (words) => words.reduce((sum, word) => sum + classOf(word).length + 1, -1);
const isLone = (words) => words.length === 1 && classOf(words[0]).length <= 4;

// ---- where a line may end -------------------------------------------------------------------

function lineBreakCost(wordA, wordB) {
  const a = classOf(wordA);
  const b = classOf(wordB);
  let cost = 0;
  if (a.punctuated) cost -= 5;
  else if (b.joins) cost -= 2;
  if (a.leansForward) cost += 6;
  if (!a.punctuated && b.leansBack) cost += 5;
  if (numberAndUnit(a, b)) cost += 10;
  if (!a.punctuated && a.capital && b.capital) cost += 3;
  return cost;
}

/** Every way to cut `words` into n lines, the shorter first lines first. */
function waysToCut(words, n) {
  if (n === 1) return [[words]];
  const ways = [];
  for (let k = 1; k <= words.length - n + 1; k++) {
    const line = words.slice(0, k);
    for (const rest of waysToCut(words.slice(k), n - 1)) ways.push([line, ...rest]);
  }
  return ways;
}

const breaksOf = (lines) =>
  lines.reduce((sum, line, i) => (i ? sum + lineBreakCost(lines[i - 1].at(-1), line[0]) : 0), 0);

/** The words in n lines of like length, broken where a reader would. */
export function balanceLines(words, n) {
  const count = Math.round(clampNum(n, 1, Math.max(1, words.length), 1));
  let best = null;
  let least = Infinity;
  for (const lines of waysToCut(words, count)) {
    const lone = words.length > 2 ? lines.filter(isLone).length : 0;
    const cost = Math.max(...lines.map(charsOf)) + breaksOf(lines) + LONE_WORD * lone;
    if (cost < least) {
      least = cost;
      best = lines;
    }
  }
  return best;
}

// ---- fonts and widths -----------------------------------------------------------------------

/** The font role ("sans", "serif" or "display") of a line role. */
export function lineFontRole(style, lineRole) {
  const { lineFonts } = captionStyleOf(style);
  return lineFonts?.[lineRole] ?? lineFonts?.all ?? 'sans';
}

const DISPLAY_FACES = new Map([
  ['League Gothic', 'league'],
  ['Oswald', 'oswald'],
  ['Archivo Black', 'archivo'],
]);

function typeOf(style, lineRole, settings) {
  const { type = {} } = captionLookOf(style.id);
  const own = { ...type.all, ...type[lineRole] };
  const font = lineFontRole(style, lineRole);
  return {
    face:
      own.face ??
      (font === 'serif' ? 'serif' : font === 'display' ? DISPLAY_FACES.get(style.font) : null) ??
      'sans7',
    upper: !!(own.upper || settings.uppercase),
    spacing: (own.ls ?? 0) + (settings.letterSpacing ?? 0),
    pad: own.pad ?? 0.12,
  };
}

const wordEm = (text, { face, upper, spacing, pad }) =>
  pad + textEm(upper ? text.toUpperCase() : text, face, spacing);

const ownSettings = (style) => ({ size: 1, letterSpacing: 0, fit: 0, uppercase: style.uppercase });

/** The width of a line in em of its font size. */
export function lineEm(words, style, role, settings) {
  const of = captionStyleOf(style);
  const type = typeOf(of, role, settings ?? ownSettings(of));
  return words.reduce(
    (sum, word, i) => sum + wordEm(textOf(word), type) + (i ? spaceEm(type.face) : 0),
    0,
  );
}

// ---- sizes ----------------------------------------------------------------------------------

// Captions are laid out again after every edit, mostly with the same words on the same canvas.
const geometries = new Map();
const GEOMETRIES_MAX = 8;
const REMEMBERED_MAX = 100000;

/** What the lines of a style are sized with on one canvas; `ctx` as in `captionLines`. */
export function captionGeometry(style, ctx = {}) {
  const of = captionStyleOf(style);
  const settings = ctx.settings ?? ownSettings(of);
  const width = ctx.width || 1080;
  const height = ctx.height || 1920;
  const { size, letterSpacing, fit, uppercase } = settings;
  const key = [of.id, width, height, ctx.unit, size, letterSpacing, fit, uppercase].join();
  let geo = geometries.get(key);
  if (!geo) {
    if (geometries.size >= GEOMETRIES_MAX) geometries.clear();
    const own = { size, letterSpacing, fit, uppercase };
    geo = newGeometry(of, own, width, height, ctx.unit);
    geometries.set(key, geo);
  }
  return geo;
}

/** Answers `work(words)`, or what it answered for these words before. */
function remember(memory, words, keyIdx, work) {
  let key = `${keyIdx}`;
  for (const word of words) key += `\n${textOf(word)}`;
  let result = memory.get(key);
  if (result === undefined) {
    if (memory.size >= REMEMBERED_MAX) memory.clear();
    result = work();
    memory.set(key, result);
  }
  return result;
}

function newGeometry(of, settings, width, height, unit) {
  const look = captionLookOf(of.id);
  const safe = SAFE_AREA_BOXES.reels;
  const usable = width * (look.safe ?? 0.84);
  const geo = {
    style: of,
    settings,
    look,
    base: (unit || Math.min(width, height)) * look.size * (settings.size ?? 1),
    usable,
    fitWidth: Math.min(usable, width * (safe.right - safe.left)),
    safeHeight: height * (safe.bottom - safe.top),
    roles: { ...ROLE_DEFAULT, ...look.roles },
    types: new Map(),
    misses: new Map(),
    layouts: new Map(),
  };
  geo.refs = refSizes(geo);
  return geo;
}

// A word's width in a role; remembered, since the same words are tried in many lines.
function measuredWord(geo, role, text) {
  let type = geo.types.get(role);
  if (!type) {
    type = { ...typeOf(geo.style, role, geo.settings), widths: new Map() };
    type.space = spaceEm(type.face);
    geo.types.set(role, type);
  }
  let em = type.widths.get(text);
  if (em === undefined) {
    em = wordEm(text, type);
    type.widths.set(text, em);
  }
  return em + type.space;
}

function measuredLine(geo, role, words) {
  let em = 0;
  for (const word of words) em += measuredWord(geo, role, textOf(word));
  return em - geo.types.get(role).space;
}

/** The font size in pixels of each line [{role, em}]; `side`: the big word stands beside the rest. */
export function captionLineSizes(lines, geo, side) {
  const { usable, fitWidth, base, look, roles, settings } = geo;
  const sizes = lines.map(({ role }) => base * (roles[role] ?? 1));
  const widths = lines.map(({ em }, i) => em * sizes[i]);
  const scaleTo = (width, most) => (width > 0 ? Math.min(usable / width, most) : 1);
  let widest;

  if (side) {
    let key = 0;
    let beside = 0;
    lines.forEach(({ role }, i) => {
      if (role === 'side') beside = Math.max(beside, widths[i]);
      else key = Math.max(key, widths[i]);
    });
    const whole = key + beside + base * SIDE_GAP;
    const k = scaleTo(whole, look.fill?.all ?? 1);
    widest = whole * k;
    for (let i = 0; i < sizes.length; i++) sizes[i] *= k;
  } else {
    const fillOf = (role) => look.fill?.[role] ?? look.fill?.all;
    const own = lines.map(({ role }, i) => scaleTo(widths[i], fillOf(role) ?? 1));
    const least = new Map();
    lines.forEach(({ role }, i) => {
      const group = fillOf(role) ? role : '';
      least.set(group, Math.min(least.get(group) ?? (group ? Infinity : 1), own[i]));
    });
    widest = 0;
    lines.forEach(({ role }, i) => {
      const k = !fillOf(role) ? least.get('') : look.fillEach ? own[i] : least.get(role);
      sizes[i] *= k;
      widest = Math.max(widest, widths[i] * k);
    });
  }

  if (settings.fit > 0 && widest > 0) {
    const k = clampNum((settings.fit * fitWidth) / widest, 0.5, 2.5, 1);
    for (let i = 0; i < sizes.length; i++) sizes[i] *= k;
  }
  return sizes;
}

function refSizes(geo) {
  const roles = STACK_ROLES[geo.style.stack] ?? STACK_ROLES['key-mid'];
  const lines = roles.map((role) => ({ role, em: measuredLine(geo, role, REFERENCE) }));
  const sizes = captionLineSizes(lines, geo, geo.style.stack === 'key-side');
  return Object.fromEntries(roles.map((role, i) => [role, sizes[i]]));
}

/** The size in pixels that a line of two short words gets, by role of the style's recipe. */
export const captionRefSizes = (style, ctx) => captionGeometry(style, ctx).refs;

// ---- stacked captions -----------------------------------------------------------------------

const block = (role, words, fewest = 1) => ({
  role,
  words,
  min: Math.min(words.length, fewest),
  max: Math.min(words.length, ROLE_LINES[role]),
});

/** The ways to share the words out among the roles of the recipe. */
function blockSets(words, keyIdx, { stack, lineChars }) {
  const linesFor = (some) =>
    Math.round(clampNum(Math.ceil(charsOf(some) / (lineChars || 12)), 1, 3));
  if (stack === 'pair') {
    return words
      .slice(1)
      .map((_, i) => [block('pairA', words.slice(0, i + 1)), block('pairB', words.slice(i + 1))]);
  }
  if (stack === 'balanced') return [[block('line', words, linesFor(words))]];
  if (stack === 'wide') return [[block('zig', words, linesFor(words))]];
  const key = [words[keyIdx]];
  if (stack === 'key-side') {
    const beside = words.filter((_, i) => i !== keyIdx);
    return [[block('key', key), block('side', beside, linesFor(beside))]];
  }
  return [
    [
      block('pre', words.slice(0, keyIdx)),
      block('key', key),
      block('post', words.slice(keyIdx + 1)),
    ].filter(({ words: some }) => some.length),
  ];
}

/** Every way to give the blocks line counts that sum to `total`. */
function waysToShare(blocks, total) {
  const [first, ...rest] = blocks;
  if (!first) return total === 0 ? [[]] : [];
  const ways = [];
  for (let n = first.min; n <= Math.min(first.max, total); n++) {
    for (const others of waysToShare(rest, total - n)) ways.push([n, ...others]);
  }
  return ways;
}

function* layoutsOf(geo, blocks) {
  const fewest = blocks.reduce((sum, { min }) => sum + min, 0);
  const line = (role, words) => ({ role, words, em: measuredLine(geo, role, words) });
  for (let total = fewest; total <= MAX_LINES; total++) {
    for (const counts of waysToShare(blocks, total)) {
      let layouts = [[]];
      blocks.forEach(({ role, words }, i) => {
        const ways = waysToCut(words, counts[i]).map((way) => way.map((some) => line(role, some)));
        layouts = layouts.flatMap((before) => ways.map((way) => [...before, ...way]));
      });
      for (const lines of layouts) yield { lines, extra: total - fewest };
    }
  }
}

function sizesOf(geo, lines) {
  const { ceil } = geo.look;
  return captionLineSizes(lines, geo, geo.style.stack === 'key-side').map((size, i) =>
    ceil ? Math.min(size, ceil * geo.refs[lines[i].role]) : size,
  );
}

/** How far a layout breaks the floor and the safe height; 0 when it fits. */
function shortfall(geo, lines, sizes) {
  let short = 0;
  let height = 0;
  lines.forEach(({ role, words }, i) => {
    const ratio = sizes[i] / geo.refs[role];
    // A reference line itself is a rounding error away from its own size.
    if (words.length > 1 && ratio < CAPTION_FLOOR - 1e-9) short += CAPTION_FLOOR - ratio;
    height += sizes[i] * LINE_HEIGHT;
  });
  return short + Math.max(0, (height - geo.safeHeight) / geo.safeHeight);
}

function layoutCost(lines, sizes, extra, wordCount) {
  const rows = lines.map(({ words }) => words);
  let cost = Math.max(...rows.map(charsOf)) + breaksOf(rows) + EXTRA_LINE * extra;
  if (wordCount > 2) cost += LONE_WORD * rows.filter(isLone).length;
  const spans = new Map();
  lines.forEach(({ role, em }, i) => {
    const width = em * sizes[i];
    const span = spans.get(role);
    if (!span) spans.set(role, { narrow: width, wide: width, count: 1 });
    else {
      span.narrow = Math.min(span.narrow, width);
      span.wide = Math.max(span.wide, width);
      span.count++;
    }
  });
  for (const [role, { narrow, wide, count }] of spans) {
    if (count < 2) continue;
    cost += 10 * (1 - narrow / wide);
    if (role === 'pairA') cost += 10;
  }
  // The small line of a pair should not be wider than the big one below it.
  const bad =
    spans.has('pairA') &&
    lines.length < MAX_LINES &&
    spans.get('pairA').wide > 1.02 * spans.get('pairB').wide;
  return { cost, bad };
}

const better = (a, b) => a.miss - b.miss || a.bad - b.bad || a.cost - b.cost;

function bestLayout(geo, words, keyIdx) {
  let best = null;
  for (const blocks of blockSets(words, keyIdx, geo.style)) {
    for (const { lines, extra } of layoutsOf(geo, blocks)) {
      const sizes = sizesOf(geo, lines);
      const miss = shortfall(geo, lines, sizes);
      if (best && miss > best.miss) continue;
      const now = { lines, sizes, miss, ...layoutCost(lines, sizes, extra, words.length) };
      if (!best || better(now, best) < 0) best = now;
    }
  }
  return best;
}

/** How far the best layout of these words breaks the floor. */
export const captionMiss = (geo, words, keyIdx) =>
  remember(geo.misses, words, keyIdx, () => leastMiss(geo, words, keyIdx));

function leastMiss(geo, words, keyIdx) {
  let least = Infinity;
  for (const blocks of blockSets(words, keyIdx, geo.style)) {
    for (const { lines } of layoutsOf(geo, blocks)) {
      least = Math.min(least, shortfall(geo, lines, sizesOf(geo, lines)));
      if (least === 0) return 0;
    }
  }
  return least;
}

/**
 * The layout of one stacked caption: its lines, their roles, their sizes in pixels and as a share
 * of the role's reference size. `miss` is above 0 when no layout fits.
 */
export function captionLayout(words, keyIdx, style, ctx) {
  const geo = captionGeometry(style, ctx);
  if (words.length < 2) {
    const lines = words.length ? [{ role: 'key', words, em: measuredLine(geo, 'key', words) }] : [];
    const sizes = captionLineSizes(lines, geo, false);
    const ratios = sizes.map((size) => size / (geo.refs.key ?? size));
    return {
      lines: lines.map((line) => line.words),
      roles: lines.map(({ role }) => role),
      sizes,
      ratios,
      miss: 0,
    };
  }
  const { rows, roles, sizes, miss } = remember(geo.layouts, words, keyIdx, () => {
    const best = bestLayout(geo, words, keyIdx);
    return {
      // Places instead of words, since the next caption with this text has words of its own.
      rows: best.lines.map((line) => line.words.map((word) => words.indexOf(word))),
      roles: best.lines.map(({ role }) => role),
      sizes: best.sizes,
      miss: best.miss,
    };
  });
  return {
    lines: rows.map((row) => row.map((i) => words[i])),
    roles: [...roles],
    sizes: [...sizes],
    ratios: sizes.map((size, i) => size / geo.refs[roles[i]]),
    miss,
  };
}

/**
 * The lines of a caption and the role of each. `ctx` = {width, height, settings, unit?}: the
 * canvas, the resolved caption settings and what sizes are shares of (the shorter side).
 */
export function captionLines(words, keyIdx, mode, style, ctx) {
  if (mode === 'stack') {
    if (words.length < 2) return { lines: [words], roles: ['key'] };
    const { lines, roles } = captionLayout(words, keyIdx, style, ctx);
    return { lines, roles };
  }
  const { lines: count, lineChars } = captionStyleOf(style);
  const two =
    words.length >= 2 &&
    (count === 2 || (count === 'auto' && (words.length >= 5 || charsOf(words) > lineChars)));
  const lines = balanceLines(words, two ? 2 : 1);
  return { lines, roles: lines.map(() => 'line') };
}
