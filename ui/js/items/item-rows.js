// Rows of a panel that change one item: a number that may have keyframes, a choice, a switch, a colour.
import { el, esc } from '../dom.js';
import { colorField } from '../fields.js';
import { txSlider } from '../panel-kit.js';

const SHORT = 3; // letters of a unit that the box has room for

/** Every row answers its update function; `title` tells what it is for. */
export const itemRows = (S) => ({
  number(host, { label, title, current, write, usual, unit = '', ...range }) {
    const field = txSlider(S, host, {
      ...{ ...range, label, current, write, value: current() },
      unit: unit.length > SHORT ? '' : unit,
      title: title && `${title} Double-click to reset.`,
      reset: () => write(usual, false),
    });
    return () => field.set(current());
  },

  select(host, { label, title = '', options, current, write }) {
    const row = el(
      `<label class="row-select" title="${esc(title)}"><span>${esc(label)}</span><select class="select"></select></label>`,
    );
    const select = row.lastElementChild;
    select.append(...options.map(([value, text]) => new Option(text, value)));
    select.addEventListener('change', () => {
      write(select.value);
      select.value = current();
    });
    host.append(row);
    const update = () => (select.value = current());
    update();
    return update;
  },

  color(host, { label, title = '', current, write }) {
    const field = colorField({ label, value: current(), onChange: write });
    field.el.title = title;
    host.append(field.el);
    return () => {
      if (!field.el.contains(document.activeElement)) field.set(current());
    };
  },
});
