// The settings of ready-made components: makers of controls, and the sets that several pieces share.
import { COUNT_EASES, SEPARATORS } from '../counters/count.js';

export const text = (id, label, usual, max, more) => ({
  id,
  type: 'text',
  label,
  part: id,
  max,
  default: usual,
  ...more,
});
export const colour = (id, label, usual) => ({
  id,
  type: 'color',
  label,
  var: `--${id}`,
  default: usual,
});
export const number = (id, label, usual, [min, max, step], more) => ({
  id,
  type: 'number',
  label,
  min,
  max,
  step,
  default: usual,
  ...more,
});
export const toggle = (id, label, usual = true, part = id) => ({
  id,
  type: 'toggle',
  label,
  part,
  default: usual,
});
/** Options are {value, label}, or [value, label]. */
export const choice = (id, label, usual, options) => ({
  id,
  type: 'choice',
  label,
  default: usual,
  options: options.map((one) =>
    Array.isArray(one) ? { value: one[0], label: one[1] } : { ...one },
  ),
});
export const font = () => ({
  id: 'font',
  type: 'font',
  label: 'Font',
  var: '--font',
  default: { builtin: 'OVR Sans' },
});
/** What people count, down to a hundredth of a cent. */
export const AMOUNT = [-1_000_000_000, 1_000_000_000, 0.0001];

/** A number of pixels that the style sheet reads as --<id>. */
export const pixels = (id, label, usual, range) =>
  number(id, label, usual, range, { var: `--${id}`, unit: 'px' });

const SECONDS = { unit: 's' };
export const seconds = (id, label, usual, range) => number(id, label, usual, range, SECONDS);

/** {group: [controls]} as one list. */
export const grouped = (groups) =>
  Object.entries(groups).flatMap(([group, list]) => list.map((control) => ({ ...control, group })));

// ---- what counters share -----------------------------------------------------------------------

export const delay = (usual = 0.3) => seconds('delay', 'Starts after', usual, [0, 5, 0.05]);

/** When a counter runs; `runs` and `exit` are labels. */
export const counterTiming = (runs, exit, { time = 1.6, ease = 'smooth', after } = {}) => [
  delay(after),
  seconds('countTime', runs, time, [0.2, 20, 0.1]),
  choice('ease', 'Easing', ease, COUNT_EASES),
  toggle('exit', exit),
];

export const separator = (usual) => choice('sep', 'Thousands separator', usual, SEPARATORS);
export const numberFormat = (sep) => [number('decimals', 'Decimals', 0, [0, 4, 1]), separator(sep)];

export const cardLook = (radius = 36, most = 120) => [
  toggle('card', 'Card behind', true, 'plate'),
  pixels('radius', 'Corner radius', radius, [0, most, 1]),
  font(),
];

const COLOURS = {
  ink: ['Text colour', '#FFFFFF'],
  dim: ['Small text colour', '#8E99AD'],
  cardc: ['Card colour', '#161A22'],
  accent: ['Accent colour', '#2F76EE'],
  accent2: ['Accent colour (end)', '#6AA6FF'],
  track: ['Track colour', '#2A303B'],
};
/** Colours by id; an id can have a label and a standard of its own: ['ink', 'Digit colour']. */
export const colours = (...list) =>
  list.map((one) => {
    const [id, label, usual] = [one].flat();
    return colour(id, label ?? COLOURS[id][0], usual ?? COLOURS[id][1]);
  });

// ---- definitions -------------------------------------------------------------------------------

/** Empty elements for settings that the moving parts draw themselves. */
export const flags = (controls, markup) => {
  const parts = controls.filter(({ part }) => part && !markup.includes(`data-part="${part}"`));
  const names = [...new Set(parts.map(({ part }) => part))];
  return names.map((part) => `<i class="flag" data-part="${part}"></i>`).join('');
};

/**
 * One ready-made piece: {key, group, input, tip}. `markup` stands inside the root element, `settings`
 * are {group: [controls]}. Projects keep copies: a piece whose settings take more than before gets the
 * next `rev`, and people can bring their copies up to date.
 */
export function piece(row) {
  const { key, group, name, tip, description, size, length, timing, settings, markup, css } = row;
  const controls = grouped(settings);
  const json = {
    contract: 1,
    name,
    rev: row.rev ?? 1,
    frame: { width: 1920, height: 1080 },
    size: { w: size[0], h: size[1] },
    place: { x: 0.5, y: 0.5 },
    length,
    timing: { in: timing[0], out: timing[1] },
    description,
    controls,
  };
  const html = `<div class="wrap">${markup}${flags(controls, markup)}</div>`;
  return { key, group, input: { json, html, css, motion: { steps: row.steps ?? [] } }, tip };
}
