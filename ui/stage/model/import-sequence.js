// Taking a sequence of another project into this one. The program copies its files; then the
// sequence gets new ids, and at last it is added.
import { isCompKey, LIMITS } from '../components/basics.js';
import { sameDef } from '../components/hash.js';
import { cleanLuts, cleanNest } from './clean.js';
import { isCutoutFile } from './cutout.js';
import { cleanName } from './folders.js';
import { uid } from './ids.js';
import { ITEM, ITEM_TYPES, eachItem, findMedia } from './items.js';
import { NEST_DEPTH_MAX } from './limits.js';
import { nestDepth } from './nests.js';
import { isPlain } from './numbers.js';
import { refuse } from './refuse.js';
import { mainOf, SEQUENCE_DEPTH } from './sequences.js';
import { sequencesOf } from './usage.js';

const SEQUENCE_ID = /^[A-Za-z0-9_-]{1,40}$/;
const NAME_MAX = 110;
const VALUE_DEPTH = 8;
const NEEDED = ['clips', 'titles', 'overlays', 'shapes', 'audio'];

function takenIds(main) {
  const taken = new Set(Object.keys(main.nests ?? {}));
  for (const { timeline } of sequencesOf(main))
    for (const { item } of eachItem(timeline))
      for (const name of ['id', 'group', 'link']) if (item[name]) taken.add(item[name]);
  return taken;
}

// Gives out ids that nothing here has; an old group or link id always becomes the same new one.
function idMaker(taken) {
  const fresh = (prefix) => {
    let id = uid(prefix);
    while (taken.has(id)) id = uid(prefix);
    taken.add(id);
    return id;
  };
  const keep = (id, prefix) => {
    if (typeof id !== 'string' || !id || taken.has(id)) return fresh(prefix);
    taken.add(id);
    return id;
  };
  const ties = new Map();
  const tie = (id, prefix) => {
    if (!ties.has(id)) ties.set(id, keep(id, prefix));
    return ties.get(id);
  };
  return { fresh, keep, tie };
}

function cleanSequence(sequence, ids, nestIds) {
  const out = { ...sequence, captionsOff: true };
  delete out.folder;
  delete out.origin;
  const renamed = new Map();
  for (const type of ITEM_TYPES) {
    const { list, prefix } = ITEM[type];
    if (!Array.isArray(out[list])) {
      if (NEEDED.includes(list)) out[list] = [];
      else delete out[list];
      continue;
    }
    out[list] = out[list].filter(isPlain).map((item) => {
      const copy = { ...item, id: ids.keep(item.id, prefix) };
      renamed.set(item.id, copy.id);
      if (copy.group) copy.group = ids.tie(String(copy.group), 'g');
      if (copy.link) copy.link = ids.tie(String(copy.link), 'l');
      if (copy.nest) copy.nest = nestIds.get(copy.nest) ?? copy.nest;
      return copy;
    });
  }
  // The sounds of transitions stay those of their cuts.
  for (const { transition } of out.clips) {
    const note = transition?.sound;
    if (isPlain(note))
      transition.sound = {
        ...note,
        item: renamed.get(note.item) ?? '',
        clip: renamed.get(note.clip) ?? '',
      };
  }
  return out;
}

// The definitions that the project lacks; refuses what can not live beside its own.
function newDefs(main, defs) {
  const added = [];
  const known = isPlain(main.compDefs) ? main.compDefs : {};
  for (const [key, def] of Object.entries(isPlain(defs) ? defs : {})) {
    if (!isCompKey(key) || !isPlain(def))
      refuse('A component of the sequence is not valid. Bring the sequence in again.');
    if (!Object.hasOwn(known, key)) added.push([key, def]);
    else if (!sameDef(known[key], def))
      refuse(
        `The project changed while the component "${def.name || key}" was being brought in ` +
          `(its key ${key} is taken). Bring the sequence in again.`,
      );
  }
  const total = Object.keys(known).length + added.length;
  if (added.length && total > LIMITS.defsPerProject)
    refuse(
      `This would make ${total} components in this project; a project can hold ` +
        `${LIMITS.defsPerProject} at most. Remove components that are not used first.`,
    );
  return added;
}

// A record that is here stays; it only gains the see-through copies that it did not list.
function joinMedia(main, record) {
  const known = findMedia(main, record.id);
  if (!known) {
    const { folder, ...copy } = record;
    main.media = [...(main.media ?? []), copy];
    return;
  }
  for (const [kind, copies] of Object.entries(isPlain(record.cutouts) ? record.cutouts : {})) {
    if (!['person', 'subject'].includes(kind) || !Array.isArray(copies)) continue;
    const own = known.cutouts?.[kind] ?? [];
    const more = copies.filter(
      (copy) =>
        isCutoutFile(copy?.file, known.kind) && !own.some((other) => other.file === copy.file),
    );
    if (more.length) known.cutouts = { ...known.cutouts, [kind]: [...own, ...more] };
  }
}

