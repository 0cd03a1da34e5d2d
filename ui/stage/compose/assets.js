// Which file stands behind each name that the stage asks for, and what the page calls it.
import { createHash } from 'node:crypto';
import { basename, extname, join } from 'node:path';
import { parsePreparedTag } from '../grade.js';
import { fileBelow, hasContent, isFile, namesIn, readText } from './disk.js';
import { Problem } from './problem.js';

const SOUNDS = 'node_modules/hyperframes/dist/skills/media-use/audio/assets/sfx';
const CUT_FILE = /^cut-[a-z]+-[A-Za-z0-9-]+\.(mov|png)$/;
const COMP_KEY = /^k-[a-z0-9]{2,32}$/;
const COMP_FILE =
  /^(assets|fonts)(\/[A-Za-z0-9_][A-Za-z0-9._-]*){0,3}\/[A-Za-z0-9_][A-Za-z0-9._-]*\.[A-Za-z0-9_-]+$/;

/** An id as part of a file name. */
export const safeName = (id) =>
  String(id)
    .replace(/[^A-Za-z0-9._-]/g, '_')
    .slice(0, 80) || 'x';

const splitId = (id) => [id.slice(0, id.indexOf('/')), id.slice(id.indexOf('/') + 1)];
const masterOf = (name) => name.replace(/(\.[a-z0-9]+)$/, '.master$1');

/** The folder with a media's copies; null for an id that leads elsewhere. */
export function cacheOf(projectDir, id) {
  const name = safeName(id);
  return name === id && !name.startsWith('.') ? join(projectDir, 'cache', name) : null;
}

/** The names of the see-through copies that a media has for exports. */
export function cutoutNames(projectDir, id) {
  const cache = cacheOf(projectDir, id);
  if (!cache) return [];
  return namesIn(cache).filter((name) => name.startsWith('cut-') && hasContent(join(cache, name)));
}

/** The largest master of a video in its cache folder, or null. */
export function largestMaster(cache) {
  const masters = namesIn(cache ?? '')
    .map((name) => ({ name, size: Number(/^master-(\d{1,9})\.mp4$/.exec(name)?.[1] ?? -1) }))
    .filter(({ name, size }) => size >= 0 && hasContent(join(cache, name)))
    .sort((a, b) => b.size - a.size);
  return masters.length ? join(cache, masters[0].name) : null;
}

const SMALL = ['proxy-alpha.webm', 'proxy.mp4'];
const PREVIEWS = ['proxy-alpha.webm', 'proxy-1920.mp4', 'proxy.mp4'];
const firstIn = (cache, names) => names.map((name) => join(cache, name)).find(hasContent);

function soundMaster(cache) {
  const master = join(cache ?? '', 'master.m4a');
  return cache && hasContent(master) ? master : null;
}

export const missingFile = (media) =>
  `This file is missing: ${media.name || basename(media.path || '') || media.id}. Put it back, or ` +
  'right-click it in Project and choose Locate file.';

/** The first file that a project draws or plays and that is gone, as a sentence; "" without one. */
export function missingAmong(project, uses) {
  const ids = new Set(
    uses
      .filter(({ type }) => type !== 'sfx' && type !== 'comp')
      .map(({ type, id }) => (type === 'media' ? id : splitId(id)[0])),
  );
  const gone = project.media.find((one) => ids.has(one.id) && !isFile(one.path || ''));
  return gone ? missingFile(gone) : '';
}

function librarySound(library, name) {
  try {
    const { sfx } = JSON.parse(readText(join(library, 'library.json')));
    const file = sfx.find((sound) => sound.name === name).file;
    const parts = file.split('/');
    const safe = !file.includes('\\') && parts.every((part) => part && !part.startsWith('.'));
    return safe ? fileBelow(library, file) : null;
  } catch {
    return null;
  }
}

/**
 * Finds files for a project: `find(type, id)` answers {name, source, as}, where `as` is how the page
 * gets the file: 'link', 'hard' or 'copy'. `made` lists the prepared copies that must be there, as
 * "media/tag", and `previews` the videos that are read from their preview copies. `small(id)` tells
 * that the small preview copy of a video is sharp enough.
 */
