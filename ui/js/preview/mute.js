// The preview's mute: one switch for every sound of the page, also for players made later.
import { $$ } from '../dom.js';

let muted = false;
let wrapped = false;

function wrapPlayers() {
  wrapped = true;
  const proto = HTMLMediaElement.prototype;
  const mute = Object.getOwnPropertyDescriptor(proto, 'muted');
  const volume = Object.getOwnPropertyDescriptor(proto, 'volume');
  Object.defineProperty(proto, 'muted', {
    ...mute,
    set(on) {
      mute.set.call(this, muted || on);
    },
  });
  Object.defineProperty(proto, 'volume', {
    ...volume,
    set(value) {
      volume.set.call(this, value);
      if (muted) mute.set.call(this, true);
    },
  });
}

export function setPreviewMuted(on, stage) {
  muted = !!on;
  if (!wrapped) wrapPlayers();
  if (stage?.setMuted) stage.setMuted(muted);
  else if (muted) for (const player of $$('.ovr-host video, .ovr-host audio')) player.muted = true;
}

export const isPreviewMuted = () => muted;
