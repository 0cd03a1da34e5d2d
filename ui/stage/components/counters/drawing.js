// The markup of the counters' moving parts. The classes are those of the ready-made definitions; the
// data attributes tell what a part shows once it has settled.
import { html, num, wordOf } from '../../draw/markup.js';
import { fitSize, textWidth } from './count.js';
import { ICONS } from './icons.js';
import {
  barState,
  pictoState,
  reelState,
  ringState,
  rollState,
  rulerState,
  timerState,
} from './states.js';

const DIGIT = 0.62; // widths in letter sizes
const SIGN = 0.32;
const LINE = 1.1; // the height of a digit's window

// Twelve cells, so that a digit can turn past 9 and past 0.
const STRIP = html`${[...'901234567890'].join('\n')}`;

const css = (...rules) => rules.filter(Boolean).join(';');

/** One digit at place `p` of the strip; `gone` narrows it away, `hidden` keeps its room. */
function digit(C, { p, hidden = false, gone = 0 }) {
  const look = css(
    hidden && 'opacity:0',
    gone > 0 && `opacity:${num(1 - gone, 3)};width:${num(DIGIT * (1 - gone), 3)}em`,
  );
  const shown = ((Math.round(p) % 10) + 10) % 10;
  const moved = `transform:translateY(${num(-(p + 1) * LINE, 4)}em)`;
  return html`<span class="${C}col" data-d="${shown}" style="${look}"
    ><span class="${C}strip" style="${moved}">${STRIP}</span></span
  >`;
}

const sign = (C, { sign: text, gone = 0 }) => {
  const look = gone > 0 && `opacity:${num(1 - gone, 3)};width:${num(SIGN * (1 - gone), 3)}em`;
  return html`<span class="${C}sep" style="${look || ''}">${text}</span>`;
};

/** A row of digits with words around it, never wider than `room` px. */
function digitRow(C, slots, { text, size, room, before = '', after = '', of }) {
  const word = (words, of) => words && html`<span class="${C}word" ${wordOf(of)}>${words}</span>`;
  const width = slots.reduce((sum, slot) => sum + (slot.sign ? SIGN : DIGIT), 0);
  const fitted = fitSize(size, width + textWidth(before) + textWidth(after), room);
  return html`<div
    class="${C}row"
    data-v="${text}"
    ${wordOf(of)}
    style="font-size:${num(fitted)}px"
  >
    ${word(before, 'prefix')}${slots.map((slot) => (slot.sign ? sign(C, slot) : digit(C, slot)))}${word(after, 'suffix')}
  </div>`;
}

function timer({ v, C, lt, tm }) {
  const { text, slots, bar, from, to } = timerState(v, lt, tm);
  const f = num(100 * bar);
  const fill = `clip-path:inset(0 ${num(100 - 100 * bar)}% 0 0 round 999px)`;
  const ends = html`<div class="${C}ends">
    <span ${wordOf('from')}>${from}</span><span ${wordOf('to')}>${to}</span>
  </div>`;
  // The largest digits leave room for what stands above and below them.
  const others = [v.capTop, v.capBottom, v.bar && '-', v.bar && v.ends].filter(Boolean).length;
  const size = Math.min(v.size, (340 - 45 * others) / LINE);
  return {
    digits: digitRow(C, slots, { text, size, room: 680 }),
    bar: html`<div class="${C}track" data-bar="${num(bar, 4)}">
        <div class="${C}fill" style="${fill}"></div>
        <div class="${C}knob" style="left:${f}%"></div>
      </div>
      ${v.ends && ends}`,
  };
}

function roll({ v, C, lt, tm }) {
  const { text, minus, slots } = rollState(v, lt, tm);
  const before = (minus ? '\u2212' : '') + v.prefix;
  const words = { before, after: v.suffix };
  return { digits: digitRow(C, slots, { text, size: v.size, room: 760, ...words, of: 'value' }) };
}

