// The small buttons under the player's picture: what they say for a project's settings.
import { ic } from '../../icons/icons.js';
import { el, putText } from '../dom.js';

export const QUALITY_TIP =
  'Sharper picture while editing. Uses more disk space and a little more power. The final video is always made from the original files.';
export const GUIDES_TIP = 'Guide lines on the picture. They are never part of the video.';
export const SAFE_TIP =
  'Shows where phone buttons and text cover the picture. Never part of the video.';

export function qualityState(project) {
  const high = project.previewQuality === 'high';
  const value = high ? 'High' : 'Normal';
  const label = `Preview quality: ${value}`;
  return { value, badge: high ? 'HD' : 'SD', label, title: `${label}. ${QUALITY_TIP}` };
}

/** `words` {value, on} are those of the safe-area guide. */
export function safeState({ value, on }) {
  const label = `Safe area: ${value}`;
  return { value, on, label, title: `${label}. ${SAFE_TIP}` };
}

const divisor = (a, b) => (b ? divisor(b, a % b) : a);

/** A canvas's shape in whole numbers ("9:16"), or "". */
export function ratioText(canvas) {
  const [w, h] = [canvas?.width, canvas?.height].map((v) => Math.round(v) || 0);
  if (!(w > 0 && h > 0)) return '';
  const d = divisor(w, h);
  return `${w / d}:${h / d}`;
}

export function ratioState(canvas) {
  const value = ratioText(canvas);
  return { value, label: value && `Picture shape (ratio): ${value}` };
}

const button = (id, inside) =>
  el(`<button class="ib" type="button" id="${id}" aria-haspopup="menu">${inside}</button>`);

export function guidesButton() {
  const made = button('pv-guidesb', ic('ruler-2', 16));
  made.title = `Guides. ${GUIDES_TIP}`;
  made.setAttribute('aria-label', 'Guides');
  return made;
}
export const safeButton = () =>
  button('pv-safeb', `${ic('smartphone', 16)}<i id="pv-safev" class="pv-dot"></i>`);
export const qualityButton = () => button('pv-qualb', '<b id="pv-qualv" class="pv-badge"></b>');
export const ratioSpan = () => el('<span id="pv-ratio" class="muted"></span>');

function tell(node, { label, title = label }) {
  node.title = title;
  node.setAttribute('aria-label', label);
}

export function paintQualityButton(node, project) {
  const state = qualityState(project);
  tell(node, state);
  node.dataset.state = state.value.toLowerCase();
  putText(node.querySelector('#pv-qualv'), state.badge);
}

/** `words` {value, on} and `mode` are those of the safe-area guide. */
export function paintSafeButton(node, words, mode) {
  const state = safeState(words);
  tell(node, state);
  node.dataset.state = state.on ? 'on' : 'off';
  node.dataset.mode = mode;
}

export function paintRatio(node, canvas) {
  const state = ratioState(canvas);
  putText(node, state.value);
  tell(node, state);
}
