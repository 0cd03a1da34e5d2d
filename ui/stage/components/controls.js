// The controls of a component: the settings that a person changes for each item.
import { fontRef as cleanFontRef } from '../model/fonts.js';
import { isPlain, roundTo } from '../model/numbers.js';
import { CONTROL_ID_RE, LIMITS } from './basics.js';
import { cleanText } from './letters.js';
import { pathKind } from './paths.js';
import { isGiven, isText, said } from './reading.js';
import { collapse } from './texts.js';

export const CONTROL_TYPES = [
  'text',
  'color',
  'font',
  'number',
  'toggle',
  'picture',
  'time',
  'choice',
];
export const PHASES = ['in', 'hold', 'out'];
export const UNITS = ['', 'px', '%', 'deg', 'rad', 'turn', 'em', 'rem', 's', 'ms', 'vw', 'vh'];

const PART = /^[A-Za-z0-9-]{1,40}$/;
const PROPERTY = /^--[A-Za-z][A-Za-z0-9_-]{0,39}$/;
export const FAMILY = /^[A-Za-z0-9][A-Za-z0-9 _-]{0,59}$/;
const CHOICE = /^[a-z0-9][a-z0-9-]{0,29}$/;
const COLOUR = /^#(?:[0-9a-f]{3,4}|[0-9a-f]{6}|[0-9a-f]{8})$/i;

const OWN_SETTINGS = {
  text: ['part', 'max', 'lines', 'case'],
  color: ['var'],
  font: ['var'],
  number: ['min', 'max', 'step', 'unit', 'var'],
  toggle: ['part'],
  picture: ['part'],
  time: ['phase'],
  choice: ['options'],
};
const SHARED = ['id', 'type', 'label', 'default', 'group'];

/** A colour with 6 or 8 upper-case digits, or "". */
export function cleanColour(value) {
  if (!isText(value) || !COLOUR.test(value)) return '';
  const digits = value.slice(1).toUpperCase();
  return `#${digits.length < 5 ? [...digits].map((digit) => digit + digit).join('') : digits}`;
}

/** A font as a control keeps it, or null. `def` gives the component's own fonts. */
export function cleanFont(value, def, { builtinFonts, fontRef = cleanFontRef } = {}) {
  if (!isPlain(value)) return null;
  if (isGiven(value.bundled))
    return (def.fonts ?? []).some(({ family }) => family === value.bundled)
      ? { bundled: value.bundled }
      : null;
  if (isGiven(value.builtin)) {
    const known = builtinFonts
      ? builtinFonts.includes(value.builtin)
      : isText(value.builtin) && FAMILY.test(value.builtin);
    return known ? { builtin: value.builtin } : null;
  }
  return fontRef(value);
}

/** Whether a piece draws a text itself and only keeps an empty element for it: then its lines are a list. */
const isList = ({ part, lines }, def) =>
  lines > 1 && !!def.html?.includes(`<i class="flag" data-part="${part}">`);

/** How long the part of a component lasts that a time belongs to. */
export const phaseLength = (def, phase) =>
  phase === 'hold' ? LIMITS.stepTimeMax : (def.timing?.[phase] ?? 0);

/** Digits and numbers are one for whoever types a value; a definition has to be exact. */
function asTyped(type, value) {
  const numeric = type === 'number' || type === 'time';
  if (numeric && isText(value) && value.trim()) return Number(value);
  return type === 'text' && Number.isFinite(value) ? String(value) : value;
}

/**
 * A control's value made usable: {value, note}. `value` is undefined when it can not be used; `note`
 * says what was changed or refused.
 */
