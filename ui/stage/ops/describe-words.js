// Short words for settings, as the description of a project uses them.
import { cleanGrade, gradeIsEmpty } from '../grade.js';
import { easeWords } from '../keyframes.js';
import { findMedia, findNest } from '../model/items.js';
import { isPlain, roundTo, percent } from '../model/numbers.js';
import { presetDefaults } from '../motion.js';
import { fmt } from './args.js';

const EXTRA = {
  vignette: ({ amount, size, feather }) => `vignette ${amount} (size ${size}, feather ${feather})`,
  hsl: (hsl) =>
    `hsl ${Object.entries(hsl)
      .map(([band, parts]) => [band, ...Object.entries(parts).flat()].join(' '))
      .join('; ')}`,
  curves: (curves) =>
    Object.entries(curves)
      .map(
        ([channel, points]) =>
          `curves ${channel} ${points.map(([x, y]) => `${x.toFixed(2)}>${y.toFixed(2)}`).join(' ')}`,
      )
      .join(', '),
};

export function gradeWords(grade) {
  const clean = cleanGrade(grade);
  if (!clean) return 'none';
  if (gradeIsEmpty(clean)) return 'none (own)';
  return Object.entries(clean)
    .map(([key, v]) => {
      if (Object.hasOwn(EXTRA, key)) return EXTRA[key](v);
      return isPlain(v) ? `${key} ${v.color} ${v.amount}` : `${key} ${v}`;
    })
    .join(', ');
}

export function lutWords(project, lut) {
  if (!lut) return 'none';
  if (lut.id === 'none') return 'none (own)';
  const entry = ((project.root ?? project).luts ?? []).find(({ id }) => id === lut.id);
  const name = entry ? `"${entry.name}"` : '(not in the project)';
  return `${lut.id} ${name} ${percent(lut.strength ?? 1)}`;
}

/** What an item shows or plays, by a name that a person knows. */
export function sourceName(project, { media, nest }) {
  if (nest) {
    const sequence = findNest(project, nest);
    return sequence ? `sequence "${sequence.name}"` : `${nest} (missing)`;
  }
  const file = findMedia(project, media);
  return file ? file.name || file.path?.split('/').pop() || file.id : `${media} (missing)`;
}

/** "motion in:slide 0.5s quart-out from left, loop:bob 1/s", or nothing. */
export function motionWords(motion) {
  const sides = Object.entries(motion ?? {}).map(([side, own]) => {
    const m = { ...presetDefaults(own.id, side), ...own };
    if (side === 'loop') return `loop:${m.id} ${m.speed}/s`;
    const ease = typeof m.ease === 'string' ? m.ease : 'custom curve';
    const dir = m.dir ? ` ${side === 'in' ? 'from' : 'to'} ${m.dir}` : '';
    return `${side}:${m.id} ${roundTo(m.dur, 3)}s ${ease}${dir}`;
  });
  return sides.length ? `motion ${sides.join(', ')}` : '';
}

/** How the words of a text item are set, for people. */
export function fontWords(font) {
  const made = (name, up) => (up ? `${name} (made up: the font has none)` : name);
  return [
    font.family,
    `weight ${font.weight}`,
    font.bold && made('bold', font.fakeBold),
    font.italic && made('italic', font.fakeItalic),
    font.underline && 'underline',
    font.strike && 'strike',
    `align ${font.align}`,
    `letter spacing ${font.letterSpacing}`,
    font.lineHeight !== 1 && `line height ${font.lineHeight}`,
    !font.known && 'NOT FOUND: the default font is drawn',
  ]
    .filter(Boolean)
    .join(', ');
}

const keyWords = ({ t, v, ease }) => {
  const words = easeWords(ease);
  return `${fmt(t)}=${roundTo(v, 4)}${words === 'linear' ? '' : `(${words})`}`;
};

/** "keys opacity: 0.00=0 1.00=1(ease-out)" for each animated property. */
export const keysWords = (keys) =>
  Object.entries(keys ?? {}).map(([prop, list]) => `keys ${prop}: ${list.map(keyWords).join(' ')}`);
