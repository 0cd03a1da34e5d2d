// The safe-area guide over the player's picture. It is only for looking: never part of the video.
import { api } from '../api.js';
import { $, el } from '../dom.js';
import { baseName } from '../format.js';
import { getSetting, setSetting } from '../settings.js';
import { menuKeys, menuRow, openPopover, toast } from '../ui.js';
import { basicSvg, metaSvg, tiktokSvg } from './safe-guide-art.js';
import {
  MADE_FOR,
  MODES,
  MODE_LABELS,
  MODE_TIPS,
  OPACITY_MAX,
  OPACITY_MIN,
  cleanOpacity,
  guideBox,
  guideChoice,
  guideWords,
  isVertical,
  isVerticalOnly,
} from './safe-guide-model.js';

const SETTING = 'safeGuide';
const FITTED = ' The guide is fitted to the height of the picture and centred.';

/**
 * `area` gets the guide's box, `project()` answers the open sequence, `hasPicture()` whether it shows
 * anything, `geom()` where its picture lies in the area, and `onChange()` follows every new choice.
 */
export function createSafeGuide({ area, project, hasPicture, onChange, geom }) {
  const box = el('<div class="pv-guide pv-safe" hidden></div>');
  area.append(box);
  let drawn = '';
  let picture = { path: '', url: '' };
  let reading = 0;

  /** Until somebody chooses, the project's guide shows where it helps: on upright films with a picture. */
  function choice() {
    const { canvas, safeArea } = project();
    const helps = canvas.height > canvas.width && hasPicture();
    return guideChoice(getSetting(SETTING), helps ? safeArea : 'none');
  }

  function save(fields) {
    setSetting(SETTING, { ...getSetting(SETTING), ...fields });
    paint();
    onChange?.();
  }

  async function read(path) {
    const { dataUrl } = await api('app.imageData', { path });
    return { path, url: dataUrl };
  }

  async function readSaved(path) {
    const mine = ++reading;
    try {
      const found = await read(path);
      if (mine !== reading) return;
      picture = found;
      paint();
    } catch {
      if (mine !== reading) return;
      save({ mode: 'none' });
      const name = baseName(path);
      toast(`The guide picture ${name ? `“${name}” ` : ''}was not found, so the guide is off.`, {
        timeout: 5000,
      });
    }
  }

  function art(mode, { width, height }, path) {
    if (mode === 'basic') return el(basicSvg());
    if (mode === 'custom') {
      if (picture.path !== path) {
        readSaved(path);
        return '';
      }
      const image = el('<img class="pv-safe-art" alt="" draggable="false" />');
      image.src = picture.url;
      return image;
    }
    const frame = el(
      `<div class="pv-safe-frame">${mode === 'tiktok' ? tiktokSvg() : metaSvg()}</div>`,
    );
    const { x, y, w, h } = guideBox(width, height);
    const names = { left: x, top: y, width: w, height: h };
    for (const [name, part] of Object.entries(names)) frame.style[name] = `${part * 100}%`;
    return frame;
  }

  function paint() {
    const { mode, opacity, path } = choice();
    const { canvas } = project();
    box.hidden = mode === 'none';
    box.dataset.safeGuide = mode;
    box.style.setProperty('--pv-safe-op', opacity / 100);
    const ready = picture.path === path;
    const now = JSON.stringify([
      mode,
      canvas.width,
      canvas.height,
      mode === 'custom' && [path, ready],
    ]);
    if (now === drawn) return;
    drawn = now;
    box.replaceChildren(mode === 'none' ? '' : art(mode, canvas, path));
  }

  /** Puts the guide over the picture: `g` is the view's geometry. */
  function place(g = geom?.()) {
    if (!g) return;
    const names = { left: g.left, top: g.top, width: g.w, height: g.h };
    for (const [name, px] of Object.entries(names)) box.style[name] = `${px}px`;
  }

  async function choose(mode) {
    if (mode !== 'custom') return save({ mode });
    try {
      const answer = await api('app.pickFiles', { kind: 'image', multiple: false });
      const path = answer?.paths?.[0];
      if (!path) return;
      const mine = ++reading;
      const found = await read(path);
      if (mine !== reading) return;
      picture = found;
      save({ mode, path });
    } catch (error) {
      toast(error.message || 'That picture could not be used.', { kind: 'err' });
    }
  }

  const setOpacity = (value) => save({ opacity: cleanOpacity(value) });

  function openMenu(anchor, { above = false } = {}) {
    const now = choice();
    const { width, height } = project().canvas;
    const menu = el(
      '<div class="pv-safe-menu"><div role="menu" aria-label="Safe area guide"></div></div>',
    );
    const rows = menu.firstElementChild;
    const popover = openPopover(anchor, menu, {
      width: 238,
      above,
      className: 'menu',
      label: 'Safe area guide',
    });
    for (const mode of MODES) {
      const own = mode === 'custom' && now.mode === 'custom';
      const label = own
        ? `${MODE_LABELS.custom.replace('…', '')}: ${baseName(now.path)}`
        : MODE_LABELS[mode];
      const row = menuRow({
        label,
        checked: mode === now.mode,
        hint: MODE_TIPS[mode] + (isVerticalOnly(mode) && !isVertical(width, height) ? FITTED : ''),
      });
      row.setAttribute('role', 'menuitemradio');
      row.addEventListener('click', () => {
        popover.close();
        choose(mode);
      });
      rows.append(row);
    }
    rows.addEventListener('keydown', (event) => menuKeys(rows, event));
    const more = el(`
      <div class="pv-safe-op">
        <label><span></span><input class="rng" type="range" min="${OPACITY_MIN}" max="${OPACITY_MAX}" step="1" aria-label="Opacity" /></label>
        <p class="muted">${MADE_FOR}. On other shapes it is fitted to the height of the picture.</p>
      </div>`);
    const slider = $('input', more);
    const tell = () => {
      $('span', more).textContent = `Opacity ${slider.value}%`;
      const part = (slider.value - OPACITY_MIN) / (OPACITY_MAX - OPACITY_MIN);
      slider.style.setProperty('--p', `${part * 100}%`);
    };
    slider.value = now.opacity;
    tell();
    slider.addEventListener('input', () => {
      setOpacity(slider.value);
      tell();
    });
    menu.append(more);
    popover.place();
    rows.querySelector('[aria-checked="true"]')?.focus({ preventScroll: true });
    return popover;
  }

  paint();
  place();
  return {
    el: box,
    paint,
    place,
    choose,
    setOpacity,
    openMenu,
    words: () => guideWords(choice()),
    choice,
    destroy() {
      reading++;
      box.remove();
    },
  };
}
