// Underlines and strikethroughs of text items: bars that follow the words, whole also where the
// letters below them come in one by one.
import { putStyle } from './clock.js';
import { num } from './markup.js';
import { colorAt, softShadows } from './title-fx.js';

/** The words of a line box by the row that they wrapped onto. */
function rowsOf(words) {
  const rows = [];
  for (const el of words) {
    const { offsetTop: top, offsetHeight: height } = el;
    const row = rows.at(-1);
    if (row && Math.abs(top - row.top) < height / 2) row.words.push(el);
    else rows.push({ top, words: [el] });
  }
  return rows;
}

function baselineOf(word) {
  const probe = word.ownerDocument.createElement('span');
  probe.style.cssText = 'display:inline-block;width:0;height:0;vertical-align:baseline;';
  word.prepend(probe);
  const y = probe.offsetTop + probe.offsetHeight;
  probe.remove();
  return y;
}

function addBar(box, { left, top, width, height, z, shadow }) {
  const el = box.ownerDocument.createElement('span');
  el.className = 'ovr-tbar';
  const place = { left, top, width, height };
  for (const side in place) el.style[side] = `${num(place[side])}px`;
  el.style.zIndex = z;
  if (shadow) el.style.boxShadow = shadow;
  box.append(el);
  return el;
}

const unitX = (el, box) => {
  let x = el.offsetLeft;
  for (let up = el.offsetParent; up && up !== box; up = up.offsetParent) x += up.offsetLeft;
  return x;
};

/**
 * Adds the bars of a title. `boxes` are its line boxes [{el, words}]. Answers `paint(units)`, which
 * draws them for the units [{el, alpha, dx, dy}] that move at the moment, or whole without any.
 */
export function addBars(boxes, { font, fx, fs, color, style }) {
  const thick = Math.max(1, Math.round(fs * (font.bold ? 0.075 : 0.055)));
  const shadows = softShadows(fx);
  if (fx?.outline?.width > 0)
    shadows.unshift(`0 0 0 ${num(fx.outline.width, 4)}em ${fx.outline.color}`);
  const shadow = shadows.join(', ');
  const bars = [];
  for (const { el: box, words } of boxes) {
    for (const row of rowsOf(words)) {
      const baseline = baselineOf(row.words[0]);
      const left = Math.min(...row.words.map((word) => word.offsetLeft));
      const right = Math.max(...row.words.map((word) => word.offsetLeft + word.offsetWidth));
      const width = Math.max(0, right - left - font.letterSpacing * fs);
      const tops = [];
      if (font.underline) tops.push([baseline + Math.round(0.11 * fs), -1]);
      const middle = style === 'label' ? 0.35 : 0.27;
      if (font.strike) tops.push([baseline + Math.round(-fs * middle - thick / 2), 1]);
      for (const [top, z] of tops) {
        const place = { left, top, width, height: thick };
        const under = shadow ? addBar(box, { ...place, z: -1, shadow }) : null;
        bars.push({ el: addBar(box, { ...place, z }), under, box, row, left, width });
      }
    }
  }

  function paintBar(bar, units) {
    const own = units.filter(({ el }) => bar.row.words.some((word) => word.contains(el)));
    if (!own.length) {
      putStyle(bar.el, { background: color, transform: '' });
      if (bar.under) putStyle(bar.under, { opacity: '', transform: '' });
      return;
    }
    let total = 0;
    let seen = 0;
    let dx = 0;
    let dy = 0;
    for (const unit of own) {
      const w = unit.el.offsetWidth;
      total += w;
      seen += w * unit.alpha;
      dx += w * unit.alpha * unit.dx;
      dy += w * unit.alpha * unit.dy;
    }
    const alphas = own.map(({ alpha }) => alpha);
    const even = Math.max(...alphas) - Math.min(...alphas) <= 0.002;
    const stops = own
      .map(({ el, alpha }) => [unitX(el, bar.box) + el.offsetWidth / 2 - bar.left, alpha])
      .sort((a, b) => a[0] - b[0])
      .map(([x, alpha]) => `${colorAt(color, alpha)} ${num((x / (bar.width || 1)) * 100)}%`);
    const background = even
      ? colorAt(color, alphas[0])
      : `linear-gradient(to right, ${stops.join(', ')})`;
    const moved = seen > 0 && Math.hypot(dx, dy) / seen > 0.01;
    const transform = moved ? `translate(${num(dx / seen)}px, ${num(dy / seen)}px)` : '';
    putStyle(bar.el, { background, transform });
    if (bar.under) putStyle(bar.under, { opacity: num((seen / (total || 1)) ** 2, 3), transform });
  }

  return (units) => bars.forEach((bar) => paintBar(bar, units));
}
