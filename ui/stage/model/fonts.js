// Fonts of captions and text items: what a project stores of a font, how a chosen font is
// declared to the browser, and which real face a text item is drawn with.
import { clampNum, isPlain, roundTo } from './numbers.js';
import { titleStyleOf } from './catalog.js';

/** The app's own fonts of the caption roles. */
export const BUILTIN_FONTS = [
  { role: 'sans', family: 'Instrument Sans', label: 'Instrument Sans (built in)' },
  { role: 'serif', family: 'Playfair Display', label: 'Playfair Display (built in)' },
];

/** "display" faces (condensed, poster) stay as each caption style designs them. */
export const FONT_ROLES = ['sans', 'serif', 'display'];

export const TITLE_FONT_FIELDS = [
  'font',
  'weight',
  'italic',
  'underline',
  'strike',
  'align',
  'letterSpacing',
  'lineHeight',
];
export const TITLE_ALIGNS = ['left', 'center', 'right'];

export const FONT_WEIGHT_NAMES = {
  100: 'Thin',
  200: 'Extra light',
  300: 'Light',
  400: 'Regular',
  500: 'Medium',
  600: 'Semi bold',
  700: 'Bold',
  800: 'Extra bold',
  900: 'Black',
};

export function fontWeightName(weight) {
  return FONT_WEIGHT_NAMES[Math.round(clampNum(weight, 100, 900, 400) / 100) * 100];
}

const face = (weight, italic, css) => ({ weight, italic, css });

/** The app's families for text items; `css` is the name that the stage declares the face under. */
export const TITLE_BUILTIN_FONTS = [
  {
    family: 'Instrument Sans',
    fallback: 'sans-serif',
    faces: [false, true].flatMap((italic) =>
      [400, 500, 600, 700].map((weight) => face(weight, italic, 'OVR Sans')),
    ),
  },
  {
    family: 'Playfair Display',
    fallback: 'serif',
    faces: [face(400, false, 'OVR Serif'), face(700, false, 'Playfair Display')],
  },
  { family: 'Oswald', fallback: 'sans-serif', faces: [face(700, false, 'Oswald')] },
  { family: 'Archivo Black', fallback: 'sans-serif', faces: [face(400, false, 'Archivo Black')] },
  { family: 'League Gothic', fallback: 'sans-serif', faces: [face(400, false, 'League Gothic')] },
];

// What each text style's own type says; used only when an item has a font member.
const STYLE_TYPE = new Map(
  Object.entries({
    plain: { letterSpacing: -0.01 },
    hook: { letterSpacing: -0.015 },
    banner: { lineHeight: 1.15 },
    'lower-third': { lineHeight: 1.2, align: 'left' },
    quote: { italic: true },
    label: { letterSpacing: 0.04 },
  }),
);
const TYPE_DEFAULT = { letterSpacing: 0, lineHeight: 1.08, align: 'center', italic: false };

const BOLD = 600;
const FAMILY_MAX = 120;
const FACES_MAX = 60;

const text = (v) => (typeof v === 'string' ? v.toWellFormed() : '');
const folded = (name) => name.trim().toLowerCase();
const builtinFamily = (name) =>
  TITLE_BUILTIN_FONTS.find((font) => folded(font.family) === folded(name));

// ---- chosen fonts ---------------------------------------------------------------------------

/** A chosen font made safe to store, or null when it names neither a family nor a face. */
export function fontRef(v) {
  if (!isPlain(v)) return null;
  const psName = text(v.psName).trim();
  const family = text(v.family).trim() || psName;
  if (!family) return null;
  return {
    id: text(v.id),
    family,
    style: text(v.style),
    weight: Math.round(clampNum(v.weight, 1, 1000, 400)),
    italic: !!v.italic,
    psName,
    path: text(v.path),
  };
}

/** The CSS family that a chosen font is declared under, in the preview and in the film. */
export function fontFamilyName(ref) {
  return `OVR Font ${String(ref.id || ref.psName || ref.family || '').replace(/[^A-Za-z0-9_-]/g, '_')}`;
}

