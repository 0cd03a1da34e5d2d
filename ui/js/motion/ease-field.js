// The easing of a transition or a motion: a list of named eases and the curve of the chosen one.
import { EASES, easeBezier } from '../../stage/motion.js';
import { el } from '../dom.js';
import {
  DEFAULT_BEZIER,
  bezierOfSpec,
  groupEases,
  specChoice,
  specFromBezier,
} from './bezier-model.js';
import { createEaseGraph } from './motion-graph.js';
import { DIFFERENT } from './motion-ui-model.js';

const MIXED = '+mixed';

/** What a list shows for an ease, or for null where several items differ. */
export const easeName = (spec) =>
  spec === null ? DIFFERENT : EASES.find(({ id }) => id === specChoice(spec))?.label;

/**
 * `getSpec()` is the ease that plays, null where several items differ; `chosen()` what the list shows, where
 * that is another; `first` the name of an entry for "" on top; `write(ease, live)` sets one, and a drag of the
 * curve is one undo step `label`. Answers {parts, update, destroy}.
 */
export function easeField(S, { getSpec, chosen = getSpec, first, label, getDur, write }) {
  const select = el('<select class="select" aria-label="Easing"></select>');
  if (first) select.append(new Option(first, ''));
  for (const { group, items } of groupEases(EASES)) {
    const part = document.createElement('optgroup');
    part.label = group;
    part.append(...items.map(({ id, label: name }) => new Option(name, id)));
    select.append(part);
  }
  const mixed = new Option(DIFFERENT, MIXED);
  mixed.disabled = true;
  select.addEventListener('change', () => {
    if (select.value !== 'custom') write(select.value);
    else write(specFromBezier(bezierOfSpec(getSpec(), easeBezier) ?? DEFAULT_BEZIER));
  });
  const graph = createEaseGraph({
    getSpec,
    getDur,
    onChange(ease, phase) {
      if (phase === 'start') S.begin(label);
      if (phase === 'end') S.end();
      else write(ease, phase !== 'step');
    },
  });
  return {
    parts: [select, graph.el],
    update() {
      const now = chosen();
      if (now !== null) mixed.remove();
      else if (!mixed.isConnected) select.append(mixed);
      select.value = now === null ? MIXED : now && specChoice(now);
      graph.set();
    },
    destroy: graph.destroy,
  };
}
