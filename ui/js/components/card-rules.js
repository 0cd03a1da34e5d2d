// What the card of the picked components shows, what a row of it changes, and how a component's block
// on the timeline looks.
import { cleanValue } from '../../stage/components/controls.js';
import { stable } from '../../stage/components/hash.js';
import { cleanTiming, compTiming, controlRows } from '../../stage/components/timing.js';
import { itemTitle } from '../../stage/components/values.js';
import { setCompTiming, setCompValues } from '../../stage/compitems.js';
import {
  COMP_BUILTIN_FONTS,
  compDefEntry,
  compState,
  compValueOpts,
} from '../../stage/model/comp-values.js';
import { findItem, findMedia } from '../../stage/model/items.js';
import { clamp, isPlain, roundTo } from '../../stage/model/numbers.js';
import { inWords } from '../format.js';
import { idleSettings } from './idle-rules.js';
import { WORDS } from './words.js';

const SAME = 1e-6;
export const isSame = (a, b) =>
  typeof a === 'number' && typeof b === 'number' ? Math.abs(a - b) < SAME : stable(a) === stable(b);

// --- The picked components ------------------------------------------------------------------------

/** The component items among the picked ones. */
export const compRefs = (project, refs) =>
  refs
    .filter(({ type }) => type === 'comp')
    .map(({ id }) => findItem(project, id)?.item)
    .filter(Boolean);

export const allComps = (refs) => refs.length > 0 && refs.every(({ type }) => type === 'comp');

const readable = (project, item) => compState(project, item.def).ok;

/** Why a component can not be drawn, as the card says it. */
export function problemOf(project, item) {
  if (!compDefEntry(project, item.def)) return WORDS.missing;
  return WORDS.problem(compState(project, item.def).problem);
}

// --- Its block on the timeline --------------------------------------------------------------------

const percent = (part, whole) => (part > 0 ? roundTo((part / whole) * 100, 2) : null);

/**
 * {ok, name, text, label, title, problem, inPct, outPct}: its words, and where its way in ends and its
 * way out begins, in percent of its length (null without one).
 */
export function blockInfo(project, item) {
  const { ok, def, name } = compState(project, item.def);
  if (!ok) {
    const problem = problemOf(project, item);
    const title = `${name}. ${problem}`;
    return { ok, name, text: '', label: name, title, problem, inPct: null, outPct: null };
  }
  const label = itemTitle(def, item.values, compValueOpts(project));
  const { D, I, O, holdEnd } = compTiming(def, item);
  const ways = [
    I > 0 && `comes in over ${roundTo(I, 2)} s`,
    O > 0 && `goes out over ${roundTo(O, 2)} s`,
  ];
  const told = ways.filter(Boolean);
  return {
    ok,
    name: def.name,
    label,
    problem: '',
    text: label.slice(def.name.length).replace(/^ · /, ''),
    title: told.length ? `${label}. It ${inWords(told)}.` : label,
    inPct: percent(I, D),
    outPct: O > 0 ? percent(holdEnd, D) : null,
  };
}

// --- Rows -----------------------------------------------------------------------------------------

const lastPart = (path) => String(path).split('/').at(-1);

/** What the row of a picture says. */
export function pictureName(project, value) {
  if (typeof value === 'string' && value) return lastPart(value);
  const media = isPlain(value) && value.media ? findMedia(project, value.media) : null;
  return media ? media.name || lastPart(media.file ?? media.path ?? '') : WORDS.noPicture;
}

const decimals = (step) =>
  step > 0 ? Math.min(4, Math.max(0, Math.ceil(-Math.log10(step) - SAME))) : 2;

const SECONDS = { step: 0.01, unit: 's', dec: 2 };
const lengthOf = (def, phase) => (phase === 'hold' ? def.length : def.timing[phase]);

const fontLabel = (font) =>
  font?.bundled ?? font?.builtin ?? font?.name ?? font?.family ?? font?.fullName ?? 'Other font';

/** The component's own fonts first, then the program's; what is set now is always among them. */
function fontOptions(def, { value, default: usual }) {
  const all = [
    ...(def.fonts ?? []).map(({ family }) => ({ bundled: family })),
    ...COMP_BUILTIN_FONTS.map((family) => ({ builtin: family })),
    ...[value, usual].filter(Boolean),
  ];
  const options = new Map(all.map((font) => [stable(font), font]));
  return [...options].map(([key, font]) => ({ key, value: font, label: fontLabel(font) }));
}

