// Operations on components: their definitions, the items that show them, and what the program asks
// about both.
import { defToFolder, cleanDef } from '../components/definition.js';
import { defState } from '../components/state.js';
import { problemText } from '../components/texts.js';
import { cleanValues } from '../components/values.js';
import * as C from '../compitems.js';
import { needDef, usableDef } from '../model/comp-defs.js';
import { chosenFiles, filesInUse, listedFiles } from '../model/comp-use.js';
import { COMP_BUILTIN_FONTS, compState, compValueOpts } from '../model/comp-values.js';
import { fontRef } from '../model/fonts.js';
import { isPlain } from '../model/numbers.js';
import { TrackError } from '../model/refuse.js';
import { sequencesOf } from '../model/usage.js';
import { ANY, fail, fmt, isMissing, itemFor, op, r3 } from './args.js';
import { setItem } from './items.js';

const GIVE_DEF = 'Give "def": {json, html, css, motion} (json and motion as objects or JSON text).';
const VALUES = '"values" is an object {controlId: value}.';

const sentences = (list) => list.map(problemText);
const noteLines = ({ item, notes }) => notes.map(({ id, message }) => `${id}: ${message}`);

// ---- definitions --------------------------------------------------------------------------------

function putComponent(project, { key, def, files }) {
  if (!isPlain(def)) fail(GIVE_DEF);
  const done = C.putCompDef(project, def, { key: key ?? undefined, files });
  const { rev, created, changed, controls, dropped, summary } = done;
  const warnings = sentences(done.warnings);
  return {
    key: done.key,
    rev,
    created,
    changed,
    controls,
    warnings,
    dropped,
    summary: summary?.text ?? null,
  };
}

function updateComponent(project, { key, def, from, fileKey, files, renamed }) {
  if (!isPlain(def)) fail('Give "def": the newer definition.');
  const list = Array.isArray(files) ? files : undefined;
  const done = C.updateCompDef(project, key, def, { from, fileKey, files: list, renamed });
  return { key, rev: done.rev, dropped: done.dropped, items: done.items };
}

// ---- items --------------------------------------------------------------------------------------

function addComponent(project, { key, ...spec }) {
  if (isMissing(spec.start)) fail('Give "start" (timeline seconds).');
  const made = C.addComp(project, { ...spec, def: spec.def ?? key });
  const { id, track, start, duration } = made.item;
  return { id, track, start, duration, notes: noteLines(made) };
}

function setComponent(project, { item: named, id = named, values, timing, replace, ...fields }) {
  if (itemFor(project, id, true).type !== 'comp') fail(`"${id}" is not a component. Use set-item.`);
  if (Object.keys(fields).length) setItem(project, { id, ...fields });
  const notes =
    values === undefined
      ? []
      : noteLines(C.setCompValues(project, id, values, { replace: replace === true }));
  if (timing !== undefined) C.setCompTiming(project, id, timing);
  return { id, notes };
}

function separateComponent(project, { item, id = item }) {
  itemFor(project, id, true);
  return { id, key: C.separateComp(project, id).key };
}

export const componentOps = {
  'put-component': op('key def files', putComponent),
  'add-component': op(
    'def key start duration track x y scale rotation opacity values timing label',
    addComponent,
  ),
  'set-component': op(ANY, setComponent),
  'remove-component-def': op('key def', (project, { key, def = key }) => ({
    removed: C.removeCompDef(project, def),
  })),
  'add-component-defs': op('defs', (project, { defs }) => C.addCompDefs(project, defs)),
  'update-component': op('key def from fileKey files renamed', updateComponent),
  'paste-component-settings': op('from item to', (project, { from, item = from, to }) =>
    C.pasteCompSettings(project, item, to),
  ),
  'separate-component': op('item id', separateComponent),
};

// ---- reading only -------------------------------------------------------------------------------

const FONTS = { builtinFonts: COMP_BUILTIN_FONTS, fontRef };

