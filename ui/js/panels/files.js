// The files of the project as cards that can be dragged onto the timeline.
import { ic } from '../../icons/icons.js';
import { $, el } from '../dom.js';
import { duration } from '../format.js';
import { mediaDrag } from '../media-drag.js';
import { paintThumbs } from '../thumbs.js';

const ICONS = new Map([
  ['audio', 'music'],
  ['image', 'photo'],
]);

export function createFiles(S, host, ctx) {
  const root = el(`
    <div class="files">
      <div class="files-bar"><button class="btn sm tint" type="button">${ic('plus', 15)}Import</button></div>
      <div class="files-grid"></div>
    </div>`);
  host.append(root);
  const grid = $('.files-grid', root);
  const cards = new Map(); // element to media id
  let shown = '';
  $('button', root).addEventListener('click', () => ctx.actions.pickAndImport());

  function card(media) {
    const box = el(`
      <div class="fcard" tabindex="0">
        <div class="fcard-pic">${ic(ICONS.get(media.kind) ?? 'film', 22)}<i></i><span class="fcard-len"></span></div>
        <div class="fcard-name ellipsis"></div>
      </div>`);
    $('.fcard-name', box).textContent = media.name;
    box.title = media.name;
    if (media.kind !== 'audio') $('i', box).dataset.thumb = media.id;
    if (media.duration && media.kind !== 'image') {
      $('.fcard-len', box).textContent = duration(media.duration);
    }
    cards.set(box, media.id);
    return box;
  }

  function paint() {
    const list = S.root.media;
    const now = JSON.stringify(list.map(({ id, name }) => [id, name]));
    if (now === shown) return;
    shown = now;
    cards.clear();
    grid.replaceChildren(...list.map(card));
    if (!list.length) {
      const line = el('<p class="pane-note"></p>');
      line.textContent = 'Drop files here, or press Import.';
      grid.append(line);
    }
    paintThumbs(grid, S.id);
  }

  const endDrag = mediaDrag(grid, (target) => {
    const box = target.closest('.fcard');
    const media = cards.get(box);
    return media ? { el: box, picture: $('.fcard-pic', box), media } : null;
  });
  const stop = S.on('change', paint);
  paint();
  return {
    destroy() {
      stop();
      endDrag();
    },
  };
}
