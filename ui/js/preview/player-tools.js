// The buttons that every player has, and what they say.
import { ic } from '../../icons/icons.js';

export const toolButton = (id, icon, title, size = 16) =>
  `<button class="ib" type="button" id="${id}" title="${title}" aria-label="${title}">${ic(icon, size)}</button>`;

export const VIEW_TOOLS = [
  toolButton('pv-zin', 'zoom-in', 'Zoom in'),
  toolButton('pv-zout', 'zoom-out', 'Zoom out'),
  '<button class="ib" type="button" id="pv-zoom" title="Zoom. Click to type a number or pick one."></button>',
  toolButton('pv-hand', 'hand-stop', 'Hand: drag the picture around. Hold Space for the same.'),
  toolButton('pv-fit', 'fullscreen', 'Fit the picture in the window'),
].join('');

export function paintPlayButton(node, playing) {
  node.innerHTML = ic(playing ? 'player-pause' : 'player-play', 20);
  node.title = `${playing ? 'Pause' : 'Play'} (Space)`;
  node.setAttribute('aria-label', playing ? 'Pause' : 'Play');
}

export function paintMuteButton(node, muted) {
  node.innerHTML = ic(muted ? 'volume-off' : 'volume', 16);
  node.title = muted ? 'Unmute the preview' : 'Mute the preview';
  node.setAttribute('aria-pressed', String(muted));
}

export function paintFullButton(node, on) {
  node.innerHTML = ic(on ? 'arrows-minimize' : 'arrows-maximize', 16);
  node.title = on ? 'Leave full view (F)' : 'Full view (F)';
}
