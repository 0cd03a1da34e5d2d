// Components whose parts are drawn anew at every moment, such as counters and frames. A kind is a
// function of the moment; the definition marks the empty parts that it fills by their names.
import { Markup } from '../draw/markup.js';
import { LIVE_KINDS } from './live-kinds.js';
import { compPrefixes } from './names.js';
import { FILL_PART } from './state.js';
import { templateOf } from './template.js';
import { compTiming } from './timing.js';
import { controlValues } from './values.js';

const LIVE_PART = /^ovr-live-([a-z0-9]+)-([a-z0-9]+)$/;

const infos = new WeakMap();

/** What a live definition fills: {kind, fill, parts: [{slot, part}]}; null for any other. */
export function liveInfo(def) {
  if (!infos.has(def)) {
    const found = [...(templateOf(def)?.parts.keys() ?? [])].flatMap((part) => {
      const live = LIVE_PART.exec(part);
      const [, kind, slot] = live ?? FILL_PART.exec(part) ?? [];
      return kind ? [{ kind, slot, part, fill: !live }] : [];
    });
    const { kind } = found[0] ?? {};
    const own = found.filter((one) => one.kind === kind);
    const info = Object.hasOwn(LIVE_KINDS, kind ?? '') && {
      kind,
      fill: own.some((one) => one.fill),
      parts: own.map(({ slot, part }) => ({ slot, part })),
    };
    infos.set(def, info || null);
  }
  return infos.get(def);
}

/** What a kind drew, as text. Only markup whose values were escaped is shown. */
function written(markup) {
  if (markup instanceof Markup) return markup.text;
  throw new Error('A live kind builds its markup with the template tag.');
}

/**
 * A function from an item's time to {part: markup} of every slot that the kind draws; null when the
 * definition is not live. `o`: {key, inst, duration, timing, W, H, valueOpts}.
 */
export function liveRenderer(def, values, o = {}) {
  const info = liveInfo(def);
  if (!info) return null;
  const names = compPrefixes(o.key, o.inst);
  const fixed = {
    v: controlValues(def, values, o.valueOpts),
    C: names.cls,
    id: names.id,
    tm: compTiming(def, o),
    W: o.W ?? def.size.w,
    H: o.H ?? def.size.h,
  };
  const kind = LIVE_KINDS[info.kind];
  const [from, to] = kind.rest?.(fixed) ?? [Infinity, 0];
  let resting = null;
  return (time) => {
    const lt = Math.max(0, time);
    const still = lt >= from && lt <= to;
    if (still && resting) return resting;
    const drawn = kind({ ...fixed, lt });
    const slots = {};
    for (const { slot, part } of info.parts)
      if (Object.hasOwn(drawn, slot)) slots[part] = written(drawn[slot]);
    if (still) resting = slots;
    return slots;
  };
}

/** {part: {room, size}} of typed texts that have to stay in their places. */
export const liveRooms = (def, values, valueOpts) =>
  LIVE_KINDS[liveInfo(def)?.kind]?.rooms?.(controlValues(def, values, valueOpts)) ?? {};

/** The slots at the time `o.lt`. */
export const liveSlots = (def, values, o) => liveRenderer(def, values, o)?.(o.lt) ?? null;

/** The time that a still picture shows: the count has finished, the exit has not begun. */
export const liveRestTime = (def, duration, timing) =>
  Math.max(0, compTiming(def, { duration, timing }).holdEnd - 0.001);

/** Puts the slots into the empty parts of a markup from `renderComponent`. */
export function liveInject(markup, slots) {
  let text = markup;
  for (const [part, inner] of Object.entries(slots ?? {})) {
    const name = ` data-part="${part}"`;
    let at = text.indexOf(name);
    // A typed text may hold the same words, but never the "<" of a tag.
    while (at >= 0 && text.lastIndexOf('>', at) > text.lastIndexOf('<', at))
      at = text.indexOf(name, at + 1);
    const end = at < 0 ? -1 : text.indexOf('>', at);
    if (end >= 0) text = text.slice(0, end + 1) + inner + text.slice(end + 1);
  }
  return text;
}

const last = new WeakMap(); // element of a part -> the markup written there last
const whole = new WeakMap(); // drawn copy -> the slots that it shows

/** Writes the slots into a drawn copy, each only when it changed. */
export function liveDraw(el, slots) {
  if (!slots || whole.get(el) === slots) return;
  whole.set(el, slots);
  for (const [part, inner] of Object.entries(slots)) {
    const place = el.querySelector(`[data-part="${part}"]`);
    if (!place || last.get(place) === inner) continue;
    last.set(place, inner);
    place.innerHTML = inner;
  }
}

/** A function that draws a live component's moment into its copy; null for any other component. */
export function drawLive(def, values, o, el) {
  const draw = liveRenderer(def, values, o);
  return draw && ((time) => liveDraw(el, draw(time)));
}
