// The timeline panel: a row for every layer of the open sequence, drawn to scale.
import { clamp, el, raf } from '../dom.js';
import { startDrag } from '../drag.js';
import { listFor, TYPE_LIST } from '../adv.js';
import { M } from '../stage-api.js';

const LEFT = 96; // px of the layer headers

export function createTimeline(S, root, ctx, { variant = 'editing' } = {}) {
  const box = el(`
    <div class="tl tl-${variant === 'simple' ? 'simple' : 'editing'}">
      <div class="tl-scroll"><div class="tl-ruler"></div><div class="tl-rows"></div><i class="tl-head"></i></div>
    </div>`);
  root.append(box);
  const scroller = box.querySelector('.tl-scroll');
  const rows = box.querySelector('.tl-rows');
  const head = box.querySelector('.tl-head');
  const items = new Map(); // element to {type, id}
  let pps = ctx.ui.pps || 40;

  const px = (t) => `${t * pps}px`;
  function itemBox(type, item, start, length) {
    const node = el('<div class="tl-item"></div>');
    node.classList.toggle('on', S.isSelected(type, item.id));
    node.style.left = `${LEFT + start * pps}px`;
    node.style.width = px(length);
    node.textContent = item.text || S.media(item.media)?.name || '';
    items.set(node, { type, id: item.id });
    return node;
  }
  const paint = raf(() => {
    items.clear();
    const layout = S.layout;
    rows.replaceChildren(
      ...S.project.tracks.map((track) => {
        const row = el('<div class="tl-row"><span class="tl-name"></span></div>');
        row.firstChild.textContent = M.trackLabel(track);
        if (track.main && track.kind === 'video') {
          row.append(...layout.clips.map((c) => itemBox('clip', c.clip, c.start, c.end - c.start)));
        }
        for (const type of TYPE_LIST.slice(1)) {
          for (const item of listFor(S.project, type)) {
            if (item.track === track.id) row.append(itemBox(type, item, item.start, item.duration));
          }
        }
        return row;
      }),
    );
    rows.style.width = `${LEFT + layout.duration * pps + 200}px`;
    head.style.left = `${LEFT + S.time * pps}px`;
  });

  box.addEventListener('pointerdown', (event) => {
    const thing = items.get(event.target);
    if (thing) return S.selectWithGroup(thing.type, thing.id);
    const seek = ({ x }) =>
      S.seek((x - scroller.getBoundingClientRect().left + scroller.scrollLeft - LEFT) / pps);
    if (event.target.closest('.tl-ruler')) {
      startDrag(event, { move: seek, click: seek }, { threshold: 0 });
    } else S.clearSelection();
  });
  const zoom = (by) => {
    pps = ctx.ui.pps = clamp(pps * by, 2, 240);
    paint();
  };
  const ends = [S.subscribe(paint), S.on('time', paint)];
  paint();
  return {
    fit() {
      pps = S.duration < 0.5 ? 40 : clamp((scroller.clientWidth - LEFT - 28) / S.duration, 2, 240);
      paint();
    },
    zoomIn: () => zoom(1.35),
    zoomOut: () => zoom(1 / 1.35),
    setTool() {},
    destroy: () => ends.forEach((end) => end()),
  };
}