/** What a row knows besides its value, by its type. */
const FACTS = {
  text: ({ max, lines = 1 }) => ({ maxChars: max, lines }),
  number({ min, max, step, unit = '' }) {
    const by = step > 0 ? step : Math.max(0.001, (max - min) / 100);
    return { min, max, step: by, unit, dec: decimals(by) };
  },
  time: ({ phase }, { def }) => ({
    min: 0,
    max: Math.max(0.01, lengthOf(def, phase)),
    phase,
    ...SECONDS,
  }),
  timing: ({ min, max }) => ({ min, max, ...SECONDS }),
  choice: ({ options }) => ({
    options: options.map(({ value, label }) => ({ key: value, value, label: label || value })),
  }),
  font: (row, { def }) => ({ options: fontOptions(def, row) }),
  picture: ({ value }, { project }) => ({ file: pictureName(project, value) }),
};

/** The rows of one component: its settings, then how long it comes in and goes out. */
export function rowsOf(project, item) {
  const { ok, def } = compState(project, item.def);
  if (!ok) return [];
  const rows = controlRows(def, item.values, item, compValueOpts(project));
  const idle = idleSettings(def, Object.fromEntries(rows.map(({ id, value }) => [id, value])));
  return rows.map((row) => {
    const { id, type, label, value, default: usual, group } = row;
    const made = { id, type, label, value, default: usual, itemId: item.id, idle: idle.has(id) };
    if (group) made.group = group;
    return Object.assign(made, FACTS[type]?.(row, { def, project }));
  });
}

/** What several components have in common in one row; null for nothing. */
function mergeRows(rows) {
  const [first] = rows;
  const made = { ...first, mixed: !rows.every(({ value }) => isSame(value, first.value)) };
  made.idle = rows.every(({ idle }) => idle);
  if (first.min !== undefined) {
    made.min = Math.max(...rows.map(({ min }) => min));
    made.max = Math.min(...rows.map(({ max }) => max));
    if (!(made.max > made.min)) return null;
  }
  if (first.type === 'text') {
    made.maxChars = Math.min(...rows.map(({ maxChars }) => maxChars ?? Infinity));
    made.lines = Math.min(...rows.map(({ lines }) => lines));
  }
  if (first.options) {
    const shared = ({ key }) => rows.every(({ options }) => options.some((one) => one.key === key));
    made.options = first.options.filter(shared);
    if (!made.options.length) return null;
  }
  if (first.type === 'picture' && made.mixed) made.file = '';
  return made;
}

/**
 * What the card shows: {state ("none", "ok" or "problem"), count, title, rows, problems, skipped (how
 * many can not be read), note}.
 */
export function cardState(project, refs) {
  const items = compRefs(project, refs);
  const count = items.length;
  const made = { state: 'none', count, title: '', rows: [], problems: [], skipped: 0, note: '' };
  if (!count) return made;
  made.title = count > 1 ? `${count} components` : compState(project, items[0].def).name;
  const usable = items.filter((item) => readable(project, item));
  made.skipped = count - usable.length;
  made.problems = items
    .filter((item) => !readable(project, item))
    .map((item) => problemOf(project, item));
  if (!usable.length) return { ...made, state: 'problem', note: WORDS.greyBox };
  const [first, ...others] = usable.map((item) => rowsOf(project, item));
  made.state = 'ok';
  made.rows = others.length
    ? first
        .map((row) => {
          const same = ({ id, type }) => id === row.id && type === row.type;
          const twins = others.map((rows) => rows.find(same));
          return twins.every(Boolean) ? mergeRows([row, ...twins]) : null;
        })
        .filter(Boolean)
    : first.map((row) => ({ ...row, mixed: false }));
  if (made.skipped) made.note = WORDS.leftOut(made.skipped);
  else if (!made.rows.length) made.note = others.length ? WORDS.nothingShared : WORDS.noSettings;
  return made;
}

/** Changes when the card has to be built anew, and not when only values change. */
export const rowsSignature = ({ state, title, skipped, rows }) =>
  stable([
    state,
    title,
    skipped,
    rows.map(({ id, type, label, group, min, max, step, unit, maxChars, lines, options }) => [
      id,
      type,
      label,
      group,
      min,
      max,
      step,
      unit,
      maxChars,
      lines,
      options?.map(({ key }) => key),
    ]),
  ]);

// --- Changes --------------------------------------------------------------------------------------

/**
 * What a row's value changes in one item: {values} or {timing}, or null for nothing. Only what differs
 * from the component's own setting is stored; a value of null brings that back.
 */
