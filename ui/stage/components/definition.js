// The definition of a component: what may stand in it, and the clean form that is stored and drawn.
import { isPlain, roundTo } from '../model/numbers.js';
import { LIMITS } from './basics.js';
import { CONTROL_TYPES, FAMILY, readControls } from './controls.js';
import { readSheet, writeSheet } from './css-sheet.js';
import { drawnSize } from './drawn-size.js';
import { parseMarkup, PICTURE_ELEMENTS } from './markup-read.js';
import { writeMarkup } from './markup-write.js';
import { pathKind, pathProblem } from './paths.js';
import { isGiven, isText, reader, said } from './reading.js';
import { readSteps } from './steps.js';
import { measureSplits, splitsOf } from './template.js';
import { byteLength, collapse, problemText } from './texts.js';

/** The only format of definitions that this version reads. */
export const CONTRACT = 1;

const MB = 1024 * 1024;
const SETTINGS = [
  'contract',
  'name',
  'rev',
  'description',
  'frame',
  'size',
  'place',
  'length',
  'timing',
  'fonts',
  'controls',
];
const STORED = ['html', 'css', 'motion', 'files', 'hash', 'from', 'key', 'json', 'fileKey'];
const HASH = /^[0-9a-f]{64}$/;
const NEWER = 'This component needs a newer Ovrel.';

/** component.json or motion.json, given as an object or as its text; null when it can not be read. */
function readJson(read, where, value, limit, missing) {
  if (!isGiven(value)) return read.problem(where, missing) ?? null;
  const tooLarge = (text) => {
    if (text.length <= limit && byteLength(text) <= limit) return false;
    read.problem(where, `is larger than ${limit / 1024} KB.`);
    return true;
  };
  if (!isText(value)) {
    try {
      return tooLarge(JSON.stringify(value) ?? '') ? null : value;
    } catch {
      return read.problem(where, 'can not be read as JSON.') ?? null;
    }
  }
  if (tooLarge(value)) return null;
  try {
    return JSON.parse(value);
  } catch (error) {
    return read.problem(where, `is not valid JSON (${error.message.slice(0, 120)}).`) ?? null;
  }
}

function readFrame(read, json) {
  const side = { lo: 16, hi: 8192, whole: true, required: true, other: 8192 };
  const frame = read.record('component.json frame', json.frame, '{"width", "height"}');
  const size = read.record('component.json size', json.size, '{"w", "h"}');
  const place = isGiven(json.place)
    ? read.record('component.json place', json.place, '{"x", "y"}')
    : {};
  const number = (where, value, rule) => read.number(`component.json ${where}`, value, rule);
  const width = isPlain(json.frame) ? number('frame.width', frame.width, side) : 8192;
  const height = isPlain(json.frame) ? number('frame.height', frame.height, side) : 8192;
  const upTo = (most) => ({ lo: 1, hi: LIMITS.sizeFrames * most, required: true, other: 1 });
  const centre = { lo: -1, hi: 2, other: 0.5 };
  return {
    frame: { width, height },
    size: isPlain(json.size)
      ? { w: number('size.w', size.w, upTo(width)), h: number('size.h', size.h, upTo(height)) }
      : { w: 1, h: 1 },
    place: { x: number('place.x', place.x, centre), y: number('place.y', place.y, centre) },
  };
}

function readTiming(read, json) {
  const rule = { lo: LIMITS.minLength, hi: LIMITS.maxLength, required: true };
  const length = read.number('component.json length', json.length, rule);
  const given = isGiven(json.timing)
    ? read.record('component.json timing', json.timing, '{"in", "out"}')
    : {};
  const phase = { lo: 0, hi: LIMITS.phaseMax, other: 0 };
  const timing = {
    in: read.number('component.json timing.in', given.in, phase),
    out: read.number('component.json timing.out', given.out, phase),
  };
  if (length !== undefined && timing.in + timing.out > length + 1e-9)
    read.problem(
      'component.json timing',
      `comes in over ${timing.in} s and goes out over ${timing.out} s, which is more than the length of ${length} s.`,
    );
  return { length: length ?? LIMITS.maxLength, timing };
}

