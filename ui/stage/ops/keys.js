// Operations on keyframes and Motion.
import * as M from '../model.js';
import { removeKey, setEase, setKey } from '../keyframes.js';
import { cleanMotionSide, EASES, PRESETS, presetDefaults } from '../motion.js';
import { ITEM_FIELDS, rangeOf, readNumber } from '../model/item-fields.js';
import { isPlain } from '../model/numbers.js';
import { vfxKeyParam, vfxKeyProps } from '../vfx.js';
import { checkEase, fail, fmt, idsOf, isMissing, itemFor, keyProp, keyTime, op } from './args.js';

const BLURRED = ['clip', 'overlay', 'adjust'];

/** The range of a look's setting that a key drives. */
function vfxRange({ item }, prop) {
  const [field, name] = prop.split('.');
  const which = field === 'vlook' ? 'look' : 'overlay';
  const spec = item[field];
  if (!spec) fail(`"${item.id}" has no ${which}. Give it one first (set-${which}).`);
  const range = vfxKeyParam(spec, prop);
  const settings = vfxKeyProps(spec.id).map((key) => key.slice(field.length + 1));
  return (
    range ??
    fail(
      `The ${which} "${spec.id}" has no setting "${name}" that can change over time. It has: ${settings.join(', ')}.`,
    )
  );
}

/** The lowest and highest value of a key. */
function keyRange(found, prop) {
  const { type, item } = found;
  if (type === 'sound' && prop !== 'volume') fail('A sound only has volume keyframes.');
  if (prop === 'blur' && (!BLURRED.includes(type) || item.nest))
    fail('Only clips, pictures and adjustment layers can blur. Text is never blurred.');
  if (/^v(look|over)\./.test(prop)) return vfxRange(found, prop);
  const { label, kinds, spare } = ITEM_FIELDS[prop];
  if (spare && !kinds.includes(type)) fail(`This item can not have "${label}".`);
  // Over time, what is never nothing can grow out of nothing.
  const [min, max] = rangeOf(prop);
  return { min: Math.min(min, 0), max };
}

function addKey(project, a) {
  const found = itemFor(project, a.id, true);
  const prop = keyProp(a.prop);
  const { min, max } = keyRange(found, prop);
  const t = keyTime(project, found, a);
  const v = readNumber(a.v, 'v', min, max);
  if (!isMissing(a.ease)) checkEase(a.ease);
  const key = setKey(found.item, prop, t, v, a.ease ?? undefined);
  return { id: a.id, prop, key, keys: found.item.keys[prop].length };
}

const noKey = (a, t) => fail(`There is no ${a.prop} keyframe at ${fmt(t)} s on "${a.id}".`);

function dropKey(project, a) {
  const found = itemFor(project, a.id, true);
  const t = keyTime(project, found, a);
  if (!removeKey(found.item, keyProp(a.prop), t)) noKey(a, t);
  return { id: a.id, prop: a.prop };
}

function changeEase(project, a) {
  const found = itemFor(project, a.id, true);
  checkEase(a.ease);
  const t = keyTime(project, found, a);
  const key = setEase(found.item, keyProp(a.prop), t, a.ease) ?? noKey(a, t);
  return { id: a.id, prop: a.prop, key };
}

const MOTION_NAMES = ['id', 'dur', 'ease', 'dir', 'amount', 'stagger'];
const LOOP_NAMES = ['id', 'ease', 'speed', 'amount'];

function checkMotion(motion, side) {
  const names = side === 'loop' ? LOOP_NAMES : MOTION_NAMES;
  const other = Object.keys(motion).find((name) => !names.includes(name));
  if (other !== undefined) fail(`A motion has no setting "${other}". It has: ${names.join(', ')}.`);
  const kept = cleanMotionSide(motion, side);
  const lost = kept && names.find((name) => !isMissing(motion[name]) && !(name in kept));
  if (!lost) return;
  const eases = lost === 'ease' ? ` Easings: ${idsOf(EASES)}.` : '';
  fail(`"${lost}" of "${motion.id}" can not be ${JSON.stringify(motion[lost])}.${eases}`);
}

function setMotion(project, a) {
  const items = [a.items ?? a.id ?? []].flat();
  if (!items.length) fail('Give "items": a list of item ids (or {type, id}).');
  if (!['in', 'out', 'loop'].includes(a.side)) fail('Give "side": "in", "out" or "loop".');
  if (a.motion !== null && !isPlain(a.motion))
    fail(
      'Give "motion": {id, dur?, ease?, dir?, amount?, stagger?} (loop: {id, speed?, amount?}), or null to remove it.',
    );
  if (a.motion) checkMotion(a.motion, a.side);
  for (const ref of items) itemFor(project, isPlain(ref) ? ref.id : ref, true);
  const changed = M.setMotion(project, items, a.side, a.motion);
  return {
    items: changed.map(({ id }) => id),
    side: a.side,
    motion: changed[0].motion?.[a.side] ?? null,
  };
}

export const keyOps = {
  'set-key': op('id prop t time v ease', addKey),
  'remove-key': op('id prop t time', dropKey),
  'set-ease': op('id prop t time ease', changeEase),
  'set-motion': op('items id side motion', setMotion),
};

/** Every Motion preset with its settings, for whoever picks one. */
export function motionPresets() {
  return {
    presets: PRESETS.map(({ id, label, group, sides, text, dirs }) => ({
      id,
      label,
      group,
      sides,
      text,
      dirs,
      defaults: presetDefaults(id, sides[0] === 'loop' ? 'loop' : 'in'),
    })),
    eases: EASES.filter(({ id }) => id !== 'custom'),
  };
}
