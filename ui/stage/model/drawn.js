// The project as it is drawn and heard: without the effects that are switched off, and with every
// pop-out copy following its card.
import { shiftKeys, valueAt } from '../keyframes.js';
import { normalizeCutout } from './clean-members.js';
import { cutoutCopy, cutoutLook, cutoutMedia, cutoutRange } from './cutout.js';
import { EFFECT_KEYS, EFFECT_KINDS, membersOf, withoutEffect } from './effect-kinds.js';
import { effectKeyProps } from './item-fields.js';
import { ITEM_TYPES, ITEM, itemsOf } from './items.js';
import { isPlain, roundMs } from './numbers.js';
import { pictureBox } from './fit.js';
import { layout, speedOf } from './time.js';

/** A copy of keys without some properties; undefined when none is left. */
export function keysWithout(keys, props) {
  const kept = Object.entries(keys ?? {}).filter(([prop]) => !props.includes(prop));
  return kept.length ? Object.fromEntries(kept) : undefined;
}

/** Sets members on a record; undefined removes one. */
export function assign(record, members) {
  for (const [name, value] of Object.entries(members)) {
    if (value === undefined) delete record[name];
    else record[name] = value;
  }
  return record;
}

/** The effects of an item that are switched off, in the order of their cards. */
export const offKeys = (item) =>
  Array.isArray(item.fxOff) ? EFFECT_KEYS.filter((key) => item.fxOff.includes(key)) : [];

/** An item as it is drawn and heard; the very same object when nothing is switched off. */
export function drawnItem(item) {
  if (item?.fxOff === undefined) return item;
  const { fxOff, ...out } = item;
  for (const key of offKeys(item)) {
    assign(out, withoutEffect(key, true));
    assign(out, { keys: keysWithout(out.keys, effectKeyProps(key)) });
  }
  return out;
}

// --- Pop out of the card ------------------------------------------------------------------------

const ABOVE = 0.6; // how far above the box an opened mask begins, in heights of the box

/** The mask `mk` opened upwards, for a picture box of `bw` × `bh` pixels. */
export function openMaskUp(mk, bw, bh) {
  const bottom = mk.y + mk.h / 2;
  const h = Math.min(3, Math.max(mk.h, bottom + ABOVE));
  const turn = ((mk.rotation || 0) * Math.PI) / 180;
  const up = ((h - mk.h) / 2) * bh;
  const out = {
    ...mk,
    x: roundMs(mk.x + (Math.sin(turn) * up) / bw),
    y: roundMs(mk.y - (Math.cos(turn) * up) / bh),
    h: roundMs(h),
  };
  if (mk.shape === 'rounded') {
    const short = Math.min(mk.w * bw, mk.h * bh);
    const now = Math.min(mk.w * bw, h * bh);
    out.radius = Math.min(0.5, roundMs((mk.radius * short) / now));
  } else out.shape = 'rect';
  return out;
}

const MASK_KEYS = ['mask.x', 'mask.y', 'mask.h'];

/** The mask of an item opened upwards: {mask, keys}, with keys of what the opening changes. */
export function openedMask(project, item) {
  const { w, h } = pictureBox(project, item, 0);
  const mask = openMaskUp(item.mask, w, h);
  const keyed = MASK_KEYS.map((prop) => item.keys?.[prop]).filter((list) => list?.length);
  if (!keyed.length) return { mask, keys: {} };
  const times = [...new Set(keyed.flatMap((list) => list.map((key) => key.t)))].sort(
    (a, b) => a - b,
  );
  const keys = { 'mask.x': [], 'mask.y': [], 'mask.h': [] };
  for (const t of times) {
    const now = { ...item.mask };
    for (const side of ['x', 'y', 'w', 'h']) now[side] = valueAt(item, `mask.${side}`, t);
    const open = openMaskUp(now, w, h);
    const first = keyed.map((list) => list.find((key) => key.t === t)).find(Boolean);
    for (const side of ['x', 'y', 'h'])
      keys[`mask.${side}`].push({
        t,
        v: open[side],
        ease: structuredClone(first?.ease ?? 'linear'),
      });
  }
  return { mask, keys };
}

/** What a pop-out copy takes from its card. */
export const POP_FOLLOW = [
  'x',
  'y',
  'scale',
  'rotation',
  'opacity',
  'fit',
  'pan',
  'speed',
  'disabled',
  ...EFFECT_KEYS.filter((key) => EFFECT_KINDS[key].follows).flatMap(membersOf),
];

const isPop = (item) => !!normalizeCutout(item.cutout)?.pop;

/** The clip or picture that a pop-out copy comes out of, as `{type, item}`; null without one. */
export function cardOf(holder, copy) {
  if (!copy.link) return null;
  for (const type of ['clip', 'overlay'])
    for (const item of itemsOf(holder, type))
      if (item.link === copy.link && item.media === copy.media && !isPop(item))
        return { type, item };
  return null;
}

const startIn = (holder, { type, item }) =>
  type === 'clip'
    ? layout(holder).clips.find((entry) => entry.clip === item).start
    : item.start || 0;