export function cleanValue(control, given, def, opts = {}) {
  const { type, label } = control;
  const value = opts.typed ? asTyped(type, given) : given;
  const no = (text) => ({ value: undefined, note: `${label}: ${text}` });
  const kept = (n, lo, hi, text) => {
    const clean = roundTo(Math.min(hi, Math.max(lo, n)), 4);
    return { value: clean, note: n < lo || n > hi ? `${label}: ${text}` : '' };
  };
  if (type === 'text') {
    if (!isText(value)) return no('needs a text.');
    const { lines, max } = control;
    // An entry too many is left out: joined to the last one, it would change what that says.
    const rows = isList(control, def) ? value.split(/\r\n?|\n/) : [];
    const entries = rows.filter((row) => row.trim());
    const text = rows.length > lines ? entries.slice(0, lines).join('\n') : value;
    const clean = cleanText(text, control);
    if (cleanText(text, { ...control, max: Infinity }).length > clean.length)
      return { value: clean, note: `${label}: cut to ${max} characters.` };
    return { value: clean, note: entries.length > lines ? `${label}: cut to ${lines} lines.` : '' };
  }
  if (type === 'color') {
    const clean = cleanColour(value);
    return clean ? { value: clean, note: '' } : no(`${said(value)} is not a colour like #F2600C.`);
  }
  if (type === 'font') {
    const clean = cleanFont(value, def, opts);
    return clean ? { value: clean, note: '' } : no('that font can not be used.');
  }
  if (type === 'number') {
    if (!Number.isFinite(value)) return no('needs a number.');
    return kept(value, control.min, control.max, `kept to ${control.min}..${control.max}.`);
  }
  if (type === 'toggle')
    return typeof value === 'boolean' ? { value, note: '' } : no('needs true or false.');
  if (type === 'picture') {
    const files = def.files;
    if (isText(value) && pathKind(value) === 'picture')
      if (!files || files.some(({ path }) => path === value)) return { value, note: '' };
    const media = isPlain(value) && isText(value.media) && value.media;
    if (media && (opts.isPicture?.(media) ?? true)) return { value: { media }, note: '' };
    return no('needs a picture of the component (assets/…) or a picture of the project.');
  }
  if (type === 'time') {
    if (!Number.isFinite(value)) return no('needs seconds.');
    const length = phaseLength(def, control.phase);
    return kept(value, 0, length, `kept inside the "${control.phase}" part (0..${length} s).`);
  }
  const known = control.options.map((option) => option.value);
  return known.includes(value) ? { value, note: '' } : no(`must be one of ${known.join(', ')}.`);
}

// ---- reading the controls of a definition ------------------------------------------------------

const holdsText = (el) =>
  el.tag !== 'img' && el.tag !== 'br' && (!el.svg || el.tag === 'text' || el.tag === 'tspan');

function readOptions(read, where, list) {
  if (!Array.isArray(list) || list.length < 2 || list.length > LIMITS.choiceOptions) {
    read.problem(where, `must be a list of 2 to ${LIMITS.choiceOptions} options {value, label}.`);
    return [];
  }
  const seen = new Set();
  return list.flatMap((option, i) => {
    const value = isPlain(option) ? option.value : undefined;
    if (!isText(value) || !CHOICE.test(value))
      read.problem(
        `${where}[${i}]`,
        'needs a "value" of lower-case letters, digits and "-" (1 to 30).',
      );
    else if (seen.has(value))
      read.problem(`${where}[${i}]`, `the value "${value}" is there twice.`);
    else {
      seen.add(value);
      const label = isText(option.label) ? collapse(option.label.toWellFormed()) : '';
      return [{ value, label: [...label].slice(0, LIMITS.labelMax).join('') || value }];
    }
    return [];
  });
}

/**
 * Reads a definition's controls. `def` holds what was read before (files, fonts, timing), `template`
 * the parsed template, or null when it lends nothing.
 */
