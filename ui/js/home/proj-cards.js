// The cards of projects and compositions: on the start page and wherever one is chosen.
import { ic } from '../../icons/icons.js';
import { $$, esc } from '../dom.js';
import { ago, duration } from '../format.js';
import { lazyThumbs } from '../thumbs.js';
import { KIND_TIPS, KIND_WORDS } from '../zezed/zezed-editable-model.js';

/**
 * The frame of every card. `attrs`, `openAttr`, `menuAttr` and `extra` are markup of the caller, with
 * every outside value escaped there.
 */
function cardHtml({ name, picture, badge, line, o }) {
  const menu =
    o.menu === false
      ? ''
      : `<button class="ib sm pcard-menu" type="button" aria-haspopup="menu" ${o.menuAttr ?? ''}
           aria-label="Actions for ${esc(name)}" title="Actions">${ic('dots', 16)}</button>`;
  const expanded = o.expanded === undefined ? '' : `aria-expanded="${!!o.expanded}"`;
  return `
    <article class="pcard ${esc(o.cls ?? '')}" ${o.attrs ?? ''}>
      <button class="pcard-open" type="button" ${o.openAttr ?? ''} ${expanded} ${o.disabled ? 'disabled' : ''}
        aria-label="${esc(o.openLabel ?? `Open ${name}`)}">
        <span class="pcard-pic">${picture}${badge ? `<span class="pcard-time">${esc(badge)}</span>` : ''}</span>
        <span class="pcard-name" title="${esc(name)}">${esc(name)}</span>
        ${line}
        ${o.extra ?? ''}
      </button>
      ${menu}
    </article>`;
}

const lineHtml = (text) => (text ? `<span class="pcard-line">${esc(text)}</span>` : '');

/**
 * `options`: cls, attrs, openAttr, openLabel, menuAttr, menu (false for none), line, extra, expanded.
 */
export function projectCardHtml(p, options = {}) {
  const name = p.name || 'Untitled';
  const edited = ago(p.modified);
  return cardHtml({
    name,
    picture: p.thumb
      ? `<span class="pcard-thumb" data-pthumb="${esc(p.thumb)}" data-turn="${Number(p.turn) || 0}"></span>${ic('movie', 24)}`
      : ic('movie', 24),
    badge: p.duration > 0 ? duration(p.duration) : '',
    line: lineHtml(options.line ?? (edited && `Edited ${edited}`)),
    o: options,
  });
}

export function compCardHtml(c, options = {}) {
  const edited = ago(c.modified);
  const gone = !!c.missing;
  return cardHtml({
    name: c.name || 'Untitled',
    picture: ic(gone ? 'alert-triangle' : 'tool', 24),
    badge: !gone && c.duration > 0 ? duration(c.duration) : '',
    line: gone
      ? lineHtml('The folder is not on this computer')
      : `<span class="pcard-tag" title="${KIND_TIPS.composition}">${KIND_WORDS.composition}</span>${lineHtml(options.line ?? (edited && `Edited ${edited}`))}`,
    o: { ...options, cls: `${options.cls ?? ''} ${gone ? 'gone' : ''}`, disabled: gone },
  });
}

/** Fills the pictures of the project cards in `host`, each when it comes into view. */
export function paintProjectThumbs(host) {
  for (const box of $$('[data-pthumb]', host)) {
    const [, project, media] =
      /^media\/([^/]+)\/([^/]+)\/thumbs$/.exec(box.dataset.pthumb ?? '') ?? [];
    if (!media) {
      box.classList.add('nothumb');
      continue;
    }
    box.dataset.pid = decodeURIComponent(project);
    box.dataset.thumb = decodeURIComponent(media);
  }
  lazyThumbs('').watch(host);
}
