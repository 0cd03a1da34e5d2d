// The guide lines over the picture: pulled out of a ruler, moved, and thrown away outside or by a double-click.
import { el } from '../dom.js';
import { startDrag } from '../drag.js';

/**
 * Draws into `layer`. `env`: geom() and inArea(event) of the view, redraw(), which calls `place` in the next
 * frame, readout(text), and onGuides(list), which follows each change.
 *
 * Answers {place(geometry), rebuild(), pull(event, axis), press(event), remove(event), centre(), thirds(),
 * clear(), count()}; `press` and `remove` are for a press and a double-click on the layer.
 */
export function createGuideLines(S, layer, { geom, inArea, redraw, readout, onGuides }) {
  const lines = new Map(); // element to its place in the list of guides

  const guides = () => {
    const list = S.root.view?.guides;
    return Array.isArray(list) ? list.filter((guide) => Number.isFinite(guide?.pos)) : [];
  };

  function save(list) {
    S.root.view = { ...S.root.view, guides: list };
    S.touch();
    rebuild();
    onGuides?.(list);
  }

  function rebuild() {
    lines.clear();
    layer.replaceChildren(
      ...guides().map((guide, i) => {
        const line = el('<i class="cv-guide"></i>');
        line.classList.add(guide.axis === 'x' ? 'x' : 'y');
        lines.set(line, i);
        return line;
      }),
    );
    redraw();
  }

  const put = (line, { axis, pos }, g) =>
    (line.style.transform =
      axis === 'x' ? `translateX(${g.left + pos * g.k}px)` : `translateY(${g.top + pos * g.k}px)`);

  /** Drags the guide at `index`, or a new one out of a ruler. */
  function pull(event, axis, index = -1) {
    event.preventDefault();
    event.stopPropagation();
    const fresh = index < 0;
    const line = fresh
      ? el(`<i class="cv-guide ${axis}"></i>`)
      : [...lines].find(([, i]) => i === index)[0];
    if (fresh) layer.append(line);
    let pos = 0;
    let outside = true;
    let moved = false;
    startDrag(
      event,
      {
        start: () => void (moved = true),
        move(at) {
          const g = geom();
          const { x, y } = inArea({ clientX: at.x, clientY: at.y });
          pos = Math.round(axis === 'x' ? (x - g.left) / g.k : (y - g.top) / g.k);
          outside = x < 0 || y < 0 || x > g.aw || y > g.ah;
          line.classList.toggle('out', outside);
          put(line, { axis, pos }, g);
          readout?.(`${axis} ${pos}`);
        },
        drop() {
          const list = guides().map((guide) => ({ ...guide }));
          if (outside && fresh) return;
          if (outside) list.splice(index, 1);
          else if (fresh) list.push({ axis, pos });
          else list[index] = { axis, pos };
          save(list);
        },
        finish() {
          readout?.('');
          // A click leaves the line in the page: the second one of a double-click looks for it.
          if (moved || fresh) rebuild();
        },
      },
      { threshold: 2, cursor: axis === 'x' ? 'ew-resize' : 'ns-resize' },
    );
  }

  /** Adds lines at shares of the picture, unless they are there. */
  function add(shares) {
    const { width, height } = S.project.canvas;
    const list = [...guides()];
    const before = list.length;
    for (const share of shares) {
      for (const [axis, size] of [
        ['x', width],
        ['y', height],
      ]) {
        const pos = Math.round(size * share);
        if (!list.some((guide) => guide.axis === axis && guide.pos === pos))
          list.push({ axis, pos });
      }
    }
    if (list.length > before) save(list);
  }

  return {
    place(g) {
      const list = guides();
      for (const [line, i] of lines) if (list[i]) put(line, list[i], g);
    },
    rebuild,
    pull,
    press(event) {
      const index = lines.get(event.target);
      if (index !== undefined) pull(event, guides()[index].axis === 'x' ? 'x' : 'y', index);
    },
    remove(event) {
      const index = lines.get(event.target);
      if (index !== undefined) save(guides().toSpliced(index, 1));
    },
    centre: () => add([1 / 2]),
    thirds: () => add([1 / 3, 2 / 3]),
    clear: () => guides().length && save([]),
    count: () => guides().length,
  };
}
