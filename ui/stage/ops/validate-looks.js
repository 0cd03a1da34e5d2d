// Problems of colour, looks and the other effects, as they are written in the file.
import { filterDef } from '../filters.js';
import { GRADE_FIELDS, GRADE_TINTS, gradeExtraProblem } from '../grade.js';
import {
  BLEND_MODES,
  BLUR_EDGE_DIRS,
  CUTOUT_KINDS,
  FIT_MODES,
  MOTION_TYPES,
  TEXT_FX,
} from '../model/catalog.js';
import { FX_KEYS } from '../model/effect-kinds.js';
import { ITEM_FIELDS, numbersOf, SPARE_FIELDS } from '../model/item-fields.js';
import { ITEM_TYPES } from '../model/items.js';
import { isPlain } from '../model/numbers.js';
import { easeValid, presetById, SIDES } from '../motion.js';
import { vfxKeyProps, vfxProblem } from '../vfx.js';
import { idsOf } from './args.js';
import { given, hasId, isNumber, LABELS, report, written, writtenItems } from './report.js';

const FOOTAGE = ['clip', 'overlay'];

// ---- colour ---------------------------------------------------------------------------------

const EXTRA = ['vignette', 'hsl', 'curves'];
const TINT = /^#[0-9a-f]{6}$/i;

function checkGrade(add, grade, where) {
  if (!given(grade)) return;
  if (!isPlain(grade)) {
    add(where, 'A grade must be an object.');
    return;
  }
  const keyed = (list) => list.map(({ key }) => key);
  for (const [k, v] of Object.entries(grade)) {
    if (keyed(GRADE_FIELDS).includes(k))
      add.when(!isNumber(v, -1, 1), where, `Grade ${k} must be a number from -1 to 1.`);
    else if (keyed(GRADE_TINTS).includes(k))
      add.when(
        !TINT.test(v?.color) || !isNumber(v.amount, 0, 1),
        where,
        `Grade ${k} must be {color: "#rrggbb", amount 0..1}.`,
      );
    else if (EXTRA.includes(k)) {
      const problem = gradeExtraProblem(k, v);
      if (problem) add(where, problem);
    } else {
      const known = [...keyed(GRADE_FIELDS), ...keyed(GRADE_TINTS), ...EXTRA].join(', ');
      add(where, `A grade has no setting "${k}". Settings: ${known}.`);
    }
  }
}

function checkFilter(add, filter, where) {
  if (!given(filter)) return;
  if (!isPlain(filter)) add(where, 'A filter must be {id, strength}.');
  else
    add.when(
      filter.id !== 'none' && !filterDef(filter.id),
      where,
      `Unknown filter "${filter.id}".`,
    );
}

function checkLut(add, lut, where, luts) {
  if (!given(lut)) return;
  if (!isPlain(lut) || typeof lut.id !== 'string')
    add(where, 'A look file setting must be {id, strength}.');
  else if (lut.id !== 'none') {
    add.when(!hasId(luts, lut.id), where, `Look file "${lut.id}" is not in the project (luts).`);
    add.when(
      given(lut.strength) && !isNumber(lut.strength, 0, 1),
      where,
      "A look file's strength must be 0 to 1.",
    );
  }
}

export function colourProblems(raw, project) {
  const { problems, add } = report();
  for (const { item, where } of writtenItems(raw, FOOTAGE)) {
    checkFilter(add, item.filter, where);
    checkGrade(add, item.grade, where);
    checkLut(add, item.lut, where, project.luts);
  }
  checkFilter(add, raw.look?.filter, 'look.filter');
  checkGrade(add, raw.look?.grade, 'look.grade');
  checkLut(add, raw.look?.lut, 'look.lut', project.luts);
  return problems;
}

/** Numbers that reading would bring back into their range, or leave out. */
export function numberProblems(raw) {
  const { problems, add } = report();
  for (const { type, item, where } of writtenItems(raw, ITEM_TYPES)) {
    for (const name of numbersOf(type).filter((one) => !SPARE_FIELDS.includes(one))) {
      if (!given(item[name])) continue;
      const { holds, mul, wrong } = ITEM_FIELDS[name];
      const range = holds ? `${holds[0]} to ${holds[1]}` : 'a number';
      const percents = holds && mul === 100 ? ` (${holds[0] * 100} to ${holds[1] * 100} %)` : '';
      add.when(
        !isNumber(item[name], ...(holds ?? [])),
        where,
        wrong ?? `${LABELS[type]} ${name} must be ${range}${percents}.`,
      );
    }
    for (const name of SPARE_FIELDS) {
      const { label, kinds, min, max, only, wrong } = ITEM_FIELDS[name];
      const also = name === 'blurEdge' && given(item.blurEdgeDir);
      if (!given(item[name]) && !also) continue;
      if (!kinds.includes(type)) add(where, only ?? `${LABELS[type]} can not have "${label}".`);
      else if (given(item[name]))
        add.when(
          !isNumber(item[name], min, max),
          where,
          wrong ?? `${label} must be a number from ${min} to ${max}.`,
        );
    }
    add.when(
      given(item.blurEdgeDir) &&
        ITEM_FIELDS.blurEdge.kinds.includes(type) &&
        !BLUR_EDGE_DIRS.includes(item.blurEdgeDir),
      where,
      'blurEdgeDir must be "in", "both" or "out".',
    );
  }
  return problems;
}

