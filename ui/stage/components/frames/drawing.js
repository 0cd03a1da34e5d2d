// The markup of the frames: one drawing as large as the picture.
import { html, num, wordOf } from '../../draw/markup.js';
import { cameraState, corners, cornerState } from './states.js';

const drawing = (W, H, more, inner) => {
  const [w, h] = [num(W), num(H)];
  return html`<svg viewBox="0 0 ${w} ${h}" width="${w}" height="${h}" data-s="${more}">
    ${inner}
  </svg>`;
};

// How many px wider than its lines each layer of a shadow is, and how dark.
const SHADOW = [
  [9, 0.06],
  [6, 0.1],
  [3, 0.18],
];

/**
 * Lines and words on a soft shadow, so that white ones are seen on bright pictures. `draw(wider)` draws
 * them. A filter of the browser's would take as long as all the rest of the film's picture.
 */
const shaded = (C, draw) => [
  SHADOW.map(([wider, dark]) => {
    const black = `rgba(0,0,0,${dark})`;
    const look = `--${C}ink:${black};--${C}recc:${black};stroke:${black};stroke-width:${wider}`;
    return html`<g style="${look}" stroke-linejoin="round">${draw(wider)}</g>`;
  }),
  draw(0),
];

const moved = ({ x, y }) => `translate(${num(x)} ${num(y)})`;

/** The brackets as one path; `length` is that of an arm. */
const brackets = (W, H, inset, length) =>
  corners(W, H, inset)
    .map(([x, y, dx, dy]) => {
      const [ax, ay] = [num(x + dx * length), num(y + dy * length)];
      return `M${ax} ${num(y)}L${num(x)} ${num(y)}L${num(x)} ${ay}`;
    })
    .join('');

const cross = (x, y, arm) => {
  const [l, r, t, b] = [x - arm, x + arm, y - arm, y + arm].map((n) => num(n));
  return `M${l} ${num(y)}H${r}M${num(x)} ${t}V${b}`;
};

function camera({ v, C, lt, W, H }) {
  const s = cameraState(v, lt, W, H);
  const { inset: i, weight, length } = s;
  const [x, y] = [W / 2, H / 2];
  const pad = i + 44; // words and battery stand inside the brackets
  const thin = Math.max(1.5, weight / 2);

  const g = s.grid / 2;
  const thirds = [-g / 3, g / 3].map(
    (n) => `M${num(x + n)} ${num(y - g)}V${num(y + g)}M${num(x - g)} ${num(y + n)}H${num(x + g)}`,
  );
  const frame = `M${num(x - g)} ${num(y - g)}H${num(x + g)}V${num(y + g)}H${num(x - g)}z`;
  const scale = Array.from({ length: 21 }, (_, n) => {
    const tall = n % 5 === 0 ? 30 : 16;
    return `M${num(x + (n - 10) * s.tick)} ${num(H - i)}v${-tall}`;
  }).join('');
  const bx = W - pad - 62;
  const by = i + 40;
  const draw = (wider) => {
    const line = (d, width = weight, opacity = 1) =>
      html`<path
        class="${C}line"
        d="${d}"
        stroke-width="${num(width + wider)}"
        opacity="${opacity}"
      />`;
    const battery = html`<g data-n="${num(s.level)}">
      ${line(`M${num(bx)} ${num(by)}h54v28h-54zM${num(bx + 59)} ${num(by + 8)}v12`, 4)}
      <path
        class="${C}solid"
        d="M${num(bx + 4)} ${num(by + 4)}h${num(s.charge)}v20h-${num(s.charge)}z"
      />
    </g>`;
    const dot = html`<circle
      class="${C}dot"
      cx="${num(pad + 12)}"
      cy="${num(i + 54)}"
      r="12"
      opacity="${s.lit ? 1 : 0}"
    />`;
    const word = (at, text, name, of) =>
      html`<text class="${C}${name}" x="${num(at)}" y="${num(i + 67)}" ${wordOf(!wider && of)}
        >${text}</text
      >`;
    return html` ${v.brackets && line(brackets(W, H, i, length))}
    ${v.grid && [line(frame, thin, 0.55), line(thirds.join(''), thin, 0.3)]}
    ${v.centre && line(cross(x, y, 18), thin + 1)} ${v.scale && line(scale, thin + 0.5, 0.85)}
    ${v.rec && [dot, word(pad + 38, v.recText, 'rec', 'recText')]}
    ${v.timecode && word(x, s.time, 'time')} ${v.battery && battery}`;
  };
  const picture = html`<g transform="${moved(s.shake)}">${shaded(C, draw)}</g>`;
  return { frame: drawing(W, H, s.time, picture) };
}

function corner({ v, C, lt, tm, W, H }) {
  const s = cornerState(v, lt, tm);
  const arms = s.length > 0.05 ? brackets(W, H, s.inset, s.length) : '';
  const middle = s.cross > 0.05 ? cross(W / 2, H / 2, s.cross) : '';
  const round = v.corner === 'round';
  const draw = (wider) =>
    html`<path
      class="${C}line"
      d="${arms + middle}"
      transform="${moved(s.shake)}"
      stroke-width="${num(s.weight + wider)}"
      stroke-linecap="${round ? 'round' : 'square'}"
      stroke-linejoin="${round ? 'round' : 'miter'}"
    />`;
  return { frame: drawing(W, H, num(s.grown, 4), shaded(C, draw)) };
}

export const FRAMES = { camera, corner };
