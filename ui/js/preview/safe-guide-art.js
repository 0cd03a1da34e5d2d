// The drawings of the safe-area guides: plain shapes, no words.
import {
  META_COLOUR,
  META_REF,
  TIKTOK_PARTS,
  TIKTOK_REF,
  basicZone,
  metaBands,
} from './safe-guide-model.js';

const svg = ({ w, h }, body) =>
  `<svg class="pv-safe-art" viewBox="0 0 ${w} ${h}" preserveAspectRatio="none" aria-hidden="true">${body}</svg>`;

const bar = ({ x, y, w, h }, r = h / 2) =>
  `<rect x="${x}" y="${y}" width="${w}" height="${h}" rx="${r}"/>`;
const circle = (x, y, r, cls = '') => `<circle cx="${x}" cy="${y}" r="${r}" ${cls}/>`;
const HOLE = 'class="hole"';
const LINE = 'class="line"';

const STYLE = `<style>
  .pv-tt * { fill: #fff; stroke: rgba(0,0,0,.4); stroke-width: 2.5; paint-order: stroke; }
  .pv-tt .hole { fill: rgba(0,0,0,.38); stroke: none; }
  .pv-tt .line { fill: none; stroke: #fff; stroke-width: 6; stroke-linecap: round; }
</style>`;

// In boxes of 100 by 100.
const ICONS = {
  like: '<path d="M50 96C20 72 3 54 3 31 3 14 15 4 28 4c9 0 17 5 22 13 5-8 13-13 22-13 13 0 25 10 25 27 0 23-17 41-47 65z"/>',
  comment: `<path d="M50 4C23 4 3 21 3 43c0 23 20 39 45 39v15c24-9 49-29 49-54C97 21 77 4 50 4z"/>${[30, 50, 70].map((x) => circle(x, 44, 6, HOLE)).join('')}`,
  save: '<path d="M14 10c0-4 3-7 7-7h58c4 0 7 3 7 7v87L50 74 14 97z"/>',
  share: '<path d="M57 6l40 40-40 38V61C33 61 16 70 3 93 5 55 26 31 57 29z"/>',
};

function statusBar() {
  const signal = [0, 1, 2, 3].map((i) => {
    const h = 8 + 6 * i;
    return bar({ x: 725 + 12 * i, y: 70 - h, w: 8, h }, 2);
  });
  const wifi = `<path ${LINE} d="M787 62a24 24 0 0 1 34 0M795 70a13 13 0 0 1 18 0"/>${circle(804, 76, 4)}`;
  const battery = `<rect ${LINE} x="836" y="50" width="52" height="27" rx="8" style="stroke-width:3"/>`;
  return [
    bar({ x: 66, y: 50, w: 89, h: 30 }),
    ...signal,
    wifi,
    battery,
    bar({ x: 842, y: 56, w: 40, h: 15 }, 4),
    bar({ x: 890, y: 58, w: 4, h: 11 }, 2),
  ].join('');
}

/** A phone feed: top bar, buttons on the right, text at the bottom left. */
export function tiktokSvg() {
  const part = Object.fromEntries(TIKTOK_PARTS.map((entry) => [entry.id, entry]));
  const { tabs, search, avatar, disc } = part;
  const tab = ([from, to]) => bar({ x: from, y: tabs.y + 14, w: to - from, h: 30 });
  const tabBars = [
    [197, 323],
    [376, 535],
    [595, 725],
  ].map(tab);
  const glass = `<circle ${LINE} cx="${search.x + 25}" cy="${search.y + 25}" r="19"/><path ${LINE} d="M${search.x + 39} ${search.y + 39}L${search.x + 53} ${search.y + 53}"/>`;
  const [ax, ay] = [avatar.x + avatar.w / 2, avatar.y + avatar.h / 2];
  const person = `${circle(ax, ay, avatar.w / 2)}${circle(ax, ay - 14, 15, HOLE)}<path ${HOLE} d="M${ax - 28} ${ay + 34}a28 26 0 0 1 56 0 44 44 0 0 1-56 0z"/>`;
  const icons = Object.entries(ICONS).map(([id, shape]) => {
    const { x, y, w, h } = part[id];
    return `<g transform="translate(${x} ${y}) scale(${w / 100} ${h / 100})">${shape}</g>`;
  });
  const [dx, dy] = [disc.x + disc.w / 2, disc.y + disc.w / 2];
  const record = `${circle(dx, dy, disc.w / 2)}${circle(dx, dy, disc.w * 0.3, HOLE)}${circle(dx, dy, disc.w * 0.1)}`;
  const counts = ['like', 'comment', 'save', 'share'].map((id) => bar(part[`${id}-count`]));
  const texts = ['name', 'text', 'small'].map((id) => bar(part[id], 12));
  const shapes = [
    statusBar(),
    ...tabBars,
    bar(part['tab-underline'], 5),
    glass,
    person,
    ...icons,
    ...counts,
    record,
    ...texts,
  ];
  return svg(TIKTOK_REF, `${STYLE}<g class="pv-tt">${shapes.join('')}</g>`);
}

/** The bands at the top and the bottom that ads cover. */
export const metaSvg = () =>
  svg(
    META_REF,
    metaBands()
      .map(
        ({ x, y, w, h }) =>
          `<rect x="${x}" y="${y}" width="${w}" height="${h}" fill="${META_COLOUR}" fill-opacity="0.75"/>`,
      )
      .join(''),
  );

/** A box that stays clear, everything else shaded. */
export function basicSvg(box) {
  const [W, H] = [1080, 1920];
  const zone = basicZone(box);
  const [x, y, w, h] = [zone.x * W, zone.y * H, zone.w * W, zone.h * H].map(
    (v) => Math.round(v * 1000) / 1000,
  );
  return svg(
    { w: W, h: H },
    `<path fill="rgba(0,0,0,.35)" fill-rule="evenodd" d="M0 0H${W}V${H}H0zM${x} ${y}h${w}v${h}h${-w}z"/>
    <rect x="${x}" y="${y}" width="${w}" height="${h}" fill="none" stroke="#FFD84A" stroke-width="4" stroke-dasharray="18 12"/>`,
  );
}
