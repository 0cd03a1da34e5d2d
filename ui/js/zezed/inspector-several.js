// What can be changed about several things of a composition at once.
import { numberField } from '../fields.js';
import { count } from '../format.js';
import { LOOK, SECONDS, SHOW } from './inspector-form.js';
import { KIND_NAME } from './kinds.js';
import { SHARED, WORDS, sharedFields, shiftPlan } from './zezed-pick.js';

function kinds(picked) {
  const sums = new Map();
  for (const { kind } of picked) sums.set(kind, (sums.get(kind) ?? 0) + 1);
  return [...sums].map(([kind, n]) => count(n, KIND_NAME[kind].toLowerCase())).join(', ');
}

function later(comp, form) {
  const body = form.section('Time');
  const field = numberField({
    label: 'Move later by',
    ...SECONDS,
    min: -3600,
    max: 3600,
    onChange(by, final) {
      if (!final || !by) return;
      const edits = shiftPlan(comp.selectedItems, by, comp.reach);
      if (edits.length) form.write(edits, 'Move in time', { now: true });
      field.set(0);
    },
  });
  field.box.addEventListener('blur', () => field.set(0));
  body.append(field.el);
  form.note(
    body,
    'Moves every picked block in time by the same amount. Use a minus to move them earlier.',
  );
}

/** `form` comes from inspector-form.js. */
export function showSeveral(comp, form, picked) {
  form.head(
    'box-multiple',
    () => WORDS.several(picked.length),
    () => kinds(picked),
  );
  const { fields, time } = sharedFields(picked);
  const has = (keys) => keys.filter((key) => fields.includes(key));
  form.group('Look', has(SHARED.map(([key]) => key).filter((key) => LOOK.includes(key))));
  form.group(fields.includes('volume') ? 'Sound' : 'Show', has(SHOW));
  if (time) later(comp, form);
  if (!fields.length && !time) {
    form.note(
      form.host,
      'These have nothing in common that can be changed together. Pick fewer, or pick ones of the same kind.',
    );
  }
  form.note(form.host, 'Drag them in the picture to move them together, or use the arrow keys.');
}
