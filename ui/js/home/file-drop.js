// Files that are dropped on the start page.
import { bringsFiles } from '../in-window.js';

/** `box` lights up meanwhile, `take(paths)` gets the files. Answers what ends it. */
export function takeFiles(box, take) {
  const light = (on) => box.classList.toggle('over', on);
  const listeners = {
    dragover(event) {
      if (bringsFiles(event)) light(true);
    },
    dragleave(event) {
      if (!event.relatedTarget) light(false);
    },
    drop(event) {
      event.preventDefault();
      light(false);
    },
    // The window tells the paths of a drop.
    'ovr-drop'({ detail }) {
      light(false);
      if (detail?.paths?.length) take(detail.paths);
    },
  };
  for (const [name, fn] of Object.entries(listeners)) window.addEventListener(name, fn);
  return () => {
    for (const [name, fn] of Object.entries(listeners)) window.removeEventListener(name, fn);
  };
}
