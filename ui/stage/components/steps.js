// The steps of a component's motion (motion.json), checked one by one.
import { isPlain } from '../model/numbers.js';
import { LIMITS } from './basics.js';
import { phaseLength, PHASES, UNITS } from './controls.js';
import { readValue } from './css-value.js';
import { readEase } from './eases.js';
import { isGiven, isText, said } from './reading.js';

export const SPLITS = ['letter', 'word', 'line'];

/** What a step may animate, besides custom properties. */
export const MOTION_PROPS = [
  'opacity',
  'autoAlpha',
  'visibility',
  'x',
  'y',
  'xPercent',
  'yPercent',
  'scale',
  'scaleX',
  'scaleY',
  'rotation',
  'rotationX',
  'rotationY',
  'skewX',
  'skewY',
  'transformOrigin',
  'transformPerspective',
  'filter',
  'clipPath',
  'color',
  'backgroundColor',
  'backgroundPosition',
  'borderRadius',
  'letterSpacing',
  'strokeDashoffset',
  'strokeDasharray',
  'fill',
  'stroke',
];

const CUSTOM = /^--[A-Za-z][\w-]*$/;
export const canMove = (name) => MOTION_PROPS.includes(name) || CUSTOM.test(name);

const MOVES_AWAY = {
  left: ' Use x (pixels) or xPercent.',
  right: ' Use x (pixels) or xPercent.',
  top: ' Use y (pixels) or yPercent.',
  bottom: ' Use y (pixels) or yPercent.',
  width: ' Use scaleX or scaleY, or a custom property your CSS uses.',
  height: ' Use scaleX or scaleY, or a custom property your CSS uses.',
};
const propHint = (name) =>
  Object.hasOwn(MOVES_AWAY, name)
    ? MOVES_AWAY[name]
    : ` Allowed: ${MOTION_PROPS.join(', ')} and custom properties like --size.`;

const KEYS = [
  'part',
  'phase',
  'at',
  'dur',
  'stretch',
  'split',
  'layers',
  'layer',
  'stagger',
  'staggerFrom',
  'from',
  'to',
  'ease',
];

function keyProblem(key) {
  if (['repeat', 'yoyo', 'repeatDelay'].includes(key))
    return 'repeating motion is not allowed: it runs past the item. Write each step.';
  if (/^on[A-Z]/.test(key) || key === 'callback' || key === 'callbackScope')
    return `${said(key)} is a callback (program code) and is not allowed.`;
  if (['selector', 'target', 'targets', 'el'].includes(key))
    return 'steps name a part, never a selector: use "part": "<data-part name>".';
  if (key === 'duration') return 'write "dur".';
  if (key === 'delay') return 'write the start time as "at".';
  return `${said(key)} is not a setting of a step.`;
}

