// The built-in backgrounds: pictures, videos and colours that a click puts into the film.
import { ic } from '../../icons/icons.js';
import { setSource } from '../../stage/play/media.js';
import { addLibraryBackground, libraryBackgrounds, libraryUrl, useLibraryCss } from '../api.js';
import { $, $$, el, esc } from '../dom.js';
import { duration } from '../format.js';
import { addImportedMedia, addOverlay } from '../ops.js';
import { toast } from '../ui.js';

const KINDS = [
  ['image', 'Images'],
  ['video', 'Videos'],
  ['color', 'Colours'],
];

// Lives as long as the page.
const kept = { kind: 'image', q: '' };

const text = (value) => String(value ?? '').toLowerCase();

/** The backgrounds of a kind that a search finds, by category in order of first appearance. */
export function groupsOf(list, kind, q = '') {
  const word = q.trim().toLowerCase();
  const groups = new Map();
  for (const one of list) {
    if (one.kind !== kind) continue;
    if (![one.label, one.category, one.name].some((part) => text(part).includes(word))) continue;
    const name = one.category || '';
    if (!groups.has(name)) groups.set(name, []);
    groups.get(name).push(one);
  }
  return [...groups];
}

function card(one) {
  const [w, h] = one.width && one.height ? [one.width, one.height] : [9, 16];
  const picture = one.thumb
    ? `<img src="${esc(libraryUrl(one.thumb))}" alt="" loading="lazy" draggable="false" />`
    : `<video src="${esc(libraryUrl(one.file))}#t=0.1" muted preload="metadata"></video>`;
  const time = one.kind === 'video' && one.duration > 0 ? duration(one.duration) : '';
  return `
    <button class="bg ${w > h * 1.05 ? 'wide' : ''}" type="button" data-name="${esc(one.name)}"
      title="Add ${esc(one.label)} at the playhead">
      <span class="bg-pic" style="aspect-ratio: ${Number(w)} / ${Number(h)}">${picture}${time ? `<i>${time}</i>` : ''}</span>
      <span class="bg-name ellipsis">${esc(one.label)}</span>
    </button>`;
}

/** Answers {el, stop, destroy}; `stop` ends the preview of a video. */
export function backgroundsView(S, ctx) {
  useLibraryCss();
  const root = el(`
    <div class="bgs">
      <label class="search">${ic('search', 15)}<input class="input" type="search"
        placeholder="Search backgrounds" aria-label="Search backgrounds" spellcheck="false" /></label>
      <div class="pj-chips" role="group" aria-label="Kind of background"></div>
      <div class="bgs-room"></div>
    </div>`);
  const field = $('input', root);
  const room = $('.bgs-room', root);
  const adding = new Set();
  let list = null;
  let preview = null;

  function stop() {
    if (!preview) return;
    setSource(preview, '');
    preview.remove();
    preview = null;
  }

  function draw() {
    stop();
    for (const video of $$('video', room)) setSource(video, '');
    const kinds = KINDS.filter(([id]) => list?.some(({ kind }) => kind === id));
    const kind = kinds.find(([id]) => id === kept.kind)?.[0] ?? kinds[0]?.[0];
    $('.pj-chips', root).innerHTML = kinds
      .map(
        ([id, label]) =>
          `<button class="chip" type="button" data-kind="${id}" aria-pressed="${id === kind}">${label}</button>`,
      )
      .join('');
    if (!list) return;
    const groups = groupsOf(list, kind, kept.q);
    if (!groups.length) {
      const none = list.length
        ? 'Nothing matches your search.'
        : 'No backgrounds are included in this copy of Ovrel.';
      room.innerHTML = `<p class="pj-none muted">${none}</p>`;
      return;
    }
    const single = groups.length === 1 && !groups[0][0];
    room.innerHTML = `<p class="muted">Click a background to add it at the playhead.</p>${groups
      .map(
        ([name, cards]) =>
          `${single ? '' : `<h3>${esc(name || 'Other')}</h3>`}<div class="bg-grid">${cards.map(card).join('')}</div>`,
      )
      .join('')}`;
  }

  const cardOf = (target) => target.closest('.bg');
  const recordOf = (node) => list.find(({ name }) => name === node.dataset.name);

  async function add(node) {
    const one = recordOf(node);
    if (adding.has(one.name)) return;
    adding.add(one.name);
    const label = $('.bg-name', node);
    label.textContent = 'Adding…';
    try {
      const { media } = await addLibraryBackground({ projectId: S.id, name: one.name });
      if (addImportedMedia(S, [media])) {
        ctx.fitTimeline?.();
        S.seek(0);
        toast(`Added ${one.label}.`, { kind: 'ok', timeout: 3000 });
      } else if (addOverlay(S, S.media(media.id), S.time))
        toast(`Added ${one.label} at the playhead.`, { kind: 'ok', timeout: 3000 });
    } catch (error) {
      toast(error.message || 'Could not add this background. Please try again.', { kind: 'err' });
    } finally {
      adding.delete(one.name);
      label.textContent = one.label;
    }
  }

  root.addEventListener('click', ({ target }) => {
    const kind = target.closest('[data-kind]')?.dataset.kind;
    if (kind) {
      kept.kind = kind;
      draw();
    } else if (cardOf(target)) add(cardOf(target));
  });
  room.addEventListener('pointerover', ({ target }) => {
    const node = cardOf(target);
    if (node?.contains(preview)) return;
    stop();
    const one = node && recordOf(node);
    if (one?.kind !== 'video') return;
    preview = el('<video class="bg-live" muted loop playsinline></video>');
    preview.muted = true;
    preview.src = libraryUrl(one.file);
    $('.bg-pic', node).append(preview);
    preview.play().catch(() => {});
  });
  room.addEventListener('pointerleave', stop);
  field.value = kept.q;
  field.addEventListener('input', () => {
    kept.q = field.value;
    draw();
  });
  draw();
  libraryBackgrounds().then((found) => {
    list = found;
    draw();
  });
  return {
    el: root,
    stop,
    destroy() {
      list = null;
      draw();
      room.replaceChildren();
      root.remove();
    },
  };
}