export function readControls(read, list, def, template, opts) {
  if (!isGiven(list)) return [];
  if (!Array.isArray(list)) {
    read.problem('component.json controls', 'must be a list.');
    return [];
  }
  if (list.length > LIMITS.controls)
    read.problem(
      'component.json controls',
      `holds ${list.length} controls; the most is ${LIMITS.controls}.`,
    );
  const ids = new Set();
  const vars = new Set();
  const texts = new Set();

  function partOf(where, control, own) {
    const { part } = control;
    if (!isText(part) || !PART.test(part))
      return read.problem(`${where}.part`, 'must name a part of the template (data-part).');
    own.part = part;
    if (!template) return undefined;
    const el = template.parts.get(part);
    if (!el) return read.problem(`${where}.part`, `there is no part "${part}" in template.html.`);
    if (control.type === 'picture' && el.tag !== 'img')
      return read.problem(`${where}.part`, `"${part}" must be an <img>.`);
    if (control.type !== 'text') return undefined;
    if (!holdsText(el))
      return read.problem(`${where}.part`, `"${part}" is a <${el.tag}>, which holds no text.`);
    if (el.kids.some((kid) => kid.tag))
      read.warn(`${where}.part`, `"${part}" holds other elements; the text replaces them.`);
    return undefined;
  }

  function varOf(where, control, own, required) {
    if (!isGiven(control.var) && !required) return;
    if (!isText(control.var) || !PROPERTY.test(control.var))
      read.problem(`${where}.var`, 'must be a custom property like "--size".');
    else if (vars.has(control.var))
      read.problem(`${where}.var`, `${control.var} is set by another control already.`);
    else {
      vars.add(control.var);
      own.var = control.var;
    }
  }

  const own = {
    text(where, control) {
      const made = {};
      partOf(where, control, made);
      if (made.part && texts.has(made.part))
        read.problem(`${where}.part`, `"${made.part}" is filled by another text control already.`);
      texts.add(made.part);
      const whole = { whole: true, lo: 1 };
      const max = { ...whole, hi: LIMITS.textMax, other: LIMITS.textMaxDefault };
      made.max = read.number(`${where}.max`, control.max, max);
      made.lines = read.number(`${where}.lines`, control.lines, {
        ...whole,
        hi: LIMITS.textLines,
        other: 1,
      });
      const letterCase = read.choice(`${where}.case`, control.case, ['upper', 'lower']);
      return letterCase ? { ...made, case: letterCase } : made;
    },
    color(where, control) {
      const made = {};
      varOf(where, control, made, true);
      return made;
    },
    font: (where, control) => own.color(where, control),
    number(where, control) {
      const range = { lo: -LIMITS.numberAbsMax, hi: LIMITS.numberAbsMax, required: true };
      const min = read.number(`${where}.min`, control.min, { ...range, other: 0 });
      const max = read.number(`${where}.max`, control.max, { ...range, other: min + 1 });
      if (max <= min) read.problem(`${where}.max`, 'must be more than min.');
      const usual = roundTo((max - min) / 100, 4) || 0.01;
      const step = { lo: 0.0001, hi: LIMITS.numberAbsMax, other: usual };
      const made = { min, max, step: read.number(`${where}.step`, control.step, step) };
      const unit = read.choice(`${where}.unit`, control.unit, UNITS, '');
      if (unit) made.unit = unit;
      varOf(where, control, made, false);
      return made;
    },
    toggle(where, control) {
      const made = {};
      partOf(where, control, made);
      return made;
    },
    picture: (where, control) => own.toggle(where, control),
    time(where, control) {
      if (!isGiven(control.phase)) read.problem(`${where}.phase`, 'is missing.');
      return { phase: read.choice(`${where}.phase`, control.phase, PHASES, 'in') };
    },
    choice: (where, control) => ({
      options: readOptions(read, `${where}.options`, control.options),
    }),
  };

  function readDefault(where, control, value) {
    if (!isGiven(value)) return read.problem(where, 'is missing.');
    const { type } = control;
    const range =
      type === 'number' ? [control.min, control.max] : [0, phaseLength(def, control.phase)];
    if (type === 'number' || type === 'time') {
      const [lo, hi] = range;
      return read.number(where, value, { lo, hi });
    }
    const { value: clean, note } = cleanValue(control, value, def, opts);
    if (clean === undefined || (type === 'picture' && !isText(clean))) {
      const reason = note.slice(control.label.length + 2);
      return read.problem(where, reason || 'must be a picture of the component (assets/…).');
    }
    return clean;
  }

  return list.slice(0, LIMITS.controls).flatMap((control, i) => {
    const where = `component.json controls[${i}]`;
    const before = read.errors.length;
    if (!isPlain(control)) {
      read.problem(where, 'must be an object {id, type, label, default, …}.');
      return [];
    }
    const { id, type } = control;
    if (!isText(id) || !CONTROL_ID_RE.test(id))
      read.problem(`${where}.id`, 'must be a letter, then letters, digits, "-" or "_" (1 to 40).');
    else if (ids.has(id))
      read.problem(`${where}.id`, `"${id}" is used by another control already.`);
    ids.add(id);
    if (!CONTROL_TYPES.includes(type)) {
      const help = `must be one of ${CONTROL_TYPES.join(', ')}`;
      read.problem(`${where}.type`, isGiven(type) ? `${help}; it is ${said(type)}.` : `${help}.`);
      return [];
    }
    for (const key of Object.keys(control))
      if (!SHARED.includes(key) && !OWN_SETTINGS[type].includes(key))
        read.problem(where, `${said(key)} is not a setting of a ${type} control.`);
    const clean = { id, type, label: read.line(`${where}.label`, control.label, LIMITS.labelMax) };
    const group = read.line(`${where}.group`, control.group, 30, false);
    if (group) clean.group = group;
    Object.assign(clean, own[type](where, control));
    if (read.errors.length > before) return [];
    clean.default = readDefault(`${where}.default`, clean, control.default);
    return read.errors.length > before ? [] : [clean];
  });
}