const LAYER = /^[A-Za-z_][\w-]{0,39}$/;
const SELECTOR_SIGNS = /[.#[\]\s>:*~+(]/;

/** Why a text can not be the value of a moved property, or "": the same test when it is played. */
export function motionTextProblem(text, ids) {
  if (!text.trim()) return 'must not be empty.';
  if (text.length > LIMITS.motionStringMax)
    return `is longer than ${LIMITS.motionStringMax} characters.`;
  const { problem, ids: named } = readValue(text.replace(/^[+-]=/, ''), { urls: 'ids' });
  if (problem) return problem;
  const lost = ids && named.find((id) => !ids.has(id));
  return lost ? `"#${lost}" is not an id of template.html.` : '';
}

/**
 * Reads the steps of motion.json. `controls` are the clean controls, `template` the parsed template,
 * or null when it lends nothing.
 */
export function readSteps(read, list, def, controls, template) {
  if (!Array.isArray(list)) {
    read.problem('motion.json steps', isGiven(list) ? 'must be a list.' : 'is missing.');
    return [];
  }
  if (list.length > LIMITS.steps)
    read.problem('motion.json steps', `holds ${list.length} steps; the most is ${LIMITS.steps}.`);
  const controlOf = (id) => controls.find((control) => control.id === id);
  const big = { lo: -LIMITS.numberAbsMax, hi: LIMITS.numberAbsMax };
  const seconds = { lo: 0, hi: LIMITS.stepTimeMax };
  const splits = new Map(); // part -> {split, layers} of its first split step

  const onlyKeys = (where, value, allowed) => {
    for (const key of Object.keys(value))
      if (!allowed.includes(key)) read.problem(where, `${said(key)} is not a setting here.`);
  };

  function readMotionValue(where, value) {
    if (typeof value === 'number') return read.number(where, value, big);
    if (isText(value)) {
      const wrong = motionTextProblem(value, template?.ids);
      if (wrong) read.problem(where, wrong);
      return value;
    }
    const forms = ['control', 'wave', 'ramp', 'random'];
    const form = isPlain(value) ? forms.filter((key) => isGiven(value[key])) : [];
    if (form.length !== 1)
      return read.problem(
        where,
        'must be a number, a text, or one of {"control"}, {"wave"}, {"ramp"}, {"random"}.',
      );
    const unit = read.choice(`${where}.unit`, value.unit, UNITS, '');
    const withUnit = (clean) => (unit ? { ...clean, unit } : clean);
    if (form[0] === 'control') {
      onlyKeys(where, value, ['control', 'times', 'plus', 'unit']);
      const type = controlOf(value.control)?.type;
      if (type !== 'number' && type !== 'time')
        read.problem(`${where}.control`, `${said(value.control)} is not a number or time control.`);
      const clean = { control: value.control };
      const times = read.number(`${where}.times`, value.times, { ...big, other: 1 });
      const plus = read.number(`${where}.plus`, value.plus, { ...big, other: 0 });
      if (times !== 1) clean.times = times;
      if (plus !== 0) clean.plus = plus;
      return withUnit(clean);
    }
    onlyKeys(where, value, [form[0], 'unit']);
    if (form[0] === 'wave') {
      const wave = read.record(`${where}.wave`, value.wave, '{"amp": number}');
      onlyKeys(`${where}.wave`, wave, ['amp', 'every', 'shift', 'base', 'fn']);
      const n = (key, other, required) =>
        read.number(`${where}.wave.${key}`, wave[key], { ...big, other, required });
      const clean = { amp: n('amp', 0, true), every: n('every', 1) };
      Object.assign(clean, { shift: n('shift', 0), base: n('base', 0) });
      clean.fn = read.choice(`${where}.wave.fn`, wave.fn, ['sin', 'cos'], 'sin');
      return withUnit({ wave: clean });
    }
    const pair = value[form[0]];
    const place = `${where}.${form[0]}`;
    if (!Array.isArray(pair) || pair.length !== 2)
      return read.problem(place, 'must be two numbers [a, b].');
    const clean = pair.map((n, i) =>
      read.number(`${place}[${i}]`, n, { ...big, other: 0, required: true }),
    );
    if (form[0] === 'random' && clean[0] > clean[1])
      read.problem(place, 'the first number must not be more than the second.');
    return withUnit({ [form[0]]: clean });
  }

  function readSide(where, side) {
    if (!isGiven(side)) return null;
    if (!isPlain(side)) return read.problem(where, 'must be an object {property: value}.');
    const made = {};
    for (const [name, value] of Object.entries(side)) {
      if (canMove(name)) made[name] = readMotionValue(`${where}.${name}`, value);
      else read.problem(where, `${said(name)} can not be animated.${propHint(name)}`);
    }
    return made;
  }

  function readPart(where, step) {
    const { part } = step;
    if (!isGiven(part)) return read.problem(`${where}.part`, 'is missing.');
    if (!isText(part)) return read.problem(`${where}.part`, 'must be a text.');
    if (SELECTOR_SIGNS.test(part))
      return read.problem(
        `${where}.part`,
        `${said(part)} is a selector. ${keyProblem('selector')}`,
      );
    if (!/^[A-Za-z0-9-]{1,40}$/.test(part))
      return read.problem(`${where}.part`, `${said(part)} is not a part name.`);
    if (part !== 'root' && template && !template.parts.has(part))
      return read.problem(`${where}.part`, `there is no part "${part}" in template.html.`);
    return undefined;
  }

  /** The start of a step: {at: as stored, start: seconds with the cue's default}. */
  function readStart(where, step) {
    const { at } = step;
    if (!isPlain(at)) {
      const start = read.number(`${where}.at`, at, { ...seconds, other: 0 });
      return { at: start, start };
    }
    onlyKeys(`${where}.at`, at, ['control', 'plus']);
    const cue = controlOf(at.control);
    const plus = read.number(`${where}.at.plus`, at.plus, {
      lo: -LIMITS.stepTimeMax,
      hi: LIMITS.stepTimeMax,
      other: 0,
    });
    if (cue?.type !== 'time')
      read.problem(`${where}.at.control`, `${said(at.control)} is not a time control.`);
    else if (cue.phase !== step.phase)
      read.problem(
        `${where}.at.control`,
        `"${cue.id}" is a time in the "${cue.phase}" part, but the step is in "${step.phase}".`,
      );
    const clean = plus ? { control: at.control, plus } : { control: at.control };
    return { at: clean, start: Math.max(0, (cue?.default ?? 0) + plus) };
  }

  function readStagger(where, step, made) {
    const { stagger } = step;
    if (isPlain(stagger)) {
      onlyKeys(`${where}.stagger`, stagger, ['control']);
      const control = controlOf(stagger.control);
      if (control?.type !== 'number')
        read.problem(`${where}.stagger`, `${said(stagger.control)} is not a number control.`);
      else if (control.min < 0 || control.max > LIMITS.staggerMax)
        read.problem(
          `${where}.stagger`,
          `"${control.id}" must keep its min and max inside 0 to ${LIMITS.staggerMax}.`,
        );
      made.stagger = { control: stagger.control };
    } else {
      const clean = read.number(`${where}.stagger`, stagger, {
        lo: 0,
        hi: LIMITS.staggerMax,
        other: 0,
      });
      if (clean) made.stagger = clean;
    }
    if (made.stagger && !made.split)
      read.warn(`${where}.stagger`, 'has no effect without "split".');
    const order = ['start', 'end', 'center'];
    const from = read.choice(`${where}.staggerFrom`, step.staggerFrom, order, 'start');
    if (from !== 'start') made.staggerFrom = from;
  }

  function readSplit(where, step, made) {
    const split = read.choice(`${where}.split`, step.split, SPLITS);
    if (!split) {
      for (const key of ['layers', 'layer'])
        if (isGiven(step[key])) read.problem(`${where}.${key}`, 'needs "split".');
      return;
    }
    made.split = split;
    const el = template?.parts.get(step.part);
    if (step.part === 'root') read.problem(`${where}.split`, 'the root can not be split.');
    else if (el?.svg) read.problem(`${where}.split`, 'SVG text can not be split.');
    else if (el && ['img', 'br'].includes(el.tag))
      read.problem(`${where}.split`, `"${step.part}" holds no text.`);
    else if (
      el?.kids.some((kid) => kid.tag) &&
      !controls.some((control) => control.type === 'text' && control.part === step.part)
    )
      read.problem(
        `${where}.split`,
        `"${step.part}" holds other elements, so it can not be split.`,
      );
    if (isGiven(step.layers)) {
      const { layers } = step;
      if (
        !Array.isArray(layers) ||
        !layers.length ||
        layers.length > LIMITS.layers ||
        new Set(layers).size < layers.length ||
        !layers.every((name) => isText(name) && LAYER.test(name))
      )
        read.problem(`${where}.layers`, `must be 1 to ${LIMITS.layers} different class names.`);
      else made.layers = [...layers];
    }
    const first = splits.get(step.part);
    if (!first) splits.set(step.part, { split, layers: made.layers ?? [] });
    else {
      if (first.split !== split)
        read.problem(
          `${where}.split`,
          `"${step.part}" is split by ${first.split} already; a part is split one way only.`,
        );
      if (made.layers && made.layers.join() !== first.layers.join())
        read.problem(`${where}.layers`, 'must be the same in every step of this part.');
    }
    if (!isGiven(step.layer)) return;
    if (isText(step.layer) && LAYER.test(step.layer)) made.layer = step.layer;
    else read.problem(`${where}.layer`, `${said(step.layer)} is not a layer name.`);
  }

  function checkEnd(where, { phase, dur }, start) {
    if (phase === 'hold') return;
    const length = phaseLength(def, phase);
    if (start > length + 1e-9)
      read.problem(
        where,
        `starts at ${start} s in the "${phase}" part, but the ${phase} part is ${length} s long. Use phase "hold" or make timing.${phase} longer.`,
      );
    else if (start + dur > length + 1e-9) {
      const end = Number((start + dur).toFixed(4));
      const rest = phase === 'in' ? 'it runs on into the hold' : "it is cut off at the item's end";
      read.warn(
        where,
        `ends at ${end} s, after the end of the ${phase} part (${length} s); ${rest}.`,
      );
    }
  }

  const steps = list.slice(0, LIMITS.steps).map((step, i) => {
    const where = `motion.json steps[${i}]`;
    const before = read.errors.length;
    if (!isPlain(step)) {
      read.problem(where, 'must be an object {part, phase, at, dur, from, to, …}.');
      return null;
    }
    for (const key of Object.keys(step))
      if (!KEYS.includes(key)) read.problem(where, keyProblem(key));
    readPart(where, step);
    if (!isGiven(step.phase)) read.problem(`${where}.phase`, 'is missing.');
    const phase = read.choice(`${where}.phase`, step.phase, PHASES, 'hold');
    const { at, start } = readStart(where, step);
    const stretch = isGiven(step.stretch) && step.stretch !== false;
    if (stretch && step.stretch !== true)
      read.problem(`${where}.stretch`, 'must be true or false.');
    else if (stretch && phase !== 'hold')
      read.problem(`${where}.stretch`, 'is only for steps of the "hold" part.');
    const usual = { ...seconds, other: stretch ? 0 : 0.5 };
    const made = { part: step.part, phase, at, dur: read.number(`${where}.dur`, step.dur, usual) };
    if (stretch) made.stretch = true;
    readSplit(where, step, made);
    readStagger(where, step, made);
    const from = readSide(`${where}.from`, step.from);
    const to = readSide(`${where}.to`, step.to);
    if (from && Object.keys(from).length) made.from = from;
    if (to && Object.keys(to).length) made.to = to;
    if (!made.from && !made.to && read.errors.length === before)
      read.problem(where, 'needs "from" or "to" with at least one property.');
    if (isGiven(step.ease)) {
      const { ease, problem } = readEase(step.ease);
      if (problem) read.problem(`${where}.ease`, problem);
      else made.ease = ease;
    }
    if (read.errors.length === before) checkEnd(where, made, start);
    return read.errors.length === before ? made : null;
  });
  steps.forEach((step, i) => {
    if (step?.layer && !splits.get(step.part).layers.includes(step.layer))
      read.problem(
        `motion.json steps[${i}].layer`,
        `"${step.layer}" is not one of the layers of "${step.part}".`,
      );
  });
  return steps.filter(Boolean);
}
