// The Components tab: ready-made animated graphics, and those that the project holds.
import { ic } from '../../icons/icons.js';
import { addComp, compDefs } from '../../stage/compitems.js';
import { BUILTIN_GROUPS, builtinCards, builtinDef } from '../../stage/components-builtin.js';
import { compState } from '../../stage/model/comp-values.js';
import { compUrl } from '../api.js';
import { $, el, esc } from '../dom.js';
import { tryEdit } from '../panel-kit.js';
import { toast } from '../ui.js';
import { loopSamples } from './sample-cards.js';

const SEEN = 0.1; // seconds after the way in
const byName = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

const cardHtml = ({ kind, id, name, tip, problem }) => `
  <button class="flt-card comp-card ${problem ? 'broken' : ''}" type="button" data-card data-kind="${kind}" data-id="${esc(id)}" title="${esc(problem || tip || name)}">
    <span class="flt-pic" ${problem ? '' : `data-sample="${esc(id)}"`}>${problem ? ic('alert-triangle', 20) : ''}</span>
    <span class="flt-name">${esc(name)}</span>${problem ? `<small>${esc(problem)}</small>` : ''}
  </button>`;

/** Answers {el, destroy}. */
export function componentsPanel(S) {
  const root = el(`
    <div class="comps">
      <h2>Components</h2>
      <p class="col-hint">Animated graphics whose words, colours and numbers you change in Controls. A click adds one at the playhead.</p>
      <div class="comps-list"></div>
    </div>`);
  const list = $('.comps-list', root);
  let samples = null;
  let drawn = '';

  const own = () =>
    Object.keys(compDefs(S.project))
      .map((id) => {
        const { ok, name, problem } = compState(S.project, id);
        return { kind: 'project', id, name: name || id, problem: ok ? '' : problem };
      })
      .sort((a, b) => byName.compare(a.name, b.name) || (a.id < b.id ? -1 : 1));

  const defOf = (kind, id) => (kind === 'ready' ? builtinDef(id) : compState(S.project, id).def);

  function draw() {
    const groups = [
      ...BUILTIN_GROUPS.map((group) => [
        group,
        builtinCards(group).map((card) => ({ ...card, kind: 'ready' })),
      ]),
      ['In this project', own()],
    ];
    const html = groups
      .filter(([, cards]) => cards.length)
      .map(
        ([name, cards]) =>
          `<h3>${esc(name)}</h3><div class="flt-grid">${cards.map(cardHtml).join('')}</div>`,
      )
      .join('');
    if (html === drawn) return;
    drawn = html;
    samples?.destroy();
    list.innerHTML = html;
    samples = loopSamples(list, 'component', list, {
      calm: true,
      optionsOf: (id, box) => ({
        def: defOf(box.closest('[data-card]').dataset.kind, id),
        assetUrl: (file) => compUrl(S.id, id, file),
      }),
    });
  }

  function add(card, { at = S.time, track } = {}) {
    const { id } = card;
    const { problem } = card.kind === 'project' ? (own().find((one) => one.id === id) ?? {}) : {};
    if (problem) return toast(problem);
    let made = null;
    const done = tryEdit(S, 'Add component', (project) => {
      made = addComp(project, { def: id, start: at, track }).item;
    });
    if (!done) return undefined;
    S.select('comp', made.id);
    // At its first frame it has not come in yet.
    const { timing } = compState(S.project, id).def;
    return S.seek(made.start + Math.min(made.duration / 2, timing.in + SEEN));
  }

  list.addEventListener('click', ({ target }) => {
    const card = target.closest('[data-card]');
    if (card) add({ kind: card.dataset.kind, id: card.dataset.id });
  });
  const placed = ({ detail }) => add(detail, detail);
  window.addEventListener('ovr-comp-place', placed);
  const end = S.on('change', ({ live } = {}) => !live && draw());
  draw();
  return {
    el: root,
    destroy() {
      end();
      window.removeEventListener('ovr-comp-place', placed);
      samples?.destroy();
      root.remove();
    },
  };
}