export function fileFinder(
  project,
  { projectDir, engine, library, soundOnly, made = [], previews = [], small = () => false },
) {
  const mediaOf = (id) => project.media.find((one) => one.id === id);
  const preview = (id, names) =>
    small(id) && mediaOf(id)?.kind === 'video' && cacheOf(projectDir, id)
      ? firstIn(cacheOf(projectDir, id), names)
      : null;

  function media(id) {
    const found = mediaOf(id);
    if (!found) throw new Problem('A clip uses a media file that is not in the project.');
    if (!isFile(found.path || '')) throw new Problem(missingFile(found));
    const cache = cacheOf(projectDir, id);
    const heard = soundOnly || found.kind === 'audio';
    const copy = heard ? soundMaster(cache) : (preview(id, SMALL) ?? largestMaster(cache));
    if (copy) return { name: safeName(id) + extname(copy), source: copy, as: 'link' };
    let source = found.path;
    if (found.kind === 'image' && cache)
      source = firstIn(cache, ['upright.png', 'upright.jpg']) ?? source;
    else if (previews.includes(id) && cache) source = firstIn(cache, PREVIEWS) ?? source;
    const ext = extname(source)
      .toLowerCase()
      .replace(/[^.a-z0-9]/g, '');
    return { name: safeName(id) + (ext.length > 1 ? ext : '.bin'), source, as: 'link' };
  }

  function preparedFile(id, tag) {
    const cache = cacheOf(projectDir, id);
    const master = soundOnly || mediaOf(id).kind === 'image' ? null : largestMaster(cache);
    if (master) return [master.replace(/\.mp4$/, `.${tag}.mp4`)].find(hasContent);
    if (previews.includes(id)) return firstIn(cache, [`clean-${tag}.mp4`]);
    const ends = mediaOf(id).kind === 'image' ? ['png'] : ['mp4', 'm4v', 'mov', 'mkv', 'm4a'];
    return ends
      .map((end) => join(projectDir, 'media/.clean', `${safeName(id)}.${tag}.${end}`))
      .find(hasContent);
  }

  function clean(both) {
    const [id, asked] = splitId(both);
    const parsed = parsePreparedTag(asked);
    // A look is not heard.
    const tag = soundOnly ? parsed?.denoise : asked;
    if (!parsed || !tag || !cacheOf(projectDir, id) || !mediaOf(id)) return media(id);
    const source = preview(id, [`clean-${tag}.mp4`]) ?? preparedFile(id, tag);
    if (source) return { name: `${safeName(id)}.${tag}${extname(source)}`, source, as: 'hard' };
    if (made.includes(`${id}/${tag}`))
      throw new Problem('The prepared copy of a clip is missing. Please export again.');
    return media(id);
  }

  function rev(both) {
    const [id, file] = splitId(both);
    const cache = cacheOf(projectDir, id);
    if (!/^[A-Za-z0-9._-]+$/.test(file) || file.startsWith('.') || !cache)
      throw new Problem('A reversed clip has a bad file name.');
    const source = preview(id, [file]) ?? firstIn(cache, [masterOf(file), file]);
    if (!source)
      throw new Problem(
        'The reversed copy of a clip is missing. Turn Reverse off and on again to make it.',
      );
    return { name: `rev-${safeName(id)}-${file}`, source, as: 'link' };
  }

  function cut(both) {
    const [id, file] = splitId(both);
    const cache = cacheOf(projectDir, id);
    if (!CUT_FILE.test(file) || !cache)
      throw new Problem('A clip with Remove background has a bad file name.');
    const source = join(cache, masterOf(file));
    if (!hasContent(source))
      throw new Problem('The see-through copy of a clip is missing. Please export again.');
    return { name: `${safeName(id)}-${file}`, source, as: 'link' };
  }

  function sfx(sound) {
    if (!/^[A-Za-z0-9_-]+$/.test(sound)) throw new Problem('A sound effect has a bad name.');
    const own = join(engine, SOUNDS, `${sound}.mp3`);
    const source = isFile(own) ? own : library && librarySound(library, sound);
    if (!source) throw new Problem(`The sound effect "${sound}" is not available.`);
    return { name: `sfx-${sound}.mp3`, source, as: 'copy' };
  }

  function comp(both) {
    const [key, file] = splitId(both);
    if (!COMP_KEY.test(key) || !COMP_FILE.test(file))
      throw new Problem('A component names a file with a bad name.');
    const source = fileBelow(join(projectDir, 'components', key), file);
    if (!source)
      throw new Problem(
        `A file of a component is missing: ${file}. Add it to the component again, then export.`,
      );
    // "a-b.png" and "a/b.png" are two files.
    const hash = createHash('sha256').update(file).digest('hex').slice(0, 8);
    return { name: `comp-${key}-${hash}-${file.replaceAll('/', '-')}`, source, as: 'copy' };
  }

  const kinds = { clean, rev, cut, sfx, comp };
  return (type, id) => (kinds[type] ?? media)(id);
}

/** Gives every file a name of its own in the page's folder: `name(file)` answers it. */
export function pageNames() {
  const sources = new Map();
  return ({ name, source }) => {
    const dot = name.lastIndexOf('.');
    let free = name;
    for (let n = 2; (sources.get(free) ?? source) !== source; n += 1)
      free = `${name.slice(0, dot)}~${n}${name.slice(dot)}`;
    sources.set(free, source);
    return `assets/${free}`;
  };
}