// A `<` could end the style element that holds the rule.
const cssText = (v) =>
  text(v)
    .replace(/["\\\r\n\f]/g, '')
    .replaceAll('<', '\\3c ');

/** The rule that declares a chosen font. It covers every weight, so the browser fakes none. */
export function fontFaceCss(ref, url) {
  const sources = [];
  if (ref?.psName) sources.push(`local("${cssText(ref.psName)}")`);
  if (url) sources.push(`url("${cssText(url)}")`);
  if (!sources.length) return '';
  return (
    `@font-face { font-family: "${fontFamilyName(ref)}"; src: ${sources.join(', ')}; ` +
    'font-weight: 1 1000; font-style: normal; font-display: block; }'
  );
}

// ---- families offered for text items --------------------------------------------------------

const WIDTH_WORDS =
  /(?:(ultra|extra|semi|demi)[\s-]*)?(condensed|compressed|narrow|expanded|extended)/i;
const capital = (word) => word[0].toUpperCase() + word.slice(1).toLowerCase();
const letters = (name) => name.toLowerCase().replace(/[\s-]/g, '');

const cleanFace = (f) => ({
  id: text(f.id),
  style: text(f.style),
  weight: Math.round(clampNum(f.weight, 1, 1000, 400)),
  italic: !!f.italic,
  psName: text(f.psName).trim(),
});

// A family in two widths would have two faces of one weight.
function familyOfWidth(family, style) {
  const width = WIDTH_WORDS.exec(style);
  if (!width || letters(family).includes(letters(width[0]))) return family;
  return [family, ...width.slice(1).filter(Boolean).map(capital)].join(' ');
}

/** The families offered for text items, from the list of installed fonts [{family, faces}]. */
export function titleFontFamilies(list) {
  const families = new Map();
  for (const entry of Array.isArray(list) ? list : []) {
    for (const f of Array.isArray(entry?.faces) ? entry.faces : []) {
      if (!isPlain(f) || !text(f.psName).trim()) continue;
      const family = familyOfWidth(text(entry.family).trim(), text(f.style));
      if (!family) continue;
      if (!families.has(folded(family))) families.set(folded(family), { family, faces: new Map() });
      const { faces } = families.get(folded(family));
      const clean = { ...cleanFace(f), path: text(f.path) };
      const slot = `${clean.weight} ${clean.italic}`;
      const held = faces.get(slot);
      if (!held || clean.style.length < held.style.length) faces.set(slot, clean);
    }
  }
  return [...families]
    .sort(([a], [b]) => (a < b ? -1 : a > b ? 1 : 0))
    .map(([, { family, faces }]) => ({
      family,
      faces: [...faces.values()].sort((a, b) => a.italic - b.italic || a.weight - b.weight),
    }));
}

// ---- font members of a text item ------------------------------------------------------------

/** A text item's `font` made safe, or null when it names no family. */
export function cleanTitleFont(v) {
  const font = typeof v === 'string' ? { family: v } : v;
  if (!isPlain(font)) return null;
  const family = [...text(font.family).trim()].slice(0, FAMILY_MAX).join('').trim();
  if (!family) return null;
  const faces = (Array.isArray(font.faces) ? font.faces : [])
    .filter((f) => isPlain(f) && text(f.psName).trim())
    .slice(0, FACES_MAX)
    .map((f) => ({ ...cleanFace(f), path: text(f.path) }));
  if (faces.length) return { family, faces };
  const own = builtinFamily(family);
  return own ? { family: own.family, builtin: true } : { family };
}

const isNumber = (v, a, b) => typeof v === 'number' && v >= a && v <= b;

/** What is wrong with the font members of a change, as one sentence; empty for nothing. */
export function titleFontProblem(o) {
  const given = (name) => o?.[name] !== undefined && o[name] !== null;
  if (given('font') && !cleanTitleFont(o.font)) return '"font" is the name of a font family.';
  if (given('weight') && !isNumber(o.weight, 100, 900)) {
    return '"weight" is a number from 100 to 900 (400 = regular, 700 = bold).';
  }
  for (const name of ['italic', 'underline', 'strike']) {
    if (given(name) && typeof o[name] !== 'boolean') return `"${name}" is true or false.`;
  }
  if (given('align') && !TITLE_ALIGNS.includes(o.align)) {
    return `"align" is one of: ${TITLE_ALIGNS.join(', ')}.`;
  }
  if (given('letterSpacing') && !isNumber(o.letterSpacing, -0.1, 0.5)) {
    return '"letterSpacing" is a number from -0.1 to 0.5 (a share of the text size, added to the style\'s own).';
  }
  if (given('lineHeight') && !isNumber(o.lineHeight, 0.6, 2)) {
    return '"lineHeight" is a number from 0.6 to 2 (1 = as the style says).';
  }
  return '';
}

/** Cleans the font members of a text item in place; what is not valid is removed. */
export function cleanTitleType(item) {
  const clean = {
    font: cleanTitleFont(item.font),
    weight: Math.round(clampNum(item.weight, 100, 900, 0)) || null,
    align: TITLE_ALIGNS.includes(item.align) ? item.align : null,
    letterSpacing: clampNum(item.letterSpacing, -0.1, 0.5, null),
    lineHeight: clampNum(item.lineHeight, 0.6, 2, null),
  };
  for (const name of ['italic', 'underline', 'strike']) {
    clean[name] = typeof item[name] === 'boolean' ? item[name] : null;
  }
  for (const name of TITLE_FONT_FIELDS) {
    if (!(name in item)) continue;
    if (clean[name] === null) delete item[name];
    else item[name] = clean[name];
  }
  return item;
}

/** Whether a text item has a font member of its own. */
export function titleHasFont(t) {
  return TITLE_FONT_FIELDS.some((name) => t[name] !== undefined && t[name] !== null);
}

// The face nearest the wanted weight, bold for bold where there is one.
function nearestFace(pool, wanted) {
  const bold = wanted >= BOLD;
  const sameSide = pool.filter((f) => f.weight >= BOLD === bold);
  return (sameSide.length ? sameSide : pool).reduce((best, f) => {
    const closer = Math.abs(f.weight - wanted) - Math.abs(best.weight - wanted);
    if (closer < 0) return f;
    return closer === 0 && (bold ? f.weight > best.weight : f.weight < best.weight) ? f : best;
  });
}

/** One of the app's own fonts in CSS: {css: its families, weight}. */
export function builtinFont(family, wanted) {
  const { faces, fallback } = builtinFamily(family) ?? TITLE_BUILTIN_FONTS[0];
  const { css, weight } = nearestFace(
    faces.filter(({ italic }) => !italic),
    wanted,
  );
  return { css: `"${css}", ${fallback}`, weight };
}

/** How the words of a text item are set, everything filled in. */
export function titleFontOf(t) {
  const item = cleanTitleType({ ...t });
  const style = titleStyleOf(item.style);
  const type = { ...TYPE_DEFAULT, ...STYLE_TYPE.get(style.id) };
  const { font } = item;
  const otherFamily = !!font && folded(font.family) !== folded(style.font);
  const known = !font || !!font.builtin || !!font.faces;

  const installed = font?.faces ?? null;
  const own =
    builtinFamily(!otherFamily ? style.font : known ? font.family : 'Instrument Sans') ??
    TITLE_BUILTIN_FONTS[0];
  const faces = installed ?? own.faces;
  const upright = faces.filter((f) => !f.italic);
  const slanted = faces.filter((f) => f.italic);

  // A slant or a weight that only the style asks for is not forced on another family.
  const wantItalic = item.italic ?? type.italic;
  const choseItalic = item.italic !== undefined || !otherFamily;
  const wantWeight = item.weight ?? style.weight;
  const choseWeight = item.weight !== undefined;

  const pool = wantItalic && slanted.length ? slanted : upright.length ? upright : slanted;
  const picked = nearestFace(pool, wantWeight);
  const fakeItalic = wantItalic && !slanted.length && choseItalic;
  const fakeBold =
    wantWeight >= BOLD &&
    picked.weight < BOLD &&
    (choseWeight || faces.some((f) => f.weight >= BOLD));
  const ref = installed ? fontRef({ ...picked, family: font.family }) : null;

  return {
    family: font?.family ?? style.font,
    builtin: !installed && known,
    known,
    weights: [...new Set((upright.length ? upright : slanted).map((f) => f.weight))].sort(
      (a, b) => a - b,
    ),
    weight: picked.weight,
    bold: fakeBold || picked.weight >= BOLD,
    italic: fakeItalic || picked.italic,
    fakeBold,
    fakeItalic,
    onlyBold: pool.every((f) => f.weight >= BOLD),
    onlyItalic: !upright.length,
    underline: item.underline === true,
    strike: item.strike === true,
    align: item.align ?? type.align,
    letterSpacing: roundTo(type.letterSpacing + (item.letterSpacing ?? 0), 4),
    lineHeight: roundTo(type.lineHeight * (item.lineHeight ?? 1), 4),
    css: ref
      ? `"${fontFamilyName(ref)}", "OVR Sans", sans-serif`
      : `"${picked.css}", ${own.fallback}`,
    cssWeight: picked.weight,
    cssItalic: picked.italic,
    ref,
  };
}

/** The fonts that the text items of a project and its sequences need. */
export function titleFonts(project) {
  const refs = new Map();
  const faces = new Set();
  for (const sequence of [project, ...Object.values(project.nests ?? {})]) {
    for (const t of sequence?.titles ?? []) {
      if (t.disabled || !titleHasFont(t)) continue;
      const set = titleFontOf(t);
      if (set.ref) refs.set(fontFamilyName(set.ref), set.ref);
      else {
        const name = set.css.slice(0, set.css.indexOf(','));
        faces.add(`${set.cssItalic ? 'italic ' : ''}${set.cssWeight} 1em ${name}`);
      }
    }
  }
  return { refs: [...refs.values()], faces: [...faces] };
}
