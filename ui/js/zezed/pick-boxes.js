// What the hands draw over the picture: frames around things, lines of snapping, a box, a hint.
import { el, textEl } from '../dom.js';
import { pictureDist, toLayer, unionRect } from './zezed-pick.js';

const LEAST = 6; // px of a frame
const HINT = 4200; // ms

/** A box of the layer that is never too small to be seen. */
function framed({ l, t, w, h }) {
  const [width, height] = [Math.max(LEAST, w), Math.max(LEAST, h)];
  return { l: l - (width - w) / 2, t: t - (height - h) / 2, w: width, h: height };
}
function put(node, { l, t, w, h }) {
  node.style.transform = `translate(${l}px, ${t}px)`;
  node.style.width = `${w}px`;
  node.style.height = `${h}px`;
}

/** Draws into `over`; every function takes boxes of the picture and the map to the layer. */
export function createBoxes(over) {
  const root = el(`
    <div class="zz-boxes" aria-hidden="true">
      <i class="zz-hover" hidden></i>
      <div class="zz-ones"></div>
      <div class="zz-picked" hidden><span></span></div>
      <div class="zz-lines"></div>
      <i class="zz-marquee" hidden></i>
    </div>`);
  const part = (name) => root.querySelector(`.zz-${name}`);
  const hintBox = el('<div class="ch-hint" role="status" hidden></div>');
  over.append(root, hintBox);
  let timer = 0;

  const each = (host, rects, map) =>
    host.replaceChildren(
      ...rects.map((rect) => {
        const one = el('<i class="zz-one"></i>');
        put(one, framed(toLayer(map, rect)));
        return one;
      }),
    );

  return {
    /** The frame of the picks: `dashed` when some of them cannot be seen now, `name` on its tag. */
    picked(rects, map, { dashed, name }) {
      const all = map && unionRect(rects);
      part('picked').hidden = !all;
      if (!all) return part('ones').replaceChildren();
      const box = framed(toLayer(map, all));
      put(part('picked'), box);
      part('picked').classList.toggle('dashed', dashed);
      part('picked').classList.toggle('low', box.t < 22);
      part('picked').firstElementChild.textContent = name;
      each(part('ones'), rects.length > 1 ? rects : [], map);
    },
    /** The things that a box takes while it grows. */
    taken: (rects, map) => each(part('ones'), rects, map),
    hover(rect, map, dim = false) {
      part('hover').hidden = !rect;
      if (!rect) return;
      put(part('hover'), framed(toLayer(map, rect)));
      part('hover').classList.toggle('dim', dim);
    },
    marquee(rect, map) {
      part('marquee').hidden = !rect;
      if (rect) put(part('marquee'), toLayer(map, rect));
    },
    /** Lines of snapping [{axis, at}] through the whole picture. */
    guides(guides, map, canvas) {
      const thin = map ? pictureDist(map, 1) : 0;
      part('lines').replaceChildren(
        ...guides.map(({ axis, at }) => {
          const line = el('<i></i>');
          const across = { l: at, t: 0, w: thin, h: canvas.height };
          const along = { l: 0, t: at, w: canvas.width, h: thin };
          put(line, toLayer(map, axis === 'x' ? across : along));
          return line;
        }),
      );
    },
    /** A sentence under the picture for a moment; an empty one takes it away. */
    hint(text) {
      clearTimeout(timer);
      hintBox.hidden = !text;
      hintBox.replaceChildren(textEl('span', text));
      if (text) timer = setTimeout(() => (hintBox.hidden = true), HINT);
    },
    destroy() {
      clearTimeout(timer);
      root.remove();
      hintBox.remove();
    },
  };
}
