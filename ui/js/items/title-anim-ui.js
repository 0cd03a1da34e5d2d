// Four arrows that say which side something comes in from, or goes out to.
import { $$ } from '../dom.js';
import { dirIcon } from '../transitions/transition-ui.js';

// Where the arrow of a side points: the way that the item moves.
const WAYS = { left: 'right', right: 'left', top: 'down', bottom: 'up' };
const WAYS_OUT = { left: 'left', right: 'right', top: 'up', bottom: 'down' };

export const dirLabel = (dir, out) =>
  `${out ? 'To' : 'From'} ${Object.hasOwn(WAYS, dir) ? dir : 'left'}`;
export const dirGroupLabel = (out) => `Direction ${out ? 'going out' : 'coming in'}`;

/** Markup of the control; its buttons carry `data-dir`, and `current` is the one that is pressed. */
export function dirSegHtml(out, current = out ? 'right' : 'left') {
  const buttons = Object.entries(out ? WAYS_OUT : WAYS).map(([dir, way]) => {
    const label = dirLabel(dir, out);
    return `<button class="dir" type="button" data-dir="${dir}" title="${label}" aria-label="${label}" aria-pressed="${dir === current}">${dirIcon(way, 12)}</button>`;
  });
  return `<span class="dirs" role="group" aria-label="${dirGroupLabel(out)}" data-for="${out ? 'out' : 'in'}">${buttons.join('')}</span>`;
}

/** Marks the current direction; null marks none. */
export function paintDirSeg(root, current) {
  for (const button of $$('.dir', root))
    button.setAttribute('aria-pressed', String(button.dataset.dir === current));
}
