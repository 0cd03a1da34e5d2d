// Operations on colour, looks and the other effects of items.
import * as M from '../model.js';
import { resolveFit } from '../model/fit.js';
import { nestFit } from '../model/nests.js';
import { readField, readNumber } from '../model/item-fields.js';
import { isPlain, present } from '../model/numbers.js';
import { changeTransition } from '../transition-sound.js';
import { LOOKS, OVERLAYS, vfxSettingProblem } from '../vfx.js';
import { colour, fail, idsOf, isMissing, itemFor, num, numOr, op } from './args.js';

const itemOf = (a) => a.item ?? a.id;
const isWhole = (target) => isMissing(target) || target === 'project';

/** The target of colour: the whole project, or an item that can be changed. */
function targetOf(project, target) {
  if (isWhole(target)) return 'project';
  itemFor(project, target, true);
  return target;
}

function setGrade(project, a) {
  const target = targetOf(project, a.target);
  if (a.reset) {
    M.resetGrade(project, target);
    return { target, grade: null };
  }
  if (!isPlain(a.grade))
    fail(
      'Give "grade": the settings to change, e.g. {"exposure": 0.2} (null removes one), or "reset": true.',
    );
  const tinted = ([name, v]) => [
    name,
    isPlain(v) && 'color' in v ? { ...v, color: colour(v.color, `${name}.color`) } : v,
  ];
  const grade = Object.fromEntries(Object.entries(a.grade).map(tinted));
  return { target, grade: M.setGrade(project, target, grade) };
}

function setLut(project, a) {
  const target = targetOf(project, a.target);
  const listed = idsOf((project.root ?? project).luts ?? []) || 'none imported yet (lut.import)';
  if (a.id === undefined) fail(`Say which look file ("id"): ${listed}, "none", or null to remove.`);
  const strength = numOr(a.strength, 1, 'strength', 0, 1);
  const value = a.id === null ? null : { id: a.id, strength };
  return { target, lut: M.setLut(project, target, value) };
}

/** Shadow, glow or outline with what is given of it checked; the model knows which there are. */
function textEffect([name, given]) {
  const members = M.TEXT_FX[name];
  if (!members || !isPlain(given)) return [name, given];
  const read = ([member, v]) => {
    if (!Object.hasOwn(members, member))
      fail(`${name} has no setting "${member}". It has: ${Object.keys(members).join(', ')}.`);
    const { min, max } = members[member];
    const called = `${name}.${member}`;
    return [member, min === undefined ? colour(v, called) : readNumber(v, called, min, max)];
  };
  return [name, Object.fromEntries(Object.entries(present(given)).map(read))];
}

function setTextFx(project, { title, text, id, ...patch }) {
  const item = title ?? text ?? id;
  itemFor(project, item, true);
  const fx = Object.fromEntries(Object.entries(patch).map(textEffect));
  return { id: item, fx: M.setTextFx(project, item, fx) };
}

function setBlend(project, { id, mode }) {
  itemFor(project, id, true);
  if (isMissing(mode)) fail(`Give "mode": ${M.BLEND_MODES.join(', ')}.`);
  return { id, blend: M.setBlend(project, null, id, mode).blend ?? 'normal' };
}

/** `set-look` and `set-overlay`, which differ only in what they set. */
const setVfx = (which, list) => (project, a) => {
  const id = itemOf(a);
  if (isMissing(id)) fail('Say which item ("item").');
  const { item } = itemFor(project, id, true);
  if (a[which] === undefined)
    fail(`Give "${which}": ${idsOf(list)}, an object with settings, or null to remove it.`);
  const own = { look: item.vlook, overlay: item.vover }[which];
  const problem = vfxSettingProblem(a[which]?.id ?? own?.id, a[which]);
  if (problem) fail(problem);
  return { id, [which]: M.setVfx(project, id, which, a[which]) };
};

function setBlur(project, a) {
  const id = itemOf(a);
  itemFor(project, id, true);
  if (isMissing(a.amount)) fail('Give "amount": 0 (no blur) to 1 (strongest).');
  return {
    id,
    blur: M.setBlur(project, id, readField('blur', null, a.amount, 'amount')).blur ?? 0,
  };
}

function setBlurEdge(project, a) {
  const id = itemOf(a);
  itemFor(project, id, true);
  if (isMissing(a.amount)) fail('Give "amount": 0 (hard edge) to 1 (strongest fade).');
  const amount = readField('blurEdge', null, a.amount, 'amount');
  const item = M.setBlurEdge(project, id, amount, a.dir ?? undefined);
  return {
    id,
    blurEdge: item.blurEdge ?? 0,
    ...(item.blurEdgeDir && { dir: item.blurEdgeDir }),
    blur: item.blur ?? 0,
  };
}

