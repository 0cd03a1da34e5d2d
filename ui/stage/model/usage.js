// Where files and sequences are used, and taking them out of a project with all that shows them.
import { followTheirCuts } from '../transition-sound.js';
import { dropCutSounds } from './cut-sounds.js';
import { dropItems, eachItem, findNest, itemsOf } from './items.js';
import { clipsWithout, storeClips } from './main-clips.js';
import { isPlain } from './numbers.js';
import { refuse } from './refuse.js';
import { mainOf, openNest, refreshNest } from './sequences.js';
import { dropLoneTies } from './ties.js';

const VALUE_DEPTH = 6;

/** The main sequence and every other one: `{id, name, timeline}`. */
export const sequencesOf = (project) => {
  const main = mainOf(project);
  const others = Object.entries(main.nests ?? {}).map(([id, timeline]) => ({
    id,
    name: timeline.name || 'Sequence',
    timeline,
  }));
  return [{ id: 'main', name: 'Main', timeline: main }, ...others];
};

/** Every value `{media: id}` of a component item, with the object that holds it. */
export function* componentFiles(holder, depth = VALUE_DEPTH) {
  if (!depth || !holder || typeof holder !== 'object') return;
  for (const [name, value] of Object.entries(holder)) {
    if (isPlain(value) && typeof value.media === 'string') yield { holder, name, value };
    yield* componentFiles(value, depth - 1);
  }
}

function* filesOf({ type, item }) {
  if (typeof item.media === 'string') yield item.media;
  if (type === 'comp') for (const { value } of componentFiles(item.values)) yield value.media;
}

/** The names of the sequences that use each file, by file id. */
export function mediaUsage(project, ids, skipSequences = []) {
  const skip = new Set(skipSequences);
  const usage = new Map([...ids].map((id) => [id, new Set()]));
  for (const { id, name, timeline } of sequencesOf(project)) {
    if (skip.has(id)) continue;
    for (const found of eachItem(timeline))
      for (const file of filesOf(found)) usage.get(file)?.add(name);
  }
  return new Map([...usage].map(([id, names]) => [id, [...names]]));
}

// Takes items out of one sequence; what followed a main clip directly closes up.
function removeWhere(timeline, test) {
  const gone = [...eachItem(timeline)].filter(test);
  if (!gone.length) return 0;
  const items = new Set(gone.map(({ item }) => item));
  dropItems(timeline, (item) => items.has(item));
  const clips = gone.filter(({ type }) => type === 'clip').map(({ item }) => item.id);
  dropCutSounds(
    timeline,
    itemsOf(timeline, 'clip').filter((clip) => items.has(clip)),
  );
  if (clips.length) storeClips(timeline, clipsWithout(timeline, clips));
  dropLoneTies(timeline);
  return gone.length;
}

/** Brings the sounds of transitions and the stored length of every sequence up to date. */
export const refreshNests = (project) => {
  const main = mainOf(project);
  followTheirCuts(main);
  for (const id of Object.keys(main.nests ?? {})) {
    followTheirCuts(openNest(main, [id]));
    refreshNest(main, id);
  }
};

/** Takes files out of the project with all that shows or plays them; answers how many uses went. */
export function removeMediaFiles(project, ids) {
  const main = mainOf(project);
  const gone = new Set(ids);
  let count = 0;
  for (const { timeline } of sequencesOf(main)) {
    count += removeWhere(timeline, ({ item }) => gone.has(item.media));
    for (const comp of itemsOf(timeline, 'comp'))
      for (const { holder, name, value } of [...componentFiles(comp.values)])
        if (gone.has(value.media)) {
          delete holder[name];
          count++;
        }
  }
  main.media = (main.media ?? []).filter((media) => !gone.has(media.id));
  if (main.captions?.words?.some((word) => gone.has(word.media)))
    main.captions.words = main.captions.words.filter((word) => !gone.has(word.media));
  refreshNests(main);
  return count;
}

/** Deletes a sequence together with every item that shows it; answers how many items went. */
export function removeSequenceAndUses(project, id) {
  const main = mainOf(project);
  if (id === 'main') refuse('The main sequence can not be deleted.');
  if (!findNest(main, id)) refuse(`There is no sequence "${id}".`);
  delete main.nests[id];
  let count = 0;
  for (const { timeline } of sequencesOf(main))
    count += removeWhere(timeline, ({ item }) => item.nest === id);
  refreshNests(main);
  return count;
}