/** Every problem of a definition that is not stored yet. */
export function checkComponent({ component, files }) {
  if (!isPlain(component))
    fail('Give "component": {json, html, css, motion} (json and motion as objects or JSON text).');
  if (!isMissing(files) && !Array.isArray(files)) fail('"files" is a list of {path, bytes?}.');
  const list = files?.map((file) => (typeof file === 'string' ? { path: file, bytes: 0 } : file));
  const read = cleanDef(list ? { ...component, files: list } : component, FONTS);
  const { ok, errors, warnings, summary } = read;
  const check = { ok, errors, warnings, summary };
  return ok ? { ...check, controls: C.controlList(read.def) } : check;
}

/**
 * The same for a definition that is to stand under `key`, with all files of its folder; `added` are the
 * paths of new ones. Answers also which files it lists then.
 */
export function checkComponentFor(project, { key, component, files, added }) {
  const list = listedFiles(project, key, component, files, added);
  const check = checkComponent({ component, files: list });
  return { check, files: Array.isArray(list) ? list.map((file) => file?.path ?? file) : null };
}

/**
 * Which files of a folder are needed at all (null: no definition reads it), and which pictures the
 * items of the definition with that key name.
 */
export function componentFilesUsed(project, { key }) {
  const used = filesInUse(project, key);
  return { used: used && [...used], chosen: [...chosenFiles(project, key)] };
}

/** The components of a project and where they are used. */
export function listComponents(project) {
  const names = new Map(sequencesOf(project).map(({ id, name }) => [id, name]));
  return {
    components: Object.keys(C.compDefs(project)).map((key) => {
      const { ok, name, problem, def } = compState(project, key);
      const items = C.compItems(project, key).map(({ item, sequence }) => ({
        id: item.id,
        sequence,
      }));
      const sequences = [...new Set(items.map(({ sequence }) => sequence))].map((id) => ({
        id,
        name: names.get(id),
        uses: items.filter(({ sequence }) => sequence === id).length,
      }));
      const shown = { key, name, ok, uses: items.length, sequences, items };
      if (!ok) return { ...shown, problem };
      const { rev, hash, from, length, timing, size, frame, files } = def;
      return {
        ...shown,
        rev,
        hash,
        ...(from && { from }),
        length,
        timing,
        size,
        frame,
        controls: C.controlList(def),
        files,
      };
    }),
  };
}

/** An operation that only reads, with the model's refusals as its sentences. */
const reading =
  (read) =>
  (...args) => {
    try {
      return read(...args);
    } catch (error) {
      if (error instanceof TrackError) fail(error.message);
      throw error;
    }
  };

export const planImport = reading((project, { entries, folders, mode }) =>
  C.planCompImport(project, entries, { folders: folders ?? {}, mode: mode ?? 'import' }),
);

/** A definition as the library keeps it, starting with an item's values. */
export const exportComponent = reading((project, { key, values }) => {
  const entry = needDef(project, key);
  const { def, fileKey } = usableDef(
    project,
    key,
    'This component has a problem, so it can not be saved: ',
  );
  let made = { def, used: [], skipped: [] };
  if (!isMissing(values)) {
    if (!isPlain(values)) fail(VALUES);
    made = C.compDefWithDefaults(def, values, compValueOpts(project));
    const read = cleanDef(made.def, { ...FONTS, files: entry.files });
    if (!read.ok)
      fail(`These values can not be the starting values: ${problemText(read.errors[0])}`);
    made.def = read.def;
  }
  return {
    name: made.def.name,
    rev: made.def.rev,
    folder: defToFolder(made.def),
    files: made.def.files.map(({ path }) => path),
    fileKey,
    used: made.used,
    skipped: made.skipped,
  };
});

const NEWER = 'This component needs a newer Ovrel.';

/** Whether the entries of the library can be used. */
export function checkLibrary({ items }) {
  return {
    items: (Array.isArray(items) ? items : []).map((item) => {
      const { folder, css = '', ...rest } = isPlain(item) ? item : {};
      const read = cleanDef({ ...rest, css }, FONTS);
      if (!read.ok) {
        const [first] = read.errors;
        const newer = first.message === NEWER;
        return { folder, ok: false, newer, problem: problemText(first) };
      }
      const { from, ...def } = read.def;
      C.stampHash(def);
      return {
        folder,
        ok: true,
        def,
        hash: def.hash,
        summary: read.summary.text,
        controls: C.controlList(def),
        warnings: sentences(read.warnings),
      };
    }),
  };
}

