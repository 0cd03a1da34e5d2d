// The rows of a composition's timeline, and the block of each thing that has a time.
import { el, putText } from '../dom.js';
import { clock } from '../format.js';
import { putAt } from '../timescale/view.js';
import { nameOf } from './kinds.js';

export const ROW = 26; // px
const NAMED = 12; // px from which a block has room for a name

const dotOf = ({ kind }) => (['word', 'audio', 'image'].includes(kind) ? kind : 'clip');

/** What decides which rows and blocks there are. */
const shapeOf = (lanes) =>
  JSON.stringify(
    lanes.map(({ track, name, items }) => [
      track,
      name,
      items.map(({ id, kind, editable }) => [id, kind, editable]),
    ]),
  );

const models = new Map(); // blocks to copy, by what they look like

function emptyBlock({ id, kind, editable }) {
  const look = `${kind} ${editable.includes('start')} ${editable.includes('duration')}`;
  if (!models.has(look))
    models.set(
      look,
      modelOf(kind, (key) => editable.includes(key)),
    );
  const block = models.get(look).cloneNode(true);
  block.dataset.id = id;
  return block;
}
function modelOf(kind, can) {
  const block = el('<div class="ti"><span class="ti-line1"><b></b></span></div>');
  block.classList.add(`kind-${kind}`);
  block.classList.toggle('fixed', !can('start'));
  if (can('duration')) {
    // An earlier start needs both.
    if (can('start')) block.append(el('<i class="ti-h l" data-side="left"></i>'));
    block.append(el('<i class="ti-h r" data-side="right"></i>'));
  }
  return block;
}

function emptyRow({ name, items }) {
  const row = el(`
    <div class="tl-row"><div class="hd"><i class="zz-dot"></i><span class="hd-name"></span></div>
      <div class="lane"><div class="time"></div></div></div>`);
  row.style.height = `${ROW}px`;
  row.querySelector('.zz-dot').classList.add(`kind-${dotOf(items[0])}`);
  putText(row.querySelector('.hd-name'), name);
  row.querySelector('.hd-name').title = name;
  return row;
}

/**
 * Draws them into `list`. `layer(el)` makes an element follow the time scale, and answers what ends that.
 *
 * Answers `rows` [{id, y, h, items}], and:
 * - `build()`: draws all; rows and blocks stay where they are the same;
 * - `paint(id)`: one block as it is now; `put(id, span)`: elsewhere for a moment;
 * - `scaled(pps)`: the scale is another; where no block has room for a name they become mere bars, since
 *   thousands of words are on the screen at once;
 * - `has(id)`; `mark(isOn)`: shows which blocks are picked.
 */
export function createBlocks(comp, list, layer) {
  let rows = [];
  let blocks = new Map(); // item id to element
  let shape = '';
  let layers = []; // functions that end the time layers of the rows

  function paint(id) {
    const block = blocks.get(id);
    const it = comp.byId.get(id);
    if (!block || !it) return;
    const name = nameOf(it);
    putAt(block, it.start, it.duration);
    putText(block.querySelector('b'), name);
    block.title = `${name}  ·  ${clock(it.start, 2)} to ${clock(it.start + it.duration, 2)}`;
    block.classList.toggle('on', comp.isSelected(id));
  }

  function build() {
    const lanes = comp.lanes();
    const now = shapeOf(lanes);
    if (now !== shape) {
      shape = now;
      layers.forEach((end) => end());
      rows = lanes.map(({ track, items }, i) => ({ id: track, y: i * ROW, h: ROW, items }));
      blocks = new Map(lanes.flatMap(({ items }) => items.map((it) => [it.id, emptyBlock(it)])));
      const els = lanes.map((lane) => {
        const row = emptyRow(lane);
        row.querySelector('.time').append(...lane.items.map(({ id }) => blocks.get(id)));
        return row;
      });
      list.replaceChildren(...els);
      layers = els.map((row) => layer(row.querySelector('.time')));
    }
    for (const id of blocks.keys()) paint(id);
  }

  return {
    get rows() {
      return rows;
    },
    build,
    paint,
    put(id, { start, duration }) {
      if (blocks.has(id)) putAt(blocks.get(id), start, duration);
    },
    scaled(pps) {
      const hasRoom = ({ id }) => comp.byId.get(id)?.duration * pps >= NAMED;
      [...list.children].forEach((row, i) => {
        row.classList.toggle('thin', !rows[i].items.some(hasRoom));
      });
    },
    has: (id) => blocks.has(id),
    mark(isOn) {
      for (const [id, block] of blocks) block.classList.toggle('on', isOn(id));
    },
  };
}