/** The list of files, sorted by path; null when none is given. */
function readFiles(read, list) {
  if (!isGiven(list)) return null;
  if (!Array.isArray(list)) {
    read.problem('files', 'must be a list of {path, bytes, sha}.');
    return [];
  }
  const files = new Map();
  const sizes = { picture: [], font: [] };
  list.forEach((file, i) => {
    const where = `files[${i}]`;
    const path = isPlain(file) ? file.path : undefined;
    if (!isText(path)) return read.problem(where, 'must be an object {path, bytes, sha}.');
    const wrong = pathProblem(path, '', null);
    if (wrong) return read.problem(where, wrong);
    if (files.has(path)) return read.problem(where, `"${path}" is there twice.`);
    const bytes = Number.isFinite(file.bytes) && file.bytes > 0 ? Math.round(file.bytes) : 0;
    const kind = pathKind(path);
    const most = kind === 'font' ? LIMITS.fontBytes : LIMITS.pictureBytes;
    if (bytes > most) read.problem(where, `"${path}" is larger than ${most / MB} MB.`);
    sizes[kind].push(bytes);
    const clean = { path, bytes };
    if (isText(file.sha) && HASH.test(file.sha)) clean.sha = file.sha;
    files.set(path, clean);
    return undefined;
  });
  const total = sizes.picture.reduce((sum, bytes) => sum + bytes, 0);
  if (sizes.picture.length > LIMITS.pictures)
    read.problem(
      'files',
      `holds ${sizes.picture.length} pictures; the most is ${LIMITS.pictures}.`,
    );
  if (total > LIMITS.picturesBytes)
    read.problem(
      'files',
      `the pictures are ${Math.round(total / MB)} MB together; the most is ${LIMITS.picturesBytes / MB} MB.`,
    );
  if (sizes.font.length > LIMITS.fonts)
    read.problem('files', `holds ${sizes.font.length} fonts; the most is ${LIMITS.fonts}.`);
  return [...files.values()].sort((a, b) => (a.path < b.path ? -1 : 1));
}

function readFonts(read, list, paths) {
  if (!isGiven(list)) return [];
  const where = 'component.json fonts';
  if (!Array.isArray(list)) return read.problem(where, 'must be a list of {file, family}.') ?? [];
  if (list.length > LIMITS.fonts)
    read.problem(where, `holds ${list.length} fonts; the most is ${LIMITS.fonts}.`);
  const families = new Set();
  return list.slice(0, LIMITS.fonts).flatMap((font, i) => {
    const { file, family } = isPlain(font) ? font : {};
    const wrong = isText(file) ? pathProblem(file, 'font', paths) : 'needs "file": "fonts/…".';
    if (wrong) return read.problem(`${where}[${i}].file`, wrong) ?? [];
    if (!isText(family) || !FAMILY.test(family))
      return (
        read.problem(
          `${where}[${i}].family`,
          'must be 1 to 60 letters, digits, spaces, "-" or "_".',
        ) ?? []
      );
    if (families.has(family))
      return read.problem(`${where}[${i}].family`, `"${family}" is there twice.`) ?? [];
    families.add(family);
    return [{ file, family }];
  });
}

/** The template: {parsed, html}; `parsed` is null when it lends nothing to the later checks. */
function readTemplate(read, html, paths) {
  const where = 'template.html';
  if (!isText(html) || !html.trim()) {
    read.problem(where, 'is missing or empty.');
    return { parsed: null, html: '' };
  }
  const tooLarge = (text) => text.length > LIMITS.htmlBytes || byteLength(text) > LIMITS.htmlBytes;
  if (tooLarge(html)) {
    read.problem(where, `is larger than ${LIMITS.htmlBytes / 1024} KB.`);
    return { parsed: null, html: '' };
  }
  const before = read.errors.length;
  const parsed = parseMarkup(html, where, read.errors, { files: paths });
  if (!parsed || read.errors.length > before) return { parsed, html: '' };
  const written = writeMarkup(parsed.root);
  // A definition that is stored must pass the same checks when it is read again.
  if (tooLarge(written)) read.problem(where, `is larger than ${LIMITS.htmlBytes / 1024} KB.`);
  return { parsed, html: written };
}

