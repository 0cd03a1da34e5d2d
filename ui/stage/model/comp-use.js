// What a project holds of components: definitions, the items that show them, and the files that both
// need. Definitions that were made separate share a folder, and a picture that somebody chose once
// stays there, because undo may need it again.
import { isCompKey, LIMITS } from '../components/basics.js';
import { pathKind } from '../components/paths.js';
import { itemsOf } from './items.js';
import { isPlain } from './numbers.js';
import { mainOf } from './sequences.js';
import { sequencesOf } from './usage.js';

export const compDefs = (project) => {
  const defs = mainOf(project).compDefs;
  return isPlain(defs) ? defs : {};
};

/** Every component item, or those of one definition: [{item, sequence}]. */
export const compItems = (project, key) =>
  sequencesOf(project).flatMap(({ id, timeline }) =>
    itemsOf(timeline, 'comp')
      .filter((item) => key === undefined || item.def === key)
      .map((item) => ({ item, sequence: id })),
  );

// ---- files --------------------------------------------------------------------------------------

const PATHS = /(?:assets|fonts)\/[A-Za-z0-9_./-]+/g;

/** Every path that a definition or a value names, also one that is not checked yet. */
const pathsIn = (value) =>
  (JSON.stringify(value) ?? '').replaceAll(/\\+\//g, '/').match(PATHS) ?? [];

function pathsOfDef(def) {
  const { files, from, ...content } = isPlain(def) ? def : {};
  return pathsIn(content);
}

/** The key of the folder from which a definition reads its files. */
export const folderOf = (key, def) => (isCompKey(def?.fileKey) ? def.fileKey : key);

/** The files in a folder that the project's definitions list. */
export const filesIn = (project, folder) =>
  Object.entries(compDefs(project))
    .filter(([key, def]) => folderOf(key, def) === folder)
    .flatMap(([, def]) => def?.files ?? []);

/** The pictures of its own that a component shows in its items, by their paths. */
export const chosenFiles = (project, key) =>
  new Set(
    compItems(project, key)
      .flatMap(({ item }) => Object.values(item.values ?? {}))
      .filter((value) => typeof value === 'string' && pathKind(value) === 'picture'),
  );

/** The files of a folder that any definition or item needs: a set of paths, or null without one. */
export function filesInUse(project, folder) {
  const readers = Object.entries(compDefs(project)).filter(
    ([key, def]) => folderOf(key, def) === folder,
  );
  if (!readers.length) return null;
  return new Set(
    readers.flatMap(([key, def]) => [...pathsOfDef(def), ...chosenFiles(project, key)]),
  );
}

function fits(files) {
  const bytes = { picture: [], font: [] };
  for (const file of files) bytes[pathKind(file?.path ?? '')]?.push(Number(file.bytes) || 0);
  return (
    bytes.picture.length <= LIMITS.pictures &&
    bytes.font.length <= LIMITS.fonts &&
    bytes.picture.reduce((sum, one) => sum + one, 0) <= LIMITS.picturesBytes
  );
}

const pathsOf = (files) => new Set((files ?? []).map((file) => file?.path));

/**
 * The files that the definition `input` under `key` lists. When the folder holds more than a
 * component may have, those that nobody needs are left out. `added` are paths that an item is about
 * to need; usually what the definition did not list before.
 */
export function listedFiles(project, key, input, files, added) {
  if (!Array.isArray(files) || fits(files)) return files;
  const old = compDefs(project)[key];
  const used = filesInUse(project, folderOf(key, old));
  if (!used) return files;
  for (const path of pathsOfDef(input)) used.add(path);
  const known = pathsOf(old?.files);
  const fresh = (path) => (added ? added.includes(path) : !known.has(path));
  const kept = files.filter((file) => used.has(file?.path) || fresh(file?.path));
  return fits(kept) ? kept : kept.filter((file) => used.has(file?.path));
}
