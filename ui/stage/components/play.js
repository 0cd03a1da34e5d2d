// Plays a motion plan on the elements of one drawn copy. What stands on them at a time is worked out
// for that time alone, so that a jump to any moment gives the same picture as playing to it.
import { roundTo } from '../model/numbers.js';
import { tweenEase } from './eases.js';

const AT_REST = {
  blur: '0px',
  brightness: '1',
  contrast: '1',
  grayscale: '0',
  'hue-rotate': '0deg',
  invert: '0',
  opacity: '1',
  saturate: '1',
  sepia: '0',
};
const FUNCTION = /([a-z-]+)\(((?:[^()]|\([^()]*\))*)\)/g;
const zeros = (text) => text.replace(/-?\d*\.?\d+/g, '0');

/**
 * One end of a tween written like the other one, so that there are numbers to travel between: "none"
 * and "normal" have none, and zero has the unit of the other end.
 */
function alike(prop, value, other) {
  if (prop === 'transformPerspective') return value || other; // 0 means that there is none
  if (typeof other !== 'string' || other === value) return value;
  const [, unit] = /^-?[\d.]+([a-z%]+)$/i.exec(other) ?? [];
  if (value === 'normal' || /^0[a-z%]*$/i.test(value)) return unit ? `0${unit}` : value;
  if (value !== 'none' || other.includes('url(')) return value;
  if (prop === 'fill' || prop === 'stroke') return 'rgba(0,0,0,0)';
  if (prop === 'filter')
    return other.replace(FUNCTION, (_, name, inside) =>
      name === 'drop-shadow'
        ? 'drop-shadow(0px 0px 0px rgba(0,0,0,0))'
        : `${name}(${AT_REST[name] ?? inside})`,
    );
  if (prop !== 'clipPath') return value;
  if (other.startsWith('inset(')) return zeros(other);
  return other.replace(
    /^((?:circle|ellipse)\()([^a)]*)/,
    (_, start, sizes) => start + sizes.replace(/[\d.]+[a-z%]*/gi, '150%'),
  );
}

/** A value with the letters' own size ("em") in pixels: GSAP takes that of the parent. */
function inPixels(value, target) {
  if (typeof value !== 'string' || !/[\d.]em\b/.test(value)) return value;
  const size = Number.parseFloat(
    target.ownerDocument.defaultView.getComputedStyle(target).fontSize,
  );
  return value.replace(/(-?[\d.]+)em\b/g, (_, number) => `${roundTo(number * size, 4)}px`);
}

/** A relative value such as "+=20px", worked out from what it starts from. */
function absolute(value, base) {
  const [, sign, number, unit] = /^([+-])=\s*(-?[\d.]+)\s*([a-z%]*)$/i.exec(value) ?? [];
  if (!sign) return value;
  const from = Number.parseFloat(base) || 0;
  const own = /[a-z%]+$/i.exec(String(base))?.[0] ?? '';
  return `${from + (sign === '-' ? -1 : 1) * Number(number)}${unit || own}`;
}

/** What a running tween has brought a property to when another one takes over. */
function valueThen({ from, to, start, duration, ease }, at, gsap) {
  if (at >= start + duration) return to;
  const curve = typeof ease === 'function' ? ease : gsap.parseEase(ease);
  const ends = typeof from === typeof to ? [from, to] : [String(from), String(to)];
  return gsap.utils.interpolate(...ends, curve((at - start) / duration));
}

/**
 * Prepares a plan for the elements below `el`: a function that draws the timeline's second `t`.
 * `holder` is a paused timeline that keeps the tweens.
 */
export function playMotion(gsap, holder, el, plan) {
  const ordered = [...plan.tweens].sort((a, b) => a.start - b.start || a.step - b.step);
  const moves = new Map(); // element -> its moves, in order
  const states = new Map(); // element -> the last move of each property

  const rests = new Map(); // what elements have in the page, read before anything moves
  const restOf = (target, prop) => {
    if (!rests.has(target)) rests.set(target, new Map());
    const known = rests.get(target);
    if (!known.has(prop)) known.set(prop, gsap.getProperty(target, prop));
    return known.get(prop);
  };
  const steps = ordered.map((tween) => ({
    tween,
    targets: [...el.querySelectorAll(tween.target)],
  }));
  for (const { tween, targets } of steps)
    for (const prop of new Set(Object.keys({ ...tween.from, ...tween.to })))
      if (tween.from?.[prop] === undefined || tween.to?.[prop] === undefined)
        for (const target of targets) restOf(target, prop);

  for (const { tween, targets } of steps) {
    const ease = tweenEase(tween.ease);
    targets.forEach((target, i) => {
      const start = tween.start + (tween.offsets[i] ?? i * tween.stagger);
      const own = (prop, value) => {
        const mine = value?.each ? (value.each[i] ?? value.each.at(-1)) : value;
        return prop.startsWith('--') ? mine : inPixels(mine, target);
      };
      const state = states.get(target) ?? states.set(target, new Map()).get(target);
      const from = {};
      const to = {};
      const props = new Set([...Object.keys(tween.from ?? {}), ...Object.keys(tween.to ?? {})]);
      for (const prop of props) {
        const known = state.get(prop);
        const before = () => (known ? valueThen(known, start, gsap) : restOf(target, prop));
        const a = own(prop, tween.from?.[prop]);
        const b = own(prop, tween.to?.[prop]);
        const first = a === undefined ? before() : absolute(a, restOf(target, prop));
        let last = b === undefined ? restOf(target, prop) : absolute(b, first);
        // A value that only the start of a step from one look to another gives stays.
        if (b === undefined && (tween.to || tween.set)) last = first;
        from[prop] = alike(prop, first, last);
        to[prop] = alike(prop, last, first);
        if (tween.set && a === undefined) from[prop] = before();
        state.set(prop, { from: from[prop], to: to[prop], start, duration: tween.duration, ease });
      }
      const settings = { duration: tween.duration || 1, ease: tween.set ? 'none' : ease };
      // A layer of its own would keep the sharpness that it had at the moment before.
      const still = { force3D: false, autoRound: false, lazy: false, immediateRender: false };
      Object.assign(settings, still, { overwrite: false });
      const move = gsap.fromTo(target, from, { ...to, ...settings, paused: true });
      holder.add(move, 0);
      const made = { tween: move, start, length: tween.duration, last: null };
      moves.set(target, [...(moves.get(target) ?? []), made]);
    });
  }

  /** How far a move is at `t`: below 0 before it begins. */
  const localOf = (move, t) => {
    const local = t - move.start;
    if (local < -1e-6) return -1;
    return move.length ? Math.min(Math.max(0, local), move.length) : 1;
  };
  const lists = [...moves.values()];
  return (t) => {
    for (const list of lists) {
      let changed = list.length;
      let back = false;
      for (let i = list.length - 1; i >= 0; i -= 1) {
        const local = localOf(list[i], t);
        if (local === list[i].last) continue;
        if (local < 0) back = true;
        list[i].last = local;
        changed = i;
      }
      if (changed === list.length) continue;
      // Before a property's first move it stands where that move begins: the first one writes last.
      if (back)
        for (let i = list.length - 1; i >= 0; i -= 1)
          if (list[i].last < 0) list[i].tween.render(0, true, true);
      for (let i = back ? 0 : changed; i < list.length; i += 1)
        if (list[i].last >= 0) list[i].tween.render(list[i].last, true, true);
    }
  };
}