function readCss(read, css, ids, paths) {
  const where = 'style.css';
  if (!isGiven(css) || css === '') return { rules: [], css: '' };
  if (!isText(css)) return read.problem(where, 'must be a text.') ?? { rules: [], css: '' };
  const tooLarge = (text) => text.length > LIMITS.cssBytes || byteLength(text) > LIMITS.cssBytes;
  const size = `is larger than ${LIMITS.cssBytes / 1024} KB.`;
  if (tooLarge(css)) return read.problem(where, size) ?? { rules: [], css: '' };
  const { rules, problems } = readSheet(css, { files: paths, ids });
  for (const { line, message } of problems) read.problem(`${where} line ${line}`, message);
  const written = writeSheet(rules);
  if (!problems.length && tooLarge(written)) read.problem(where, size);
  return { rules, css: written };
}

/** A definition whose parts draw each other again and again would stop the page for good. */
function checkDrawnSize(read, template, rules, steps) {
  const moved = steps.flatMap((step) =>
    [step.from, step.to].flatMap((side) =>
      Object.entries(side ?? {}).flatMap(([name, value]) =>
        isText(value) && value.includes('url(') ? [[step.part, name, value]] : [],
      ),
    ),
  );
  const { used, painted } = drawnSize(template, rules, moved);
  if (used > LIMITS.elements || painted > PICTURE_ELEMENTS)
    read.problem(
      'template.html',
      `would draw more than ${used > LIMITS.elements ? LIMITS.elements : PICTURE_ELEMENTS} elements, because parts of it use each other.`,
    );
}

const plural = (count, one, many = `${one}s`) => `${count} ${count === 1 ? one : many}`;
const TYPE_WORDS = {
  text: ['text'],
  color: ['colour'],
  font: ['font'],
  number: ['number'],
  toggle: ['on/off part', 'on/off parts'],
  picture: ['picture'],
  time: ['cue'],
  choice: ['choice', 'choices'],
};

/** One line about a clean definition. */
export function defSummary(def) {
  const counts = CONTROL_TYPES.flatMap((type) => {
    const count = def.controls.filter((control) => control.type === type).length;
    return count ? [plural(count, ...TYPE_WORDS[type])] : [];
  });
  const n = (seconds) => roundTo(seconds, 4);
  return `${def.name}: ${counts.join(', ') || 'no controls'}; comes in over ${n(def.timing.in)} s, goes out over ${n(def.timing.out)} s; ${n(def.length)} s.`;
}

function summarise(read, def, template) {
  const splits = splitsOf(def.motion);
  const texts = def.controls.filter((control) => control.type === 'text');
  const withTexts = (textOf) =>
    measureSplits(template, splits, new Map(texts.map((one) => [one.part, textOf(one)])));
  const { parts, elements } = withTexts((one) => one.default);
  if (elements > LIMITS.elements)
    read.problem(
      'component',
      `The component has ${elements} elements after splitting text; the most is ${LIMITS.elements}. Split by word, or shorten the default text.`,
    );
  const longest = withTexts((one) => 'M'.repeat(one.max)).elements;
  if (elements <= LIMITS.elements && longest > LIMITS.elements)
    read.warn(
      'component',
      `With the longest texts the controls allow, the component would have ${longest} elements (most ${LIMITS.elements}); then the longest texts are not split.`,
    );
  const filterPieces = def.motion.steps
    .filter(({ from, to }) => from?.filter !== undefined || to?.filter !== undefined)
    .reduce((sum, { part, split }) => sum + (split ? (parts.get(part)?.pieces ?? 1) : 1), 0);
  if (filterPieces > LIMITS.filterPiecesWarn)
    read.warn(
      'motion.json',
      `${filterPieces} pieces animate "filter"; above ${LIMITS.filterPiecesWarn} the preview may stutter. Split by word, or animate opacity instead.`,
    );
  return {
    elements,
    pieces: [...parts.values()].reduce((sum, { pieces }) => sum + pieces, 0),
    filterPieces,
    parts: template.parts.size,
    controls: def.controls.length,
    steps: def.motion.steps.length,
    phases: { in: def.timing.in, out: def.timing.out, length: def.length },
    text: defSummary(def),
  };
}

/**
 * Checks and cleans a definition: {ok, def, errors, warnings, summary}. `input` is {json, html, css,
 * motion, files?} as an assistant writes it, or a stored definition. `opts` may give `builtinFonts`,
 * `fontRef` and `files`, the files on disk. Never throws.
 */
