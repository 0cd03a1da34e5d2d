// Draws the rows and their items. Only what is on show or close to it is in the page, and every item keeps
// its element as long as it is there.
import { ic } from '../../icons/icons.js';
import { keyName, keyProps } from '../adv.js';
import { afterFrame, el } from '../dom.js';
import { boxesByTrack } from './boxes.js';
import { flagWidths } from '../motion/motion-ui-model.js';
import { KROW, rowsHeight } from './rows.js';
import { hasRoom } from '../transitions/transition-model.js';
import { paintMark } from '../transitions/transition-timeline.js';
import { createFootage, drawStrip } from './strips.js';
import { putAt } from '../timescale/view.js';

const MARGIN = 0.6; // of the view, drawn on both sides of it
const AHEAD = 0.2;
const THIN = 12; // px below which a box has no content
const THIN_ROW = 26; // px below which a row shows words only
const CROWD = 1.5; // px between the starts of boxes that are drawn when there are very many
const STRIP_TIME = 4; // ms after which no further strip is begun
const MANY = 1000; // captions that take too long to be laid out at every step of a drag
const ICON = /^[a-z][a-z-]*$/;

const INSIDE = `
  <canvas></canvas>
  <span class="ti-line1"><b></b><span class="ti-marks"></span></span>
  <i class="ti-h l"></i><i class="ti-h r"></i>`;

