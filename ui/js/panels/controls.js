// The inspector: the settings of whatever is picked. It stands in three places: with tabs, as one list
// (Controls) and as a card for each effect (Effect Control).
import { CAPTIONS_HINT, hasCaptions } from '../captions/captions-gate.js';
import { mountCompCard } from '../components/comp-card.js';
import { mountCutoutCard } from '../cutout/card.js';
import { el, putText, raf } from '../dom.js';
import { mountTextFont } from '../fonts/text-font.js';
import { STACK, TABS } from '../inspector/bodies.js';
import { renderFxTab } from '../inspector/fx-control.js';
import { headingOf } from '../inspector/heading.js';
import { itemRows } from '../items/item-rows.js';
import { mountMotion } from '../motion/motion-ctl.js';
import { mountTransition } from '../transitions/transition-panel.js';

/**
 * Cards of other parts of the editor: mount(host, env), where `env` has the session `S`, the picked
 * items `refs` [{type, id}], `fields` (takes functions that repaint) and `rebuild()` (draws all anew).
 * `component` stands above the other rows of a component, `font` among those of a text, `cutout` in
 * Effect Control.
 */
const CARDS = {
  component: mountCompCard,
  cutout: mountCutoutCard,
  font: mountTextFont,
  motion: mountMotion,
  transition: mountTransition,
};

/** "clip", "title" and so on; "none" for nothing, "multi" for several items. */
function kindOf({ multi, sel }) {
  if (multi.length > 1) return 'multi';
  return sel ? sel.type : 'none';
}

/** `mode` is "tabs", "stack" for Controls or "fx" for Effect Control. */
export function createInspector(S, host, ctx, { mode = 'tabs' } = {}) {
  const root = el('<div class="insp-host"></div>');
  root.dataset.mode = mode;
  host.append(root);
  // What stays while the editor is open, and what only while the same things are picked.
  const kept = (ctx.ui.inspector ??= { tabs: {}, folded: new Set() });
  const open = new Set();
  let env = null;
  let shape = '';
  let picked = '';
  let pressed = false;
  let late = false; // the rows change once the pointer is let go

  const selection = () => (S.multi.length > 1 ? S.multi : S.sel ? [S.sel] : []);

  function begin() {
    env?.ends.forEach((end) => end());
    const watched = [];
    env = {
      S,
      ctx,
      mode,
      refs: selection(),
      cards: CARDS,
      rebuild: build,
      rows: itemRows(S, { resets: mode === 'stack' }),
      kept: { folded: kept.folded, open },
      fields: [],
      changes: [],
      ends: [],
      watched,
      watch: (fn) => watched.push(fn),
    };
  }

  /** What decides which rows there are; everything else only changes their values. */
  const shapeNow = () => JSON.stringify(env.watched.map((fn) => fn()));

  function build() {
    const now = JSON.stringify([selection(), S.nestPath]);
    const same = now === picked;
    if (!same) open.clear();
    picked = now;
    late = false;
    const { scrollTop } = root;
    const focus = focusIn(root);
    begin();
    root.replaceChildren();
    if (mode === 'fx') renderFxTab(env, root);
    else {
      heading();
      const kind = kindOf(S);
      if (mode === 'stack') for (const write of STACK[kind]) write(env, root);
      else tabs(kind);
    }
    repaint();
    shape = shapeNow();
    if (same) {
      root.scrollTop = scrollTop;
      focus();
    } else root.scrollTop = 0;
  }

  function heading() {
    const head = el('<header class="insp-head"><h2></h2><p></p></header>');
    const [title, detail] = head.children;
    const paint = () => {
      const now = headingOf(S);
      title.title = now.title;
      putText(title, now.title);
      putText(detail, now.detail);
      detail.hidden = !now.detail;
    };
    paint();
    env.changes.push(paint);
    root.append(head);
  }

  function tabs(kind) {
    const list = TABS[kind];
    const wait = (id) =>
      id === 'captions' && kind === 'none' && !hasCaptions(S) ? CAPTIONS_HINT : '';
    const usable = list.filter(([id]) => !wait(id));
    const [current, , write] = usable.find(([id]) => id === kept.tabs[kind]) ?? list[0];
    if (list.length > 1) {
      const bar = el('<div class="insp-tabs" role="tablist"></div>');
      for (const [id, label] of list) {
        const tab = el('<button type="button" role="tab"></button>');
        tab.textContent = label;
        tab.title = wait(id);
        tab.disabled = !!wait(id);
        tab.setAttribute('aria-selected', String(id === current));
        tab.addEventListener('click', () => {
          kept.tabs[kind] = id;
          build();
          root.scrollTop = 0;
        });
        bar.append(tab);
      }
      root.append(bar);
      env.watch(() => list.map(([id]) => wait(id)));
    }
    write(env, root);
  }

  const repaint = () => env.fields.forEach((update) => update());

  function update(detail) {
    const same = JSON.stringify([selection(), S.nestPath]) === picked;
    if (same && shapeNow() === shape) {
      repaint();
      if (!detail?.live) env.changes.forEach((paint) => paint());
    } else if (pressed && same) {
      late = true; // what is under the pointer stays until it is let go
      repaint();
    } else build();
  }

  const press = () => {
    pressed = true;
    const release = () => {
      window.removeEventListener('pointerup', release);
      window.removeEventListener('pointercancel', release);
      // After the field has told its last value.
      setTimeout(() => {
        pressed = false;
        if (late) update();
      });
    };
    window.addEventListener('pointerup', release);
    window.addEventListener('pointercancel', release);
  };
  root.addEventListener('pointerdown', press, true);

  build();
  const tick = raf(repaint);
  const ends = [
    S.on('change', update),
    S.on('select', () => update()),
    S.on('nest', () => update()),
    S.on('time', tick),
    tick.cancel,
  ];
  return {
    render: build,
    /** Shows the words of the picked text, ready to be typed over. */
    typeWords() {
      kept.tabs.title = 'text';
      if (mode === 'tabs') build();
      const area = root.querySelector('textarea');
      area?.closest('.sec').querySelector('.sec-head[aria-expanded="false"]')?.click();
      area?.select();
    },
    destroy() {
      ends.forEach((end) => end());
      env.ends.forEach((end) => end());
      root.remove();
    },
  };
}

/** Remembers which field has the keys; the answer gives them back to the field of that name. */
function focusIn(root) {
  const field = document.activeElement;
  if (!root.contains(field)) return () => {};
  const name = field.getAttribute('aria-label') ?? field.textContent;
  return () =>
    [...root.querySelectorAll(field.localName)]
      .find((one) => (one.getAttribute('aria-label') ?? one.textContent) === name)
      ?.focus({ preventScroll: true });
}
