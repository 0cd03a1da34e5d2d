// The files of a page folder. Nothing else of the compose script touches the disk.
//
// A project folder may come from somebody else, with links in the place of folders and files: they
// are replaced, never followed when something is written or removed.
import {
  constants,
  copyFileSync,
  linkSync,
  lstatSync,
  mkdirSync,
  openSync,
  closeSync,
  readdirSync,
  readFileSync,
  readlinkSync,
  readSync,
  realpathSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  utimesSync,
  writeFileSync,
} from 'node:fs';
import { homedir } from 'node:os';
import { basename, dirname, join, relative, sep } from 'node:path';

const attempt = (work, otherwise = null) => {
  try {
    return work();
  } catch {
    return otherwise;
  }
};

export const readText = (path) => readFileSync(path, 'utf8');

/** The size of a regular file, links followed; -1 when there is none. */
export const sizeOf = (path) =>
  attempt(() => {
    const stat = statSync(path);
    return stat.isFile() ? stat.size : -1;
  }, -1);
export const isFile = (path) => sizeOf(path) >= 0;
export const hasContent = (path) => sizeOf(path) > 0;

/** The names in a folder, in order; none when it can not be read. */
export const namesIn = (folder) => attempt(() => readdirSync(folder).sort(), []);

/** The real path of a file below a folder; null when there is none, or a link leads outside. */
export function fileBelow(folder, name) {
  return attempt(() => {
    const path = realpathSync(join(folder, name));
    return path.startsWith(realpathSync(folder) + sep) && isFile(path) ? path : null;
  });
}

/** Calls `work(read)`, where `read(from, length)` answers bytes of the file. */
export function readParts(path, work) {
  const file = openSync(path, 'r');
  try {
    return work((from, length) => {
      const bytes = Buffer.alloc(length);
      if (readSync(file, bytes, 0, length, from) !== length) throw new Error('The file is short.');
      return bytes;
    });
  } finally {
    closeSync(file);
  }
}

const here = (path) => attempt(() => lstatSync(path));
const remove = (path) => rmSync(path, { recursive: true, force: true });

/** Makes a real folder; a link or a file in its place goes. */
export function makeFolder(path) {
  if (here(path)?.isDirectory()) return;
  remove(path);
  mkdirSync(path, { recursive: true });
}

/** Makes `path` with `make(temporary)` and puts it in its place in one step. */
function putInPlace(path, make) {
  const temporary = join(dirname(path), `.${basename(path)}.${process.pid}`);
  rmSync(temporary, { recursive: true, force: true });
  make(temporary);
  if (here(path)?.isDirectory()) remove(path);
  renameSync(temporary, path);
}

export const writeFile = (path, content) =>
  putInPlace(path, (temporary) => writeFileSync(temporary, content));

/** Copies a file with its time; a copy of the same size and time is kept. */
export function copy(source, path) {
  const [from, old] = [statSync(source), here(path)];
  if (old?.isFile() && old.size === from.size && Math.abs(old.mtimeMs - from.mtimeMs) < 2) return;
  putInPlace(path, (temporary) => {
    copyFileSync(source, temporary, constants.COPYFILE_FICLONE);
    utimesSync(temporary, from.atime, from.mtime);
  });
}

/** Gives a file a second name, which is no link to look through; copies where that can not be. */
export function hardLink(source, path) {
  const real = realpathSync(source);
  const [from, old] = [statSync(real), here(path)];
  if (old?.isFile() && old.ino === from.ino && old.dev === from.dev) return;
  if (!attempt(() => (putInPlace(path, (temporary) => linkSync(real, temporary)), true)))
    copy(real, path);
}

const FOOTAGE =
  /\.(mp4|m4v|mov|mkv|webm|avi|mp3|wav|m4a|aac|ogg|flac|png|jpe?g|gif|webp|svg|ttf|otf|woff2?)$/i;

/**
 * Whether the renderer reads a file outside the page's folder through a link. It leaves out what it
 * takes for private: files of unknown kinds, hidden folders, and programs' own folders.
 */
function isReadThroughLinks(source, project) {
  const seen = (path, from) => {
    const inside = relative(from, path);
    const shown = inside.startsWith('..') ? path : inside;
    const own = [join(homedir(), 'Library'), '/etc', '/proc', '/sys', '/dev'];
    return (
      FOOTAGE.test(path) &&
      !shown.split(sep).some((part) => part.startsWith('.')) &&
      (shown === inside || !own.some((folder) => path.startsWith(folder + sep)))
    );
  };
  return seen(source, project) && seen(realpathSync(source), realpathSync(project));
}

/** Whether `link` only links a file. Of others it may have to write a copy, which takes long. */
export const isLinked = (source, path, project) =>
  FOOTAGE.test(path) && isReadThroughLinks(source, project);

/** Links a file into the page's folder, which lies in the folder `project`. */
export function link(source, path, project) {
  if (!isLinked(source, path, project)) return hardLink(source, path);
  if (here(path)?.isSymbolicLink() && readlinkSync(path) === source) return;
  if (!attempt(() => (putInPlace(path, (temporary) => symlinkSync(source, temporary)), true)))
    hardLink(source, path);
}

/**
 * The same for a page that stays when the project is deleted or its copies are cleared: files of the
 * folder `project` get a second name, and only what lies elsewhere is linked.
 */
export function keep(source, path, project) {
  const real = realpathSync(source);
  if (real.startsWith(realpathSync(project) + sep)) hardLink(real, path);
  else link(real, path, dirname(path));
}

/** Gives a file of the page's folder a second name; `target` is its way from the folder of `path`. */
export function alias(path, target) {
  if (here(path)?.isSymbolicLink() && readlinkSync(path) === target) return;
  if (!attempt(() => (putInPlace(path, (temporary) => symlinkSync(target, temporary)), true)))
    hardLink(join(dirname(path), target), path);
}

/** Removes what is in a folder but not among `names`. */
export function keepOnly(folder, names) {
  for (const name of namesIn(folder)) if (!names.has(name)) remove(join(folder, name));
}
