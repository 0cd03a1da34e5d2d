// How a value moves on from the keyframe under the playhead: a tile for each easing, which the player tries
// while the pointer rests on it.
import { ic } from '../../icons/icons.js';
import { $, $$, el, textEl } from '../dom.js';
import { EASE_NAMES, K, findItem, keyAt, localTime } from '../items/item-api.js';
import { promptDialog, toast } from '../ui.js';
import { showMenu } from '../ui/point-menu.js';
import { NAME_MAX, curveFor, easeLabel } from './ease-model.js';
import {
  onCurvesChange,
  removeSavedCurve,
  renameSavedCurve,
  restoreSavedCurve,
  savedCurves,
} from './ease-store.js';
import { HOVER_MS, reducedMotion, stopTry } from './ease-try.js';
import { drawCurve, tryKey } from './key-curve.js';

const MARGIN = 3;

/** The small picture of an ease. */
export const curveSvg = (ease, w = 30, h = 20) => `
  <svg class="ease-pic" viewBox="${-MARGIN} ${-MARGIN} ${w + 2 * MARGIN} ${h + 2 * MARGIN}" width="${w}" height="${h}" aria-hidden="true">
    <path class="base" d="M0 ${h}H${w}" /><path d="${K.easePath(ease, w, h)}" />
  </svg>`;

const rename = ({ id, name: value }) =>
  promptDialog({
    title: 'Rename curve',
    label: 'New name',
    okLabel: 'Rename',
    value,
    maxLength: NAME_MAX,
    accept: async (name) => (await renameSavedCurve(id, name)).message,
  });

function remove({ id }) {
  const { removed, index } = removeSavedCurve(id);
  if (!removed) return;
  toast(`Removed “${removed.name}” from My curves. Keys that use it keep their curve.`, {
    action: { label: 'Undo', run: () => restoreSavedCurve(removed, index) },
  });
}

/**
 * The section of one property; it stands behind the element `after` from the first time that it is needed.
 * Answers the function that brings it up to date.
 */
