// Problems of a file whose parts are not what they should be at all: reading would leave them out.
import { ITEM_TYPES, ITEM } from '../model/items.js';
import { SEQUENCE_SIZE_MAX, SEQUENCE_SIZE_MIN } from '../model/limits.js';
import { isPlain } from '../model/numbers.js';
import { given, isNumber, report } from './report.js';

const ITEM_LISTS = ITEM_TYPES.map((type) => ITEM[type].list);
const LISTS = [...ITEM_LISTS, 'tracks', 'markers'];

const isList = (v) => !given(v) || (Array.isArray(v) && v.every(isPlain));
const isObject = (v) => !given(v) || isPlain(v);

export function shapeProblems(raw) {
  const { problems, add } = report();
  const check = (good, where, what) => add.when(!good, where, `This must be ${what}.`);
  for (const name of ['media', 'luts', ...LISTS])
    check(isList(raw[name]), name, 'a list of objects');
  for (const name of ['captions', 'look', 'nests', 'canvas'])
    check(isObject(raw[name]), name, 'an object');
  check(isList(raw.captions?.words), 'captions.words', 'a list of objects');
  for (const [id, nest] of Object.entries(isPlain(raw.nests) ? raw.nests : {})) {
    check(isPlain(nest), `nests.${id}`, 'an object');
    for (const name of LISTS)
      check(isList(nest?.[name]), `nests.${id}.${name}`, 'a list of objects');
  }
  const { width, height, fps } = isPlain(raw.canvas) ? raw.canvas : {};
  const size = (v) => !given(v) || isNumber(v, SEQUENCE_SIZE_MIN, SEQUENCE_SIZE_MAX);
  add.when(!size(width) || !size(height), 'canvas', 'A frame must be 16 to 8192 pixels each way.');
  add.when(given(fps) && !isNumber(fps, 1, 120), 'canvas', 'The frame rate must be 1 to 120.');
  return problems;
}

/** Takes out of the lists of a project, in place, what is no object: no reader keeps it either. */
export function itemsOnly(project) {
  for (const holder of [project, ...Object.values(project.nests ?? {})].filter(isPlain))
    for (const name of ['media', 'luts', ...LISTS])
      if (Array.isArray(holder[name]) && !holder[name].every(isPlain))
        holder[name] = holder[name].filter(isPlain);
  const { captions } = project;
  if (Array.isArray(captions?.words)) captions.words = captions.words.filter(isPlain);
  return project;
}

/** What to do instead of a patch that put something else in the place of a list; `before` is the file. */
export function patchAdvice(before, problems) {
  for (const { where } of problems) {
    if (where === 'captions.words')
      return 'A patch replaces a list whole. To correct words, use set-words {edits: [{id, text}]}.';
    const [id] = (Array.isArray(before[where]) ? before[where] : []).map((item) => item?.id);
    if (ITEM_LISTS.includes(where) && id)
      return `A patch replaces a list whole. To change one item, use "ops": [{"op": "set-item", "args": {"id": "${id}", …the fields to change}}].`;
  }
  return '';
}
