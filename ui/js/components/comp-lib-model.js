// The rules and words of "My components" and of components that move between projects. No page is
// touched here.
import { LIMITS } from '../../stage/components/basics.js';
import { defHashText, isNewerRev } from '../../stage/components/hash.js';
import { cleanTiming } from '../../stage/components/timing.js';
import {
  addComp,
  addCompDefs,
  compDefs,
  compItems,
  putCompDef,
  setCompTiming,
  setCompValues,
  updateCompDef,
} from '../../stage/compitems.js';
import { BUILTIN_GROUPS, builtinCards, newerCopy } from '../../stage/components-builtin.js';
import { compDefEntry, compState } from '../../stage/model/comp-values.js';
import { isPlain, roundMs } from '../../stage/model/numbers.js';
import { refuse } from '../../stage/model/refuse.js';
import { inWords } from '../format.js';
import { compRefs } from './card-rules.js';
import { isFromElsewhere, pasteComps } from './copy-rules.js';
import { WORDS } from './words.js';

export const NAME_MAX = LIMITS.nameMax;
export const listWords = inWords;

const PLACE = 'Click to add it at the playhead.';
const DRAG = 'Drag it onto a video layer to place it there.';
const MORE = 'Right-click for more.';
const tooLong = (limit) => `A name can have ${limit} letters at most.`;
const NAMELESS = 'Give the component a name.';

export const LW = {
  tab: 'Components',
  intro:
    'Add a ready-made moment to your video. Click a card to put it at the playhead, or drag it onto a video layer.',
  hoverTip: 'Point at a card to see it play.',
  project: 'In this project',
  mine: 'My components',
  emptyProject:
    'No components in this project yet. Add one from My components, or ask your assistant to build one.',
  emptyMine:
    'Components you save appear here. Right-click a component on the timeline and choose Save to My components.',
  loading: 'Reading My components…',
  loadFailed: (why) => `My components could not be read. ${why ?? ''}`.trim(),
  retry: 'Try again',
  usedIn: (n) => (n ? (n === 1 ? 'Used once' : `Used ${n} times`) : 'Not used yet'),
  inProjectAlready: 'Already in this project',
  cardTipMine: (name) => `${name}. ${PLACE} ${DRAG} ${MORE}`,
  cardTipProject: (name) => `${name}. ${PLACE} ${MORE}`,
  cardTipBuiltin: (name, tip) => `${name}. ${tip} ${PLACE} ${DRAG}`,
  added: (name) => `Added "${name}" at the playhead.`,
  addedAt: (name) => `Added "${name}".`,
  menu: {
    pasteSettings: 'Paste component settings',
    add: 'Add at the playhead',
    rename: 'Rename',
    reveal: 'Show in folder',
    remove: 'Remove from My components',
    save: 'Save to My components…',
  },
  rename: {
    title: 'Rename component',
    label: 'New name',
    ok: 'Rename',
    empty: NAMELESS,
    long: tooLong,
  },
  renamed: (name) => `Renamed to "${name}".`,
  removeTitle: 'Remove from My components',
  removeAsk: (name) =>
    `Remove "${name}" from My components? It goes to the Trash, so you can get it back from there. Components already in your projects are not changed.`,
  removeOk: 'Remove',
  removed: (name) => `"${name}" is in the Trash now.`,
  revealFailed: 'The folder could not be shown.',
  save: {
    title: 'Save to My components',
    name: 'Name',
    namePlaceholder: 'For example: Big word with a pill',
    useValues: "Use this item's texts and colours as the starting values",
    useValuesHelp:
      'Then every time you add it from My components, it starts with the words and colours you see now.',
    ok: 'Save',
    cancel: 'Cancel',
    empty: NAMELESS,
    long: tooLong,
    pickOne: 'Pick one component first.',
    broken: 'This component has a problem, so it can not be saved.',
  },
  replace: {
    title: 'Replace the saved component?',
    message: (name) =>
      `There is already a component called "${name}" in My components. Do you want to replace it? The old one goes to the Trash.`,
    ok: 'Replace',
    other: 'Choose another name',
  },
  savedNew: (name) => `Saved "${name}" to My components. You will find it in the Components tab.`,
  replacedOk: (name) => `Replaced "${name}" in My components.`,
  savedSkipped: (labels) =>
    `The picture of ${listWords(labels)} is one of your own pictures. It was not saved with the component, so the component's own picture is used.`,
  settings: {
    done: (n) =>
      n === 1 ? 'Settings pasted onto 1 component.' : `Settings pasted onto ${n} components.`,
    different:
      'These settings are from a different component, so they do not fit. Copy a component of the same kind, then try again.',
    some: (n, all) =>
      `Settings pasted onto ${n} of ${all} components. The others are a different component, so they were left as they are.`,
    nothingCopied: 'Copy a component first, then paste its settings.',
    pickOne: 'Pick the components to change first.',
  },
  update: {
    label: 'Update to the newer version',
    none: 'This component is already the newest version.',
    done: (name) => `"${name}" is now the newer version.`,
    several: (names) => `${listWords(names.map((name) => `"${name}"`))} are now the newer version.`,
    dropped: (labels) =>
      `These could not be kept, so they went back to how the new version makes them: ${listWords(labels)}.`,
  },
  pasteSettingsHint: 'Copy a component first.',
  saveHint: 'Pick one component.',
  cannotUse: 'Cannot be used.',
};

