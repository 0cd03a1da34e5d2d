// Four arrows that say which side something comes in from, or goes out to.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';

const ARROWS = { left: 'arrow-left', right: 'arrow-right', top: 'arrow-up', bottom: 'arrow-down' };
const USUAL = { in: 'left', out: 'right' };

export const dirLabel = (dir, out) =>
  `${out ? 'To' : 'From'} ${Object.hasOwn(ARROWS, dir) ? dir : 'left'}`;
export const dirGroupLabel = (out) => `Direction ${out ? 'going out' : 'coming in'}`;

/** Markup of the control; its buttons carry `data-dir`. */
export function dirSegHtml(out, current) {
  const side = out ? 'out' : 'in';
  const buttons = Object.entries(ARROWS).map(([dir, icon]) => {
    const label = esc(dirLabel(dir, out));
    const on = dir === (current ?? USUAL[side]);
    return `<button type="button" data-dir="${dir}" title="${label}" aria-label="${label}" aria-pressed="${on}">${ic(icon, 14)}</button>`;
  });
  return `<div class="seg dirs" role="group" aria-label="${dirGroupLabel(out)}" data-for="${side}">${buttons.join('')}</div>`;
}

/** Marks the current direction; null marks none. */
export function paintDirSeg(root, current) {
  for (const button of root.querySelectorAll('[data-dir]'))
    button.setAttribute('aria-pressed', String(button.dataset.dir === current));
}
