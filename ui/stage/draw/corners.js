// Dark or bright corners over a picture, as numbers: an ellipse around [x, y] with the radii [rx, ry], all in
// parts of the box, `light` or dark, whose `stops` tell how much it covers at parts of its radius.
import { num } from './markup.js';

/** The middle of a picture, with an ellipse that reaches its corners. */
export const TO_THE_CORNERS = { x: 0.5, y: 0.5, rx: Math.SQRT1_2, ry: Math.SQRT1_2 };

const percent = (v) => `${num(v * 100, 4)}%`;

/** Corners as an element that fills its box. `attrs` and `style` are finished markup. */
export function cornersLayer({ x, y, rx, ry, light, stops }, { attrs = '', style = '' } = {}) {
  const colour = light ? '255,255,255' : '0,0,0';
  const steps = stops.map(([at, cover]) => `rgba(${colour},${num(cover, 4)}) ${percent(at)}`);
  const shape = `ellipse ${percent(rx)} ${percent(ry)} at ${percent(x)} ${percent(y)}`;
  return `<i class="ovrf-l"${attrs} style="background:radial-gradient(${shape},${steps.join(',')});${style}"></i>`;
}
