// Film strips and waveforms in the boxes, drawn only where they can be seen. They are elements and no canvases:
// browsers paint each canvas, and all that lies over it, apart from everything else, at every change.
import { speedOf } from '../adv.js';
import { afterFrame, putHidden } from '../dom.js';
import { M } from '../stage-api.js';
import { loudest } from './footage.js';

const BORDER = 5; // px of a row that its boxes leave free
const LEAST = 22; // px of a row that has strips
const NARROWEST = 8; // px of a frame
const WAVE = 100; // px; a sound is drawn in pieces of this width
const BAR = 2;
const GAP = 0.6;
const DEPTH_MAX = 4;
const TIME = 4; // ms after which no further strip is begun

/** The file and its second that a sequence shows at `t`: the front overlay, else the main clip. */
function shownIn(root, nestId, t, depth = 0) {
  const nest = root.nests && Object.hasOwn(root.nests, nestId) ? root.nests[nestId] : null;
  if (!nest || depth > DEPTH_MAX) return null;
  const over = (nest.overlays ?? []).find((o) => t >= o.start && t < o.start + o.duration);
  const main = over ? null : M.layout({ ...nest }).clips.find((c) => t >= c.start && t < c.end);
  const item = over ?? main?.clip;
  if (!item) return null;
  const at = (item.in ?? 0) + (t - (over ? over.start : main.start)) * speedOf(item);
  return item.nest ? shownIn(root, item.nest, at, depth + 1) : { media: item.media, at };
}

/** The second of the file `t` seconds after the start of a box. */
const sourceAt = ({ strip, start, end }, t) =>
  strip.in + (strip.back ? end - start - t : t) * strip.speed;

/** How wide the pieces of a strip are, in whole px, or 0 while nothing is known of it. */
function pieceOf({ strip }, height, { footage, root }) {
  if (strip.kind === 'wave') return footage.wave(strip.media) ? WAVE : 0;
  const first = strip.kind === 'nest' ? shownIn(root, strip.nest, strip.in) : strip;
  const film = first?.media && footage.strip(first.media);
  return film ? Math.max(NARROWEST, Math.round((height * film.width) / film.height)) : 0;
}

/** The bars of a sound between two places, in px from the start of the box, as an SVG. */
function waveSvg(box, [from, to], { pps, height, footage }) {
  const wave = footage.wave(box.strip.media);
  let path = '';
  for (let x = from; x < to; x += BAR) {
    const [a, b] = [sourceAt(box, x / pps), sourceAt(box, (x + BAR) / pps)];
    const h = Math.max(0.5, loudest(wave, Math.min(a, b), Math.max(a, b)) * (height - 4));
    const [top, tall] = [(height - h) / 2, h].map((px) => px.toFixed(2));
    path += `M${x - from} ${top}h${BAR - GAP}v${tall}h${GAP - BAR}z`;
  }
  return `<svg viewBox="0 0 ${to - from} ${height}" preserveAspectRatio="none"><path d="${path}"/></svg>`;
}

/** Shows in `node` the frame that stands in the middle of a piece. */
function putFrame(node, box, middle, { piece, height, footage, root }) {
  const { strip } = box;
  const at = sourceAt(box, middle);
  const shown = strip.kind === 'nest' ? shownIn(root, strip.nest, at) : { media: strip.media, at };
  const film = shown?.media && footage.strip(shown.media);
  const { style } = node;
  if (!film) {
    style.background = 'none';
    return;
  }
  const { count, step, width, image } = film;
  const n = Math.max(0, Math.min(count - 1, Math.floor(shown.at / step)));
  const place = count > 1 ? (n / (count - 1)) * 100 : 0;
  style.background = `url("${image.src}") ${place}% 0 / ${count * 100}% 100%`;
  style.width = `${Math.min(1, (height * width) / film.height / piece) * 100}%`;
}

/** `tl` gives S and view; `boxes()` are the records of the boxes in the page, as lanes.js keeps them. */
export function createStrips(tl, footage, boxes) {
  const { S, view } = tl;
  let resting = true;
  let range = { from: 0, to: 0 };

  /** Draws the strip of a box as far as it is on show. */
  function paint(entry) {
    const { data, inside } = entry;
    if (!inside) return;
    const { strip } = data;
    const { pps } = view;
    const length = data.end - data.start;
    const from = Math.max(0, range.from - data.start);
    const to = Math.min(length, range.to - data.start);
    const shown = !!strip && entry.height >= LEAST && (to - from) * pps > 6;
    putHidden(inside.strip, !shown);
    if (!shown) return;
    // While zooming it is stretched with its box; it is drawn anew when that rests.
    if (!resting && entry.part) return;
    const height = entry.height - BORDER;
    const of = [strip.media ?? strip.nest, strip.in, strip.speed, strip.back && length];
    of.push(pps, height, footage.version);
    const { part } = entry;
    const drawn = part?.of.every((value, i) => value === of[i]);
    if (drawn && part.left <= from * pps && part.left + part.width >= to * pps) {
      if (part.stretched) place(entry);
      return;
    }

    const made = { pps, height, footage, root: S.root };
    const piece = pieceOf(data, height, made);
    // Pieces begin at the start of the box, so that they stand still while the view scrolls.
    const first = piece && Math.floor((from * pps) / piece);
    const last = piece && Math.ceil((to * pps) / piece);
    entry.part = { of, pps, left: first * piece, width: (last - first) * piece };
    place(entry);
    const node = inside.strip;
    if (strip.kind === 'wave') {
      node.innerHTML = piece ? waveSvg(data, [first * piece, last * piece], made) : '';
      return;
    }
    while (node.childElementCount > last - first) node.lastElementChild.remove();
    while (node.childElementCount < last - first) node.append(document.createElement('i'));
    // The middle of the last piece may lie behind the end of the box.
    const end = data.end - data.start - 0.001;
    [...node.children].forEach((one, i) => {
      const middle = Math.min(end, ((first + i + 0.5) * piece) / pps);
      putFrame(one, data, middle, { ...made, piece });
    });
  }

  /** In px, which stay whole while the box changes; while zooming in parts of the box. */
  function place({ inside, data, part }) {
    const { style } = inside.strip;
    part.stretched = !resting;
    const whole = (data.end - data.start) * part.pps;
    const [left, width] = [part.left, part.width].map((px) =>
      resting ? `${px}px` : `${(px / whole) * 100}%`,
    );
    style.left = left;
    style.width = width;
  }

  /** Draws the strips as far as there is time for them in one go, and the others after the next frame. */
  function draw() {
    const end = performance.now() + TIME;
    for (const entry of boxes()) {
      if (performance.now() > end) return later();
      paint(entry);
    }
  }
  const later = afterFrame(draw);

  return {
    /** Draws what lies in `part` {from, to} of the film; `now`, or after the next frame. */
    draw(part, now) {
      range = part;
      if (now) draw();
      else later();
    },
    /** Until `rested()`, strips are only stretched. */
    zooming() {
      if (!resting) return;
      resting = false;
      for (const entry of boxes()) if (entry.inside && entry.part) place(entry);
    },
    rested: () => (resting = true),
  };
}
