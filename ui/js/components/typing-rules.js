// Typing the words of a component on the picture: which part is meant, and what the text becomes.
import { controlValues } from '../../stage/components/values.js';
import { compState, compValueOpts } from '../../stage/model/comp-values.js';
import { findItem } from '../../stage/model/items.js';
import { applyRow, wouldChange } from './card-rules.js';

/** The texts of a component that stand in a part of it: [{id, part, label, maxChars, lines, value}]. */
export function textTargets(project, item) {
  const { ok, def } = compState(project, item.def);
  if (!ok) return [];
  const values = controlValues(def, item.values, compValueOpts(project));
  return def.controls
    .filter(({ type, part }) => type === 'text' && part)
    .map(({ id, part, label, max, lines = 1 }) => ({
      id,
      part,
      label,
      maxChars: max,
      lines,
      value: values[id],
    }));
}

/** Of candidates {rect: {left, top, width, height}} the smallest one under a point, or null. */
export function pickTextTarget(candidates, x, y) {
  const holds = ({ rect: { left, top, width, height } }) =>
    x >= left && x <= left + width && y >= top && y <= top + height;
  const area = ({ rect }) => rect.width * rect.height;
  return candidates.filter(holds).sort((a, b) => area(a) - area(b))[0] ?? null;
}

/** What was typed, as its setting takes it. */
export function typedText(text, { lines = 1 } = {}) {
  const all = String(text).toWellFormed().replace(/\r\n?/g, '\n');
  return lines > 1 ? all : all.replaceAll('\n', ' ');
}

/** The change that typing makes: {label, key, value, run(project)}, or null when nothing changes. */
export function textEditResult(project, itemId, controlId, text) {
  const found = findItem(project, itemId);
  if (found?.type !== 'comp') return null;
  const target = textTargets(project, found.item).find(({ id }) => id === controlId);
  if (!target) return null;
  const value = typedText(text, target);
  if (!wouldChange(project, [itemId], controlId, 'text', value)) return null;
  return {
    label: `Change ${target.label.toLowerCase()}`,
    key: `cmp:${itemId}:${controlId}`,
    value,
    run: (now) => applyRow(now, [itemId], controlId, 'text', value),
  };
}
