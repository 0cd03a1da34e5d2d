// What the bars above timelines have in common.
import { ic } from '../../icons/icons.js';
import { el } from '../dom.js';
import { scaleOf, sliderOf } from './view.js';

export function iconButton(icon, tip, run, size = 16) {
  const button = el(`<button class="ib sm" type="button">${ic(icon, size)}</button>`);
  button.title = tip;
  button.setAttribute('aria-label', tip);
  button.addEventListener('click', () => run(button));
  return button;
}

/** The buttons and the slider of the zoom: {els, draw()}; `tips` are {out, in, fit}. */
export function createZoom(view, tips) {
  const slider = el(
    '<input class="rng tl-zoom" type="range" min="0" max="1000" aria-label="Zoom" />',
  );
  slider.addEventListener('input', () => view.setPps(scaleOf(Number(slider.value))));
  const fit = el('<button class="btn sm ghost" type="button">Fit</button>');
  fit.title = tips.fit;
  fit.addEventListener('click', () => view.fit());
  return {
    els: [
      iconButton('zoom-out', tips.out, () => view.zoomOut()),
      slider,
      iconButton('zoom-in', tips.in, () => view.zoomIn()),
      fit,
    ],
    draw() {
      const place = sliderOf(view.pps);
      slider.value = place;
      slider.style.setProperty('--p', `${place / 10}%`);
    },
  };
}