// --- From another project -------------------------------------------------------------------------

/** How a paste goes on: {mode: "same"}, {mode: "import", from, keys, defs} or {error}. */
export function pastePlan(project, payload, projectId) {
  if (!payload?.items?.length) return { error: WORDS.nothingToPaste };
  const keys = [...new Set(payload.items.map(({ def }) => def))];
  const here = !isFromElsewhere(payload, projectId);
  if (here && keys.every((key) => compDefEntry(project, key))) return { mode: 'same' };
  const { from, defs = {} } = payload;
  if (!from || !keys.every((key) => Object.hasOwn(defs, key))) return { error: WORDS.noLonger };
  return {
    mode: 'import',
    from,
    keys,
    defs: Object.fromEntries(keys.map((key) => [key, defs[key]])),
  };
}

/** Puts the answer of `component.import` and then the items into the project: {ids} or {error}. */
export function pasteImported(project, payload, at, projectId, answer) {
  if (!isPlain(answer?.keys)) return { error: WORDS.importMissing };
  if (Object.keys(answer.defs ?? {}).length) addCompDefs(project, answer.defs);
  return pasteComps(project, payload, at, projectId, answer.keys);
}

// --- Settings of a copied component ---------------------------------------------------------------

const sameLook = (a, b) =>
  !!a && !!b && defHashText({ ...a, name: '' }) === defHashText({ ...b, name: '' });

/** Which picked item gets which settings: {moves: [{id, values, timing}], skipped} or {error}. */
export function planPasteSettings(project, payload, ids, projectId) {
  if (!payload?.items?.length) return { error: LW.settings.nothingCopied };
  const items = compRefs(
    project,
    ids.map((id) => ({ type: 'comp', id })),
  );
  if (!items.length) return { error: LW.settings.pickOne };
  const here = !isFromElsewhere(payload, projectId);
  const moves = [];
  const skipped = [];
  for (const item of items) {
    const own = compDefEntry(project, item.def);
    const source = payload.items.find(
      (one) =>
        !(here && one.id === item.id) &&
        ((here && one.def === item.def) || sameLook(payload.defs?.[one.def], own)),
    );
    if (!source) skipped.push(item.id);
    else
      moves.push({
        id: item.id,
        values: structuredClone(source.values ?? {}),
        timing: source.timing ? { ...source.timing } : null,
      });
  }
  return moves.length ? { moves, skipped } : { error: LW.settings.different };
}

export function applyPasteSettings(project, { moves }) {
  const there = moves.filter(({ id }) => compRefs(project, [{ type: 'comp', id }]).length);
  for (const { id, values, timing } of there) {
    setCompValues(project, id, values, { replace: true });
    setCompTiming(project, id, null);
    if (timing) setCompTiming(project, id, cleanTiming(timing));
  }
  return there.length;
}

export const settingsDoneText = (done, all) =>
  done === all ? LW.settings.done(done) : LW.settings.some(done, all);

// --- The menu of components on the timeline -------------------------------------------------------

const entriesOf = (library) => library?.components ?? [];

/**
 * The definitions of the picked items that there is a newer version of: {mine (in My components), ready
 * (among the ready-made ones)}.
 */
export function updatableKeys(project, ids, library) {
  const items = compRefs(
    project,
    ids.map((id) => ({ type: 'comp', id })),
  );
  const keys = [...new Set(items.map(({ def }) => def))];
  const mine = keys.filter((key) => {
    const { from } = compDefEntry(project, key) ?? {};
    const entry = entriesOf(library).find(({ folder }) => from?.library && folder === from.library);
    return !!entry?.usable && isNewerRev(entry, { rev: Number(from.rev) || 0 });
  });
  const isOlder = (key) => {
    const { ok, def } = compState(project, key);
    return ok && !!newerCopy(def);
  };
  return { mine, ready: keys.filter((key) => !mine.includes(key) && isOlder(key)) };
}

const nameOf = (project, key) => compState(project, key).name;

/** The rows that stand in the menu: {save, settings, update}. */
export function menuRows(project, sel, clip, library) {
  const items = compRefs(project, sel);
  const broken = items.length === 1 && !compState(project, items[0].def).ok;
  const saveHint = items.length !== 1 ? LW.saveHint : broken ? LW.save.broken : '';
  const copied = !!clip?.items?.length;
  const ids = items.map(({ id }) => id);
  const keys = Object.values(updatableKeys(project, ids, library)).flat();
  return {
    save: { disabled: !!saveHint, hint: saveHint },
    settings: { disabled: !copied, hint: copied ? '' : LW.pasteSettingsHint },
    update: {
      show: keys.length > 0,
      keys,
      name: keys.length === 1 ? nameOf(project, keys[0]) : '',
    },
  };
}

