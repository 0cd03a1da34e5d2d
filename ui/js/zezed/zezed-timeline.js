// The timeline of a composition: a row for each layer, a block for each thing that has a time. The rows
// stand in timeline-blocks.js, what a press does in timeline-presses.js.
import { el, putText, raf } from '../dom.js';
import { count, duration } from '../format.js';
import { iconButton, createZoom } from '../timescale/bar.js';
import { createLines } from '../timescale/lines.js';
import { paintTicks } from '../timescale/ticks.js';
import { createView } from '../timescale/view.js';
import { afterPicture } from './after-picture.js';
import { ROW, createBlocks } from './timeline-blocks.js';
import { createPresses } from './timeline-presses.js';
import { shiftPlan } from './zezed-pick.js';

const HEAD = 132; // px
const RULER = 26;
const AFTER = 60; // px after the end
const SEEN = 220; // px of a panel that can be fitted

const SHAPE = `
  <div class="tl zz-tl">
    <div class="tl-bar" role="toolbar" aria-label="Timeline"></div>
    <div class="tl-body">
      <div class="tl-scroll" tabindex="0" aria-label="Layers" data-drag-room>
        <div class="tl-inner">
          <div class="tl-top"><div class="tl-corner"><span class="tl-time">Layers</span></div>
            <div class="tl-ruler"><canvas></canvas></div></div>
          <div class="tl-list"></div>
        </div>
      </div>
    </div>
  </div>`;

/** `ctx` has `undo()` and `redo()`. Answers {zoomIn, zoomOut, fit, destroy}. */
export function createZezedTimeline(comp, host, ctx) {
  const root = el(SHAPE);
  const part = (name) => root.querySelector(`.tl-${name}`);
  root.style.setProperty('--head', `${HEAD}px`);
  root.style.setProperty('--ruler', `${RULER}px`);
  root.style.setProperty('--row', `${ROW}px`);
  host.append(root);

  const blocks = createBlocks(comp, part('list'), (time) => view.layer(time));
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
      rows: () => blocks.rows,
      zoom: { pps: 20 },
      room: AFTER,
    },
    {
      moved() {
        ticks();
        blocks.scaled(view.pps);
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
  function bar() {
    undo.disabled = !comp.canUndo;
    redo.disabled = !comp.canRedo;
    const timed = blocks.rows.reduce((sum, { items }) => sum + items.length, 0);
    putText(info, `${count(timed, 'item')} · ${duration(comp.duration)}`);
  }
  function draw() {
    view.fitWidth();
    ticks();
    blocks.scaled(view.pps);
    placePlayhead();
    zoom.draw();
    bar();
  }
  function build() {
    blocks.build();
    draw();
  }

  // --- Following ------------------------------------------------------------------------------------------------

  function changed({ ids, reload }) {
    const same = !reload && ids.every((id) => comp.byId.has(id));
    if (!same) return build();
    ids.forEach(blocks.paint);
    blocks.scaled(view.pps);
    bar();
  }
  function select() {
    blocks.mark((id) => comp.isSelected(id));
    const it = comp.selected;
    if (!it || scale.dragging || !blocks.has(it.id)) return;
    view.showSpan({ start: it.start, end: it.start + it.duration });
    view.showRow(it.track);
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
  scale.scroller.addEventListener('pointerdown', createPresses(comp, scale, blocks));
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
  draw();
  ends.push(afterPicture(comp, build));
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