function reel({ v, C, lt, tm }) {
  const { text, size, row, rows } = reelState(v, lt, tm);
  const of = v.preset === 'custom' ? 'list' : 'preset';
  const drawn = rows.map((one) => {
    const look = css(
      `top:${num((2 + one.d) * row)}px`,
      `height:${row}px;line-height:${row}px`,
      `font-size:${num(fitSize(size, textWidth(one.text), 640))}px`,
      `opacity:${num(one.opacity, 3)};transform:scale(${num(one.scale, 3)})`,
    );
    return html`<div class="${C}entry" ${wordOf(of)} style="${look}">${one.text}</div>`;
  });
  return {
    reel: html`<div class="${C}rows" data-v="${text}" style="height:${5 * row}px">${drawn}</div>`,
  };
}

const LABEL = 28; // px

function ruler({ v, C, lt, tm }) {
  const { value, text, ticks } = rulerState(v, lt, tm);
  const words = text + v.suffix;
  const size = fitSize(Math.min(v.size, 190), textWidth(words), 700);
  // Only as many numbers as have room beside each other.
  const widest = Math.max(...ticks.map(({ label }) => label.length)) * DIGIT * LABEL + 24;
  const every = v.major * Math.ceil(widest / (v.major * v.spacing));
  const drawn = ticks.map(({ t, x, long, label }) => {
    const at = num(x);
    const line = html`<path
      class="${C}${long ? 'long' : 'tick'}"
      d="M${at} 26V${long ? 72 : 52}"
    />`;
    const named = v.labels && long && t % every === 0;
    return [line, named && html`<text x="${at}" y="108" class="${C}label">${label}</text>`];
  });
  return {
    num: html`<div
      class="${C}number"
      data-v="${words}"
      ${wordOf('value')}
      style="font-size:${num(size)}px"
    >
      ${text}${v.suffix && html`<span ${wordOf('suffix')}>${v.suffix}</span>`}
    </div>`,
    ruler: html`<svg viewBox="-380 0 760 120" width="760" height="120" data-n="${num(value, 4)}">
      <g class="${C}ticks">${drawn}</g>
      <path class="${C}pointer" d="M-15 0H15L0 20z" />
      <path class="${C}needle" d="M0 14V80" />
    </svg>`,
  };
}

function picto({ v, C, lt, tm }) {
  const { text, cell, columns, rows, icons } = pictoState(v, lt, tm);
  const room = 400 - v.size * LINE;
  const side = Math.min(cell, room / rows);
  const { path, from, to } = ICONS[v.icon] ?? ICONS.person;
  const drawn = icons.map(({ fill, scale }, i) => {
    const place = css(
      `left:${num((i % columns) * side)}px;top:${num(Math.floor(i / columns) * side)}px`,
      `width:${num(side)}px;height:${num(side)}px`,
      `transform:scale(${num(0.86 * scale, 3)})`,
    );
    const cut = 100 - ((from + (to - from) * fill) / 24) * 100;
    const over = html`<svg viewBox="0 0 24 24" style="clip-path:inset(0 ${num(cut)}% 0 0)">
      <path class="${C}full" d="${path}" />
    </svg>`;
    return html`<div class="${C}icon" data-n="${num(fill, 4)}" style="${place}">
      <svg viewBox="0 0 24 24"><path class="${C}none" d="${path}" /></svg>${fill > 0 && over}
    </div>`;
  });
  const across = Math.min(columns, icons.length);
  const box = `width:${num(across * side)}px;height:${num(rows * side)}px`;
  return {
    num: html`<div
      class="${C}number"
      data-v="${text}"
      ${wordOf('value')}
      style="font-size:${num(v.size)}px"
    >
      ${text}
    </div>`,
    icons: html`<div class="${C}icons" style="${box}">${drawn}</div>`,
  };
}