// ---- effects --------------------------------------------------------------------------------

function checkFxOff(add, fxOff, where) {
  if (!Array.isArray(fxOff)) {
    add(where, 'fxOff must be a list of effect keys.');
    return;
  }
  for (const k of fxOff)
    add.when(
      !hasId(FX_KEYS, k),
      where,
      `fxOff has an unknown effect "${k}". Effects: ${idsOf(FX_KEYS)}.`,
    );
}

function checkMotion(add, { type, item, where }) {
  const { motion } = item;
  if (!MOTION_TYPES.includes(type))
    add(where, 'Motion is for text, shapes, components and clips or pictures on video layers.');
  else if (!isPlain(motion)) add(where, 'motion must be {in?, out?, loop?}.');
  else
    for (const [side, move] of Object.entries(motion)) {
      if (!SIDES.includes(side))
        add(where, `motion has an unknown side "${side}" (in, out, loop).`);
      else
        add.when(
          given(move) && !presetById(move.id)?.sides.includes(side),
          where,
          `Unknown Motion preset "${move?.id}" for "${side}".`,
        );
      add.when(
        given(move?.ease) && !easeValid(move.ease),
        where,
        `Unknown easing "${move?.ease}" of a Motion.`,
      );
    }
}

function checkCutout(add, { type, item, where }) {
  const { cutout } = item;
  if (!FOOTAGE.includes(type))
    add(where, 'Remove background works on video clips and pictures only.');
  else if (item.nest) add(where, 'Remove background does not work on a sequence.');
  else if (!isPlain(cutout)) add(where, 'cutout must be {on, kind, edge?, feather?}.');
  else
    add.when(
      given(cutout.kind) && !CUTOUT_KINDS.includes(cutout.kind),
      where,
      'cutout.kind must be "person" or "subject".',
    );
}

/** Effects that are off, Motion, Remove background, and fit. */
export function effectProblems(raw) {
  const { problems, add } = report();
  const badFit = (fit) => given(fit) && !FIT_MODES.includes(fit);
  for (const entry of writtenItems(raw, ITEM_TYPES)) {
    const { type, item, where } = entry;
    if (given(item.fxOff)) checkFxOff(add, item.fxOff, where);
    if (given(item.motion)) checkMotion(add, entry);
    if (given(item.cutout)) checkCutout(add, entry);
    add.when(FOOTAGE.includes(type) && badFit(item.fit), where, 'fit must be "fit" or "fill".');
  }
  add.when(badFit(raw.look?.fit), 'look.fit', 'look.fit must be "fit" or "fill".');
  return problems;
}

// ---- looks, blending and text effects -------------------------------------------------------

const VFX = [
  ['vlook', 'looks', 'look'],
  ['vover', 'overlays', 'overlay'],
];

function checkVfx(add, { item, where }) {
  for (const [field, group, name] of VFX) {
    const spec = item[field];
    const problem = vfxProblem(spec, group);
    if (given(spec) && item.nest)
      add(
        where,
        'A sequence has no picture of its own, so its look or overlay is not drawn. Put it on an adjustment layer above.',
      );
    else if (problem) add(where, `The ${name} ${problem}.`);
    const known = spec ? vfxKeyProps(spec.id) : [];
    for (const prop of Object.keys(isPlain(item.keys) ? item.keys : {}))
      add.when(
        prop.startsWith(`${field}.`) && !known.includes(prop),
        where,
        `Keyframes of ${prop} do nothing: the item has no ${name} with that setting.`,
      );
  }
}

export function vfxProblems(raw) {
  const { problems, add } = report();
  for (const entry of writtenItems(raw, [...FOOTAGE, 'adjust'])) checkVfx(add, entry);
  for (const { type, item, where } of writtenItems(raw, ITEM_TYPES)) {
    add.when(
      given(item.blend) && !BLEND_MODES.includes(item.blend),
      where,
      `Unknown blend mode "${item.blend}". Modes: ${BLEND_MODES.join(', ')}.`,
    );
    if (type !== 'title' || !given(item.fx)) continue;
    if (!isPlain(item.fx)) {
      add(where, 'Text effects (fx) must be an object.');
      continue;
    }
    const keys = Object.keys(TEXT_FX);
    for (const k of Object.keys(item.fx))
      add.when(
        !keys.includes(k),
        where,
        `There is no text effect "${k}". Effects: ${keys.join(', ')}.`,
      );
  }
  return problems;
}

export function adjustProblems(raw, project) {
  const { problems, add } = report();
  for (const { item, where } of written(raw, 'adjust')) {
    const { duration, filter, track } = item;
    add.when(given(duration) && !(duration > 0), where, 'Adjustment layer has no length.');
    checkFilter(add, filter, where);
    checkGrade(add, item.grade, where);
    add.when(given(item.lut), where, 'An adjustment layer can not have a look file.');
    const layer = project.tracks.find(({ id }) => id === track);
    add.when(
      Array.isArray(raw.tracks) && given(track) && (layer?.kind !== 'video' || layer.main),
      where,
      `Adjustment layer is on layer "${track}", which is not a free video layer (not the main one).`,
    );
  }
  return problems;
}
