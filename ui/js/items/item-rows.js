// The rows of the inspector: a number, a choice, a colour. They need no more of a session than
// `begin(label)`, `end()` and `abort()`, so that other workspaces can use them too.
import { ic } from '../../icons/icons.js';
import { el, esc } from '../dom.js';
import { colorField } from '../fields.js';
import { txSlider } from '../panel-kit.js';

const SHORT = 3; // letters of a unit that the box has room for
const MIXED = '+mixed';
const TIP = 'Drag to change';
const SAME = 1e-6;

/** Whether a value is the usual one; colours may be written in small letters. */
export function isSame(a, b) {
  if (typeof a === 'number' && typeof b === 'number') return Math.abs(a - b) < SAME;
  return a === b || (typeof a === 'string' && a.toLowerCase() === String(b).toLowerCase());
}

/**
 * A row with room at both sides: for the button of its keyframes, and for the one that brings the
 * usual value back. Answers {el, lead, body, update()}.
 */
export function rowFrame(host, { label, usual, current, reset }) {
  const row = el('<div class="irow"><span class="irow-lead"></span><div></div></div>');
  const [lead, body] = row.children;
  host.append(row);
  if (!reset) return { el: row, lead, body, update: () => {} };
  const button = el(`<button class="irow-reset" type="button">${ic('rotate-ccw', 13)}</button>`);
  button.title = `Reset ${label.toLowerCase()}`;
  button.setAttribute('aria-label', button.title);
  button.addEventListener('click', reset);
  row.append(button);
  return { el: row, lead, body, update: () => (button.disabled = isSame(current(), usual)) };
}

/**
 * Every row answers its update function. `current()` tells the value, null where several items differ.
 * With `resets`, rows that have a `usual` value get a button that brings it back.
 */
export function itemRows(S, { resets = false } = {}) {
  /** The frame of a row; `reset` puts the usual value back where writing it is not enough. */
  const frame = (host, { label, usual, current, write, reset = write }) =>
    rowFrame(host, {
      label,
      usual,
      current,
      reset: resets && usual !== undefined && (() => reset(usual, false)),
    });

  return {
    /** A double-click does what `reset` does, or `dblReset` where that takes more away than the value. */
    number(host, { title, tip, unit = '', ...o }) {
      const row = frame(host, o);
      const field = txSlider(S, row.body, {
        ...o,
        value: o.current() ?? o.usual ?? o.min ?? 0,
        unit: unit.length > SHORT ? '' : unit,
        title:
          tip ??
          (o.usual === undefined ? (title ?? TIP) : title && `${title} Double-click to reset.`),
        reset: () => o.usual !== undefined && (o.dblReset ?? o.reset ?? o.write)(o.usual, false),
      });
      const update = () => {
        field.set(o.current());
        row.update();
      };
      update();
      return Object.assign(update, { row, field });
    },

    /** `options` is a list of [value, text], or a function whose answer may become another one. */
    select(host, o) {
      const { label, title = '', options, current, write, mixed: different = '–' } = o;
      const row = frame(host, o);
      row.body.innerHTML = `<label class="row-select" title="${esc(title)}"><span>${esc(label)}</span><select class="select"></select></label>`;
      const select = row.body.querySelector('select');
      let listed = null;
      const list = () => {
        const all = typeof options === 'function' ? options() : options;
        if (all === listed || String(all) === String(listed)) return;
        listed = all;
        select.replaceChildren(...all.map(([value, text]) => new Option(text, value)));
      };
      const mixed = new Option(different, MIXED);
      mixed.disabled = true;
      const update = () => {
        const now = current();
        list();
        if (now === null) select.append(mixed);
        else mixed.remove();
        select.value = now ?? MIXED;
        row.update();
      };
      select.addEventListener('change', () => {
        write(select.value);
        update();
      });
      update();
      return update;
    },

    /** `own()` tells the value that is set, where `current()` is what shows without one. */
    color(host, o) {
      const { label, title = '', current, own = current, write, mixed } = o;
      const row = frame(host, { ...o, current: own });
      const field = colorField({ label, value: current() ?? undefined, onChange: write });
      field.el.title = title;
      row.body.append(field.el);
      const update = () => {
        if (!field.el.contains(document.activeElement)) field.set(current() ?? '#FFFFFF');
        if (mixed && current() === null) field.blank(mixed);
        row.update();
      };
      update();
      return update;
    },
  };
}
