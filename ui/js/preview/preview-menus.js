// The menus and the zoom box of the player panel.
import { $, el } from '../dom.js';
import { openMenu, openPopover } from '../ui.js';
import { rulersItem } from './rulers.js';

const openGuides = (anchor, view, above) =>
  openMenu(
    anchor,
    [
      rulersItem(),
      { sep: true },
      { label: 'Centre lines', run: view.centreLines },
      { label: 'Thirds', run: view.thirds },
      { label: 'Clear all guides', disabled: !view.guideCount(), run: view.clearGuides },
      { sep: true },
      { label: 'Drag from a ruler to add a guide', disabled: true },
    ],
    { above },
  );

/** What the tools of the view do, by the names of their buttons; `find(name)` gives one of them. */
export const viewClicks = (find, view, full, above) => ({
  zin: () => view.stepZoom(1),
  zout: () => view.stepZoom(-1),
  zoom: () => openZoom(find('zoom'), view),
  hand: () => view.setHand(!view.hand),
  fit: view.fit,
  full: full.toggle,
  guidesb: () => openGuides(find('guidesb'), view, above),
});

export const openQuality = (anchor, { high, set }, above) =>
  openMenu(
    anchor,
    [
      { label: 'High', checked: high, run: () => set(true) },
      { label: 'Normal', checked: !high, run: () => set(false) },
    ],
    { above },
  );

const STEPS = [50, 100, 200];

function openZoom(anchor, view, above) {
  const box = el(`
    <div class="pv-zoombox">
      <label>Zoom in percent<input class="input" type="text" inputmode="decimal" /></label>
      <div>
        <button class="btn sm" type="button" data-fit>Fit</button>
        ${STEPS.map((n) => `<button class="btn sm" type="button" data-zoom="${n}">${n}%</button>`).join('')}
      </div>
    </div>`);
  const popover = openPopover(anchor, box, { above, label: 'Zoom' });
  const field = $('input', box);
  field.value = Math.round(view.geom().k * 100);
  const zoom = (percent) => {
    view.zoomTo(percent / 100);
    popover.close();
  };
  field.addEventListener('keydown', (event) => {
    if (event.key !== 'Enter') return;
    event.preventDefault();
    const percent = parseFloat(field.value.replace('%', '').replace(',', '.'));
    if (percent > 0) zoom(percent);
  });
  box.addEventListener('click', ({ target }) => {
    if (target.dataset.zoom) zoom(Number(target.dataset.zoom));
    else if ('fit' in target.dataset) {
      view.fit();
      popover.close();
    }
  });
  field.select();
  return popover;
}
