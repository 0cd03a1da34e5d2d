// Rules and sentences of the Project panel, without any page markup.
import { shownIn } from '../../stage/model/nests.js';
import { inWords, count } from '../format.js';
import { M } from '../stage-api.js';

// --- Keys of what can be picked --------------------------------------------------------------------

export const mediaKey = (id) => `m:${id}`;
export const folderKey = (id) => `f:${id}`;
export const seqKey = (id) => `s:${id}`;

const KINDS = { m: 'media', f: 'folder', s: 'seq' };

/** {kind: "media" | "folder" | "seq", id}, or null for any other text. */
export function parseKey(key) {
  const [, letter, id] = /^([mfs]):(.+)$/s.exec(key ?? '') ?? [];
  return letter ? { kind: KINDS[letter], id } : null;
}

/** Keys sorted into {media, folders, sequences}. */
export function partsOf(keys) {
  const ids = (kind) =>
    [...keys]
      .map(parseKey)
      .filter((part) => part?.kind === kind)
      .map(({ id }) => id);
  return { media: ids('media'), folders: ids('folder'), sequences: ids('seq') };
}

// --- What a folder shows -----------------------------------------------------------------------------

/** "B-roll › Day 2"; empty at the top level. */
export const folderText = (root, id) =>
  M.folderPath(root, id)
    .map(({ name }) => name)
    .join(' › ');

export const crumbs = (root, id) => [{ id: '', name: 'Project' }, ...M.folderPath(root, id)];
export const parentOf = (root, id) => M.folderPath(root, id).at(-2)?.id ?? '';

/** Folder to how many things are directly in it. */
function counts(root) {
  const all = new Map(M.folderList(root).map(({ id }) => [id, 0]));
  const note = (folder) => all.has(folder) && all.set(folder, all.get(folder) + 1);
  for (const { parent } of M.folderList(root)) note(parent);
  for (const { folder } of root.media ?? []) note(folder);
  for (const { folder } of Object.values(root.nests ?? {})) note(folder);
  return all;
}

export const itemCount = (root, id) => {
  const { folders, media, sequences } = M.folderChildren(root, id);
  return count(folders.length + media.length + sequences.length, 'item');
};

/** What the panel lists: the content of a folder, or the hits of a search in every folder. */
export function viewOf(root, folderId, q = '') {
  const inside = counts(root);
  const folder = ({ id, name }, where = '') => ({
    id,
    name,
    count: count(inside.get(id), 'item'),
    where,
  });
  const word = q.trim().toLowerCase();
  if (!word) {
    const { folders, media, sequences } = M.folderChildren(root, folderId);
    return {
      folders: folders.map((one) => folder(one)),
      media: media.map(({ id }) => ({ id, where: '' })),
      seqs: folderId ? sequences : ['main', ...sequences],
      where: {},
    };
  }
  const hit = (name) =>
    String(name ?? '')
      .toLowerCase()
      .includes(word);
  const texts = new Map(M.folderList(root).map(({ id }) => [id, folderText(root, id)]));
  const seqs = Object.entries(root.nests ?? {}).filter(([, nest]) => hit(nest.name));
  return {
    folders: M.folderList(root)
      .filter(({ name }) => hit(name))
      .map((one) => folder(one, texts.get(one.parent))),
    media: (root.media ?? [])
      .filter(({ name }) => hit(name))
      .map((media) => ({ id: media.id, where: texts.get(media.folder) ?? '' })),
    seqs: [...(hit(root.name || 'Main') ? ['main'] : []), ...seqs.map(([id]) => id)],
    where: Object.fromEntries(seqs.map(([id, nest]) => [id, texts.get(nest.folder) ?? ''])),
  };
}

/** The keys of the folders and files of a view, as they are drawn. */
export const cardKeys = (view) => [
  ...view.folders.map(({ id }) => folderKey(id)),
  ...view.media.map(({ id }) => mediaKey(id)),
];

// --- Picking -------------------------------------------------------------------------------------------

export const emptyPick = () => ({ sel: new Set(), anchor: null });

/** The pick after a click on `key`, which stands in the list `order`. */
export function pick(state, key, order, { shift = false, toggle = false } = {}) {
  if (toggle) {
    const sel = new Set(state.sel);
    if (!sel.delete(key)) sel.add(key);
    return { sel, anchor: key };
  }
  const [from, to] = [order.indexOf(state.anchor), order.indexOf(key)].sort((a, b) => a - b);
  if (shift && from >= 0) {
    return { sel: new Set(order.slice(from, to + 1)), anchor: state.anchor };
  }
  return { sel: new Set([key]), anchor: key };
}

/** Every folder and file of a view; sequences are never part of it. */
export function pickAll(view) {
  const keys = cardKeys(view);
  return { sel: new Set(keys), anchor: keys[0] ?? null };
}

/** The pick without what is gone. */
export function prune(state, valid) {
  const there = new Set(valid);
  return {
    sel: new Set([...state.sel].filter((key) => there.has(key))),
    anchor: there.has(state.anchor) ? state.anchor : null,
  };
}

export const selectedText = (n) => `${n} selected`;

// --- Moving ----------------------------------------------------------------------------------------------

export function canDropOn(root, keys, folderId) {
  if (folderId && !M.findFolder(root, folderId)) return false;
  const { media, folders, sequences } = partsOf(keys);
  if (folders.some((id) => M.folderBranch(root, id).has(folderId))) return false;
  return media.length + folders.length + sequences.filter((id) => id !== 'main').length > 0;
}

/** What a drag of the card `key` takes along. */
export const dragSet = (sel, key) => (sel.has(key) ? [...sel] : [key]);

// --- Removing --------------------------------------------------------------------------------------------

