// The component definitions of a project, which all its sequences share: putting, removing and
// copying them. Items follow their definition and keep what values they can.
import { COMP_KEY_RE, isCompKey, LIMITS } from '../components/basics.js';
import { cleanDef, cleanFrom } from '../components/definition.js';
import { defHash, defHashText } from '../components/hash.js';
import { problemText } from '../components/texts.js';
import { carryValues, cleanValues } from '../components/values.js';
import { compDefs, compItems, listedFiles } from './comp-use.js';
import { compDefEntry, compState, compValueOpts } from './comp-values.js';
import { uid } from './ids.js';
import { isPlain } from './numbers.js';
import { refuse, TrackError } from './refuse.js';
import { mainOf } from './sequences.js';

export const KEY_TEXT =
  'A component key is "k-" and 2 to 32 lower-case letters or digits, like "k-title2".';
const MOST = LIMITS.defsPerProject;
const FULL = `A project can hold ${MOST} components at most. Remove one that is not used first.`;

/** A refused definition: its sentence names the first problems, `errors` and `warnings` hold all. */
export class CompDefError extends TrackError {
  constructor({ errors, warnings }) {
    const lines = errors.slice(0, 12).map(problemText);
    const word = errors.length === 1 ? 'Problem' : 'Problems';
    super(`The component was not saved. ${word}:\n${lines.join('\n')}`);
    this.name = 'CompDefError';
    this.errors = errors;
    this.warnings = warnings;
  }
}

// ---- reading -----------------------------------------------------------------------------------

const noComponent = (key) => refuse(`There is no component "${key}" in this project.`);
export function needDef(project, key) {
  const entry = compDefEntry(project, key);
  return isPlain(entry) ? entry : noComponent(key);
}

/** The controls of a definition as an assistant reads them. */
export const controlList = (def) =>
  def.controls.map((control) => {
    const shown = { id: control.id, type: control.type, label: control.label };
    shown.default = control.default;
    for (const name of ['max', 'min', 'step', 'unit', 'phase', 'lines', 'case'])
      if (control[name] !== undefined) shown[name] = control[name];
    if (control.options) shown.options = control.options.map(({ value }) => value);
    return shown;
  });

// ---- writing -----------------------------------------------------------------------------------

/** A definition's hash worked out again; a stored one may be old. */
export const hashOf = (def, { hash } = {}) => (hash ? hash(defHashText(def)) : defHash(def));

/** Puts its hash on a definition. `opts.hash(text)` may work out the digest. */
export function stampHash(def, opts) {
  delete def.hash;
  const digest = hashOf(def, opts);
  if (/^[0-9a-f]{64}$/.test(digest)) def.hash = digest;
  return def;
}

function store(project, key, def) {
  const main = mainOf(project);
  // A new object: who still holds the old one sees no half of a change.
  main.compDefs = { ...compDefs(project), [key]: def };
}

function freeKey(project, taken = () => false) {
  for (let tries = 0; tries < 1000; tries += 1) {
    const key = uid('k-');
    if (COMP_KEY_RE.test(key) && !compDefEntry(project, key) && !taken(key)) return key;
  }
  return refuse('Could not make a new component key.');
}

export const newCompKey = (project) => freeKey(project);

const withFiles = (input, files) => (files && isPlain(input) ? { ...input, files } : input);

/** A usable definition from any input; refuses with all that is wrong. */
function readDef(project, input) {
  const read = cleanDef(input, { ...compValueOpts(project), files: [] });
  if (!read.ok) throw new CompDefError(read);
  return read;
}

/** Items keep their values by control id; answers what each one lost: [{item, controls}]. */
function carryItems(project, key, old, def) {
  const dropped = [];
  for (const { item } of compItems(project, key)) {
    const kept = carryValues(old, def, item.values, compValueOpts(project));
    item.values = kept.values;
    if (kept.dropped.length) dropped.push({ item: item.id, controls: kept.dropped });
  }
  return dropped;
}

const sourceOf = (given, old) => (given === undefined ? cleanFrom(old?.from) : cleanFrom(given));

function setSource(def, key, from, fileKey) {
  delete def.from;
  delete def.fileKey;
  if (from) def.from = from;
  if (isCompKey(fileKey) && fileKey !== key) def.fileKey = fileKey;
}

/**
 * Adds a definition, or puts a new one in place of `opts.key`'s. `opts`: {key, files, hash, from,
 * fileKey}. Answers {key, rev, created, changed, def, warnings, summary, controls, dropped}.
 */
