// Missing and replaced files: which file can take the place of which items, and the words for it.
import { count } from '../format.js';

export const W = {
  replaceTitle: 'Replace clip',
  fromComputer: 'A file from your computer…',
  fromMacHint: 'Pick a video, sound or picture. It is added to Project.',
  fromProject: 'A file already in Project',
  fromProjectHint: 'Pick one of the files you have added before.',
  searchPlaceholder: 'Search your files',
  useFile: 'Use this file',
  noFit: 'There is no other file here that can take its place.',
  noMatch: 'Nothing matches your search.',
  differentTitle: 'Use a different file?',
  differentUse: 'Use it instead',
  missingBadge: 'Missing',
  missingTip: 'This file is not on your computer any more. Right-click it and choose Locate file.',
  nothingMissing: 'No file is missing.',
  pickOne: 'Pick one file.',
  sameFile: 'This is the same file.',
};

const isAre = (n, rest) => (n === 1 ? `1 file is ${rest}` : `${n} files are ${rest}`);

export const missingText = (n) => isAre(n, 'missing');
export const stillMissingText = (n) => (n ? `${isAre(n, 'still missing')}.` : '');
export const moreFoundText = (n) =>
  n ? `Found ${n} more ${n === 1 ? 'file' : 'files'} in that folder.` : '';

export const replacedText = (old, now, places) =>
  places
    ? `Replaced ${old} with ${now} in ${count(places, 'place')}.`
    : `Replaced ${old} with ${now}. ${old} was not used in your video.`;

export const differentFileText = (found, old) =>
  `"${found}" is not the same file as "${old}". Use it instead? Everything that shows "${old}" will show it, with the same place and length.`;

/** The kind of the open panel for a file that takes the place of this one. */
export const pickKindFor = (media) => (media?.kind === 'audio' ? 'audio' : 'media');

/** What a file must have to serve the items [{type}]. */
export const kindsForItems = (items) => ({
  picture: items.some(({ type }) => type === 'clip' || type === 'overlay'),
  sound: items.some(({ type }) => type === 'audio'),
});

export function fitsItems(media, items) {
  const { picture, sound } = kindsForItems(items);
  const heard = media.kind === 'audio' || (media.kind === 'video' && media.hasAudio !== false);
  return (!picture || media.kind !== 'audio') && (!sound || heard);
}

/** "Replaced 2 clips with b.mp4."; `kinds` are the kinds of what was replaced. */
export function clipReplacedText(count, kinds, name) {
  const only = new Set(kinds).size === 1 ? kinds[0] : 'video';
  const noun = { audio: 'sound', image: 'picture' }[only] ?? 'clip';
  return count === 1
    ? `Replaced the ${noun} with ${name}.`
    : `Replaced ${count} ${noun}s with ${name}.`;
}

/** The project's files that can take the place of the items' files, by the words of a search. */
export function projectChoices(media, items, q = '') {
  const words = q.toLowerCase().split(/\s+/).filter(Boolean);
  const used = new Set(items.map(({ item }) => item?.media));
  return media.filter(
    (file) =>
      fitsItems(file, items) &&
      !(used.size === 1 && used.has(file.id)) &&
      words.every((word) =>
        String(file.name ?? '')
          .toLowerCase()
          .includes(word),
      ),
  );
}

/** The missing ones among the picked files. */
export const locatable = (pickedIds, missingIds) =>
  pickedIds.filter((id) => missingIds.includes(id));

/** What the menu of picked files offers; `gone` are the missing ones among them. */
export function projectMenuPlan(picked, gone, { onlyFiles = true } = {}) {
  const one = onlyFiles && picked.length === 1;
  return {
    locate: onlyFiles && gone.length > 0,
    locateLabel: gone.length > 1 ? `Locate ${gone.length} files…` : 'Locate file…',
    replaceEnabled: one,
    replaceHint: one ? '' : W.pickOne,
    finderEnabled: one && !gone.length,
    finderHint: !one ? W.pickOne : gone.length ? 'The file is missing.' : '',
  };
}

/** Gives the files in `media` the paths of the records in `found`; answers the ids that changed. */
export function applyLocated(media, found) {
  const changed = [];
  for (const { id, path, size } of found) {
    const record = media.find((one) => one.id === id);
    if (!record || !path) continue;
    record.path = path;
    if (size) record.size = size;
    changed.push(id);
  }
  return changed;
}
