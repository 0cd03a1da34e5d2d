// The bins of the Project panel, as a file may hold them.
import { FOLDER_NAME_MAX } from './limits.js';
import { isPlain } from './numbers.js';

/** A name in one line, cut by whole characters. */
export const cleanName = (name, max = FOLDER_NAME_MAX) =>
  [
    ...String(name ?? '')
      .toWellFormed()
      .replace(/\s+/g, ' ')
      .trim(),
  ]
    .slice(0, max)
    .join('')
    .trim();

/** A folder list without doubles, lost parents and loops. */
export function normalizeFolders(list) {
  const folders = new Map();
  for (const entry of Array.isArray(list) ? list : []) {
    if (!isPlain(entry) || typeof entry.id !== 'string' || !entry.id || folders.has(entry.id))
      continue;
    const folder = { id: entry.id, name: cleanName(entry.name) || 'Folder' };
    if (typeof entry.parent === 'string' && entry.parent) folder.parent = entry.parent;
    folders.set(folder.id, folder);
  }
  for (const folder of folders.values())
    if (folder.parent === folder.id || !folders.has(folder.parent)) delete folder.parent;
  for (const folder of folders.values()) {
    const walk = new Set([folder.id]);
    for (let at = folder; at.parent; at = folders.get(at.parent)) {
      if (walk.has(at.parent)) {
        delete at.parent;
        break;
      }
      walk.add(at.parent);
    }
  }
  return [...folders.values()];
}
