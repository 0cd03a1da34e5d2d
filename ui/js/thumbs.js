import { mediaJson, mediaUrl } from './api.js';
import { $$ } from './dom.js';

async function paint(box, projectId, mediaId) {
  const meta = await mediaJson(projectId, mediaId, 'thumbsMeta');
  if (!meta?.count || !box.isConnected) {
    box.classList.add('nothumb');
    return;
  }
  const aspect = (meta.width || 16) / (meta.height || 9);
  const turn = Number(box.dataset.turn) || 0;
  const [wide, high] = turn % 180 ? ['cqh', 'cqw'] : ['cqw', 'cqh'];
  // As large as fits, whatever size the room gets later.
  box.parentElement.style.containerType = 'size';
  box.style.width = `min(100${wide}, ${aspect * 100}${high})`;
  if (turn) box.style.rotate = `${turn}deg`;
  box.style.aspectRatio = String(aspect);
  box.style.background = `url("${mediaUrl(projectId, mediaId, 'thumbs')}") 0 0 / ${meta.count * 100}% 100% no-repeat`;
  box.classList.add('loaded');
}

/**
 * Fills every element with `data-thumb` (a media id) below `root` with the first frame of that file, turned by
 * the degrees in `data-turn`.
 */
export function paintThumbs(root, projectId) {
  const boxes = $$('[data-thumb]', root);
  return Promise.all(
    boxes.map((box) => paint(box, box.dataset.pid || projectId, box.dataset.thumb)),
  );
}

/**
 * Fills them when they come into view: call `watch(root)` after every drawing, `stop()` at the end.
 * `room` is the element that scrolls.
 */
export function lazyThumbs(projectId, room = null) {
  const seen = new IntersectionObserver(
    (entries) => {
      for (const { isIntersecting, target } of entries) {
        if (!isIntersecting) continue;
        seen.unobserve(target);
        // A box without a size yet is never seen, so its room is watched in its place.
        paintThumbs(target, projectId);
      }
    },
    { root: room, rootMargin: '160px' },
  );
  return {
    watch(root) {
      seen.disconnect();
      for (const box of $$('[data-thumb]', root)) seen.observe(box.parentElement);
    },
    stop: () => seen.disconnect(),
  };
}
