// What the Project tab consists of around its cards.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';
import { crumbs } from './pj-model.js';

const SIZE = { min: 84, max: 220, step: 4 }; // px of a card

export const PAGE = `
  <div class="pj">
    <div class="pj-chips" role="group" aria-label="What is listed" hidden>
      <button class="chip" type="button" data-tab="mine">Your media</button>
      <button class="chip" type="button" data-tab="bg">Backgrounds</button>
    </div>
    <div class="pj-mine">
      <div class="pj-gone" role="status" hidden></div>
      <div class="pj-top">
        <label class="search">${ic('search', 15)}
          <input class="input" type="search" placeholder="Search" aria-label="Search" spellcheck="false" />
        </label>
        <span class="pj-count muted" aria-live="polite"></span>
      </div>
      <div class="pj-path"></div>
      <div class="pj-room" tabindex="-1">
        <div class="pj-seqs"></div>
        <div class="pj-cards"></div>
      </div>
      <div class="pj-foot">
        <div class="seg" role="group" aria-label="How files are shown">
          <button type="button" data-view="list" aria-label="List" title="List">${ic('list', 15)}</button>
          <button type="button" data-view="grid" aria-label="Thumbnails" title="Thumbnails">${ic('layout-grid', 15)}</button>
        </div>
        <input class="rng pj-size" type="range" min="${SIZE.min}" max="${SIZE.max}" step="${SIZE.step}" aria-label="Thumbnail size" title="Thumbnail size" />
        <span class="pj-gap"></span>
        <button class="btn sm tint" type="button" data-do="add"></button>
        <button class="btn sm" type="button" data-do="overlay" title="Show on top of the video at the playhead">Overlay</button>
        <button class="ib" type="button" data-do="files" aria-label="Add files" title="Add files">${ic('file-plus', 16)}</button>
        <button class="ib" type="button" data-do="folder" aria-label="Add folder" title="Add folder">${ic('folder-input', 16)}</button>
        <button class="ib" type="button" data-do="remove" aria-label="Remove" title="Remove from the project">${ic('trash', 16)}</button>
      </div>
    </div>
  </div>`;

/** The folders down to the one on show; `searching` looks into all of them. */
export function pathHtml(root, folder, searching) {
  const steps = crumbs(root, folder).map(({ id, name }, i, all) => {
    const here = i === all.length - 1;
    return `${i ? ic('chevron-right', 12) : ''}<button class="pj-step" type="button"
      data-folder="${esc(id)}" data-drop="${esc(id)}" ${here ? 'aria-current="true"' : ''}
      title="${here ? 'You are here' : `Go to ${esc(name)}`}">${esc(name)}</button>`;
  });
  const all = '<span class="pj-all muted">Searching in every folder</span>';
  return `
    <button class="ib sm" type="button" data-do="up" aria-label="Up one folder" title="Up one folder"
      ${folder && !searching ? '' : 'disabled'}>${ic('corner-left-up', 15)}</button>
    <div class="pj-steps">${searching ? all : steps.join('')}</div>
    <button class="ib sm" type="button" data-do="new-folder" aria-label="New folder"
      title="Make a new folder here">${ic('folder-plus', 15)}</button>`;
}