/** Puts a newer version in place, as `component.update` answered it: {name, dropped}. */
export function applyUpdate(project, { key, def, from, fileKey, files, renamed }) {
  const list = Array.isArray(files) ? files : undefined;
  const { dropped } = updateCompDef(project, key, def, { from, fileKey, files: list, renamed });
  return { name: nameOf(project, key), dropped: dropped ?? [] };
}

/** The same for a copy of a ready-made component. */
export function updateReady(project, key) {
  putCompDef(project, newerCopy(compState(project, key).def), { key });
  return { name: nameOf(project, key), dropped: [] };
}

// --- Saving ---------------------------------------------------------------------------------------

export const tidyName = (text) =>
  String(text ?? '')
    .trim()
    .replace(/\s+/g, ' ');
const folded = (text) => tidyName(text).toLowerCase();

/** Why a typed name can not be used, or "". */
export function saveNameProblem(name) {
  const tidy = tidyName(name);
  if (!tidy) return LW.save.empty;
  return tidy.length > NAME_MAX ? LW.save.long(NAME_MAX) : '';
}

export const defaultSaveName = (project, item) => nameOf(project, item.def);

/** The entry that already has this name, or null. */
export const libraryHasName = (library, name) =>
  (folded(name) &&
    entriesOf(library).find((one) =>
      [one.name, one.folder].some((own) => folded(own) === folded(name)),
    )) ||
  null;

export const isNameTaken = (message) => /already a component called/i.test(message ?? '');

export function saveArgs(projectId, item, name, useValues, replace) {
  const args = { projectId, key: item.def, name: tidyName(name) };
  if (useValues && Object.keys(item.values ?? {}).length)
    args.values = structuredClone(item.values);
  if (replace) args.replace = true;
  return args;
}

export function savedText({ name, replaced, skipped = [] }) {
  const done = replaced ? LW.replacedOk(name) : LW.savedNew(name);
  return skipped.length ? `${done} ${LW.savedSkipped(skipped)}` : done;
}

// --- The Components tab ---------------------------------------------------------------------------

const names = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });
const byName = (a, b) => names.compare(a.name, b.name) || (a.id < b.id ? -1 : 1);

export function projectCards(project) {
  const uses = new Map();
  for (const { item } of compItems(project)) uses.set(item.def, (uses.get(item.def) ?? 0) + 1);
  return Object.entries(compDefs(project))
    .map(([key, stored]) => {
      const { ok, name, problem } = compState(project, key);
      return {
        id: key,
        key,
        name,
        ok,
        problem: ok ? '' : problem,
        uses: uses.get(key) ?? 0,
        from: stored?.from?.library ?? '',
      };
    })
    .sort(byName);
}

export const cardReason = ({ usable, reason }) => (usable ? '' : reason || LW.cannotUse);

export function libraryCards(library, project) {
  const here = new Set(Object.values(compDefs(project)).map((def) => def?.from?.library));
  return entriesOf(library)
    .map(({ folder, name, usable, reason, rev, def }) => ({
      id: folder,
      folder,
      name: name || folder,
      usable: !!usable,
      rev,
      reason: cardReason({ usable, reason }),
      def: usable ? def : null,
      inProject: here.has(folder),
    }))
    .sort(byName);
}

const groupId = (name) => name.toLowerCase().replace(/[^a-z0-9]+/g, '-');

/** Everything that the tab shows: {groups, project, mine}. `lib` is {state, answer, error}. */
export function tabModel(project, { state, answer, error }) {
  const own = projectCards(project);
  const mine = libraryCards(answer, project);
  const now = answer ? 'ready' : state === 'error' ? 'error' : 'loading';
  const messages = { ready: '', error: LW.loadFailed(error), loading: LW.loading };
  return {
    groups: BUILTIN_GROUPS.map((name) => ({ id: groupId(name), name, cards: builtinCards(name) })),
    project: { cards: own, empty: !own.length, emptyText: LW.emptyProject },
    mine: {
      state: now,
      cards: mine,
      empty: now === 'ready' && !mine.length,
      emptyText: LW.emptyMine,
      message: messages[now],
    },
  };
}

/** Adds an item of a ready-made definition, or of one of the project: {item}. */
export const addFromProject = (project, key, at, track) =>
  addComp(project, { def: key, start: Math.max(0, roundMs(at)), track });

/** The same with the answer of `component.use`, whose definition may be new here. */
export function addFromLibrary(project, answer, at, track) {
  const { key, reused, def } = answer ?? {};
  if (!key) refuse(WORDS.importMissing);
  if (!reused && !compDefEntry(project, key)) {
    if (!isPlain(def)) refuse(WORDS.importMissing);
    addCompDefs(project, { [key]: def });
  }
  return addFromProject(project, key, at, track);
}
