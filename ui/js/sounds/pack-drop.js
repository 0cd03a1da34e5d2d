// Folders of sounds that are dropped on the Audio tab become sound packs.
import { bringsFiles } from '../in-window.js';
import { addPackFromFolder } from './sound-packs.js';

/** `takes()` tells whether `root` takes folders right now. Answers a function that ends it. */
export function takePackDrops(root, ctx, takes) {
  let over = false; // whether the last move was over the list
  const move = (event) => {
    over = root.contains(event.target) && takes() && bringsFiles(event);
    root.classList.toggle('pk-drag', over);
  };
  window.addEventListener('dragover', move);
  root.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!root.contains(relatedTarget)) root.classList.remove('pk-drag');
  });
  // The window tells the paths of a drop only afterwards.
  const hook = (paths) => {
    root.classList.remove('pk-drag');
    if (!over || !takes()) return false;
    (async () => {
      for (const path of paths) await addPackFromFolder(path);
    })();
    return true;
  };
  ctx.dropHook ??= hook;
  return () => {
    window.removeEventListener('dragover', move);
    if (ctx.dropHook === hook) ctx.dropHook = null;
  };
}
