// Motion effects of main clips: slow zooms, the punch and the shake.
import { effectZoom } from '../model/clips.js';
import { clamp } from '../model/numbers.js';
import { clockOf, putStyle } from './clock.js';
import { num } from './markup.js';

const STEP = 0.055; // seconds of one jerk

/** The poses of a shake, from rest to rest: [time, x, y, rotation, scale]. */
function shakePoses(amount, length, W, seed) {
  const amp = 0.03 * amount * W;
  const count = Math.max(2, Math.min(12, Math.floor(Math.min(length, 0.7) / STEP)));
  let s = (seed * 9301 + 49297) % 233280;
  const next = () => {
    s = (s * 9301 + 49297) % 233280;
    return (s / 233280) * 2 - 1;
  };
  const poses = [[0, 0, 0, 0, 1]];
  for (let i = 0; i < count; i += 1) {
    const less = 1 - i / count;
    const [x, y, r] = [next() * less, next() * less, next() * less];
    poses.push([(i + 1) * STEP, x * amp, y * amp, r * 2.4 * amount, 1.06]);
  }
  const end = count * STEP;
  poses.push([end + Math.min(0.2, Math.max(0.01, length - end)), 0, 0, 0, 1]);
  return poses;
}

/**
 * Puts a clip effect {type, amount} on `element`, from `t0` on for `d` seconds. `shown` {start, end}
 * is when the element is seen, if that is longer.
 */
export function addEffect(tl, effect, element, t0, d, W, seed, shown = { start: t0, end: t0 + d }) {
  const clock = clockOf(tl);
  const soft = clock.ease('sine.inOut');
  const a = effect.amount;
  const zoom = (scale) =>
    putStyle(element, { transform: scale === 1 ? '' : `scale(${num(scale, 5)})` });
  const done = (local) => clamp(local / d, 0, 1);
  const slow = (local) => zoom(effectZoom(effect, soft(done(local))));
  const draws = {
    'slow-zoom-in': slow,
    'slow-zoom-out': slow,
    'punch-in': (local) => zoom(effectZoom(effect, done(local))),
  };
  if (effect.type === 'shake') {
    const poses = shakePoses(a, d, W, seed);
    const settle = clock.ease('power2.out');
    draws.shake = (local) => {
      const i = poses.findIndex(([time]) => time > local);
      if (i < 0) {
        zoom(1);
        return;
      }
      const [from, to] = [poses[i - 1], poses[i]];
      const f = (local - from[0]) / (to[0] - from[0]);
      const q = i === poses.length - 1 ? settle(f) : soft(f);
      const [, x, y, r, scale] = from.map((v, k) => v + (to[k] - v) * q);
      const transform = `translate(${num(x)}px, ${num(y)}px) rotate(${num(r, 3)}deg) scale(${num(scale, 5)})`;
      putStyle(element, { transform });
    };
  }
  const draw = draws[effect.type];
  if (draw) clock.during(shown.start, shown.end, { draw, own: { start: t0, length: d } });
}
