// Files that are dragged in from outside: the timeline lights up under them, and the project takes them.
import { $ } from '../dom.js';
import { bringsFiles } from '../in-window.js';

/** `page` is the editor's element; answers the function that ends it. */
export function takeFiles(page, ctx) {
  const mark = (on) => $('.tl', page)?.classList.toggle('files', on);
  function drop({ detail }) {
    mark(false);
    const paths = detail?.paths;
    if (!paths?.length || ctx.dropHook?.(paths)) return;
    ctx.showPanel('media');
    ctx.actions.importPaths(paths);
  }
  const listeners = {
    dragover: (event) => mark(bringsFiles(event) && !!event.target.closest?.('.tl')),
    dragleave: ({ relatedTarget }) => relatedTarget || mark(false),
    drop: () => mark(false),
    'ovr-drop': drop,
  };
  for (const [name, fn] of Object.entries(listeners)) window.addEventListener(name, fn);
  return () => {
    for (const [name, fn] of Object.entries(listeners)) window.removeEventListener(name, fn);
  };
}
