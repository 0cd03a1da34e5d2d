// The picture that the player shows, as an element that stands still.
import { $$ } from '../dom.js';

// The film's style sheet places videos; a canvas in their place must be told.
const PLACED = ['position', 'display', 'left', 'top', 'width', 'height', 'objectFit', 'opacity'];

/** What a video or canvas shows now, as a canvas in the same place; null when that cannot be had. */
function frozen(doc, shown) {
  const copy = doc.createElement('canvas');
  copy.width = shown.videoWidth || shown.width;
  copy.height = shown.videoHeight || shown.height;
  if (!copy.width || !copy.height) return null;
  try {
    copy.getContext('2d').drawImage(shown, 0, 0, copy.width, copy.height);
  } catch {
    return null;
  }
  copy.className = shown.className;
  copy.style.cssText = shown.style.cssText;
  const now = getComputedStyle(shown);
  for (const name of PLACED) copy.style[name] = now[name];
  return copy;
}

/** Puts the player's picture into `box`, as wide as that; answers whether there is one. */
export function putPlayerPicture(box) {
  const canvas = document.querySelector('.pv-area .ovr-canvas');
  if (!canvas?.firstElementChild || !canvas.offsetWidth) return false;
  const copy = canvas.cloneNode(true);
  const moving = 'video, canvas';
  const shown = $$(moving, canvas);
  $$(moving, copy).forEach((node, i) => {
    const still = frozen(document, shown[i]);
    if (still) node.replaceWith(still);
    else node.remove();
  });
  for (const audio of $$('audio', copy)) audio.remove();
  const scale = box.clientWidth / canvas.offsetWidth;
  Object.assign(copy.style, {
    position: 'absolute',
    inset: '0 auto auto 0',
    transformOrigin: '0 0',
  });
  copy.style.transform = `scale(${scale})`;
  copy.inert = true;
  box.append(copy);
  return true;
}
