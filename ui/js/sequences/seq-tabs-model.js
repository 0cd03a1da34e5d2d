// The rules of the tabs above the timeline, without any page markup.
import { clamp } from '../dom.js';
import { M } from '../stage-api.js';

export const MAIN = 'main';

export const WORDS = {
  tabsLabel: 'Open sequences',
  closeTip: 'Close this tab (or middle-click it)',
  addTip: 'New sequence, or open a sequence from another project',
  mainTip: 'The main sequence. It stays open.',
  gone: 'That sequence is not in the project any more.',
};

const has = (nests, id) => typeof id === 'string' && !!nests && Object.hasOwn(nests, id);

/** The tab that a path of opened sequences belongs to. */
export const idOfPath = (path) => path?.at(-1) ?? MAIN;

/** {open, active} of what a file holds; "main" comes first and is always there. */
export function clean(saved, nests) {
  const ids = Array.isArray(saved?.open) ? saved.open : [];
  const open = [...new Set([MAIN, ...ids.filter((id) => id !== MAIN && has(nests, id))])];
  return { open, active: open.includes(saved?.active) ? saved.active : MAIN };
}

/** What is stored; null when only Main is open. */
export function toSaved({ open, active }) {
  const others = open.filter((id) => id !== MAIN);
  return others.length || active !== MAIN ? { open: others, active } : null;
}

export function openTab(state, id, nests) {
  const wanted = id || MAIN;
  if (wanted !== MAIN && !has(nests, wanted)) return state;
  const open = state.open.includes(wanted) ? state.open : [...state.open, wanted];
  return { open, active: wanted };
}

/** {state, next}: `next` is the tab to show when the one on show was closed, else null. */
export function closeTab(state, id) {
  const at = state.open.indexOf(id);
  if (id === MAIN || at < 0) return { state, next: null };
  const open = state.open.filter((one) => one !== id);
  if (id !== state.active) return { state: { open, active: state.active }, next: null };
  const next = state.open[at - 1];
  return { state: { open, active: next }, next };
}

/** The next tab, or the one before; round at the ends. */
export function cycle({ open, active }, dir) {
  const at = open.indexOf(active) + (dir >= 0 ? 1 : -1);
  return open.at(at % open.length);
}

/** Without the tabs of sequences that are gone; the same object when nothing changed. */
export function prune(state, nests) {
  const next = clean(state, nests);
  const same = next.open.length === state.open.length && next.active === state.active;
  return same ? state : next;
}

export const nameOf = (root, id) =>
  id === MAIN ? 'Main' : (has(root?.nests, id) && root.nests[id].name?.trim()) || 'Sequence';

/** Changes when the strip has to be drawn again. */
export const signature = ({ open, active }, nests) =>
  JSON.stringify([active, open.map((id) => [id, nameOf({ nests }, id)])]);

// --- What a tab remembers --------------------------------------------------------------------------------

const atLeast0 = (v) => Math.max(0, Number(v) || 0);

/** Stores {time, pps, scrollLeft, scrollTop, sel} of a tab in the map `views`. */
export function remember(views, id, view) {
  const known = ({ type, id: item } = {}) => typeof type === 'string' && typeof item === 'string';
  views.set(id, {
    time: atLeast0(view.time),
    pps: atLeast0(view.pps),
    scrollLeft: atLeast0(view.scrollLeft),
    scrollTop: atLeast0(view.scrollTop),
    sel: (view.sel ?? [])
      .filter((one) => one && known(one))
      .map(({ type, id: item }) => ({ type, id: item })),
  });
}

/** The picked things that a sequence still has; captions always stay. */
export function keepExisting(project, sel) {
  const items = M.itemIndex(project);
  return sel.filter(({ type, id }) => type === 'caption' || items.has(id));
}

function lengthOf(project) {
  try {
    return M.layout(project).duration;
  } catch {
    return 0;
  }
}

/** What a tab remembers, as far as it still holds for its sequence; null for nothing. */
export function recall(views, id, project) {
  const view = views.get(id);
  if (!view) return null;
  return {
    ...view,
    time: clamp(view.time, 0, lengthOf(project)),
    sel: keepExisting(project, view.sel),
  };
}