// ---- switching off and removing -------------------------------------------------------------

const effectKeys = () => idsOf(M.FX_KEYS);

function needKey(key) {
  return isMissing(key) ? fail(`Give "key": ${effectKeys()}.`) : key;
}

function setFxOff(project, a) {
  const id = itemOf(a);
  itemFor(project, id, true);
  const key = needKey(a.key);
  if (typeof a.off !== 'boolean')
    fail('Give "off": true (switch the effect off) or false (on again).');
  return { id, key, off: a.off, fxOff: M.setFxOff(project, id, key, a.off) };
}

function removeFx(project, a) {
  const id = itemOf(a);
  const { type, item } = itemFor(project, id, true);
  const key = needKey(a.key);
  // The sound that came with a transition goes with it.
  if (key === 'transition' && type === 'clip')
    changeTransition(project, item, () => M.removeFx(project, id, key), '');
  else M.removeFx(project, id, key);
  return { id, key, removed: true };
}

// ---- fit, noise and Remove background -------------------------------------------------------

function setFit(project, a) {
  const target = targetOf(project, a.target ?? a.item ?? a.id);
  if (a.fit === undefined || (a.fit !== null && !M.FIT_MODES.includes(a.fit)))
    fail('Give "fit": "fit" (show the whole picture), "fill" (fill the frame) or null.');
  const fit = M.setFit(project, target, a.fit);
  const item = target === 'project' ? null : M.findItem(project, target).item;
  const resolved = !item
    ? (fit ?? 'fit')
    : item.nest
      ? nestFit(project, item)
      : resolveFit(project, item);
  return { target, fit, resolved };
}

function setDenoise(project, a) {
  const id = itemOf(a);
  itemFor(project, id, true);
  if (isMissing(a.level)) fail('Give "level": light, medium, strong or off.');
  M.setDenoise(project, id, a.level);
  return { id, denoise: M.findItem(project, id).item.denoise ?? 'off' };
}

function setCutout(project, a) {
  const id = a.id ?? a.item;
  const { item } = itemFor(project, id, true);
  if (!isMissing(a.on) && typeof a.on !== 'boolean')
    fail('Give "on": true (remove the background) or false.');
  if (!isMissing(a.kind) && !M.CUTOUT_KINDS.includes(a.kind))
    fail('Give "kind": "person" (people) or "subject" (the main thing in the picture).');
  const spec = {};
  for (const k of ['on', 'kind']) if (!isMissing(a[k])) spec[k] = a[k];
  if (!isMissing(a.edge)) spec.edge = num(a.edge, 'edge', -1, 1);
  if (!isMissing(a.feather)) spec.feather = num(a.feather, 'feather', 0, 1);
  const cutout = M.setCutout(project, id, spec);
  const next = cutout.on
    ? 'The app makes the see-through copy (cutout_prepare with this mediaId and kind, then job_wait). Until it is ready the item looks as before.'
    : '';
  return { id, cutout, mediaId: item.media ?? null, next };
}

function popOut(project, a) {
  const id = a.id ?? a.item;
  itemFor(project, id, true);
  const made = M.popOut(project, id);
  const copy = M.findItem(project, made.id ?? made).item;
  return {
    id,
    copy: copy.id,
    track: copy.track,
    mediaId: copy.media,
    kind: copy.cutout.kind,
    next: 'The copy shows once its see-through copy is made (cutout_prepare, then job_wait).',
  };
}

export const lookOps = {
  'set-grade': op('target grade reset', setGrade),
  'set-lut': op('target id strength', setLut),
  'set-text-fx': op('title text id shadow glow outline', setTextFx),
  'set-blend': op('id mode', setBlend),
  'set-look': op('item id look', setVfx('look', LOOKS)),
  'set-overlay': op('item id overlay', setVfx('overlay', OVERLAYS)),
  'set-blur': op('item id amount', setBlur),
  'set-blur-edge': op('item id amount dir', setBlurEdge),
  'set-fx-off': op('item id key off', setFxOff),
  'remove-fx': op('item id key', removeFx),
};

export const pictureOps = {
  'set-fit': op('target item id fit', setFit),
  'set-denoise': op('item id level', setDenoise),
  'set-cutout': op('id item on kind edge feather', setCutout),
  'pop-out': op('id item', popOut),
};
