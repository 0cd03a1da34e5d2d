// The group of sequences at the top of the Project panel.
import { ic } from '../../icons/icons.js';
import { esc } from '../dom.js';
import { duration } from '../format.js';
import { fpsText, listSequences, openId, sizeText, unusedIds } from '../sequences.js';
import { seqKey } from './pj-model.js';

/**
 * `env` gives state() → {view, q, folder, picked}, openOther(), deleteUnused() and add(). Answers
 * {draw()}, which does nothing as long as nothing that it shows has changed.
 */
export function sequenceGroup(S, host, env) {
  let drawn = '';

  function row(one, { picked, q, view, open, unused }) {
    const key = seqKey(one.id);
    const tags = [
      one.main && '<span class="sq-tag main">Main</span>',
      unused.has(one.id) &&
        '<span class="sq-tag unused" title="No timeline shows this sequence">Not used</span>',
      one.id === open && '<span class="sq-tag open" title="It is open in the timeline">Open</span>',
    ];
    const where = q ? view.where[one.id] : '';
    return `
      <div class="sq ${one.id === open ? 'here' : ''} ${picked.has(key) ? 'on' : ''}" tabindex="0" data-key="${esc(key)}">
        <span class="sq-icon">${ic(one.main ? 'movie' : 'box-multiple', 17)}</span>
        <span class="sq-text">
          <span class="sq-line"><b class="ellipsis" title="${esc(one.name)}">${esc(one.name)}</b>${tags.filter(Boolean).join('')}</span>
          <span class="sq-line"><span class="sq-badge">${esc(sizeText(one.width, one.height))}</span><span class="sq-badge">${esc(fpsText(one.fps))}</span>
            ${where ? `<span class="sq-where ellipsis">${esc(where)}</span>` : ''}</span>
        </span>
        <span class="sq-len">${esc(duration(one.duration))}</span>
      </div>`;
  }

  function draw() {
    const state = env.state();
    const { view, q, folder } = state;
    const wanted = new Set(view.seqs);
    const all = !folder && !q;
    const rows = listSequences(S.root).filter(({ id }) => all || wanted.has(id));
    const open = openId(S);
    const unused = unusedIds(S.root);
    const now = JSON.stringify([
      q,
      folder,
      open,
      unused,
      rows.map((one) => [
        one.id,
        one.name,
        one.width,
        one.height,
        one.fps,
        Math.round(one.duration * 100),
        one.usedBy.length,
        view.where[one.id],
      ]),
    ]);
    if (now === drawn) return;
    drawn = now;
    host.hidden = !rows.length;
    const clean = !folder && !q && unused.length > 0;
    host.innerHTML = `
      <div class="sq-head"><b>Sequences</b><span class="muted">${rows.length}</span><span class="pj-gap"></span>
        ${clean ? '<button class="btn sm ghost" type="button" data-seq="unused" title="Delete the sequences that no timeline shows. You can bring them back with Undo.">Delete unused</button>' : ''}
        <button class="btn sm ghost" type="button" data-seq="other">Open other sequence</button>
        <button class="ib sm" type="button" data-seq="new" aria-label="New sequence" title="New sequence">${ic('plus', 15)}</button>
      </div>
      ${rows.map((one) => row(one, { ...state, open, unused: new Set(unused) })).join('')}`;
  }

  host.addEventListener('click', (event) => {
    const { seq } = event.target.closest('[data-seq]')?.dataset ?? {};
    ({ unused: env.deleteUnused, other: env.openOther, new: env.add })[seq]?.();
  });
  return { draw };
}
