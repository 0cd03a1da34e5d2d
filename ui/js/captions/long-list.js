// A list of thousands of lines of which only those near the view stand in the page.

const BLOCK = 20; // lines that come and go together
const HEIGHT = 24; // px of a line that was never drawn
const AHEAD = '300px 0px';

/**
 * Lines are records with an `id`. `keyOf(line)` tells all that a line shows, `draw(line)` answers its
 * element, and `changed()` is called after elements came or went by scrolling.
 */
export function createLongList(host, { keyOf, draw, changed }) {
  const blocks = []; // {element, lines, drawn: line id to {key, element}, or null out of view}

  /** Only lines that changed are drawn again, so that the others keep the focus. */
  function fill(block) {
    const { element } = block;
    const before = block.drawn;
    block.drawn = new Map(
      block.lines.map((line) => {
        const key = keyOf(line);
        const known = before?.get(line.id);
        return [line.id, known?.key === key ? known : { key, element: draw(line) }];
      }),
    );
    const wanted = [...block.drawn.values()].map((entry) => entry.element);
    const stay = new Set(wanted);
    for (const child of [...element.children]) if (!stay.has(child)) child.remove();
    wanted.forEach((child, i) => {
      if (element.children[i] !== child) element.insertBefore(child, element.children[i] ?? null);
    });
    element.style.height = '';
  }

  function empty(block) {
    const { element } = block;
    if (!block.drawn || element.contains(document.activeElement)) return;
    element.style.height = `${element.offsetHeight}px`;
    element.replaceChildren();
    block.drawn = null;
  }

  const watcher = new IntersectionObserver(
    (entries) => {
      for (const { target, isIntersecting } of entries) {
        const block = blocks.find(({ element }) => element === target);
        if (!block) continue;
        if (!isIntersecting) empty(block);
        else if (!block.drawn) fill(block);
      }
      changed();
    },
    { root: host, rootMargin: AHEAD },
  );

  return {
    set(lines) {
      const count = Math.ceil(lines.length / BLOCK);
      while (blocks.length < count) {
        const element = document.createElement('div');
        blocks.push({ element, lines: [], drawn: blocks.length ? null : new Map() });
        host.append(element);
        watcher.observe(element);
      }
      for (const { element } of blocks.splice(count)) {
        watcher.unobserve(element);
        element.remove();
      }
      blocks.forEach((block, i) => {
        const had = block.lines.length;
        block.lines = lines.slice(i * BLOCK, (i + 1) * BLOCK);
        if (block.drawn) fill(block);
        else if (block.lines.length !== had)
          block.element.style.height = `${block.lines.length * HEIGHT}px`;
      });
    },
    /** Draws the line for which `test(line)` holds, wherever it is. */
    reveal(test) {
      const block = blocks.find(({ lines }) => lines.some(test));
      if (!block || block.drawn) return;
      fill(block);
      changed();
    },
    destroy: () => watcher.disconnect(),
  };
}
