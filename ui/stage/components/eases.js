// Eases of a component's steps: the app's own, GSAP's names, and curves.
import { easeProblem, EASINGS, gsapEase, normalizeEase } from '../keyframes.js';
import { clamp, isPlain, roundTo } from '../model/numbers.js';
import { isText, said } from './reading.js';

const APP_EASES = new Map(EASINGS.map(({ id, gsap }) => [id, gsap]));
const BASE = 'power0|power1|power2|power3|power4|sine|expo|circ|back|elastic|bounce';
const NAMED = new RegExp(`^(${BASE})(?:\\.(in|out|inOut))?(?:\\(([^()]*)\\))?$`);
const RANGES = {
  back: [[0, 10]],
  elastic: [
    [1, 10],
    [0.05, 5],
  ],
};

/** An ease made clean: {ease, problem}. */
export function readEase(value) {
  const no = (problem) => ({ ease: undefined, problem });
  if (isPlain(value)) {
    const problem = easeProblem(value);
    return problem ? no(problem) : { ease: normalizeEase(value), problem: '' };
  }
  const unknown = `${said(value)} is not an ease. Use for example "power2.out", "back.out(1.7)", "ease-in-out", "steps(5)" or a curve.`;
  if (!isText(value)) return no(unknown);
  if (value === 'none' || APP_EASES.has(value)) return { ease: value, problem: '' };
  const steps = /^steps\((\d{1,3})\)$/.exec(value);
  if (steps) {
    const count = Number(steps[1]);
    return count >= 1 && count <= 100
      ? { ease: `steps(${count})`, problem: '' }
      : no('steps() takes a number from 1 to 100.');
  }
  const [, base, side = 'out', inside] = NAMED.exec(value) ?? [];
  if (!base) return no(unknown);
  const name = `${base}.${side}`;
  if (inside === undefined) return { ease: name, problem: '' };
  const numbers = inside.split(',').map((text) => (text.trim() ? Number(text) : NaN));
  const ranges = RANGES[base] ?? [];
  if (!numbers.every(Number.isFinite) || numbers.length > ranges.length)
    return no(
      ranges.length
        ? `${base} takes ${ranges.length === 1 ? 'one number' : 'one or two numbers'}.`
        : `${base} takes no numbers.`,
    );
  const clean = numbers.map((n, i) => roundTo(clamp(n, ...ranges[i]), 4));
  return { ease: `${name}(${clean.join(',')})`, problem: '' };
}

/** What GSAP is given for the ease of a step. */
export function tweenEase(ease) {
  if (ease === undefined || ease === null) return 'power1.out';
  if (isPlain(ease)) return gsapEase(ease);
  // Stored components rely on this one jumping half-way.
  if (ease === 'hold') return 'steps(1)';
  return APP_EASES.get(ease) ?? ease;
}
