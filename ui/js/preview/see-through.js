// Without a graphics card the app's window paints each picture of a see-through video over the one
// before. What has a mask is painted anew, but slower, so only such videos get one (`data-holes`).
import { inWindow } from '../in-window.js';

const W = 16;
const H = 9;

function hasHoles(video) {
  const canvas = Object.assign(document.createElement('canvas'), { width: W, height: H });
  const pen = canvas.getContext('2d', { willReadFrequently: true });
  pen.drawImage(video, 0, 0, W, H);
  return pen.getImageData(0, 0, W, H).data.some((value, i) => i % 4 === 3 && value < 250);
}

// Many are only seen through later than in their first picture.
const EVENTS = ['loadeddata', 'seeked', 'timeupdate'];

/** Marks the see-through videos in `host` as they load and play; answers the function that ends it. */
export function markSeeThrough(host) {
  if (!inWindow) return () => {};
  const look = ({ type, target }) => {
    if (target.localName !== 'video' || !target.videoWidth) return;
    if (type === 'loadeddata' || !target.hasAttribute('data-holes'))
      target.toggleAttribute('data-holes', hasHoles(target));
  };
  for (const event of EVENTS) host.addEventListener(event, look, true);
  return () => EVENTS.forEach((event) => host.removeEventListener(event, look, true));
}
