// How large a text item is drawn, told without a page.
import { titleFontOf } from './fonts.js';
import { textEm } from './text-width.js';

const SIZES = new Map([
  ['plain', 0.085],
  ['hook', 0.095],
  ['banner', 0.07],
  ['lower-third', 0.045],
  ['quote', 0.075],
  ['label', 0.055],
]);

/** The font size of a text item in px; `U` is the short side of the frame. */
export const titleSize = (t, U) => Math.round(U * (SIZES.get(t.style) ?? 0.08) * (t.size || 1));

// The part of the frame's width that a text may take, and what its style adds around each line, in em.
const ROOM = { 'lower-third': 0.8, label: 1 };
const AROUND = { banner: [0.8, 0.24], label: [1, 0.29] };
const SIDE = { 'lower-third': 0.06, label: 0 };

// Of other fonts nothing is measured; most are narrower than this.
const FACES = new Map([
  ['playfair display', 'serif'],
  ['oswald', 'oswald'],
  ['archivo black', 'archivo'],
  ['league gothic', 'league'],
]);

/** The widths of a text's lines in em, when they break at `room` em; a plate behind them is as wide as that then. */
function lineWidths(text, em, room, hasPlate) {
  return text.split(/\r\n?|\n/).flatMap((line) => {
    const lines = [0];
    for (const word of line.trim().split(/\s+/)) {
      const longer = lines.at(-1) ? lines.at(-1) + em(` ${word}`) : em(word);
      if (longer <= room || !lines.at(-1)) lines[lines.length - 1] = longer;
      else lines.push(em(word));
    }
    return hasPlate && lines.length > 1 ? lines.map((width) => Math.max(width, room)) : lines;
  });
}

/** The box of a drawn text in px before its scale: {w, h, dx}, `dx` being its middle's way from the frame's. */
export function titleBox(t, { width, height }) {
  const font = titleFontOf(t);
  const fs = titleSize(t, Math.min(width, height));
  const face = FACES.get(font.family.toLowerCase()) ?? (font.weight < 600 ? 'sans4' : 'sans7');
  const words = t.style === 'label' ? String(t.text).toUpperCase() : String(t.text ?? '');
  const [sides, above] = AROUND[t.style] ?? [0, 0];
  const isBar = t.style === 'lower-third';
  const room = (ROOM[t.style] ?? 0.86) * width - (isBar ? 1.62 * fs : 0);
  const em = (text) => textEm(text, face, font.letterSpacing);
  const lines = lineWidths(words, em, room / fs - sides, sides > 0 || isBar);
  // A word that is too long makes the whole text smaller.
  const fit = Math.min(1, room / (fs * (Math.max(...lines) + sides)));
  const size = fs * fit;
  const w = size * (Math.max(...lines) + sides + (isBar ? 1.62 : 0));
  const h = size * (lines.length * (font.lineHeight + above) + (isBar ? 0.75 : 0));
  const side = (SIDE[t.style] ?? 0.07) * width + w / 2 - width / 2;
  const dx = { left: side, right: -side }[font.align] ?? 0;
  return { w, h, dx };
}
