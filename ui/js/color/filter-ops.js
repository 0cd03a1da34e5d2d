// Putting a colour filter on the picked item, on the whole video or on every clip.
import { cleanFilter, filterDef } from '../../stage/filters.js';
import { refuse } from '../../stage/model/refuse.js';
import { listFor } from '../adv/items.js';
import { clamp } from '../dom.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const KINDS = ['clip', 'overlay', 'adjust'];
const NONE = { id: 'none', strength: 1 };
const NO_PICTURE = 'A nest has no picture of its own. Change the items inside it.';

const isReal = (filter) => !!filter && filter.id !== 'none';

/**
 * What a filter goes on: {type, id, item, index, own, inherited, current}. `type` is "video" for the
 * whole video, `index` a main clip's place, `own` the filter set there, `inherited` the whole video's
 * where it has none, `current` the one that shows.
 */
export function filterTarget(S) {
  const { type, id } = S.sel ?? {};
  const item = KINDS.includes(type) ? S.itemOf(type, id) : null;
  const whole = cleanFilter(S.root.look?.filter);
  if (!item) {
    const current = isReal(whole) ? whole : null;
    return { type: 'video', id: '', item: null, index: -1, own: whole, inherited: null, current };
  }
  const own = cleanFilter(item.filter);
  const inherited = !own && type !== 'adjust' && isReal(whole) ? whole : null;
  const index = type === 'clip' ? S.project.clips.indexOf(item) : -1;
  return { type, id, item, index, own, inherited, current: isReal(own) ? own : inherited };
}

/** Changes the record that holds a target's filter. */
function editFilter(S, { type, id }, label, change, opts) {
  return tryEdit(
    S,
    label,
    (project) => {
      if (type === 'video') return change(((project.root ?? project).look ??= {}));
      const { item } = M.openItem(project, id);
      if (item.nest) refuse(NO_PICTURE);
      return change(item);
    },
    { src: 'insp', ...opts },
  );
}

/** An edit of the filter of a given item. */
export const setFilterOn = (S, type, id, mutate, label = 'Change filter', opts) =>
  editFilter(S, { type, id }, label, mutate, opts);

export function setFilter(S, id, strength) {
  const target = filterTarget(S);
  const amount = clamp(strength ?? target.own?.strength ?? 1, 0, 1);
  return editFilter(S, target, 'Change filter', (holder) => {
    holder.filter = { id, strength: amount };
  });
}

/** Only where a filter is set; moves of one slider are one step. */
export function setStrength(S, v, { live = false } = {}) {
  const target = filterTarget(S);
  if (!isReal(target.own)) return false;
  const change = (holder) => (holder.filter = { ...holder.filter, strength: clamp(v, 0, 1) });
  const key = `filter-strength:${target.type}${target.id}`;
  return editFilter(S, target, 'Change filter strength', change, { key, live });
}

/** A clip below a filter of the whole video stays without one. */
export function removeFilter(S) {
  const target = filterTarget(S);
  const covered = ['clip', 'overlay'].includes(target.type) && isReal(S.root.look?.filter);
  return editFilter(S, target, 'Remove filter', (holder) => {
    if (covered) holder.filter = { ...NONE };
    else delete holder.filter;
  });
}

/** Puts the filter that shows on every clip; false when none shows. */
export function applyToAll(S) {
  const { current } = filterTarget(S);
  if (!current || !filterDef(current.id)) return false;
  return tryEdit(
    S,
    'Apply filter to all clips',
    (project) => {
      for (const type of ['clip', 'overlay'])
        for (const item of listFor(project, type)) {
          if (item.nest || S.media(item.media)?.kind === 'audio') continue;
          M.openItem(project, item.id).item.filter = { ...current };
        }
    },
    { src: 'insp' },
  );
}