export function cleanDef(input, opts = {}) {
  const read = reader();
  const refused = () => ({
    ok: false,
    def: null,
    errors: read.errors,
    warnings: read.warnings,
    summary: null,
  });
  if (!isPlain(input)) {
    read.problem('component', 'must be an object {json, html, css, motion}.');
    return refused();
  }
  const stored = !isGiven(input.json);
  const json = stored
    ? input
    : readJson(read, 'component.json', input.json, LIMITS.jsonBytes, 'is missing.');
  if (!isPlain(json)) {
    if (!read.errors.length) read.problem('component.json', 'must be a JSON object.');
    return refused();
  }
  const { contract } = json;
  const place = 'component.json contract';
  if (!isGiven(contract)) read.problem(place, 'is missing. Write "contract": 1.');
  else if (!Number.isInteger(contract) || contract < 1)
    read.problem(place, `must be a whole number; this app reads ${CONTRACT}.`);
  else if (contract > CONTRACT) {
    read.problem('', NEWER);
    return refused();
  }
  for (const key of Object.keys(json))
    if (!SETTINGS.includes(key) && !(stored && STORED.includes(key)))
      read.warn('component.json', `${said(key)} is not a setting the app knows; it is left out.`);

  const def = { contract: CONTRACT };
  def.name = read.line('component.json name', json.name, LIMITS.nameMax);
  def.rev = read.number('component.json rev', json.rev, { lo: 0, hi: 1e9, whole: true, other: 1 });
  const about = isText(json.description) ? collapse(json.description.toWellFormed()) : '';
  if (about) def.description = about.slice(0, 300).toWellFormed();
  Object.assign(def, readFrame(read, json), readTiming(read, json));
  const files = readFiles(read, input.files ?? opts.files);
  const paths = files && new Set(files.map(({ path }) => path));
  def.files = files ?? [];
  def.fonts = readFonts(read, json.fonts, paths);

  const { parsed, html } = readTemplate(read, input.html, paths);
  const { rules, css } = readCss(read, input.css, parsed && new Set(parsed.ids.keys()), paths);
  const known = { ...def, files };
  def.controls = readControls(read, json.controls, known, parsed, opts);

  const missing = 'is missing. Write {"steps": []} for a component that does not move.';
  const motion = readJson(read, 'motion.json', input.motion, LIMITS.motionBytes, missing);
  if (motion !== null && !isPlain(motion)) read.problem('motion.json', 'must be {"steps": […]}.');
  else if (motion) {
    for (const key of Object.keys(motion))
      if (key !== 'steps')
        read.problem('motion.json', `${said(key)} is not a setting of motion.json; only "steps".`);
  }
  const steps = isPlain(motion) ? readSteps(read, motion.steps, def, def.controls, parsed) : [];
  Object.assign(def, { motion: { steps }, html, css });
  if (stored) {
    if (isText(input.hash) && HASH.test(input.hash)) def.hash = input.hash;
    const from = cleanFrom(input.from);
    if (from) def.from = from;
  }
  if (read.errors.length) return refused();
  checkDrawnSize(read, parsed, rules, steps);
  const summary = summarise(read, def, parsed);
  if (read.errors.length) return refused();
  return { ok: true, def, errors: [], warnings: read.warnings, summary };
}

/** Where a definition came from: {library, rev}, or null. */
export function cleanFrom(from) {
  if (!isPlain(from) || !isText(from.library) || !from.library) return null;
  const rev = Number.isInteger(from.rev) && from.rev >= 0 ? from.rev : 0;
  return { library: from.library.slice(0, 200).toWellFormed(), rev };
}

/** The first problem of a definition as one sentence, or "". */
export function defProblem(def, opts) {
  const { errors } = cleanDef(def, opts);
  return errors.length ? problemText(errors[0]) : '';
}

/** The four files of a library folder for a clean definition. */
export function defToFolder(def) {
  const json = { contract: CONTRACT };
  for (const key of SETTINGS.slice(1)) if (isGiven(def[key])) json[key] = structuredClone(def[key]);
  return {
    json,
    html: def.html ?? '',
    css: def.css ?? '',
    motion: structuredClone(def.motion ?? { steps: [] }),
  };
}

/** How many pixels of a W × H picture one design pixel takes. */
export function frameScale(def, W, H) {
  const side = Math.min(def?.frame?.width, def?.frame?.height);
  const scale = Math.min(W, H) / side;
  return scale > 0 && Number.isFinite(scale) ? scale : 1;
}
