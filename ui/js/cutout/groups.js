// What the open project needs for Remove background: a group is one file and what is cut out of it.
import { cutoutCopy, cutoutLook, cutoutMedia } from '../../stage/model/cutout.js';
import { normalizeCutout } from '../../stage/model/clean-members.js';
import { cutoutNeeds, drawnItem, popFollow } from '../../stage/model/drawn.js';

/** Clips and overlays of all sequences that show a cut-out, as they are drawn. */
export function cutoutItems(project) {
  const nests = Object.entries(project.nests ?? {});
  return [[null, project], ...nests].flatMap(([nest, holder]) =>
    ['clip', 'overlay'].flatMap((type) =>
      (holder?.[`${type}s`] ?? [])
        .filter((item) => item.cutout)
        .map((stored) => {
          const pop = !!stored.cutout.pop;
          const item = pop ? popFollow(project, holder, stored) : drawnItem(stored);
          const media = item.disabled ? null : cutoutMedia(project, item);
          if (!media) return null;
          const { kind } = normalizeCutout(item.cutout);
          const look = cutoutLook(item.cutout);
          return { id: item.id, type, nest, media: media.id, kind, look, pop, item };
        })
        .filter(Boolean),
    ),
  );
}

export const groupKey = (media, kind) => `${media}|${kind}`;

/**
 * The groups of a project: {key, media, kind, items, missing, needs, sig}. `missing` are the items whose
 * copy is not there yet in the exact look; `sig` changes exactly when what is needed does.
 */
export function wantedGroups(project) {
  const groups = new Map();
  for (const { id, media, kind, item } of cutoutItems(project)) {
    const key = groupKey(media, kind);
    if (!groups.has(key))
      groups.set(key, { key, media, kind, items: [], missing: [], needs: [], sig: '' });
    const group = groups.get(key);
    group.items.push(id);
    if (!cutoutCopy(project, item)?.exact) group.missing.push(id);
  }
  if (!groups.size) return [];
  for (const need of cutoutNeeds(project))
    groups.get(groupKey(need.media, need.kind))?.needs.push(need);
  for (const group of groups.values())
    group.sig = JSON.stringify(
      group.needs.map(({ look, from = 0, to = 0, picture }) => [look, from, to, !!picture]),
    );
  return [...groups.values()];
}

export const groupOfItem = (groups, id) => groups.find(({ items }) => items.includes(id)) ?? null;

const lines = (copies) =>
  (copies ?? [])
    .map(({ file, from = '', to = '', look }) => [file, from, to, look].join('|'))
    .sort()
    .join('\n');

/** Whether two lists name the same copies, in any order. */
export const sameCopies = (a, b) => lines(a) === lines(b);
