// The card of the picked components in the inspector: their words, colours, numbers, fonts, pictures
// and timing. A change goes to all of them.
import { ic } from '../../icons/icons.js';
import { el, textEl } from '../dom.js';
import { foldCard, iconButton } from '../inspector/fold-card.js';
import { toggleDisabled } from '../ops.js';
import { perChange, tryEdit } from '../panel-kit.js';
import {
  allComps,
  applyRow,
  atDefaults,
  cardState,
  compRefs,
  resetComps,
  rowsSignature,
  wouldChange,
} from './card-rules.js';
import { rowMakers } from './comp-rows.js';
import { WORDS } from './words.js';

/**
 * Mounts the card; answers {el, sig}, or null when something else is picked too. `env` is that of the
 * inspector's cards.
 */
export function mountCompCard(host, env) {
  const { S, refs, rows, fields, watch, kept } = env;
  if (!allComps(refs)) return null;
  const ids = refs.map(({ id }) => id);
  const state = perChange(S, () => cardState(S.project, refs));
  const first = state();
  if (first.state === 'none') return null;
  const sig = rowsSignature(first);
  watch(() => rowsSignature(state()));

  const card = foldCard(host, kept, {
    id: 'component',
    title: first.title,
    summary: () => WORDS.component,
  });
  const { head, body } = card;
  card.update();
  const root = head.parentElement;
  root.classList.add('comp-set');
  head.append(...headButtons());

  if (first.state === 'problem')
    for (const problem of new Set(first.problems)) body.append(textEl('p', problem, 'banner warn'));
  if (first.note) body.append(textEl('p', first.note, 'col-hint'));

  const rowNow = ({ id }) => state().rows.find((row) => row.id === id);
  const makers = rowMakers({ S, rows, ids, rowNow, write });
  let group;
  let timed = false;
  for (const row of first.rows) {
    const heading =
      row.type === 'timing' ? !timed && WORDS.timing : row.group !== group && row.group;
    if (heading) body.append(textEl('h4', heading, 'comp-group'));
    if (row.type === 'timing') timed = true;
    else group = row.group;
    const place = el('<div class="comp-row"></div>');
    place.dataset.setting = row.id;
    body.append(place);
    const update = makers[row.type](place, row);
    const paint = () => {
      const now = rowNow(row);
      if (!now) return;
      update(now);
      place.title = now.mixed ? WORDS.mixedTip : now.idle ? WORDS.idleTip : '';
      place.classList.toggle('idle', now.idle);
    };
    paint();
    fields.push(paint);
  }
  return { el: root, sig };

  // --- the heading ----------------------------------------------------------------------------------

  function headButtons() {
    const items = () => compRefs(S.project, refs);
    const eye = iconButton('eye', '', () => toggleDisabled(S, refs));
    const reset = iconButton('rotate-ccw', WORDS.resetTip, () =>
      tryEdit(S, WORDS.reset, (project) => resetComps(project, ids), { src: 'insp-struct' }),
    );
    reset.ariaLabel = WORDS.reset;
    let shown = null;
    fields.push(() => {
      const off = items().every(({ disabled }) => disabled);
      if (off !== shown) {
        shown = off;
        eye.innerHTML = ic(off ? 'eye-off' : 'eye', 15);
        eye.ariaLabel = WORDS.eye(off, refs.length > 1);
        eye.title = WORDS.eyeTip(off, refs.length > 1);
        root.classList.toggle('off', off);
      }
      reset.disabled = atDefaults(S.project, refs);
    });
    return [eye, reset];
  }

  // --- rows -----------------------------------------------------------------------------------------

  function write({ id, type, label }, value, { live = false, word = 'Change', ...opts } = {}) {
    if (!wouldChange(S.project, ids, id, type, value)) return true;
    const done = tryEdit(
      S,
      `${word} ${label.toLowerCase()}`,
      (project) => applyRow(project, ids, id, type, value),
      { live, src: 'insp', key: `cmp:${ids.join()}:${id}`, ...opts },
    );
    if (!done) fields.forEach((update) => update());
    return done;
  }
}