/** A number with its unit, which stands smaller beside it. */
function measured(C, text, v, room) {
  const size = fitSize(v.size, textWidth(text) + 0.6 * textWidth(v.unit) + 0.1, room);
  return html`<div
    class="${C}number"
    data-v="${text + v.unit}"
    ${wordOf('value')}
    style="font-size:${num(size)}px"
  >
    ${text}${v.unit && html`<span class="${C}unit" ${wordOf('unit')}>${v.unit}</span>`}
  </div>`;
}

function bar({ v, C, lt, tm }) {
  const { text, fraction } = barState(v, lt, tm);
  const up = v.orientation === 'vertical';
  const rest = `${num(100 - 100 * fraction)}%`;
  const inset = up ? `${rest} 0 0 0` : `0 ${rest} 0 0`;
  const fill = `clip-path:inset(${inset} round ${num(v.round)}px)`;
  return {
    num: measured(C, text, v, up ? 400 : 680),
    bar: html`<div class="${C}track" data-bar="${num(fraction, 4)}">
      <div class="${C}fill" style="${fill}"></div>
    </div>`,
  };
}

function ring({ v, C, id, lt, tm }) {
  const { text, fraction, thickness, radius, length, ends, large } = ringState(v, lt, tm);
  const [[x1, y1], [x2, y2]] = ends.map((end) => end.map((n) => num(n, 3)));
  const d = `M${x1} ${y1}A${num(radius)} ${num(radius)} 0 ${large ? 1 : 0} 1 ${x2} ${y2}`;
  const cap = v.caps === 'flat' ? 'butt' : 'round';
  const line = (stroke, dash) =>
    html`<path
      d="${d}"
      fill="none"
      stroke="${stroke}"
      stroke-width="${num(thickness)}"
      stroke-linecap="${cap}"
      stroke-dasharray="${dash}"
    />`;
  const filled = `${num(fraction * length, 3)} ${num(length + 4, 3)}`;
  return {
    num: measured(C, text, v, 1.9 * (radius - thickness / 2)),
    ring: html`<svg viewBox="0 0 400 400" data-bar="${num(fraction, 4)}">
      <defs>
        <linearGradient id="${id}shade" x1="0" y1="1" x2="1" y2="0">
          <stop offset="0" stop-color="${v.accent}" />
          <stop offset="1" stop-color="${v.accent2}" />
        </linearGradient>
      </defs>
      ${line(v.track, 'none')}${fraction > 0.0005 && line(`url(#${id}shade)`, filled)}
    </svg>`,
  };
}

/**
 * Where a caption stands when it does not fit with letters of `size` px into its usual `room`: they get smaller
 * until the longest word does. `gap`: ems between them; `now`: less room.
 */
function captionIn(room, text, size, gap, now = room) {
  const wide = (word) => textWidth(word.toUpperCase()) + gap * word.length;
  const fitted = fitSize(size, Math.max(0, ...text.split(/\s+/).map(wide)), now);
  return fitted < size || now < room ? { room: now, size: fitted } : null;
}
bar.rooms = ({ label, orientation }) => ({
  label: captionIn(orientation === 'vertical' ? 400 : 720, label, 32, 0.14),
});
ring.rooms = (v) => {
  const { radius, thickness } = ringState(v, 0);
  const inside = 1.9 * (radius - thickness / 2);
  return { caption: captionIn(300, v.caption, 30, 0.06, Math.min(300, inside)) };
};

/** A counter stands still from the end of its count to its way out. */
function rest({ v, tm }) {
  const icons = 0.4 + (v.stagger ?? 0) * (v.count ?? 0);
  return [Math.max(v.delay + v.countTime, icons) + 0.01, v.exit ? tm.holdEnd - 0.01 : Infinity];
}

export const COUNTERS = { timer, roll, reel, ruler, picto, bar, ring };
for (const kind of Object.values(COUNTERS)) kind.rest = rest;