export function easeSection(S, { type, id }, { prop, after, fps, edit, clearAll }) {
  let root = null;
  let drawn = ''; // what the tiles were made of
  let timer = 0;
  let hovered = null;
  const tiles = new Map(); // tile to {ease, name, own}

  const keyNow = () => {
    const item = findItem(S.project, type, id);
    return item && keyAt(item, prop, localTime(S, type, item), fps());
  };
  const ref = () => ({ type, id, props: [prop], t: keyNow().t });
  const put = (ease) => {
    const { t } = keyNow();
    edit('Change easing', (item) => K.setEase(item, prop, t, ease));
  };
  const say = (text) => ($('.ease-note', root).textContent = text);

  // --- Trying ------------------------------------------------------------------------------------------------

  function play(tile) {
    const { ease, name } = tiles.get(tile);
    if (!ease || !keyNow()) return;
    const result = tryKey(S, ref(), ease, name, () => root.isConnected && !root.hidden);
    if (typeof result === 'string') say(result);
  }
  function leave() {
    clearTimeout(timer);
    if (hovered) stopTry(S);
    hovered = null;
  }
  function rest(tile) {
    if (tile === hovered) return;
    leave();
    const { ease, name } = tiles.get(tile) ?? {};
    if (!ease) return;
    hovered = tile;
    if (!reducedMotion()) timer = setTimeout(() => play(tile), HOVER_MS);
    else {
      const button = textEl('button', 'Play', 'btn sm');
      button.type = 'button';
      button.addEventListener('click', () => play(tile));
      $('.ease-note', root).replaceChildren(textEl('span', `${name} `), button);
    }
  }

  // --- Tiles -------------------------------------------------------------------------------------------------

  function tile(host, { ease, name, title = name, own, saved }) {
    const one = el('<button class="ease-tile" type="button" role="radio"></button>');
    one.innerHTML = ease ? curveSvg(ease) : ic('pencil', 16);
    one.append(textEl('span', name));
    one.title = title;
    tiles.set(one, { ease, name, own, saved });
    if (!saved) return host.append(one);
    const more = el(
      `<button class="ib sm" type="button" title="Actions">${ic('dots', 14)}</button>`,
    );
    more.setAttribute('aria-label', `Actions for ${name}`);
    const box = el('<div class="ease-saved"></div>');
    box.append(one, more);
    return host.append(box);
  }
  function menu(event) {
    const place = event.target.closest('.ease-saved');
    if (!place) return;
    const { saved } = tiles.get(place.firstElementChild);
    event.preventDefault();
    const box = place.getBoundingClientRect();
    const [x, y] = event.clientX ? [event.clientX, event.clientY] : [box.left, box.bottom];
    showMenu(x, y, [
      { label: 'Rename', icon: 'pencil', run: () => rename(saved) },
      { label: 'Remove', icon: 'trash', run: () => remove(saved) },
    ]);
  }

  function build() {
    root = el(`
      <div class="ease-sec" role="group" aria-label="How it moves to the next keyframe">
        <header><b>How it moves to the next keyframe</b><button type="button" data-do="clear">Remove all keyframes</button></header>
        <div class="ease-tiles" role="radiogroup" aria-label="Easing"></div>
        <b>My curves</b>
        <div class="ease-tiles own" role="radiogroup" aria-label="My curves"></div>
        <p class="col-hint ease-note" role="status"></p>
      </div>`);
    after.after(root);
    root.addEventListener('click', (event) => {
      const { target } = event;
      if (target.closest('[data-do]')) return clearAll();
      if (target.closest('.ease-saved > .ib')) return menu(event);
      const one = target.closest('.ease-tile');
      const { ease, own, saved } = tiles.get(one) ?? {};
      leave();
      if (own) drawCurve(S, ref(), one, put);
      else if (one) put(saved ? curveFor(saved) : ease);
      return null;
    });
    root.addEventListener('contextmenu', menu);
    root.addEventListener('pointerover', ({ target, pointerType }) => {
      const one = target.closest('.ease-tile');
      if (pointerType === 'touch') return;
      if (one) rest(one);
      else if (!target.closest('.ease-note')) leave();
    });
    root.addEventListener('pointerleave', leave);
    root.addEventListener('focusin', ({ target }) => {
      if (target.matches('.ease-tile:focus-visible')) rest(target);
    });
    root.addEventListener('focusout', leave);
    const stop = onCurvesChange(() => (root.isConnected ? update() : stop()));
  }

  function fill(now) {
    const [ready, own] = $$('.ease-tiles', root);
    const focused = tiles.get(document.activeElement)?.name;
    tiles.clear();
    ready.replaceChildren();
    own.replaceChildren();
    for (const [ease, name] of Object.entries(EASE_NAMES)) {
      const title = ease === 'linear' ? `${name} (back to a straight line)` : name;
      tile(ready, { ease, name, title });
    }
    for (const saved of savedCurves()) {
      tile(own, { ease: curveFor(saved), name: saved.name, saved });
    }
    tile(own, now ? { ease: now, name: 'Custom', own: true } : { name: 'Custom…', own: true });
    [...tiles].find(([, { name }]) => name === focused)?.[0].focus({ preventScroll: true });
  }

  let waits = false;
  function again() {
    waits = false;
    if (after.isConnected) update();
  }

  function update() {
    const key = keyNow();
    if (!root && !key) return;
    // Nothing moves away from under a pointer that is pressed, as on the next field after a value was typed.
    const comes = !root || root.hidden === !!key;
    if (comes && document.querySelector(':active')) {
      if (!waits) window.addEventListener('pointerup', () => setTimeout(again), { once: true });
      waits = true;
      if (!root) return;
    } else {
      if (!root) build();
      root.hidden = !key;
    }
    if (!key) {
      drawn = '';
      return leave();
    }
    const now = K.easeKey(key.ease);
    const saved = savedCurves();
    const custom = easeLabel(key.ease, saved) === 'Custom' ? key.ease : null;
    const look = JSON.stringify([saved, custom]);
    if (look !== drawn) fill(custom);
    drawn = look;
    for (const [one, { ease }] of tiles) {
      const on = !!ease && K.easeKey(ease) === now;
      one.setAttribute('aria-checked', String(on));
    }
    return null;
  }
  return update;
}
