// The markup of the frames: one drawing as large as the picture.
import { html, num, wordOf } from '../../draw/markup.js';
import { cameraState, corners, cornerState } from './states.js';

// White lines are seen on bright pictures too.
const SHADOW =
  'filter:drop-shadow(0 0 2px rgba(0,0,0,0.5)) drop-shadow(0 1px 6px rgba(0,0,0,0.45))';

const drawing = (W, H, more, inner) => {
  const [w, h] = [num(W), num(H)];
  return html`<svg
    viewBox="0 0 ${w} ${h}"
    width="${w}"
    height="${h}"
    data-s="${more}"
    style="${SHADOW}"
  >
    ${inner}
  </svg>`;
};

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
  const line = (d, width = weight, opacity = 1) =>
    html`<path class="${C}line" d="${d}" stroke-width="${num(width)}" opacity="${opacity}" />`;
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
    html`<text class="${C}${name}" x="${num(at)}" y="${num(i + 67)}" ${wordOf(of)}>${text}</text>`;
  return {
    frame: drawing(
      W,
      H,
      s.time,
      html`<g transform="${moved(s.shake)}">
        ${v.brackets && line(brackets(W, H, i, length))}
        ${v.grid && [line(frame, thin, 0.55), line(thirds.join(''), thin, 0.3)]}
        ${v.centre && line(cross(x, y, 18), thin + 1)} ${v.scale && line(scale, thin + 0.5, 0.85)}
        ${v.rec && [dot, word(pad + 38, v.recText, 'rec', 'recText')]}
        ${v.timecode && word(x, s.time, 'time')} ${v.battery && battery}
      </g>`,
    ),
  };
}

function corner({ v, C, lt, tm, W, H }) {
  const s = cornerState(v, lt, tm);
  const arms = s.length > 0.05 ? brackets(W, H, s.inset, s.length) : '';
  const middle = s.cross > 0.05 ? cross(W / 2, H / 2, s.cross) : '';
  const round = v.corner === 'round';
  return {
    frame: drawing(
      W,
      H,
      num(s.grown, 4),
      html`<path
        class="${C}line"
        d="${arms + middle}"
        transform="${moved(s.shake)}"
        stroke-width="${num(s.weight)}"
        stroke-linecap="${round ? 'round' : 'square'}"
        stroke-linejoin="${round ? 'round' : 'miter'}"
      />`,
    ),
  };
}

export const FRAMES = { camera, corner };
