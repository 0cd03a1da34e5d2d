// Full view: the player panel fills the window, and nothing in it is built anew.
import { ic } from '../../icons/icons.js';
import { api } from '../api.js';
import { el, isTyping, putText } from '../dom.js';
import { hasOverlay } from '../ui.js';

const IDLE = 2200; // ms without a movement after which the bar fades while playing

export const fullViewButton = (size = 16) =>
  el(
    `<button class="ib" type="button" id="pv-full" title="Full view (F)">${ic('arrows-maximize', size)}</button>`,
  );

/**
 * `root` is the panel, `view` its canvas view and `state` {fit, zoom, x, y} what that keeps. `hooks`:
 * play() for the bar's button, playing(), time() and length() as texts.
 */
export function createFullView({ root, view, state, hooks }) {
  const bar = el(`
    <div class="pv-fullbar">
      <button class="ib" type="button" data-play></button>
      <span data-time></span>
      <button class="btn sm" type="button" data-leave title="Leave full view (Esc)">Leave full view</button>
    </div>`);
  const [playButton, timeText, leaveButton] = bar.children;
  let on = false;
  let place = null; // keeps the panel's room in the layout
  let kept = null;
  let timer = 0;
  let gaveScreen = false;
  let asks = 0;

  function wake() {
    clearTimeout(timer);
    root.classList.remove('pv-idle');
    if (on && hooks.playing()) timer = setTimeout(() => root.classList.add('pv-idle'), IDLE);
  }

  let wasPlaying = null;
  function paint() {
    if (!on) return;
    putText(timeText, `${hooks.time()} / ${hooks.length()}`);
    const playing = hooks.playing();
    if (playing === wasPlaying) return;
    wasPlaying = playing;
    playButton.innerHTML = ic(playing ? 'player-pause' : 'player-play', 18);
    playButton.title = playing ? 'Pause (Space)' : 'Play (Space)';
    wake();
  }

  /** The window's own full screen, where it has one; only what was taken is given back. */
  async function screen(wanted) {
    const mine = ++asks;
    const ask = (body) => api('window.fullscreen', body).catch(() => null);
    if (!wanted) {
      if (gaveScreen) ask({ on: false });
      gaveScreen = false;
      return;
    }
    const now = await ask({});
    if (mine !== asks || !now?.available || now.on) return;
    await ask({ on: true });
    if (mine === asks) gaveScreen = true;
    else ask({ on: false });
  }

  function enter() {
    if (on) return;
    on = true;
    kept = { ...state };
    const box = root.getBoundingClientRect();
    const { flex, minWidth, minHeight } = getComputedStyle(root);
    place = el('<div aria-hidden="true"></div>');
    Object.assign(place.style, { flex, minWidth, minHeight });
    Object.assign(place.style, { width: `${box.width}px`, height: `${box.height}px` });
    root.before(place);
    root.classList.add('pv-fullview');
    root.append(bar);
    wasPlaying = null;
    paint();
    view.fit();
    tell();
    screen(true);
  }

  function exit() {
    if (!on) return;
    on = false;
    wake();
    root.classList.remove('pv-fullview');
    bar.remove();
    place.remove();
    requestAnimationFrame(() => {
      Object.assign(state, kept);
      view.apply();
    });
    tell();
    screen(false);
  }

  const tell = () => root.dispatchEvent(new CustomEvent('pv-full', { detail: on }));
  const toggle = () => (on ? exit() : enter());

  const isFree = (event) =>
    !(event.defaultPrevented || event.ctrlKey || event.metaKey || event.altKey || hasOverlay());
  function take(event, run) {
    event.preventDefault();
    event.stopPropagation();
    run();
  }
  // Before the editor's own keys, for which Escape means something else.
  function leaveKey(event) {
    if (!on) return;
    wake();
    if (event.key === 'Escape' && isFree(event)) take(event, exit);
  }
  // After everybody else: a card may use the key itself.
  function toggleKey(event) {
    const isF = event.key.toLowerCase() === 'f' && !event.shiftKey && !event.repeat;
    if (isF && isFree(event) && !isTyping(event.target)) take(event, toggle);
  }
  playButton.addEventListener('click', () => hooks.play());
  leaveButton.addEventListener('click', exit);
  const moves = ['pointermove', 'pointerdown'];
  for (const name of moves) root.addEventListener(name, wake);
  window.addEventListener('keydown', leaveKey, true);
  window.addEventListener('keydown', toggleKey);

  return {
    enter,
    exit,
    toggle,
    paint,
    get on() {
      return on;
    },
    destroy() {
      exit();
      clearTimeout(timer);
      window.removeEventListener('keydown', leaveKey, true);
      window.removeEventListener('keydown', toggleKey);
    },
  };
}
