// Which copies a film and the player need of the files that they play.
import { itemSource, sourceAsset } from '../draw/sources.js';
import { cutoutNeedOf, drawnProject, joinCutoutNeeds } from '../model/drawn.js';
import { eachItem } from '../model/items.js';
import { sequencesOf } from '../model/usage.js';
import { parsePreparedTag } from '../grade.js';
import { PREVIEW } from './sizes.js';

const SIDES = [1920, 2560, 3840];
const LARGEST = 8192;
const KINDS = ['file', 'reversed', 'prepared', 'cutout'];

/** The longest side of a copy that is drawn at `pixels` at most; `larger` is how much the film is. */
function copySide(pixels, larger) {
  if (!pixels) return larger > 1 ? 3840 : 1920;
  const drawn = Math.ceil(pixels * larger);
  return SIDES.find((side) => drawn <= side) ?? Math.min(drawn, LARGEST);
}

/** What a use reads: {kind, media, name?}, or null for what lies in the page as it is. */
function copyOf({ type, id }, soundOnly) {
  if (type === 'sfx' || type === 'comp') return null;
  if (type === 'media') return { kind: 'file', media: id };
  const media = id.slice(0, id.indexOf('/'));
  const name = id.slice(media.length + 1);
  if (type === 'rev') return { kind: 'reversed', media, name };
  if (type === 'cut') return { kind: 'file', media };
  const tag = soundOnly ? parsePreparedTag(name)?.denoise : name; // a look is not heard
  return tag ? { kind: 'prepared', media, name: tag } : { kind: 'file', media };
}

/**
 * The copies for `uses`, the files that a film of `project` plays, each once and in the order in
 * which they are made: {kind, media, name?, side?}. `kind` is "file" for a file as the renderer can
 * show it, "reversed" for a part of that file name, "prepared" for one of that tag, or "cutout" with
 * `need`, one of `cutoutNeeds`. `sizes` has the pixels at which each file is drawn at most.
 *
 * For still pictures, `small` tells the files whose preview copies will do. They wait for no look and
 * for no less noise.
 */
export function copiesFor(project, uses, { sizes, soundOnly, shortSide = 0, small }) {
  const { width, height } = project.canvas;
  const larger = Math.max(1, shortSide / Math.min(width, height));
  const copies = new Map();
  for (const use of uses) {
    let copy = copyOf(use, soundOnly);
    if (small && copy?.kind === 'prepared') copy = { kind: 'file', media: copy.media };
    if (!copy || (copy.kind === 'file' && small?.(copy.media))) continue;
    const glance = small && copy.kind === 'reversed';
    const side = glance ? PREVIEW : copySide(sizes[copy.media], larger);
    copies.set(Object.values(copy).join(' '), { ...copy, ...(soundOnly ? {} : { side }) });
  }
  const items = soundOnly ? [] : uses.map(({ item }) => item && cutoutNeedOf(project, item));
  const cutouts = joinCutoutNeeds(items.filter(Boolean)).map((need) => ({
    kind: 'cutout',
    media: need.media,
    side: copySide(sizes[need.media], larger),
    need,
  }));
  return [...copies.values(), ...cutouts].sort(
    (a, b) => KINDS.indexOf(a.kind) - KINDS.indexOf(b.kind),
  );
}

/**
 * The copies that the player reads in place of the person's files, in all sequences of a project:
 * {kind, media, name, items}. `kind` is "reversed" or "prepared", as above; `items` are the ids of
 * those that play it. Previews of the files themselves and cut-outs have lists of their own.
 */
export function playedCopies(project) {
  const P = drawnProject(project);
  const copies = new Map();
  for (const { timeline } of sequencesOf(P))
    for (const { item } of eachItem(timeline, ['clip', 'overlay', 'sound'])) {
      if (!item.media || item.nest || item.disabled) continue;
      const use = sourceAsset((type, id) => ({ type, id }), item, itemSource(item, P));
      const copy = copyOf(use);
      if (!copy.name) continue;
      const key = Object.values(copy).join(' ');
      if (!copies.has(key)) copies.set(key, { ...copy, items: [] });
      copies.get(key).items.push(item.id);
    }
  return [...copies.values()];
}