export function putCompDef(project, input, opts = {}) {
  if (opts.key !== undefined && opts.key !== null && !isCompKey(opts.key)) refuse(KEY_TEXT);
  const key = opts.key ?? newCompKey(project);
  const old = compDefEntry(project, key);
  if (!old && Object.keys(compDefs(project)).length >= MOST) refuse(FULL);
  const files = opts.files ?? input?.files ?? old?.files ?? [];
  const given = withFiles(input, listedFiles(project, key, input, files));
  const { def, warnings, summary } = readDef(project, given);
  const answer = { key, created: !old, warnings, summary, controls: controlList(def) };
  const content = (one) => defHashText({ ...one, rev: 0 });
  if (old && content(old) === content(def))
    return { ...answer, rev: old.rev, changed: false, def: old, dropped: [] };
  if (old) def.rev = Math.max(def.rev, (Number.isInteger(old.rev) ? old.rev : 0) + 1);
  setSource(def, key, sourceOf(opts.from, old), opts.fileKey ?? old?.fileKey);
  stampHash(def, opts);
  store(project, key, def);
  const dropped = old ? carryItems(project, key, old, def) : [];
  return { ...answer, rev: def.rev, changed: true, def, dropped };
}

/** Removes a definition that no item uses. */
export function removeCompDef(project, key) {
  needDef(project, key);
  const used = compItems(project, key).map(({ item }) => item.id);
  if (used.length)
    refuse(
      `This component is used by ${used.length} ${used.length === 1 ? 'item' : 'items'} (${used.slice(0, 6).join(', ')}). Delete those items first.`,
    );
  const { [key]: gone, ...rest } = compDefs(project);
  const main = mainOf(project);
  if (Object.keys(rest).length) main.compDefs = rest;
  else delete main.compDefs;
  return key;
}

/** The name with the smallest number from 2 on that no other definition has. */
function numberedName(name, names) {
  const base = name.replace(/ \d+$/, '');
  for (let n = 2; ; n += 1) {
    const end = ` ${n}`;
    const made =
      base
        .slice(0, LIMITS.nameMax - end.length)
        .toWellFormed()
        .trimEnd() + end;
    if (!names.has(made)) return made;
  }
}

const namesOf = (defs) => new Set(Object.values(defs).map((def) => def?.name));

/** Gives one item its own copy of its definition: {item, key}. */
export function separateComp(project, item, opts) {
  const entry = needDef(project, item.def);
  const defs = compDefs(project);
  if (Object.keys(defs).length >= MOST) refuse(FULL);
  const key = newCompKey(project);
  const copy = structuredClone(entry);
  copy.name = numberedName(String(entry.name ?? ''), namesOf(defs));
  setSource(copy, key, null, entry.fileKey ?? item.def);
  store(project, key, stampHash(copy, opts));
  item.def = key;
  return { item, key };
}

// ---- copying definitions into a project ----------------------------------------------------------

const tooMany = (count) =>
  refuse(
    `This would make ${count} components in this project; a project can hold ${MOST} at most. Remove components that are not used first.`,
  );

const sameFiles = (files, folder) => {
  const list = (all) => all.map(({ path, sha }) => `${path} ${sha ?? ''}`).sort();
  return list(files).join('\n') === list(folder).join('\n');
};

/**
 * What copying definitions into the project would do, without doing it: {plan: [{src, key, action
 * "reuse" or "add", name, def}], keys: {src: key}}. `folders` lists the files of the project's
 * component folders by key.
 */
export function planCompImport(project, entries, { folders = {}, mode = 'import', ...opts } = {}) {
  if (!Array.isArray(entries) || !entries.length) refuse('Say which components to copy.');
  const stored = Object.entries(compDefs(project));
  const known = new Map(stored.map(([key, def]) => [key, isPlain(def) ? def : {}]));
  const facts = new Map(); // of a definition: its hash, and what it holds apart from its name
  const factsOf = (def) => {
    if (!facts.has(def)) {
      const { hash, ...content } = def;
      facts.set(def, { hash: hashOf(def, opts), content: defHashText({ ...content, name: '' }) });
    }
    return facts.get(def);
  };
  const plan = [];
  const keys = {};
  const folderOf = (key) => (Object.hasOwn(folders, key) ? folders[key] : null);
  for (const entry of entries) {
    const src = entry?.src;
    if (!isPlain(entry?.def)) refuse('Each component to copy needs its definition.');
    if (Object.hasOwn(keys, src)) continue;
    const read = cleanDef(withFiles(entry.def, entry.files), compValueOpts(project));
    if (!read.ok) {
      const name = entry.def.name ?? entry.def.json?.name ?? src;
      refuse(`"${name}" can not be copied: ${problemText(read.errors[0])}`);
    }
    const { def } = read;
    setSource(def, null, cleanFrom(entry.from ?? def.from), null);
    stampHash(def, opts);
    const wanted = isCompKey(entry.key) ? entry.key : null;
    const own = wanted && known.get(wanted);
    const { content } = factsOf(def);
    const sameSource = (one) =>
      mode !== 'use' || (!!one.from?.library && one.from.library === def.from?.library);
    const reused =
      mode === 'import' && own && factsOf(own).hash === def.hash
        ? wanted
        : [...known].find(([, one]) => sameSource(one) && factsOf(one).content === content)?.[0];
    if (reused) {
      plan.push({ src, key: reused, action: 'reuse', name: known.get(reused).name });
      keys[src] = reused;
      continue;
    }
    const folder = wanted && folderOf(wanted);
    const free = wanted && !own && (!folder || sameFiles(def.files, folder));
    const key = free ? wanted : freeKey(project, (one) => known.has(one) || !!folderOf(one));
    const names = new Set([...known.values()].map(({ name }) => name));
    if (own || names.has(def.name)) {
      def.name = numberedName(def.name, names);
      stampHash(def, opts);
    }
    known.set(key, def);
    plan.push({ src, key, action: 'add', name: def.name, def });
    keys[src] = key;
  }
  if (known.size > MOST && plan.some(({ action }) => action === 'add')) tooMany(known.size);
  return { plan, keys };
}

