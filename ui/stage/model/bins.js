// The folders of the Project panel: for files and sequences of the main project.
import { cleanName } from './folders.js';
import { uid } from './ids.js';
import { findMedia, findNest } from './items.js';
import { isPlain } from './numbers.js';
import { refuse } from './refuse.js';
import { mainOf } from './sequences.js';

const GONE = 'That folder is not there any more.';
const sameName = (a, b) => a.toLowerCase() === b.toLowerCase();

export const folderList = (project) => mainOf(project).mediaFolders ?? [];
export const findFolder = (project, id) =>
  folderList(project).find((folder) => folder.id === id) ?? null;

const needFolder = (project, id) => findFolder(project, id) ?? refuse(GONE);
const parentOf = (folder) => folder.parent ?? '';
const placeOf = (project, thing) => (findFolder(project, thing?.folder) ? thing.folder : '');

/** The folder that a file is in; empty for the top level. */
export const mediaFolderOf = (project, mediaId) =>
  placeOf(project, findMedia(mainOf(project), mediaId));

/** The folder that a sequence is in; the main one is always at the top level. */
export const sequenceFolderOf = (project, seqId) =>
  placeOf(project, findNest(mainOf(project), seqId));

/** The folders from the top level down to one, as `{id, name}`. */
export function folderPath(project, id) {
  const path = [];
  for (let at = findFolder(project, id); at; at = findFolder(project, at.parent))
    path.unshift({ id: at.id, name: at.name });
  return path;
}

/** The ids of a folder and of every folder inside it. */
export function folderBranch(project, id) {
  const branch = new Set(findFolder(project, id) ? [id] : []);
  // A set also goes through what is added to it on the way.
  for (const parent of branch)
    for (const folder of folderList(project)) if (folder.parent === parent) branch.add(folder.id);
  return branch;
}

const inFolders = (project, test) => {
  const main = mainOf(project);
  return {
    media: (main.media ?? []).filter((media) => test(placeOf(main, media))),
    sequences: Object.keys(main.nests ?? {}).filter((id) => test(sequenceFolderOf(main, id))),
  };
};

/** What is directly in a folder, or at the top level. */
export const folderChildren = (project, id) => ({
  folders: folderList(project).filter((folder) => parentOf(folder) === (id || '')),
  ...inFolders(project, (place) => place === (id || '')),
});

/** The ids of all that is in a folder, at any depth. */
export function folderContents(project, id) {
  const branch = folderBranch(project, id);
  const { media, sequences } = inFolders(project, (place) => branch.has(place));
  return {
    folders: [...branch].filter((folder) => folder !== id),
    media: media.map((m) => m.id),
    sequences,
  };
}

const namesIn = (project, parent, except) =>
  folderList(project)
    .filter((folder) => parentOf(folder) === (parent || '') && folder.id !== except)
    .map((folder) => folder.name);

/** Makes a folder; a name that is taken there gets a number. Answers its id. */
export function addFolder(project, name, parent) {
  if (parent) needFolder(project, parent);
  const wanted = cleanName(name) || 'New folder';
  const taken = namesIn(project, parent);
  let free = wanted;
  for (let n = 2; taken.some((other) => sameName(other, free)); n++) free = `${wanted} ${n}`;
  const folder = { id: uid('f'), name: free, ...(parent ? { parent } : {}) };
  const main = mainOf(project);
  main.mediaFolders = [...folderList(main), folder];
  return folder.id;
}

/** Follows names down from a folder, making what is missing; answers the last folder's id. */
export function ensureFolderPath(project, names, parent) {
  let at = parent || '';
  if (at) needFolder(project, at);
  for (const part of names ?? []) {
    const name = cleanName(part) || 'Folder';
    const known = folderList(project).find(
      (folder) => parentOf(folder) === at && sameName(folder.name, name),
    );
    at = known?.id ?? addFolder(project, name, at);
  }
  return at;
}

export function renameFolder(project, id, name) {
  const folder = needFolder(project, id);
  const clean = cleanName(name);
  if (!clean) refuse('A folder needs a name.');
  if (namesIn(project, folder.parent, id).some((other) => sameName(other, clean)))
    refuse('There is already a folder with this name here.');
  folder.name = clean;
  return folder;
}

const put = (thing, name, folder) => {
  if (folder) thing[name] = folder;
  else delete thing[name];
};

/** Moves files, folders and sequences into a folder, all or none; answers how many really moved. */
export function moveToFolder(project, items, target) {
  const main = mainOf(project);
  const to = target || '';
  if (to) needFolder(main, to);
  const known = (ids, find) => [...new Set(ids ?? [])].map(find).filter(Boolean);
  const folders = known(items?.folders, (id) => findFolder(main, id));
  for (const folder of folders)
    if (folderBranch(main, folder.id).has(to)) refuse('A folder can not go inside itself.');
  const moving = folders.filter((folder) => parentOf(folder) !== to);
  const taken = namesIn(main, to);
  for (const { name } of moving) {
    if (taken.some((other) => sameName(other, name)))
      refuse(`There is already a folder called "${name}" there.`);
    taken.push(name);
  }
  const things = [
    ...known(items?.media, (id) => findMedia(main, id)),
    ...known(items?.sequences, (id) => findNest(main, id)),
  ].filter((thing) => isPlain(thing) && placeOf(main, thing) !== to);
  for (const folder of moving) put(folder, 'parent', to);
  for (const thing of things) put(thing, 'folder', to);
  return moving.length + things.length;
}

/** Takes a folder away; what was inside goes up to its parent, whose id is answered. */
export function removeFolder(project, id) {
  const main = mainOf(project);
  const parent = parentOf(needFolder(main, id));
  const { folders, media, sequences } = folderChildren(main, id);
  for (const thing of [...media, ...sequences.map((seq) => findNest(main, seq))])
    put(thing, 'folder', parent);
  for (const folder of folders) put(folder, 'parent', parent);
  main.mediaFolders = folderList(main).filter((folder) => folder.id !== id);
  return parent;
}