function joinWords(main, words) {
  const captions = (main.captions ??= { words: [] });
  const own = captions.words ?? [];
  const spoken = new Set(own.map((word) => word.media));
  const ids = idMaker(new Set(own.map((word) => word.id)));
  const added = (Array.isArray(words) ? words : [])
    .filter((word) => isPlain(word) && word.media && !spoken.has(word.media))
    .map((word) => ({ ...word, id: ids.keep(word.id, 'w') }));
  if (added.length) captions.words = [...own, ...added];
}

/** Replaces the ids of files wherever an item names them, also in a component's values. */
function pointToFiles(value, files, depth = VALUE_DEPTH) {
  if (!value || typeof value !== 'object') return;
  if (Object.hasOwn(files, String(value.media))) value.media = files[value.media];
  if (depth) for (const inner of Object.values(value)) pointToFiles(inner, files, depth - 1);
}

/**
 * Gives a copied sequence, the ones inside it (`nests`) and caption `words` new ids, and points them
 * to the copies of what they use: `media`, `luts` and `comps` map old ids to those here. A look that
 * maps to "" is taken off; without `comps` the components are. Answers {nest, nests, words}.
 */
export function renewSequence({ nest, nests = {}, words = [], media = {}, luts = {}, comps }) {
  const ids = idMaker(takenIds({ ...nest, nests }));
  const nestIds = new Map(Object.keys(nests).map((id) => [id, ids.fresh('n')]));
  const renew = (sequence) => {
    const copy = cleanSequence(structuredClone(sequence), ids, nestIds);
    if (!comps) delete copy.comps;
    for (const { item } of eachItem(copy)) {
      pointToFiles(item, media);
      if (Object.hasOwn(comps ?? {}, String(item.def))) item.def = comps[item.def];
      const look = luts[item.lut?.id];
      if (look) item.lut.id = look;
      else if (look === '') delete item.lut;
    }
    return copy;
  };
  return {
    nest: renew(nest),
    nests: Object.fromEntries([...nestIds].map(([old, id]) => [id, renew(nests[old])])),
    words: words.map((word) => {
      const copy = { ...word, id: ids.fresh('w'), media: media[word.media] ?? word.media };
      if (isPlain(word.line)) copy.line = { ...word.line, track: undefined };
      return copy;
    }),
  };
}

/** Adds the sequence of a payload; answers its new id, its name and what to tell the person. */
export function addImportedSequence(project, payload) {
  if (!isPlain(payload) || !isPlain(payload.nest)) refuse('There is no sequence to bring in.');
  const main = mainOf(project);
  const { nest, nests, ...given } = structuredClone(payload);
  const inner = Object.entries(isPlain(nests) ? nests : {}).filter(([, seq]) => isPlain(seq));

  const taken = takenIds(main);
  const ids = idMaker(taken);
  const nestIds = new Map(
    inner.map(([id]) => [id, SEQUENCE_ID.test(id) ? ids.keep(id, 'n') : ids.fresh('n')]),
  );
  const id = ids.fresh('n');
  const brought = [
    [id, cleanSequence(nest, ids, nestIds)],
    ...inner.map(([old, seq]) => [nestIds.get(old), cleanSequence(seq, ids, nestIds)]),
  ];
  const all = { nests: { ...main.nests, ...Object.fromEntries(brought) } };
  if (nestDepth(all, id) > NEST_DEPTH_MAX) refuse(SEQUENCE_DEPTH);
  const defs = newDefs(main, given.compDefs);

  const names = new Set([main.name, ...Object.values(main.nests ?? {}).map((seq) => seq.name)]);
  brought.forEach(([, sequence], i) => {
    const wanted = cleanName((i === 0 && given.name) || sequence.name, NAME_MAX) || 'Sequence';
    let name = wanted;
    for (let n = 2; names.has(name); n++) name = `${wanted} ${n}`;
    names.add(name);
    sequence.name = name;
  });

  // Nothing is refused from here on.
  for (const record of Array.isArray(given.media) ? given.media : [])
    if (isPlain(record) && record.id) joinMedia(main, record);
  const luts = cleanLuts([...(main.luts ?? []), ...(Array.isArray(given.luts) ? given.luts : [])]);
  if (luts.length) main.luts = luts;
  if (defs.length) main.compDefs = { ...main.compDefs, ...Object.fromEntries(defs) };
  joinWords(main, given.words);
  // A project that no editor has opened yet has sequences without layers.
  const whole = { media: main.media ?? [], nests: all.nests };
  const complete = brought.map(([key, sequence]) => [key, cleanNest(sequence, whole)]);
  main.nests = { ...main.nests, ...Object.fromEntries(complete) };
  const { origin } = given;
  if (origin?.project)
    main.nests[id].origin = {
      project: String(origin.project),
      sequence: String(origin.sequence || 'main'),
    };
  const notes = (Array.isArray(given.notes) ? given.notes : []).map(String);
  return { id, name: main.nests[id].name, notes };
}