// A sequence as far as a picture's box needs it: what it lacks it borrows from its project.
function inProject(project, holder) {
  if (holder === project) return project;
  const fit = holder.look?.fit;
  return Object.create(project, {
    canvas: { value: holder.canvas ?? project.canvas },
    look: { value: fit ? { ...project.look, fit } : project.look },
  });
}

/** A pop-out copy as drawn: it looks, moves and plays like the card that it comes out of. */
export function popFollow(project, holder, copy) {
  const found = cardOf(holder, copy);
  const out = { ...drawnItem(copy) };
  if (!found) return drawnItem(copy);
  const card = drawnItem(found.item);
  const isClip = found.type === 'clip';
  for (const name of POP_FOLLOW)
    if (name !== 'blend' || !isClip) assign(out, { [name]: card[name] ?? undefined });
  if (isClip) out.speed ??= 1;
  const late = roundMs((copy.start || 0) - startIn(holder, found));
  out.in = (card.in || 0) + late * speedOf(card);
  const opened = card.mask ? openedMask(inProject(project, holder), card) : { keys: {} };
  const keys = { ...keysWithout(card.keys, ['volume', ...MASK_KEYS]), ...opened.keys };
  assign(out, {
    mask: opened.mask,
    keys: Object.keys(keys).length ? structuredClone(keys) : undefined,
  });
  return out.keys && Math.abs(late) > 0.002 ? shiftKeys(out, late) : out;
}

// --- The whole project --------------------------------------------------------------------------

const nestsOf = (project) =>
  Object.entries(project.nests ?? {}).filter(([, nest]) => isPlain(nest));

const isPlainlyDrawn = (holder) =>
  ITEM_TYPES.every((type) =>
    itemsOf(holder, type).every((item) => item.fxOff === undefined && !item.cutout?.pop),
  );

/**
 * A copy of a project or sequence with some members changed. An opened sequence is lent members of
 * its project, which a spread would lose and an assignment would write through to.
 */
function changed(record, members) {
  const own = Object.getOwnPropertyDescriptors(record);
  for (const [name, value] of Object.entries(members))
    own[name] = { value, enumerable: true, configurable: true, writable: true };
  return Object.defineProperties({}, own);
}

function drawnHolder(project, holder) {
  if (isPlainlyDrawn(holder)) return holder;
  const lists = {};
  for (const type of ITEM_TYPES) {
    if (!Array.isArray(holder[ITEM[type].list])) continue;
    lists[ITEM[type].list] = itemsOf(holder, type).map((item) => {
      if (!isPop(item)) return drawnItem(item);
      const pop = popFollow(project, holder, item);
      return pop.disabled || cutoutCopy(project, pop) ? pop : { ...pop, disabled: true };
    });
  }
  return changed(holder, lists);
}

/** The project as drawn; the very same object when nothing is switched off and nothing pops out. */
export function drawnProject(project) {
  const top = drawnHolder(project, project);
  const nests = nestsOf(project).map(([id, nest]) => [id, nest, drawnHolder(project, nest)]);
  if (nests.every(([, was, now]) => was === now)) return top;
  const drawn = Object.fromEntries(nests.map(([id, , now]) => [id, now]));
  return changed(top, { nests: { ...project.nests, ...drawn } });
}

/**
 * The see-through copy that an item needs as it is drawn, or null: {media, kind, look, edge, feather}
 * with `picture` true, or with the source seconds `from` and `to` of a video.
 */
export function cutoutNeedOf(project, item) {
  const media = item.disabled ? null : cutoutMedia(project, item);
  if (!media) return null;
  const { kind, edge = 0, feather = 0 } = normalizeCutout(item.cutout);
  const need = { media: media.id, kind, look: cutoutLook(item.cutout), edge, feather };
  if (media.kind === 'image') return { ...need, picture: true };
  const [from, to] = cutoutRange(item, media);
  return { ...need, from, to };
}

/** Such needs, each once; what touches becomes one. */
export function joinCutoutNeeds(needs) {
  const order = (a, b) => (a < b ? -1 : a > b ? 1 : 0);
  const sorted = [...needs].sort(
    (a, b) =>
      order(a.media, b.media) ||
      order(a.kind, b.kind) ||
      order(a.look, b.look) ||
      (a.from ?? 0) - (b.from ?? 0),
  );
  const out = [];
  for (const need of sorted) {
    const last = out.at(-1);
    const same = last?.media === need.media && last.kind === need.kind && last.look === need.look;
    if (same && (need.picture || need.from <= last.to)) {
      if (!need.picture) last.to = Math.max(last.to, need.to);
    } else out.push({ ...need });
  }
  return out;
}

/** The see-through copies that a project needs in all its sequences. */
export function cutoutNeeds(project) {
  const needs = [];
  for (const holder of [project, ...nestsOf(project).map(([, nest]) => nest)])
    for (const type of ['clip', 'overlay'])
      for (const stored of itemsOf(holder, type)) {
        const item = isPop(stored) ? popFollow(project, holder, stored) : drawnItem(stored);
        needs.push(cutoutNeedOf(project, item));
      }
  return joinCutoutNeeds(needs.filter(Boolean));
}
