// Folders of sounds that are dropped on the Audio tab become sound packs.
import { bringsFiles } from '../in-window.js';
import { addPackFromFolder } from './sound-packs.js';

const DROP_TIME = 1500; // ms between the last move over the list and the paths of a drop

/** `takes()` tells whether `root` takes folders right now. Answers a function that ends it. */
export function takePackDrops(root, ctx, takes) {
  let over = 0;
  root.addEventListener('dragover', (event) => {
    if (!takes() || !bringsFiles(event)) return;
    over = performance.now();
    root.classList.add('pk-drag');
  });
  root.addEventListener('dragleave', ({ relatedTarget }) => {
    if (!root.contains(relatedTarget)) root.classList.remove('pk-drag');
  });
  // The window tells the paths of a drop only afterwards.
  const hook = (paths) => {
    root.classList.remove('pk-drag');
    if (!takes() || performance.now() - over > DROP_TIME) return false;
    (async () => {
      for (const path of paths) await addPackFromFolder(path);
    })();
    return true;
  };
  ctx.dropHook ??= hook;
  return () => {
    if (ctx.dropHook === hook) ctx.dropHook = null;
  };
}
