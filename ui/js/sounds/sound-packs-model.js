import { roundMs } from '../../stage/model/numbers.js';

/** A sound of a sound pack, copied into the project as `media`, as an item of an audio layer. */
export function packSoundItem(media, sound, at, uid) {
  return {
    id: uid('a'),
    kind: 'music',
    pack: true,
    media: media.id,
    start: roundMs(at),
    in: 0,
    duration: roundMs(media.duration || sound?.duration || 1),
    volume: 0.8,
    fadeIn: 0,
    fadeOut: 0,
  };
}

export const isSfxSound = (item) => item?.kind === 'sfx' || item?.pack === true;

// --- The list of sound effects: built-in ones and those of packs ------------------------------------------

export const FAVOURITES = 'sfx'; // the name under which a person's favourite sounds are kept

export const PW = {
  add: 'Add a sound pack…',
  manage: 'Manage packs',
  licence: 'Show licence',
  reveal: 'Show in folder',
  remove: 'Remove pack…',
  allSources: 'All',
  builtIn: 'Built-in',
  sourceLabel: 'Sound source',
  musicEmptyTitle: 'No music yet.',
  musicEmptyText: 'Import a song from your computer. Ovrel does not come with music.',
  musicEmptyButton: 'Import',
  noPacksTip:
    'Have a folder of sound effects? Add it as a sound pack. Ovrel keeps its own small copies.',
  dropHint: 'Drop a folder here to add it as a sound pack',
  removeTitle: (name) => `Remove the pack ${name}?`,
  removeText: (name) =>
    `Remove the pack “${name}” from Ovrel? Sounds already placed in your videos keep working.`,
  removeOk: 'Remove pack',
  removed: (name) => `Removed the pack “${name}”. Its folder is in the Trash.`,
  working: 'Adding sounds…',
  noLicence: 'This pack came without a licence text.',
};

const many = (n, word) => `${n} ${word}${n === 1 ? '' : 's'}`;
const packsOf = (answer) => (Array.isArray(answer?.packs) ? answer.packs : []);

export const packKey = (pack, id) => `pk:${pack}/${id}`;
export const isPackKey = (key) => typeof key === 'string' && key.startsWith('pk:');

/** All sound effects in one list; `packs` is the answer of "sounds.packs". */
export function mergeSounds(builtin, packs) {
  const own = (builtin ?? [])
    .filter((sound) => sound?.name)
    .map((sound) => ({
      key: sound.name,
      name: sound.name,
      label: sound.label || sound.name,
      category: sound.category || 'Other',
      duration: sound.duration || 0,
      description: sound.description || '',
      source: '',
      sourceName: PW.builtIn,
    }));
  const added = packsOf(packs).flatMap((pack) =>
    (pack.items ?? [])
      .filter((item) => item?.id)
      .map((item) => ({
        key: packKey(pack.id, item.id),
        name: packKey(pack.id, item.id),
        label: item.label || item.id,
        category: item.category || 'Other',
        duration: item.duration || 0,
        description: '',
        source: pack.id,
        sourceName: pack.name || pack.id,
        pack: pack.id,
        id: item.id,
        url: item.url || `sounds/${pack.id}/${item.file || `${item.id}.mp3`}`,
      })),
  );
  return [...own, ...added];
}

export const sourceOptions = (packs) => [
  { value: 'all', label: PW.allSources },
  { value: 'builtin', label: PW.builtIn },
  ...packsOf(packs).map(({ id, name, count, items }) => ({
    value: id,
    label: name || id,
    count: count ?? items?.length ?? 0,
  })),
];
export const validSource = (source, packs) =>
  sourceOptions(packs).some(({ value }) => value === source) ? source : 'all';

const inSource = (list, source) => {
  if (!source || source === 'all') return list;
  return list.filter((sound) => sound.source === (source === 'builtin' ? '' : source));
};

/** The categories in order of first appearance: [{name, count}]. */
export function categoriesOf(list) {
  const counts = new Map();
  for (const { category } of list)
    counts.set(category || 'Other', (counts.get(category || 'Other') ?? 0) + 1);
  return [...counts].map(([name, count]) => ({ name, count }));
}

export function matches(sound, q) {
  const { label, name, category, description, sourceName } = sound;
  const text = [label, name, category, description, sourceName].join(' ').toLowerCase();
  return q
    .toLowerCase()
    .split(/\s+/)
    .every((word) => text.includes(word));
}

const wordsOf = (text) => text.toLowerCase().match(/[\p{L}\p{N}]+/gu) ?? [];

/** How far a sound is from a search: 0 when its name has the words, 3 when they are only parts of others. */
function farFrom({ label, description }, wanted) {
  const has = (words, fits) => wanted.every((word) => words.some((one) => fits(one, word)));
  const begins = (one, word) => one.startsWith(word);
  const name = wordsOf(label);
  if (has(name, (one, word) => one === word)) return 0;
  if (has(name, begins)) return 1;
  return has([...name, ...wordsOf(description)], begins) ? 2 : 3;
}

/** Sounds whose name has what is searched for come first. `fav` is a set of keys, or null for all. */
export function filterSounds(list, { source = 'all', q = '', cat = '', fav = null } = {}) {
  const found = inSource(list, source).filter(
    (sound) =>
      matches(sound, q) && (fav ? fav.has(sound.key) : !cat || (sound.category || 'Other') === cat),
  );
  const wanted = wordsOf(q);
  if (!wanted.length) return found;
  const far = new Map(found.map((sound) => [sound, farFrom(sound, wanted)]));
  return found.sort((a, b) => far.get(a) - far.get(b));
}

/** Which categories have a chip, large ones first: {names, hidden, more}. */
export function chipPlan(cats, chosen, { expanded = false, max = 8 } = {}) {
  const names = cats.toSorted((a, b) => b.count - a.count).map(({ name }) => name);
  if (expanded || names.length <= max) return { names, hidden: 0, more: names.length > max };
  const shown = names.slice(0, max);
  if (chosen && names.includes(chosen) && !shown.includes(chosen)) shown[max - 1] = chosen;
  return { names: shown, hidden: names.length - max, more: true };
}

/** The sentence after a folder was added. */
export function addedText(result) {
  if (!result?.name) return '';
  const { name, total, added, updated, unchanged, skipped } = result;
  const again = updated + unchanged > 0 && added !== total;
  const lost = skipped > 0 ? ` ${many(skipped, 'file')} could not be read.` : '';
  return `${again ? 'Updated' : 'Added'} the pack “${name}”: ${many(total, 'sound')}.${lost}`;
}

export function sizeText(bytes) {
  if (bytes < 1024) return `${bytes} B`;
  if (bytes < 1048576) return `${Math.round(bytes / 1024)} KB`;
  const mb = bytes / 1048576;
  return `${mb < 10 ? mb.toFixed(1) : Math.round(mb)} MB`;
}

const isPackSound = ({ kind, pack, path }) =>
  kind === 'audio' && (!!pack || /\/sounds\/pk--[^/]+\.mp3$/.test(path ?? ''));
/** The person's own music among the files of a project. */
export const ownMusic = (media) => media.filter((one) => one.kind === 'audio' && !isPackSound(one));

export const markPackMedia = (media, sound) => ({
  ...media,
  name: media.name || sound.label,
  pack: { id: sound.pack, name: sound.sourceName },
});