const unique = (list) => [...new Set(list)];
const split = (list, test) => [list.filter(test), list.filter((one) => !test(one))];

const nestsOf = (root) => Object.entries(root.nests ?? {});

/**
 * The timelines that show each of the `sequences`, by name, Main first. One that only others of the
 * list show has none, as long as nothing else shows those.
 */
function showing(root, sequences) {
  const hosts = [
    { id: 'main', name: 'Main', shows: shownIn(root) },
    ...nestsOf(root).map(([id, nest]) => ({
      id,
      name: nest.name || 'Sequence',
      shows: shownIn(nest),
    })),
  ];
  const free = new Set(sequences);
  const users = (id) => hosts.filter((host) => !free.has(host.id) && host.shows.has(id));
  for (let before = -1; before !== free.size;) {
    before = free.size;
    for (const id of free) if (users(id).length) free.delete(id);
  }
  return new Map(sequences.map((id) => [id, users(id).map(({ name }) => name)]));
}

/** What goes when the `parts` (from `partsOf`) are removed, and what of it is in use. */
export function deletePlan(root, parts) {
  const picked = parts.folders.filter((id) => M.findFolder(root, id));
  const inside = picked.map((id) => M.folderContents(root, id));
  const known = new Set(root.media.map(({ id }) => id));
  const folders = unique([...picked, ...inside.flatMap((one) => one.folders)]);
  const media = unique([
    ...parts.media.filter((id) => known.has(id)),
    ...inside.flatMap((one) => one.media),
  ]);
  const sequences = unique([
    ...parts.sequences.filter((id) => id !== 'main' && Object.hasOwn(root.nests ?? {}, id)),
    ...inside.flatMap((one) => one.sequences),
  ]);
  const users = showing(root, sequences);
  const [usedSeqs, unusedSeqs] = split(sequences, (id) => users.get(id).length > 0);
  const usage = M.mediaUsage(root, media, unusedSeqs);
  const [usedMedia, unusedMedia] = split(media, (id) => usage.get(id).length > 0);
  const total = media.length + sequences.length;
  const used = usedMedia.length + usedSeqs.length;
  return {
    media,
    folders,
    sequences,
    usedMedia,
    unusedMedia,
    usedSeqs,
    unusedSeqs,
    where: unique([
      ...usedMedia.flatMap((id) => usage.get(id)),
      ...usedSeqs.flatMap((id) => users.get(id)),
    ]),
    total,
    used,
    unused: total - used,
    main: parts.sequences.includes('main'),
  };
}

/** The same plan without what is used; a folder stays when something used is inside. */
export function unusedOnly(root, plan) {
  const going = new Set([...plan.unusedMedia, ...plan.unusedSeqs]);
  const folders = plan.folders.filter((id) => {
    const { media, sequences } = M.folderContents(root, id);
    return [...media, ...sequences].every((one) => going.has(one));
  });
  return {
    ...plan,
    media: plan.unusedMedia,
    sequences: plan.unusedSeqs,
    folders,
    usedMedia: [],
    usedSeqs: [],
    where: [],
    total: plan.unused,
    used: 0,
  };
}

/** "5 files", "1 sequence", "3 items" */
export function thingsText({ media, sequences }) {
  const word = !sequences.length ? 'file' : !media.length ? 'sequence' : 'item';
  return count(media.length + sequences.length, word);
}

export function doneText({ media, sequences, folders }) {
  const parts = [
    [media, 'file'],
    [sequences, 'sequence'],
    [folders, 'folder'],
  ]
    .filter(([list]) => list.length)
    .map(([list, word]) => count(list.length, word));
  return parts.length ? `Removed ${inWords(parts)}.` : 'Nothing was removed.';
}

/** The words of the one question: {title, message, all, some}; `some` is "" without a second button. */
export function confirmCopy(plan) {
  const places = plan.where.join(', ');
  const originals = plan.media.length
    ? ' The originals on your computer are not touched. This can not be undone.'
    : '';
  if (plan.total === 1) {
    const [word, clips] = plan.media.length
      ? ['file', 'removes those clips']
      : ['sequence', 'removes it from there'];
    return {
      title: `Remove this ${word}?`,
      message: `This ${word} is used in your video (${places}). Removing it also ${clips}.${originals}`,
      all: 'Remove',
      some: '',
    };
  }
  const things = thingsText(plan);
  const [are, them] = plan.used === 1 ? ['is', 'it'] : ['are', 'them'];
  return {
    title: `Remove ${things}?`,
    message: `${plan.used} of these ${things} ${are} used in your video (${places}). Removing ${them} also removes those clips.${originals}`,
    all: `Remove all ${plan.total}`,
    some: plan.unused ? `Remove only the ${plan.unused} unused` : '',
  };
}

// --- Importing -------------------------------------------------------------------------------------------

/** The closing sentence of an import. */
export function importText({
  added = 0,
  folders = 0,
  skipped = 0,
  already = 0,
  truncated = false,
}) {
  const parts = [];
  if (added) {
    parts.push(`Added ${count(added, 'file')}${folders ? ` in ${count(folders, 'folder')}` : ''}.`);
  } else parts.push(already ? 'Nothing new was added.' : 'Nothing was added.');
  if (skipped) {
    const them = skipped === 1 ? 'it' : 'them';
    parts.push(
      `${count(skipped, 'file')} ${skipped === 1 ? 'was' : 'were'} skipped because Ovrel can not open ${them}.`,
    );
  }
  if (already) {
    parts.push(
      `${count(already, 'file')} ${already === 1 ? 'was' : 'were'} already in your project.`,
    );
  }
  if (truncated) parts.push('The folder is very large, so some files were left out.');
  return parts.join(' ');
}
