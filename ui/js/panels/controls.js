// The inspector: the settings of whatever is picked. It stands in three places: with tabs, as one list
// (Controls) and as a card for each effect (Effect Control).
import { CAPTIONS_HINT, hasCaptions } from '../captions/captions-gate.js';
import { mountCompCard } from '../components/comp-card.js';
import { mountCutoutCard } from '../cutout/card.js';
import { el, putText, raf } from '../dom.js';
import { takeTyped } from '../fields.js';
import { mountTextFont } from '../fonts/text-font.js';
import { STACK, TABS } from '../inspector/bodies.js';
import { renderFxTab } from '../inspector/fx-control.js';
import { headingOf } from '../inspector/heading.js';
import { itemRows } from '../items/item-rows.js';
import { mountMotion } from '../motion/motion-ctl.js';
import { makesRows } from '../panel-kit.js';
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

const BUILDING = 4; // ms that rows out of view may take at a time, so that no frame waits for them
const ROWS = '.nf, .cf, .row-select, .row-switch, .font-row, .sec-head, .fxc';
const ROW = 28; // px, the least that one of them takes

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
  let picked = '';
  let pressed = false;
  let late = false; // the rows change once the pointer is let go
  let scrolled = 0;
  let whole = false; // all rows are made at once
  let room = window.innerHeight; // px of the panel

  const selection = () => (S.multi.length > 1 ? S.multi : S.sel ? [S.sel] : []);
  let read = [];
  let text = '';
  /** What is picked as text; with thousands of items it is worked out for another selection only. */
  function pickedNow() {
    const now = [S.multi, S.sel, S.nestPath];
    if (now.some((one, i) => one !== read[i])) text = JSON.stringify([selection(), S.nestPath]);
    read = now;
    return text;
  }

  /** Takes everything away; nothing that stood there can write any more. */
  function clear() {
    const ends = env?.ends ?? [];
    waiting.length = 0;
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
      /** What `fn` answers decides which rows there are; everything else only changes their values. */
      watch: (fn) => watched.push({ fn }),
      painted: 0, // so many of the fields have shown their values
    };
    root.replaceChildren();
    ends.forEach((end) => end());
  }

  const answer = ({ fn }) => JSON.stringify(fn()) ?? '';
  const hasOtherRows = () => env.watched.some((one) => answer(one) !== one.was);

  /** Shows the values of rows that have just been made, and notes what they depend on. */
  function settle() {
    while (env.painted < env.fields.length) env.fields[env.painted++]();
    for (const one of env.watched) one.was ??= answer(one);
  }

  // --- Rows that come a moment later ------------------------------------------------------------------

  const waiting = [];

  function write(rows) {
    try {
      rows();
      settle();
    } catch (error) {
      console.error(error); // the other sections are of use without it
    }
  }
  /** Makes rows that wait for as long as there is time; those of one section always. */
  function writeWaiting(time = BUILDING) {
    const until = performance.now() + time;
    do waiting.shift()?.();
    while (waiting.length && performance.now() < until);
    if (waiting.length) soon();
  }
  // After the frame that shows what there is already.
  const soon = raf(() => setTimeout(writeWaiting));
  const fillsView = () => ROW * root.querySelectorAll(ROWS).length > room;
  makesRows(root, (rows, now) => {
    if (now || whole || (!waiting.length && !fillsView())) return write(rows);
    waiting.push(() => write(rows));
    return soon();
  });

  function toTop() {
    if (scrolled) root.scrollTop = 0;
    scrolled = 0;
  }

  function build() {
    const now = pickedNow();
    const same = now === picked;
    if (!same) open.clear();
    picked = now;
    late = false;
    const back = same ? placeIn(root, scrolled) : null;
    if (!same) toTop(); // before anything changes, so that the page is not laid out in between
    whole = same; // rows that a person sees already do not go away for a moment
    clear();
    if (mode === 'fx') renderFxTab(env, root);
    else {
      heading();
      const kind = kindOf(S);
      if (mode === 'stack') for (const write of STACK[kind]) write(env, root);
      else tabs(kind);
    }
    settle();
    back?.();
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
          toTop();
          build();
        });
        bar.append(tab);
      }
      root.append(bar);
      env.watch(() => list.map(([id]) => wait(id)));
    }
    write(env, root);
  }

  const repaint = () => env.fields.forEach((update) => update());

  function update({ live = false } = {}) {
    if (pickedNow() !== picked) {
      // What is being typed is meant for what was picked until now. Writing it may bring us here again.
      if (root.contains(document.activeElement)) document.activeElement.blur();
      if (pickedNow() !== picked) build();
    } else if (!hasOtherRows()) {
      repaint();
      if (!live) env.changes.forEach((paint) => paint());
    } else if (pressed) {
      late = true; // what is under the pointer stays until it is let go
      repaint();
    } else build();
  }

  // One edit often tells of several things. They are shown together, before anything else can happen, and
  // after whoever measures the page for the same edit.
  let due = null;
  function soonUpdate(detail) {
    const live = !!detail?.live;
    if (due) due.live &&= live;
    else {
      due = { live };
      queueMicrotask(() => {
        const all = due;
        due = null;
        if (root.isConnected) update(all);
      });
    }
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
  const size = new ResizeObserver(([{ contentRect }]) => (room = contentRect.height));
  size.observe(root);
  root.addEventListener('scroll', () => (scrolled = root.scrollTop), { passive: true });

  build();
  const tick = raf(repaint);
  const ends = [
    S.on('change', soonUpdate),
    S.on('select', () => soonUpdate()),
    S.on('nest', () => soonUpdate()),
    S.on('time', tick),
    tick.cancel,
  ];
  return {
    render: build,
    /** Shows the words of the picked text, ready to be typed over. */
    typeWords() {
      kept.tabs.title = 'text';
      if (mode === 'tabs') build();
      writeWaiting(Infinity);
      const heads = [...root.querySelectorAll('.sec-head')];
      heads
        .find((head) => head.matches('[aria-expanded="false"]') && head.textContent === 'Words')
        ?.click();
      root.querySelector('textarea')?.select();
    },
    destroy() {
      soon.cancel();
      size.disconnect();
      waiting.length = 0;
      ends.forEach((end) => end());
      env.ends.forEach((end) => end());
      root.remove();
    },
  };
}

/**
 * Remembers how far the panel is scrolled, which field has the keys and what is being typed there; the answer
 * brings it back.
 */
function placeIn(root, scrolled) {
  const field = root.contains(document.activeElement) ? document.activeElement : null;
  const typed = field && takeTyped(field);
  const { selectionStart, selectionEnd } = field ?? {};
  const nameOf = (one) => one.getAttribute('aria-label') ?? one.textContent;
  const name = field && nameOf(field);
  return () => {
    if (scrolled) root.scrollTop = scrolled;
    if (!field) return;
    const now = [...root.querySelectorAll(field.localName)].find((one) => nameOf(one) === name);
    now?.focus({ preventScroll: true });
    if (!now || (typed === null && now.localName !== 'textarea')) return;
    if (typed !== null) {
      now.value = typed;
      now.dispatchEvent(new Event('input'));
    }
    now.setSelectionRange(selectionStart, selectionEnd);
  };
}
