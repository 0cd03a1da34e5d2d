// Building blocks of panels that change the project: one undo step per drag.
import { ic } from '../icons/icons.js';
import { el, esc } from './dom.js';
import { numberField } from './fields.js';
import { getSetting, setSetting } from './settings.js';
import { toast } from './ui.js';

/** One edit; a refusal is shown as a toast and answers false. */
export function tryEdit(S, label, fn, opts) {
  try {
    S.edit(label, fn, opts);
    return true;
  } catch (error) {
    toast(error.message || 'This did not work.');
    return false;
  }
}

/**
 * A number field whose drag is one undo step. `write(v, live)` changes the project, `current()` tells
 * what it holds (null for several items that differ), `reset()` is what a double-click does. Of the
 * session it needs `begin(label)`, `end()` and `abort()`.
 */
export function txSlider(S, parent, o) {
  const name = o.txLabel ?? `Change ${o.label.toLowerCase()}`;
  let pressed = false;
  let open = false;
  let givenUp = false;
  const field = numberField({
    ...o,
    title: o.title ?? 'Drag to change. Double-click to reset.',
    onChange(v) {
      if (givenUp) return;
      if (pressed && !open) {
        open = true;
        S.begin(name);
      }
      const now = o.current();
      if (open) o.write(v, true);
      else if (now === null || Math.abs((now ?? 0) - v) > 1e-6) o.write(v, false);
    },
  });
  const press = () => {
    pressed = true;
    // What the slider still tells until it is let go is not meant.
    const giveUp = () => {
      S.abort();
      open = false;
      givenUp = true;
      field.set(o.current());
    };
    const escape = (event) => {
      if (event.key !== 'Escape' || !open) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      giveUp();
    };
    const blur = ({ target }) => target === window && open && giveUp();
    // It may have been let go where nobody told us.
    const move = (event) => event.pointerType === 'mouse' && !event.buttons && release();
    const listeners = Object.entries({
      pointermove: move,
      pointerup: release,
      pointercancel: release,
      keydown: escape,
      blur,
    });
    function release() {
      for (const [name, fn] of listeners) window.removeEventListener(name, fn, true);
      // The field reports its last value in the same event, after this.
      setTimeout(() => {
        pressed = false;
        if (open) S.end();
        if (givenUp) field.set(o.current());
        open = givenUp = false;
      });
    }
    for (const [name, fn] of listeners) window.addEventListener(name, fn, true);
  };
  for (const handle of field.el.querySelectorAll('.nf-label, .rng')) {
    handle.addEventListener('pointerdown', press, true);
    handle.addEventListener('dblclick', () => o.reset?.());
  }
  parent.append(field.el);
  return field;
}

/** `read()`, worked out once for every state of the project: many rows ask for the same. */
export function perChange(S, read) {
  let known = { rev: -1 };
  return () => {
    if (known.rev !== S.rev || known.project !== S.project)
      known = { rev: S.rev, project: S.project, value: read() };
    return known.value;
  };
}

/** A row with a switch; `get()` answers true, false or "mixed". */
export function switchRow(parent, { label, aria, get, on }) {
  const row = el(`
    <div class="row-switch">
      <span>${esc(label)}</span>
      <button class="switch" type="button" role="switch" aria-label="${esc(aria ?? label)}"></button>
    </div>`);
  const button = row.querySelector('button');
  const paint = () => button.setAttribute('aria-checked', String(get()));
  button.addEventListener('click', () => {
    on(get() !== true);
    paint();
  });
  paint();
  parent.append(row);
  return { el: row, paint };
}

// --- Sections -------------------------------------------------------------------------------------------

const makers = new WeakMap(); // panel to its `run` of `makesRows`

/**
 * Lets a panel choose when the rows of its sections are made: `run(write, now)` calls `write()`, which makes
 * those of one section, at once when `now` is set, else before long and in the order of the calls.
 */
export const makesRows = (panel, run) => makers.set(panel, run);

/**
 * For a `body` that can be folded: answers the function that makes its rows with `rows(body)`, the first time
 * that they are to be seen. `now`: a person has just opened it.
 */
export function rowsOnce(body, rows) {
  let done = !rows;
  const write = () => {
    if (done) return;
    done = true;
    rows(body);
  };
  return (now = false) => {
    const run = makers.get(body.closest('.insp-host'));
    if (run && !done) run(write, now);
    else write();
  };
}

/** Lets `head` open and close a `body` with the rows that `rows(body)` writes; `kept[key]` is whether it is open. */
export function foldsUnder(head, body, kept, key, rows) {
  const fill = rowsOnce(body, rows);
  const paint = () => {
    head.setAttribute('aria-expanded', String(kept[key]));
    body.hidden = !kept[key];
  };
  head.addEventListener('click', () => {
    kept[key] = !kept[key];
    paint();
    if (kept[key]) fill(true);
  });
  paint();
  if (kept[key]) fill();
}

const FOLDED = 'inspector.folded';

/**
 * A group with a heading; inside the inspector it folds, and stays as a person left it. `folded` is how
 * it begins. `rows(body)` writes what stands in it: not before it is open.
 */
export function section(host, title, { folded = false, rows } = {}) {
  const root = el('<section class="sec"></section>');
  const body = el('<div class="sec-body"></div>');
  const fill = rowsOnce(body, rows);
  if (title && host.closest('.insp-host')) {
    const head = el(
      `<button class="sec-head" type="button">${ic('chevron-right', 14)}<span>${esc(title)}</span></button>`,
    );
    const kept = () => getSetting(FOLDED, {});
    const paint = () => {
      const shut = kept()[title] ?? folded;
      head.setAttribute('aria-expanded', String(!shut));
      body.hidden = shut;
    };
    head.addEventListener('click', () => {
      setSetting(FOLDED, { ...kept(), [title]: !body.hidden });
      paint();
      if (!body.hidden) fill(true);
    });
    paint();
    root.append(head);
  } else if (title) root.append(el(`<h3 class="sec-head">${esc(title)}</h3>`));
  root.append(body);
  host.append(root);
  if (!body.hidden) fill();
  return { root, body };
}

/**
 * A section with its own way to show values: `write(body)` makes the rows and answers the function that
 * repaints them, as this does.
 */
export function paintedSection(host, title, write, options) {
  let paint = () => {};
  const rows = (body) => {
    paint = write(body);
    paint();
  };
  section(host, title, { ...options, rows });
  return () => paint();
}