/** Adds planned definitions, whose files are in place: {added: [key], kept: [key]}. */
export function addCompDefs(project, defs, opts) {
  const given = isPlain(defs) ? Object.entries(defs) : [];
  if (!given.length) refuse('Say which components to add.');
  const added = [];
  const kept = [];
  for (const [key, input] of given) {
    if (!isCompKey(key)) refuse(KEY_TEXT);
    if (!isPlain(input)) refuse(`The component "${key}" has no definition.`);
    const { def } = readDef(project, input);
    setSource(def, key, cleanFrom(input.from), input.fileKey);
    stampHash(def, opts);
    const old = compDefEntry(project, key);
    if (!old) added.push([key, def]);
    else if (hashOf(old, opts) === def.hash) kept.push(key);
    else
      refuse(
        `The project changed while the component "${def.name}" was being copied (its key ${key} is taken). Copy it again.`,
      );
  }
  const total = Object.keys(compDefs(project)).length + added.length;
  if (added.length && total > MOST) tooMany(total);
  for (const [key, def] of added) store(project, key, def);
  return { added: added.map(([key]) => key), kept };
}

/** Lets items follow pictures that somebody chose for them and that got other names. */
function followPictures(project, key, controls, renamed) {
  const pictures = controls.filter(({ type }) => type === 'picture').map(({ id }) => id);
  for (const { item } of compItems(project, key))
    for (const id of pictures)
      if (Object.hasOwn(item.values ?? {}, id) && Object.hasOwn(renamed, item.values[id]))
        item.values = { ...item.values, [id]: renamed[item.values[id]] };
}

/**
 * Puts the library's newer version of a definition in place: {key, rev, changed, dropped (labels),
 * items: [{item, controls}]}. `opts`: {from, fileKey, files, hash, renamed}; `renamed` maps paths of
 * chosen pictures to their new ones.
 */
export function updateCompDef(project, key, input, { renamed, ...opts } = {}) {
  const old = needDef(project, key);
  if (isPlain(renamed)) followPictures(project, key, old.controls ?? [], renamed);
  const from = opts.from ?? null;
  const done = putCompDef(project, input, { ...opts, key, from });
  if (!done.changed) {
    const copy = structuredClone(done.def);
    setSource(copy, key, cleanFrom(from), opts.fileKey ?? copy.fileKey);
    store(project, key, stampHash(copy, opts));
  }
  const labels = new Set(done.dropped.flatMap(({ controls }) => controls));
  return { key, rev: done.rev, changed: done.changed, dropped: [...labels], items: done.dropped };
}

/**
 * A copy of a definition that starts with an item's values: {def, used, skipped}, both lists of
 * labels. A picture of the project can not leave it.
 */
export function compDefWithDefaults(def, values, opts) {
  const copy = structuredClone(def);
  const { values: clean } = cleanValues(def, values, opts);
  const used = [];
  const skipped = [];
  for (const control of copy.controls) {
    if (!Object.hasOwn(clean, control.id)) continue;
    const value = clean[control.id];
    if (JSON.stringify(value) === JSON.stringify(control.default)) continue;
    if (control.type === 'picture' && isPlain(value)) skipped.push(control.label);
    else {
      control.default = value;
      used.push(control.label);
    }
  }
  return { def: copy, used, skipped };
}

/** A usable definition, or a refusal that says what is wrong with it. */
export function usableDef(project, key, sentence = 'This component has a problem: ') {
  needDef(project, key);
  const state = compState(project, key);
  return state.ok ? state : refuse(sentence + state.problem);
}
