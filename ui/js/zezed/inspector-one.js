// What can be changed about one thing of a composition.
import { el, putWords } from '../dom.js';
import { LOOK, SECONDS, SHOW } from './inspector-form.js';
import { kindIcon, nameOf, placeOf } from './kinds.js';
import { positionRows } from './position-rows.js';
import { WORDS, canRetype, textResult } from './zezed-pick.js';

const LONGEST = 36_000; // s

function words(comp, form, id) {
  const body = form.section('Words');
  const area = el(
    '<textarea class="input" rows="2" spellcheck="false" aria-label="Text"></textarea>',
  );
  const now = () => comp.byId.get(id);
  area.addEventListener('input', () => {
    const text = now() && textResult(now(), area.value);
    if (typeof text === 'string') form.write([{ target: id, set: { text } }], 'Change text');
  });
  form.follow((others) => {
    // Whoever types goes on from what others made of these words meanwhile.
    const isNew = others && now() && textResult(now(), area.value) !== null;
    if (document.activeElement !== area || isNew) putWords(area, now()?.text ?? '');
  });
  body.append(area);
}

function time(comp, form, id) {
  const { editable, from = 0 } = comp.byId.get(id);
  const body = form.section('Time');
  const down = Math.floor(from / SECONDS.step) * SECONDS.step; // as the field can show it
  for (const [key, label, min, first = 0] of [
    ['start', 'Start', down, from],
    ['duration', 'Length', 0.05],
  ]) {
    if (!editable.includes(key)) continue;
    const row = form.rows.number(body, {
      label,
      ...SECONDS,
      min,
      max: Math.max(1, Math.min(comp.reach, LONGEST)),
      current: () => comp.byId.get(id)?.[key] ?? 0,
      write: (v, live) =>
        form.write([{ target: id, set: { [key]: Math.max(first, v) } }], `Change ${key}`, { live }),
    });
    form.follow(row);
  }
}

/** `form` comes from inspector-form.js, `values` from inspector-values.js. */
export function showOne(comp, form, values, { id, kind, editable, page }) {
  const now = () => comp.byId.get(id) ?? { kind, label: '', editable: [], style: {} };
  const has = (keys) => keys.filter((key) => editable.includes(key));
  form.head(
    kindIcon(kind),
    () => nameOf(now()),
    () => placeOf(comp, now()),
  );
  if (!editable.length) return form.note(form.host, 'This one cannot be changed here.');
  if (canRetype({ editable })) words(comp, form, id);
  if (page) form.note(form.section('Words'), WORDS.otherFile(page));
  const look = form.group('Look', has(LOOK));
  if (look && kind === 'text' && !canRetype({ editable })) form.note(look, WORDS.parts);
  if (has(['x', 'left']).length) {
    const facts = () => values.facts(id) ?? { info: null, then: now() };
    const { rows, write } = form;
    form.follow(positionRows(form.section('Position'), { comp, id, rows, facts, write }));
  }
  form.group(editable.includes('volume') ? 'Sound' : 'Show', has(SHOW));
  if (has(['start', 'duration']).length) time(comp, form, id);
}