/** `tl` gives S, view, rows, things, the element `list` and the headers. */
export function createLanes(tl) {
  const { S, ctx, things } = tl;
  const rowEls = new Map(); // layer id to {el, lane}
  const drawn = new Map(); // key of a box to {el, sig, strip, data}
  const rects = new Map(); // "type id" to element, for menus that open at an item
  let boxes = { rev: -1, project: null, busy: '', all: new Map() };
  let range = { from: 0, to: -1 };
  let resting = true;
  const footage = createFootage(S, () => tl.redraw());

  function allBoxes() {
    if (boxes.rev !== S.rev || boxes.project !== S.project) {
      if (boxes.project && boxes.media !== S.root.media.length) footage.retry();
      boxes = {
        rev: S.rev,
        project: S.project,
        media: S.root.media.length,
        all: boxesByTrack(S, tl.captionsStill ? boxes.all : null),
      };
    }
    return boxes.all;
  }

  // --- rows --------------------------------------------------------------------------------------------

  function drawRows() {
    const gone = new Set(rowEls.keys());
    let before = null;
    for (const row of tl.rows) {
      gone.delete(row.id);
      let entry = rowEls.get(row.id);
      if (!entry) {
        const node = el(
          '<div class="tl-row"><div class="lane"><div class="time"></div></div></div>',
        );
        const lane = node.firstElementChild;
        const time = lane.firstElementChild;
        entry = { el: node, lane, time, end: tl.view.layer(time) };
        node.prepend(tl.headers.make(row.id));
        rowEls.set(row.id, entry);
      }
      const { el: node, lane } = entry;
      things.set(lane, { what: 'row', id: row.id });
      node.style.height = `${row.h + row.lines}px`;
      node.style.setProperty('--row', `${row.h}px`);
      node.style.setProperty('--c', row.color);
      const { track } = row;
      node.className = `tl-row kind-${track.kind}`;
      node.classList.toggle('main', !!track.main);
      node.classList.toggle('locked', !!track.locked);
      node.classList.toggle('hid', !!track.hidden);
      node.classList.toggle('mute', track.kind === 'audio' && !tl.isHeard(track.id));
      node.classList.toggle('active', S.activeTrack === track.id);
      node.classList.toggle('thin', row.h < THIN_ROW);
      tl.headers.update(row);
      const next = before ? before.nextElementSibling : tl.list.firstElementChild;
      if (next !== node) tl.list.insertBefore(node, next);
      before = node;
    }
    for (const id of gone) {
      rowEls.get(id).end();
      rowEls.get(id).el.remove();
      rowEls.delete(id);
    }
    tl.list.style.height = `${rowsHeight(tl.rows)}px`;
  }

  // --- items -------------------------------------------------------------------------------------------

  const selected = (data) =>
    data.what === 'cut'
      ? S.isSelected('transition', data.id)
      : data.what === 'item' && S.isSelected(data.type === 'lsound' ? data.of : data.type, data.id);

  function visible(list, pps) {
    const out = [];
    let last = -Infinity;
    for (const data of list) {
      if (data.end < range.from) continue;
      if (data.start > range.to) break;
      if (data.what === 'cut') {
        if (hasRoom(data.cut, pps) || selected(data)) out.push(data);
        continue;
      }
      const x = data.start * pps;
      // Items narrower than a few pixels that stand on one another show nothing more.
      if ((data.end - data.start) * pps < 3 && x < last + CROWD && !selected(data)) continue;
      last = x;
      out.push(data);
    }
    return out;
  }

  /** The mark of a cut places itself. */
  function fillCut(entry, { cut }) {
    const sig = JSON.stringify([cut.at, cut.span, cut.lenA, cut.lenB, cut.tr]);
    if (entry.sig === sig) return;
    entry.sig = sig;
    paintMark(entry.el, cut);
  }

  function fill(entry, data, width) {
    const { el: node } = entry;
    const wide = width >= THIN;
    const label = wide ? (data.labels?.find(([least]) => width > least)?.[1] ?? '') : '';
    const marks = width < 40 ? [] : (data.marks ?? []);
    const keys = wide && data.type !== 'lsound' ? (data.keys ?? []) : [];
    const busy = tl.busyOf(data);
    const open = ctx.ui.keyOpen.has(data.id);
    const key = tl.picked.key?.id === data.id && tl.picked.key?.t;
    const flags = wide && data.flags && flagWidths(data.flags, data.end - data.start, tl.view.pps);
    const frame = width >= 150 ? data.frame : null;
    const told = [
      flags,
      frame,
      label,
      marks,
      keys,
      data.tint,
      data.off,
      data.title,
      data.ways,
      data.broken,
      busy,
      open,
      wide,
      key,
    ];
    const sig = JSON.stringify(told);
    if (entry.sig === sig) return;
    entry.sig = sig;
    if (data.what !== 'item') {
      node.title = data.title;
      return;
    }
    node.classList.toggle('off', !!data.off);
    node.style.setProperty('--tint', data.tint ?? 'transparent');
    const name = data.labels?.[0]?.[1] ?? '';
    node.setAttribute('aria-label', name);
    node.title = data.title ?? (width < 60 ? name : '');
    node.classList.toggle('broken', !!data.broken);
    if (!wide) {
      node.replaceChildren();
      entry.strip = '';
      return;
    }
    if (!node.firstElementChild) node.innerHTML = INSIDE;
    const words = node.querySelector('b');
    words.textContent = label;
    if (data.icon && !words.previousElementSibling)
      words.before(el(`<i class="ti-icon">${ic(data.icon, 12)}</i>`));
    const box = node.querySelector('.ti-marks');
    const own = frame && ['frame', `This sequence has its own frame: ${frame}`];
    box.replaceChildren(...[...marks, ...(own ? [own] : [])].map(markOf));
    if (busy) {
      const chip = el('<em class="ti-busy"></em>');
      chip.textContent = busy;
      box.append(chip);
    }
    if (keys.length) box.append(caretOf(data, open));
    for (const old of node.querySelectorAll('.ti-key, .ti-flag, .ti-way')) old.remove();
    node.append(...keys.map((t) => diamond(data, t)));
    for (const side of ['in', 'out'])
      if (flags?.[side]) node.append(flagOf(side, flags[side] / width));
    for (const side of ['in', 'out'])
      if (typeof data.ways?.[side] === 'number') node.append(wayOf(side, data.ways[side]));
  }

  function flagOf(side, share) {
    const flag = el(`<i class="ti-flag ${side}"><i class="ti-fe"></i></i>`);
    flag.style.width = `${share * 100}%`;
    flag.firstElementChild.dataset.side = side;
    return flag;
  }

  /** Where a component has come in, or begins to go. */
  function wayOf(side, percent) {
    const mark = el(`<i class="ti-way ${side}"></i>`);
    mark.style.left = `${percent}%`;
    return mark;
  }

  function markOf([mark, tip, off]) {
    const one = el('<i></i>');
    if (ICON.test(mark)) one.innerHTML = ic(mark, 11);
    else one.textContent = mark;
    one.title = tip;
    one.classList.toggle('off', !!off);
    return one;
  }

  function caretOf(data, open) {
    const caret = el('<button class="ti-caret" type="button" tabindex="-1"></button>');
    caret.innerHTML = ic(open ? 'chevron-down' : 'chevron-right', 11);
    caret.title = open ? 'Hide the keyframe lines' : 'Show the keyframe lines';
    things.set(caret, { what: 'caret', type: data.type, id: data.id });
    return caret;
  }

  function diamond(data, t, prop) {
    const key = el('<i class="ti-key"></i>');
    key.style.left = `calc(${(t / (data.end - data.start)) * 100}% - 4px)`;
    key.classList.toggle('on', tl.isMarkedKey(data.id, t));
    things.set(key, { what: 'key', type: data.type, id: data.id, t, prop });
    return key;
  }

  /** Draws the strips as far as there is time for them in one go, and the others after the next frame. */
  function paintStrips() {
    const end = performance.now() + STRIP_TIME;
    for (const entry of drawn.values()) {
      if (performance.now() > end) return laterStrips();
      if (entry.data.what === 'item') paintStrip(entry, entry.data, entry.height);
    }
  }
  const laterStrips = afterFrame(paintStrips);

  /** Draws the strip of a box as far as it is on show. */
  function paintStrip(entry, data, height) {
    const canvas = entry.el.querySelector('canvas');
    const { pps } = tl.view;
    const from = Math.max(0, range.from - data.start);
    const to = Math.min(data.end - data.start, range.to - data.start);
    const shown = data.strip && height >= 22 && (to - from) * pps > 6;
    if (canvas) canvas.hidden = !shown;
    if (!shown || !canvas) return;
    // While zooming the canvas is stretched with its box; it is drawn anew when that rests.
    if (!resting && entry.strip) return;
    const sig = JSON.stringify([data.strip, from, to, pps, height, footage.version]);
    if (entry.strip === sig) return;
    entry.strip = sig;
    const length = data.end - data.start;
    canvas.style.left = `${(from / length) * 100}%`;
    canvas.style.width = `${((to - from) / length) * 100}%`;
    drawStrip(canvas, data, { from, to, pps, height: height - 4, footage, root: S.root });
  }

  function drawItems() {
    const { pps, span } = tl.view;
    const margin = (span.to - span.from) * MARGIN;
    range = { from: Math.max(0, span.from - margin), to: span.to + margin };
    const all = allBoxes();
    const shown = tl.rows.map((row) => [row, visible(all.get(row.id) ?? [], pps)]);
    const keys = new Set(shown.flatMap(([, list]) => list.map(({ key }) => key)));
    // First, since the page is laid out when an element goes that has the focus.
    for (const [key, { el: node, data }] of drawn) {
      if (keys.has(key)) continue;
      node.remove();
      drawn.delete(key);
      rects.delete(`${data.type} ${data.id}`);
    }
    for (const [row, list] of shown) {
      const { time } = rowEls.get(row.id);
      let before = null;
      for (const data of list) {
        let entry = drawn.get(data.key);
        if (!entry) {
          const node = el('<div></div>');
          node.className = data.what === 'item' ? `ti is-${data.type}` : `tl-${data.what}`;
          if (data.what !== 'gap') {
            node.tabIndex = 0;
            node.setAttribute('role', 'button');
          }
          entry = { el: node, sig: '', strip: '' };
          drawn.set(data.key, entry);
          if (data.type !== 'lsound') rects.set(`${data.type} ${data.id}`, node);
        }
        const { el: node } = entry;
        if (entry.data !== data) {
          entry.data = data;
          things.set(node, data);
        }
        if (data.what !== 'cut' && (entry.start !== data.start || entry.end !== data.end)) {
          putAt(node, data.start, data.end - data.start);
          entry.start = data.start;
          entry.end = data.end;
        }
        // In the order of time, which is also that of the Tab key.
        const next = before ? before.nextSibling : time.firstChild;
        if (next !== node) time.insertBefore(node, next);
        before = node;
        const width = (data.end - data.start) * pps;
        node.classList.toggle('on', selected(data));
        if (data.what === 'cut') fillCut(entry, data);
        else fill(entry, data, width);
        entry.height = row.h;
      }
    }
    // What is pulled keeps its pictures in place; otherwise the boxes come first.
    if (S.dragging) paintStrips();
    else laterStrips();
    drawKeyLines(all);
  }

  // --- keyframe lines of opened items ------------------------------------------------------------------

  function drawKeyLines(all) {
    for (const { lane } of rowEls.values())
      for (const old of lane.querySelectorAll('.tl-keyline')) old.remove();
    if (!ctx.ui.keyOpen.size) return;
    for (const row of tl.rows) {
      const opened = (all.get(row.id) ?? []).filter(
        (data) => data.what === 'item' && data.type !== 'lsound' && ctx.ui.keyOpen.has(data.id),
      );
      for (const data of opened) {
        const item = S.itemOf(data.type, data.id);
        keyProps(item).forEach((prop, i) => {
          const line = el('<div class="tl-keyline"><span></span></div>');
          line.firstElementChild.textContent = keyName(item, prop);
          putAt(line, data.start, data.end - data.start);
          line.style.top = `${row.h + i * KROW}px`;
          things.set(line, { what: 'keyline', type: data.type, id: data.id });
          line.append(...item.keys[prop].map((key) => diamond(data, key.t, prop)));
          rowEls.get(row.id).time.append(line);
        });
      }
    }
  }

  return {
    draw() {
      drawRows();
      drawItems();
    },
    /** Draws what comes into view, a little before it does. */
    scrolled() {
      const { from, to } = tl.view.span;
      const spare = (to - from) * AHEAD;
      if ((range.from > 0 && from - spare < range.from) || to + spare > range.to) drawItems();
    },
    /** While zooming, strips are only stretched. */
    zooming() {
      resting = false;
      const { from, to } = tl.view.span;
      if (from < range.from || to > range.to) drawItems();
    },
    rested() {
      resting = true;
      drawItems();
    },
    /** Shows what is picked; or, with `keys`, exactly those boxes. */
    select(keys) {
      for (const { el: node, data } of drawn.values())
        node.classList.toggle('on', keys ? keys.has(data.key) : selected(data));
    },
    /** How many keyframe lines are open on a layer. */
    linesOn(trackId) {
      if (!ctx.ui.keyOpen.size) return 0;
      return Math.max(
        0,
        ...(allBoxes().get(trackId) ?? [])
          .filter((data) => data.what === 'item' && ctx.ui.keyOpen.has(data.id))
          .filter((data) => data.type !== 'lsound')
          .map((data) => keyProps(S.itemOf(data.type, data.id)).length),
      );
    },
    dim(ids) {
      for (const { el: node, data } of drawn.values())
        if (data.what === 'item' && data.type !== 'lsound' && ids.has(data.id))
          node.classList.add('dragged');
    },
    manyCaptions: () =>
      [...allBoxes().values()].some((row) => row.length > MANY && row[0].type === 'caption'),
    /** How many items are drawn. */
    count: () => drawn.size,
    elementOf: (type, id) => rects.get(`${type} ${id}`) ?? null,
    boxes: () => allBoxes(),
    footage,
  };
}
