// The frame that shows what the buttons and texts of an app leave free, and the button that chooses it.
import { paintSafeButton } from '../preview/pv-opts.js';
import { getSetting, setSetting } from '../settings.js';
import { openMenu } from '../ui.js';

const REELS = { left: 135 / 1080, right: 945 / 1080, top: 420 / 1920, bottom: 1500 / 1920 }; // shares

/** `geom()` tells where the picture lies: {left, top, w, h}. Answers {paint(), open()}. */
export function createReelsGuide(guide, button, geom) {
  const mode = () => getSetting('zezed.safe', 'off');

  function paint(g = geom()) {
    const on = mode() === 'reels';
    guide.hidden = !on;
    Object.assign(guide.style, {
      left: `${g.left + REELS.left * g.w}px`,
      top: `${g.top + REELS.top * g.h}px`,
      width: `${(REELS.right - REELS.left) * g.w}px`,
      height: `${(REELS.bottom - REELS.top) * g.h}px`,
    });
    paintSafeButton(button, { value: on ? 'Reels' : 'Off', on }, mode());
  }

  function open() {
    const row = (label, value) => ({
      label,
      checked: mode() === value,
      run() {
        setSetting('zezed.safe', value);
        paint();
      },
    });
    openMenu(button, [row('Off', 'off'), row('Reels', 'reels')], { above: true });
  }
  return { paint, open };
}
