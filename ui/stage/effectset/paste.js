// Putting one part of an effect set onto an item, through the model's own setters.
import { itemLength } from '../keyframes.js';
import {
  pasteMotion,
  resetGrade,
  setBlend,
  setBlur,
  setBlurEdge,
  setGrade,
  setLut,
  setTextFx,
  setVfx,
} from '../model/effects.js';
import { TEXT_FX } from '../model/catalog.js';
import { setCutout } from '../model/cutout-edit.js';
import { keysWithout } from '../model/drawn.js';
import { EFFECT_KEYS, membersOf } from '../model/effect-kinds.js';
import { setItemFields } from '../model/fields.js';
import { TITLE_FONT_FIELDS } from '../model/fonts.js';
import { effectKeyProps } from '../model/item-fields.js';
import { TrackError } from '../model/refuse.js';
import { setDenoise } from '../model/speed.js';
import { ANIM_PROPS, membersIn } from './parts.js';

/** Keys as far as they fit; a property with one key left is a plain value instead. */
function fitKeys(keys, length) {
  const fitted = {};
  const plain = {};
  for (const [prop, list] of Object.entries(keys ?? {})) {
    const kept = list.filter(({ t }) => t <= length + 0.0005);
    if (kept.length < 2) plain[prop] = (kept[0] ?? list[0]).v;
    else fitted[prop] = structuredClone(kept);
  }
  return { fitted, plain };
}

/** The plain values of "crop.l" and the like, by their last name. */
const members = (plain) =>
  Object.fromEntries(Object.entries(plain).map(([prop, v]) => [prop.split('.')[1], v]));

function putKeys(project, item, props, fitted) {
  const keys = { ...keysWithout(item.keys, props), ...fitted };
  setItemFields(project, item.id, { keys: Object.keys(keys).length ? keys : null });
}

/** An effect as an item has it, with its keys. */
const effectPart =
  (key) =>
  (project, { item }, data) => {
    const { fitted, plain } = fitKeys(data.keys, itemLength(item));
    const fields = withNulls(membersIn(key, data), membersOf(key));
    for (const [prop, v] of Object.entries(plain)) {
      const [name, part] = prop.split('.');
      fields[name] = part ? { ...fields[name], [part]: v } : v;
    }
    setItemFields(project, item.id, fields);
    putKeys(project, item, effectKeyProps(key), fitted);
  };

const vfxPart =
  (name, which) =>
  (project, { item }, data) => {
    const { fitted, plain } = fitKeys(data.keys, itemLength(item));
    // Without the old one first, its settings would stay where the set has none.
    setVfx(project, item.id, which, null);
    setVfx(project, item.id, which, { ...data[name], ...members(plain) });
    if (Object.keys(fitted).length) putKeys(project, item, Object.keys(fitted), fitted);
  };

const fieldsPart =
  (toFields) =>
  (project, { item }, data) =>
    setItemFields(project, item.id, toFields(data, item));

const withNulls = (data, names) =>
  Object.fromEntries(names.map((name) => [name, data[name] ?? null]));

function putBlur(project, { type, item }, data) {
  const { fitted, plain } = fitKeys(data.keys, itemLength(item));
  setBlur(project, item.id, plain.blur ?? data.blur);
  putKeys(project, item, effectKeyProps('blur'), fitted);
  if (type === 'adjust' && !data.blurEdge) return null;
  try {
    setBlurEdge(project, item.id, data.blurEdge ?? 0, data.blurEdgeDir ?? 'in');
  } catch (error) {
    if (type !== 'adjust' || !(error instanceof TrackError)) throw error;
    return error.message;
  }
  return null;
}

function putTitleMotion(project, { item }, data) {
  pasteMotion(project, [item.id], data.motion ?? null);
  const anims = withNulls(data, ['animDir', 'animOut', 'animOutDir']);
  setItemFields(project, item.id, { anim: data.anim, ...anims });
}

/** Each answers a sentence when a detail of the part was left out. */
const PUT = {
  ...Object.fromEntries(EFFECT_KEYS.map((key) => [key, effectPart(key)])),
  style: fieldsPart((data) => ({
    style: data.style,
    size: data.size,
    color: data.color,
    ...withNulls(data, TITLE_FONT_FIELDS),
  })),
  shape: fieldsPart(({ fill, stroke, radius }) => ({ fill, stroke, radius })),
  cutout: (project, { item }, { kind, edge = 0, feather = 0 }) =>
    setCutout(project, item.id, { on: true, kind, edge, feather }),
  blur: putBlur,
  grade(project, { item }, { grade }) {
    resetGrade(project, item.id);
    setGrade(project, item.id, grade);
  },
  lut: (project, { item }, { id, strength }) => setLut(project, item.id, { id, strength }),
  vlook: vfxPart('vlook', 'look'),
  vover: vfxPart('vover', 'overlay'),
  blend: (project, { item }, { mode }) => setBlend(project, null, item.id, mode),
  textfx: (project, { item }, { fx }) =>
    setTextFx(project, item.id, withNulls(fx, Object.keys(TEXT_FX))),
  motion: putTitleMotion,
  denoise: (project, { item }, { level }) => setDenoise(project, item.id, level),
  fades: fieldsPart(({ fadeIn, fadeOut }, item) => ({
    fadeIn: Math.min(fadeIn, item.duration),
    fadeOut: Math.min(fadeOut, item.duration),
  })),
  anim(project, { item }, { keys }) {
    const { fitted, plain } = fitKeys(keys, itemLength(item));
    setItemFields(project, item.id, plain);
    putKeys(project, item, ANIM_PROPS, fitted);
  },
};

/** Puts a clean part on an item; answers a sentence when a detail had to be left out, else null. */
export function putPart(project, key, found, data) {
  const note = PUT[key](project, found, data);
  return typeof note === 'string' ? note : null;
}