// ---- the description ----------------------------------------------------------------------------

/** What is known of a stored definition: {ok, name, problem, def}. */
export const componentState = (entry, key) => defState(entry, key, FONTS);

/** The values that differ from their definition's own; all of them when it can not be used. */
function ownValues(project, item, state) {
  const given = item.values ?? {};
  if (!state?.ok) return given;
  const { values } = cleanValues(state.def, given, compValueOpts(project));
  const usual = (id) => state.def.controls.find((control) => control.id === id).default;
  return Object.fromEntries(
    Object.entries(values).filter(([id, v]) => JSON.stringify(v) !== JSON.stringify(usual(id))),
  );
}

/** What the description of a project says of its components; nothing for one without any. */
export function componentData(project) {
  const defs = Object.entries(C.compDefs(project));
  const items = project.comps ?? [];
  if (!defs.length && !items.length) return {};
  const states = new Map(defs.map(([key, entry]) => [key, componentState(entry, key)]));
  return {
    components: defs.map(([key]) => {
      const { ok, name, problem, def } = states.get(key);
      const uses = C.compItems(project, key).length;
      if (!ok) return { key, name, problem, uses };
      const controls = C.controlList(def);
      const { rev, length, timing, frame, size, from } = def;
      return { key, name, rev, length, timing, frame, size, ...(from && { from }), uses, controls };
    }),
    comps: items.map((item) => {
      const state = states.get(item.def);
      return {
        id: item.id,
        def: item.def,
        name: state ? state.name : item.def,
        track: item.track,
        start: r3(item.start),
        end: r3(item.start + item.duration),
        values: ownValues(project, item, state),
        timing: { in: 1, out: 1, ...item.timing },
        problem: state ? state.problem || null : 'missing',
      };
    }),
  };
}

function controlWords(control) {
  const facts = [control.type];
  for (const name of ['min', 'max'])
    if (control[name] !== undefined) facts.push(`${name} ${control[name]}`);
  if (control.phase) facts.push(`in the ${control.phase} part`);
  if (control.options) facts.push(`options ${control.options.join('|')}`);
  return `${control.id} (${facts.join(', ')}) default ${JSON.stringify(control.default)}`;
}

function definitionLines({ key, name, problem, uses, ...def }) {
  if (problem) return [`  ${key}  "${name}"  HAS A PROBLEM: ${problem}  (used by ${uses})`];
  const { timing, frame, size, from } = def;
  const facts = [
    `  ${key}  "${name}"`,
    `rev ${def.rev}`,
    `length ${def.length} s (comes in over ${timing.in} s, goes out over ${timing.out} s)`,
    `frame ${frame.width}x${frame.height}`,
    `size ${size.w}x${size.h}`,
    `used by ${uses}`,
    ...(from ? [`from library ${from.library}`] : []),
  ];
  return [facts.join('  '), `      controls: ${def.controls.map(controlWords).join('; ')}`];
}

/** The lines of the description's text about components. */
export function componentLines({ components = [], comps = [] }) {
  if (!components.length && !comps.length) return [];
  const values = (list) =>
    Object.entries(list)
      .map(([key, v]) => `${key} ${JSON.stringify(v)}`)
      .join('; ');
  return [
    `Components (${components.length} definitions; shared by every sequence; an item draws one on a video layer):`,
    ...components.flatMap(definitionLines),
    `Component items (${comps.length}; values listed only where they differ from the default; timing = speed of the in and out parts, 1 = as designed):`,
    ...comps.map((item) =>
      [
        `  ${item.id}`,
        item.track,
        `${fmt(item.start)}-${fmt(item.end)}`,
        `${item.def} "${item.name}"`,
        Object.keys(item.values).length && `values: ${values(item.values)}`,
        (item.timing.in !== 1 || item.timing.out !== 1) &&
          `timing in ${item.timing.in}, out ${item.timing.out}`,
        item.problem &&
          `CAN NOT BE DRAWN: ${item.problem === 'missing' ? 'its component is missing' : item.problem}`,
      ]
        .filter(Boolean)
        .join('  '),
    ),
  ];
}
