// The timeline of a composition: a row for each layer, a block for each thing that has a time.
import { clamp, el, putText, raf } from '../dom.js';
import { clock, count, duration } from '../format.js';
import { iconButton, createZoom } from '../timescale/bar.js';
import { dragInTime } from '../timescale/drag.js';
import { createLines } from '../timescale/lines.js';
import { dragMarquee } from '../timescale/marquee.js';
import { snap } from '../timescale/snap.js';
import { paintTicks } from '../timescale/ticks.js';
import { createView, putAt } from '../timescale/view.js';
import { nameOf } from './kinds.js';
import {
  movedStart,
  neighbours,
  nextSelection,
  roomAround,
  shiftPlan,
  trimmed,
} from './zezed-pick.js';

const HEAD = 132; // px
const ROW = 26;
const RULER = 26;
const AFTER = 60; // px after the end
const PULL = 7; // px within which a time snaps
const SHORTEST = 0.05; // s
const SEEN = 220; // px of a panel that can be fitted

const adds = (event) => event.shiftKey || event.metaKey || event.ctrlKey;

/** `ctx` has `undo()` and `redo()`. Answers {zoomIn, zoomOut, fit, destroy}. */
export function createZezedTimeline(comp, host, ctx) {
  const root = el(`
    <div class="tl zz-tl">
      <div class="tl-bar" role="toolbar" aria-label="Timeline"></div>
      <div class="tl-body">
        <div class="tl-scroll" tabindex="0" aria-label="Layers">
          <div class="tl-inner">
            <div class="tl-top"><div class="tl-corner"><span class="tl-time">Layers</span></div>
              <div class="tl-ruler"><canvas></canvas></div></div>
            <div class="tl-list"></div>
          </div>
        </div>
      </div>
    </div>`);
  const part = (name) => root.querySelector(`.tl-${name}`);
  root.style.setProperty('--head', `${HEAD}px`);
  root.style.setProperty('--ruler', `${RULER}px`);
  root.style.setProperty('--row', `${ROW}px`);
  host.append(root);

  let rows = []; // {id, y, h, items}
  let blocks = new Map(); // item id to element
  let shape = '';
  let layers = []; // functions that end the time layers of the rows

  const scale = {
    headWidth: HEAD,
    scroller: part('scroll'),
    inner: part('inner'),
    dragging: false,
  };
  const playhead = el('<i class="tl-playhead"></i>');
  const view = createView(
    { ...scale, rulerHeight: RULER },
    {
      time: () => comp.time,
      end: () => comp.duration,
      rows: () => rows,
      zoom: { pps: 20 },
      room: AFTER,
    },
    {
      moved() {
        ticks();
        placePlayhead();
        zoom.draw();
      },
      settled() {},
    },
  );
  const lines = createLines(root, view);
  scale.inner.append(lines.el, playhead);
  Object.assign(scale, { view, lines, redraw: raf(draw) });

  const undo = iconButton('arrow-back-up', 'Undo (Ctrl+Z)', () => ctx.undo());
  const redo = iconButton('arrow-forward-up', 'Redo (Ctrl+Shift+Z)', () => ctx.redo());
  const info = el('<span class="tl-info ellipsis" role="status"></span>');
  const zoom = createZoom(view, {
    out: 'Zoom out (−)',
    in: 'Zoom in (=)',
    fit: 'Show the whole video (Shift+Z)',
  });
  part('bar').append(undo, redo, info, ...zoom.els);

  // --- Drawing --------------------------------------------------------------------------------------------

  const ticks = () => paintTicks(part('ruler').firstElementChild, view, RULER);
  function placePlayhead() {
    playhead.style.transform = `translateX(${comp.time * view.pps}px)`;
    // Left of the view it would stand over the names of the layers.
    playhead.hidden = comp.time < view.span.from - 1 / view.pps;
  }

  const dotOf = ({ kind }) => (['word', 'audio', 'image'].includes(kind) ? kind : 'clip');

  function paint(block, it) {
    const name = nameOf(it);
    putAt(block, it.start, it.duration);
    putText(block.querySelector('b'), name);
    block.title = `${name}  ·  ${clock(it.start, 2)} to ${clock(it.start + it.duration, 2)}`;
    block.classList.toggle('on', comp.isSelected(it.id));
  }
  function blockOf(it) {
    const can = (key) => it.editable.includes(key);
    const block = el('<div class="ti"><span class="ti-line1"><b></b></span></div>');
    block.classList.add(`kind-${it.kind}`);
    block.classList.toggle('fixed', !can('start'));
    if (can('duration')) {
      // An earlier start needs both.
      if (can('start')) block.append(el('<i class="ti-h l" data-side="left"></i>'));
      block.append(el('<i class="ti-h r" data-side="right"></i>'));
    }
    block.dataset.id = it.id;
    paint(block, it);
    return block;
  }

  /** What decides which rows and blocks there are. */
  const shapeOf = (lanes) =>
    JSON.stringify(
      lanes.map(({ track, name, items }) => [
        track,
        name,
        items.map(({ id, kind, editable }) => [id, kind, editable]),
      ]),
    );

  /** Makes all rows anew, unless they are the same. */
  function build() {
    const lanes = comp.lanes();
    const now = shapeOf(lanes);
    if (now === shape) {
      for (const [id, block] of blocks) paint(block, comp.byId.get(id));
      return draw();
    }
    shape = now;
    layers.forEach((end) => end());
    blocks = new Map();
    rows = lanes.map(({ track, items }, i) => ({ id: track, y: i * ROW, h: ROW, items }));
    const els = lanes.map(({ name, items }) => {
      const row = el(`
        <div class="tl-row"><div class="hd"><i class="zz-dot"></i><span class="hd-name"></span></div>
          <div class="lane"><div class="time"></div></div></div>`);
      row.style.height = `${ROW}px`;
      row.querySelector('.zz-dot').classList.add(`kind-${dotOf(items[0])}`);
      putText(row.querySelector('.hd-name'), name);
      row.querySelector('.hd-name').title = name;
      const time = row.querySelector('.time');
      for (const it of items) {
        blocks.set(it.id, blockOf(it));
        time.append(blocks.get(it.id));
      }
      return row;
    });
    part('list').replaceChildren(...els);
    layers = els.map((row) => view.layer(row.querySelector('.time')));
    draw();
  }

  function draw() {
    view.fitWidth();
    ticks();
    placePlayhead();
    zoom.draw();
    bar();
  }
  function bar() {
    undo.disabled = !comp.canUndo;
    redo.disabled = !comp.canRedo;
    const timed = rows.reduce((sum, { items }) => sum + items.length, 0);
    putText(info, `${count(timed, 'item')} · ${duration(comp.duration)}`);
  }

  // --- Presses ------------------------------------------------------------------------------------------------

  const seek = (t) => comp.emit('seek', clamp(t, 0, comp.duration));

  function scrub(event) {
    const go = ({ t }) => seek(t);
    dragInTime(scale, event, { move: go, drop: go, click: go }, { threshold: 0 });
  }

  function box(event) {
    const before = comp.sels;
    const more = adds(event);
    let hits = [];
    const show = () => {
      for (const [id, block] of blocks) {
        block.classList.toggle('on', hits.includes(id) || (more && before.includes(id)));
      }
    };
    dragMarquee(scale, event, {
      height: () => rows.length * ROW,
      touch({ from, to, top, bottom }) {
        const met = rows.filter(({ y }) => y < bottom && y + ROW > top);
        hits = met
          .flatMap(({ items }) => items.map(({ id }) => comp.byId.get(id)))
          .filter((it) => it && it.start < to && it.start + it.duration > from)
          .map(({ id }) => id);
        show();
      },
      drop: () => comp.setSelection(nextSelection(before, hits, more ? 'add' : 'set')),
      click({ t }) {
        if (!more) comp.setSelection([]);
        seek(t);
      },
      finish: selected,
    });
  }

  function pressBlock(event, it) {
    if (adds(event)) return comp.toggle(it.id);
    comp.setSelection([it.id]);
    const side = event.target.dataset.side;
    if (!side && !it.editable.includes('start')) {
      return dragInTime(scale, event, { click: () => visit(it) });
    }
    const beside = neighbours(comp.items, it);
    const room = roomAround(it, beside, comp.reach, side);
    const times = [
      0,
      comp.time,
      comp.duration,
      ...beside.flatMap((o) => [o.start, o.start + o.duration]),
    ];
    times.sort((a, b) => a - b);
    const least = Math.max(SHORTEST, Math.ceil(1000 / comp.fps) / 1000);
    const end = it.start + it.duration;
    let now = it;

    /** Where the pointer takes an edge, or the whole block. */
    function follow({ dt, event: at }) {
      // Some desktops keep Alt for themselves, so Ctrl held during the drag does the same.
      const free = at.altKey || at.ctrlKey;
      const edges = side ? [(side === 'left' ? it.start : end) + dt] : [it.start + dt, end + dt];
      const near = free ? { by: 0, at: null } : snap(edges, times, view.pps, PULL);
      if (side) now = trimmed(it, side, edges[0] + near.by, room, least);
      else now = { start: movedStart(it, edges[0] + near.by, room), duration: it.duration };
      const met = [now.start, now.start + now.duration].some((t) => Math.abs(t - near.at) < 0.001);
      lines.snap(near.at !== null && met ? near.at : null);
      lines.tip(side ? `${now.duration.toFixed(2)} s` : clock(now.start, 2), {
        x: at.clientX,
        y: at.clientY,
      });
      const block = blocks.get(it.id);
      if (block) putAt(block, now.start, now.duration);
    }
    const back = () => {
      const block = blocks.get(it.id);
      if (block && comp.byId.has(it.id)) paint(block, comp.byId.get(it.id));
    };
    dragInTime(
      scale,
      event,
      {
        move: follow,
        drop() {
          const set = {};
          for (const key of ['start', 'duration']) {
            if (Math.abs(now[key] - it[key]) >= 0.0005) set[key] = now[key];
          }
          if (Object.keys(set).length) {
            comp.edit([{ target: it.id, set }], side ? 'Trim' : 'Move').then(back);
          } else back();
          comp.emit('picked', it.id);
        },
        cancel: back,
        click: () => visit(it),
      },
      { cursor: side ? 'ew-resize' : 'grabbing' },
    );
  }

  /** A click shows an item: the playhead goes to it unless it is there. */
  function visit(it) {
    if (comp.time < it.start || comp.time > it.start + it.duration) seek(comp.showTime(it));
    comp.emit('picked', it.id);
  }

  function press(event) {
    if (event.button !== 0) return;
    scale.scroller.focus({ preventScroll: true });
    const { target } = event;
    const it = comp.byId.get(target.closest('.ti')?.dataset.id);
    if (target.closest('.tl-ruler')) scrub(event);
    else if (it) pressBlock(event, it);
    else if (view.holds(event.clientX, event.clientY)) box(event);
  }

  function key(event) {
    const way = { ArrowLeft: -1, ArrowRight: 1 }[event.key];
    if (!way || event.altKey || event.metaKey || event.ctrlKey || !comp.sels.length) return;
    event.preventDefault();
    const by = way * (event.shiftKey ? 1 : 1 / comp.fps);
    const edits = shiftPlan(comp.selectedItems, by, comp.reach, comp.items);
    // Presses one after another are one step, as long as they go the same way.
    if (edits.length) comp.editSoon(`shift ${way}`, edits, 'Move');
  }

  // --- Following ------------------------------------------------------------------------------------------------

  function selected() {
    for (const [id, block] of blocks) block.classList.toggle('on', comp.isSelected(id));
  }
  function changed({ ids, reload }) {
    const same = !reload && ids.every((id) => comp.byId.has(id));
    if (!same) return build();
    for (const id of ids) {
      if (blocks.has(id)) paint(blocks.get(id), comp.byId.get(id));
    }
    bar();
  }
  function select() {
    selected();
    const it = comp.selected;
    if (!it || scale.dragging || !blocks.has(it.id)) return;
    view.showSpan({ start: it.start, end: it.start + it.duration });
    view.showRow(it.track);
  }

  let sized = false;
  const observer = new ResizeObserver(() => {
    const fitted = sized && view.fitted;
    if (!view.measure()) return;
    if (fitted || (!sized && view.width + HEAD > SEEN)) {
      sized = true;
      view.fit();
    }
    draw();
  });
  observer.observe(scale.scroller);
  const scroll = () => {
    view.scrolled();
    placePlayhead();
    ticks();
  };
  scale.scroller.addEventListener('scroll', scroll, { passive: true });
  scale.scroller.addEventListener('wheel', (event) => view.wheel(event), { passive: false });
  scale.scroller.addEventListener('pointerdown', press);
  scale.scroller.addEventListener('keydown', key);
  const ends = [
    comp.on('items', changed),
    comp.on('length', draw),
    comp.on('select', select),
    comp.on('busy', bar),
    comp.on('stale', bar),
    comp.on('time', (t) => {
      placePlayhead();
      if (comp.playing && !scale.dragging) view.follow(t);
    }),
  ];
  build();
  return {
    zoomIn: view.zoomIn,
    zoomOut: view.zoomOut,
    fit: view.fit,
    destroy() {
      ends.forEach((end) => end());
      observer.disconnect();
      scale.redraw.cancel();
      view.destroy();
      root.remove();
    },
  };
}
