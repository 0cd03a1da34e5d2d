// The cards of media files and folders, as the panels that list them draw them.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';
import { duration } from '../format.js';
import { W } from '../replace/replace-model.js';

const KINDS = new Map([
  ['video', { label: 'Video', icon: 'movie' }],
  ['audio', { label: 'Audio', icon: 'music' }],
  ['image', { label: 'Image', icon: 'photo' }],
]);
const OTHER = { label: 'File', icon: 'file' };
export const kindOf = (media) => KINDS.get(media.kind) ?? OTHER;

/** "01:05", or "Image" for a picture. */
export const lengthOf = (media) =>
  media.kind === 'image' ? 'Image' : media.duration > 0 ? duration(media.duration) : '';

/** The picture of a file: an icon that its first frame covers as soon as it is in view. */
export const mediaPic = (media) =>
  ic(kindOf(media).icon, 22) +
  (media.kind === 'audio' ? '' : `<i data-thumb="${esc(media.id)}"></i>`);

const missing = `<span class="bc-miss" title="${esc(W.missingTip)}">${esc(W.missingBadge)}</span>`;

/** `o` is {key, gone, where, on, extra}; `extra` is markup of the caller. */
export function mediaCardHtml(media, o = {}) {
  const name = esc(media.name);
  return `
    <div class="bc ${o.gone ? 'gone' : ''} ${o.on ? 'on' : ''}" tabindex="0" data-key="${esc(o.key ?? media.id)}">
      <div class="bc-pic">${mediaPic(media)}</div>
      ${o.gone ? missing : ''}
      <span class="bc-len">${esc(lengthOf(media))}</span>
      <div class="bc-name" title="${name}">${name}</div>
      <div class="bc-where">${esc(o.where)}</div>
      <div class="bc-kind">${kindOf(media).label}</div>
      ${o.extra ?? ''}
    </div>`;
}

/** `folder` is {id, name, count, where}. */
export const folderCardHtml = (folder, o) => `
  <div class="bc folder ${o.on ? 'on' : ''}" tabindex="0" data-key="${esc(o.key)}"
    data-drop="${esc(folder.id)}" title="Double-click to open">
    <div class="bc-pic">${ic('folder', 30)}</div>
    <span class="bc-len">${esc(folder.count)}</span>
    <div class="bc-name">${esc(folder.name)}</div>
    <div class="bc-where">${esc(folder.where)}</div>
    <div class="bc-kind">Folder</div>
  </div>`;