export function rowPatch(project, item, rowId, rowType, value) {
  const { ok, def } = compState(project, item.def);
  if (!ok) return null;
  if (rowType === 'timing') {
    const side = rowId.replace('timing.', '');
    const length = def.timing[side];
    if (value === null) return { timing: { [side]: 1 } };
    if (!(length > 0) || !Number.isFinite(value)) return null;
    const factor = clamp(roundTo(value / length, 4), 0.25, 4);
    return { timing: { [side]: Math.abs(factor - 1) <= 0.0001 ? 1 : factor } };
  }
  const control = def.controls.find(({ id, type }) => id === rowId && type === rowType);
  if (!control) return null;
  if (value === null) return { values: { [rowId]: null } };
  const opts = compValueOpts(project);
  const clean = (given) => cleanValue(control, given, def, opts).value;
  const now = clean(value);
  if (now === undefined) return null;
  return { values: { [rowId]: isSame(now, clean(control.default)) ? null : now } };
}

const itemsOf = (project, ids) =>
  compRefs(
    project,
    ids.map((id) => ({ type: 'comp', id })),
  );

const stored = ({ values = {}, timing }) => stable([values, cleanTiming(timing)]);

/** Whether a patch would change what is stored. */
function changes(item, { values, timing }) {
  if (timing) {
    const now = cleanTiming(item.timing);
    return Object.entries(timing).some(([side, factor]) => !isSame(now[side], factor));
  }
  const own = item.values ?? {};
  return Object.entries(values).some(([id, value]) =>
    value === null ? Object.hasOwn(own, id) : !isSame(own[id] ?? null, value),
  );
}

/** Whether the change would alter anything: a blur or a tick with the same value makes no step. */
export const wouldChange = (project, ids, rowId, rowType, value) =>
  itemsOf(project, ids).some((item) => {
    const patch = rowPatch(project, item, rowId, rowType, value);
    return !!patch && changes(item, patch);
  });

/** Gives the value to every item that has the row; answers how many changed. */
export function applyRow(project, ids, rowId, rowType, value) {
  let changed = 0;
  for (const item of itemsOf(project, ids)) {
    const patch = rowPatch(project, item, rowId, rowType, value);
    if (!patch || !changes(item, patch)) continue;
    if (patch.timing) setCompTiming(project, item.id, patch.timing);
    else setCompValues(project, item.id, patch.values);
    changed += 1;
  }
  return changed;
}

const untouched = (item) => stored(item) === stored({});

/** Puts the components' own settings back; answers how many changed. */
export function resetComps(project, ids) {
  const touched = itemsOf(project, ids).filter((item) => !untouched(item));
  for (const { id, def, timing } of touched) {
    if (compState(project, def).ok) setCompValues(project, id, {}, { replace: true });
    if (timing) setCompTiming(project, id, null);
  }
  return touched.length;
}

export const atDefaults = (project, refs) => compRefs(project, refs).every(untouched);

// --- Pictures -------------------------------------------------------------------------------------

export const PICTURE_TYPES = ['png', 'jpg', 'jpeg', 'webp', 'svg'];
const NAME_MAX = 40;

/** The path of a picked picture in a component: {path}, a free one, or {error}. */
export function pictureTarget(picked, taken = []) {
  const [, base, ending = ''] = /^(.*?)(?:\.([^.]*))?$/s.exec(lastPart(picked));
  const type = ending.toLowerCase();
  if (!PICTURE_TYPES.includes(type)) return { error: WORDS.wrongPicture };
  const name =
    base
      .normalize('NFKD')
      .replace(/[^A-Za-z0-9._-]+/g, '-')
      .replace(/-+/g, '-')
      .replace(/^[^A-Za-z0-9_]+/, '')
      .replace(/[-.]+$/, '')
      .slice(0, NAME_MAX)
      .replace(/[-.]+$/, '') || 'picture';
  const used = new Set(taken.map((path) => path.toLowerCase()));
  for (let n = 1; ; n += 1) {
    const path = `assets/${name}${n > 1 ? `-${n}` : ''}.${type}`;
    if (!used.has(path.toLowerCase())) return { path };
  }
}

/** The picked components by their definition: [{def, key (of its folder), paths, ids}]. */
export function pictureGroups(project, ids, rowId) {
  const groups = new Map();
  for (const item of itemsOf(project, ids)) {
    const { ok, def, fileKey } = compState(project, item.def);
    if (!ok || !def.controls.some(({ id, type }) => id === rowId && type === 'picture')) continue;
    const paths = (def.files ?? []).map(({ path }) => path);
    if (!groups.has(item.def))
      groups.set(item.def, { def: item.def, key: fileKey, paths, ids: [] });
    groups.get(item.def).ids.push(item.id);
  }
  return [...groups.values()];
}
