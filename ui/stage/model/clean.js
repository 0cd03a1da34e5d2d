// Any stored project, old or written by hand, in its complete form. This is the only migration.
import { cleanFilter } from '../filters.js';
import { cleanGrade, cleanLut, gradeIsEmpty, LUT_ID_RE } from '../grade.js';
import { FIT_MODES, REFERENCE_STATES, SAFE_AREAS } from './catalog.js';
import { cleanLabel, cleanList, nameItems, put } from './clean-items.js';
import { captionDefaults } from './captions-settings.js';
import { cleanSfxName, normalizeCaptionLine, normalizeTranslation } from './clean-members.js';
import { normalizeFolders } from './folders.js';
import { fontRef } from './fonts.js';
import { ITEM, ITEM_TYPES, LAYER_TYPES } from './items.js';
import {
  PROJECT_VERSION,
  REFERENCE_MAX,
  REFERENCE_NOTE_MAX,
  SEQUENCE_SIZE_MAX,
  SEQUENCE_SIZE_MIN,
} from './limits.js';
import { clampNum, isPlain, roundMs } from './numbers.js';
import { settleSounds } from './sounds.js';
import { cleanRenderRange, layout } from './time.js';
import { cleanTracks, layItems } from './tracks.js';

function cleanWord(stored) {
  const start = clampNum(stored.start, -Infinity, Infinity, 0);
  const word = { ...stored, start, end: clampNum(stored.end, -Infinity, Infinity, start) };
  for (const mark of ['off', 'key', 'br', 'nb']) word[mark] ??= false;
  put(word, 'line', normalizeCaptionLine(word.line));
  return word;
}

const isCleanWord = ({ start, end, off, key, br, nb, line }) =>
  !line && Number.isFinite(start) && end >= start && [off, key, br, nb].every((v) => v != null);

function cleanCaptions(stored, lend) {
  const captions = { ...captionDefaults(), ...(isPlain(stored) ? stored : {}) };
  captions.fonts = { sans: fontRef(captions.fonts?.sans), serif: fontRef(captions.fonts?.serif) };
  captions.lineHeight = clampNum(captions.lineHeight, 0.6, 2, null);
  captions.letterSpacing = clampNum(captions.letterSpacing, -0.1, 0.5, null);
  captions.speed = clampNum(captions.speed, 0.25, 3, 1);
  captions.lead = clampNum(captions.lead, 0, 1, 0);
  captions.fit = clampNum(captions.fit, 0, 1, 0);
  captions.tick = cleanSfxName(captions.tick);
  captions.x = clampNum(captions.x, 0, 1, 0.5);
  captions.words = (Array.isArray(captions.words) ? captions.words : [])
    .filter(isPlain)
    .map((word) => (lend && isCleanWord(word) ? word : cleanWord(word)));
  put(captions, 'translation', normalizeTranslation(captions.translation));
  return captions;
}

function cleanCanvas(canvas) {
  const side = (name, usual) => {
    const value = clampNum(canvas?.[name], -Infinity, Infinity, usual);
    return value > 0 ? value : usual; // nothing can be shown in less
  };
  return {
    ...(isPlain(canvas) ? canvas : {}),
    width: side('width', 1080),
    height: side('height', 1920),
    fps: side('fps', 30),
  };
}

/** A sequence's own frame, or null when it has none that can be used. */
export function cleanSequenceCanvas(frame) {
  if (!isPlain(frame)) return null;
  const [width, height] = [frame.width, frame.height].map((v) =>
    Math.round(clampNum(v, 0, 1e9, 0)),
  );
  const fits = (v) => v >= SEQUENCE_SIZE_MIN && v <= SEQUENCE_SIZE_MAX;
  if (!fits(width) || !fits(height)) return null;
  const fps = clampNum(frame.fps, -Infinity, Infinity, 30);
  return { width, height, fps: fps >= 1 && fps <= 120 ? fps : 30 };
}

export function cleanLook(stored) {
  const look = { ...(isPlain(stored) ? stored : {}) };
  look.shade = clampNum(look.shade, 0, 1, 0);
  put(look, 'fit', FIT_MODES.includes(look.fit) ? look.fit : null);
  put(look, 'filter', cleanFilter(look.filter));
  const grade = cleanGrade(look.grade);
  put(look, 'grade', grade && !gradeIsEmpty(grade) ? grade : null);
  const lut = cleanLut(look.lut);
  put(look, 'lut', lut?.id === 'none' ? null : lut);
  return look;
}

/** The project's look files, each id once. */
export function cleanLuts(list) {
  const luts = new Map();
  for (const lut of Array.isArray(list) ? list : []) {
    if (typeof lut?.id !== 'string' || !LUT_ID_RE.test(lut.id) || luts.has(lut.id)) continue;
    const name = typeof lut.name === 'string' && lut.name ? lut.name : lut.id;
    luts.set(lut.id, { ...lut, name, size: Math.round(clampNum(lut.size, 2, 65, 33)) });
  }
  return [...luts.values()];
}

function cleanMarkers(list) {
  const markers = (Array.isArray(list) ? list : []).filter(isPlain).map((stored, i) => {
    const marker = {
      id: stored.id ? String(stored.id) : `mk${i + 1}`,
      t: clampNum(stored.t, 0, Infinity, 0),
      name: typeof stored.name === 'string' ? stored.name : '',
    };
    put(marker, 'label', cleanLabel(stored.label));
    return marker;
  });
  return markers.sort((a, b) => a.t - b.t);
}

const REFERENCE_ID = /^r-[A-Za-z0-9._-]{1,38}$/;

/** Reference videos; one that was being worked on when the program ended is new again. */
export function normalizeReferences(list) {
  const references = new Map();
  for (const stored of Array.isArray(list) ? list : []) {
    if (references.size === REFERENCE_MAX) break;
    if (!isPlain(stored) || !REFERENCE_ID.test(stored.id) || references.has(stored.id)) continue;
    const text = (name) => (typeof stored[name] === 'string' ? stored[name] : '');
    const reference = {
      ...stored,
      source: stored.source === 'link' ? 'link' : 'file',
      name: text('name'),
      note: [...text('note')].slice(0, REFERENCE_NOTE_MAX).join(''),
      added: text('added'),
      state: REFERENCE_STATES.includes(stored.state) ? stored.state : 'new',
    };
    put(reference, 'url', reference.source === 'link' ? text('url') : null);
    put(reference, 'error', reference.state === 'failed' ? text('error') : null);
    references.set(stored.id, reference);
  }
  return [...references.values()];
}

// The lists, layers and marks that the main sequence and every other one have.
function cleanTimeline(stored) {
  const out = {};
  for (const type of ITEM_TYPES) {
    const { list } = ITEM[type];
    if (type !== 'comp' || Array.isArray(stored[list])) out[list] = cleanList(type, stored[list]);
  }
  nameItems(out);
  out.tracks = cleanTracks(stored.tracks);
  layItems(out, out.tracks);
  out.markers = cleanMarkers(stored.markers);
  const range = cleanRenderRange(stored.renderRange);
  if (range) out.renderRange = range;
  if (stored.captionsUsed === true) out.captionsUsed = true;
  const gaps = out.tracks.find((t) => t.id === stored.gapTrack && t.kind === 'video' && !t.main);
  if (gaps) out.gapTrack = gaps.id;
  return out;
}

const OPTIONAL = ['renderRange', 'captionsUsed', 'gapTrack'];

function cleanOrigin(origin) {
  if (origin === 'zarerezav') return origin;
  const { project, sequence } = isPlain(origin) ? origin : {};
  const named = [project, sequence].every((id) => typeof id === 'string' && id);
  return named ? { project, sequence } : null;
}

/** A stored sequence with every member and layer it needs; `project` gives {media, nests}. */
export function cleanNest(stored, project) {
  const lists = cleanTimeline(stored);
  settleSounds({ ...lists, media: project.media, nests: project.nests });
  const length = clampNum(stored.duration, -Infinity, Infinity, 0);
  const nest = {
    name: typeof stored.name === 'string' && stored.name ? stored.name : 'Nest',
    duration: length || roundMs(layout(lists).duration),
    tracks: lists.tracks,
    clips: lists.clips,
    titles: lists.titles,
    overlays: lists.overlays,
    shapes: lists.shapes,
    audio: lists.audio,
    captionsOff: true,
  };
  put(nest, 'canvas', cleanSequenceCanvas(stored.canvas));
  if (stored.adjust) nest.adjust = lists.adjust;
  if (FIT_MODES.includes(stored.look?.fit)) nest.look = { fit: stored.look.fit };
  if (stored.markers) nest.markers = lists.markers;
  if (lists.comps) nest.comps = lists.comps;
  for (const name of OPTIONAL) if (name in lists) nest[name] = lists[name];
  put(nest, 'origin', cleanOrigin(stored.origin));
  put(nest, 'folder', typeof stored.folder === 'string' ? stored.folder : null);
  return nest;
}

function cleanNests(project) {
  const nests = Object.entries(project.nests).filter(([, nest]) => isPlain(nest));
  return Object.fromEntries(nests.map(([id, nest]) => [id, cleanNest(nest, project)]));
}

// Folders are cleaned as soon as anything speaks of one; a place in a folder that is gone is dropped.
function cleanFolders(project) {
  const nests = Object.values(project.nests ?? {});
  const placed = [...project.media, ...nests].some((entry) => entry?.folder !== undefined);
  if (!project.mediaFolders && !placed) return;
  const folders = normalizeFolders(project.mediaFolders);
  if (project.mediaFolders) project.mediaFolders = folders;
  const known = new Set(folders.map((folder) => folder.id));
  project.media = project.media.map((media) => {
    if (!isPlain(media) || media.folder === undefined || known.has(media.folder)) return media;
    const { folder, ...kept } = media;
    return kept;
  });
  for (const nest of nests) if (!known.has(nest.folder)) delete nest.folder;
}

/**
 * The complete form of any stored project; `stored` and all that it holds stay as they are. Members
 * that are not known here are kept. With `lend` the words that are clean already are those of `stored`
 * itself, for whoever only reads them: there are very many.
 */
export function normalizeProject(stored, { lend = false } = {}) {
  const p = stored ?? {};
  const project = {
    ...p,
    version: p.version || PROJECT_VERSION,
    canvas: cleanCanvas(p.canvas),
    media: (Array.isArray(p.media) ? p.media : []).filter(isPlain),
    captions: cleanCaptions(p.captions, lend),
    // An opened sequence is drawn in the colours of its project.
    look: cleanLook(p.root ? { ...p.root.look, ...p.look } : p.look),
    safeArea: SAFE_AREAS.includes(p.safeArea) ? p.safeArea : null,
    luts: cleanLuts(p.luts ?? p.root?.luts),
  };
  put(project, 'previewQuality', p.previewQuality === 'high' ? 'high' : null);
  for (const name of [...OPTIONAL, 'comps']) delete project[name];
  Object.assign(project, cleanTimeline(p));
  put(project, 'compDefs', isPlain(p.compDefs) ? p.compDefs : p.root?.compDefs);
  if (isPlain(p.nests)) project.nests = cleanNests({ media: project.media, nests: p.nests });
  else delete project.nests;
  cleanFolders(project);
  if (p.references) project.references = normalizeReferences(p.references);
  settleSounds(project);
  if (p.root) lendHome(project, p);
  return project;
}

// A clean copy of an opened sequence still knows where it belongs.
function lendHome(copy, opened) {
  for (const name of ['seqId', 'root'])
    Object.defineProperty(copy, name, { value: opened[name], configurable: true, writable: true });
}

/** The project itself when it has layers, else its complete copy: for whoever only reads layers. */
export const readTracks = (project) =>
  Array.isArray(project.tracks) ? project : normalizeProject(project);

/** Gives a project without layers its layers, and every item its place on them; in place. */
export function withTracks(project) {
  if (Array.isArray(project.tracks)) return project;
  const clean = normalizeProject(project);
  project.tracks = clean.tracks;
  for (const type of LAYER_TYPES) {
    const { list } = ITEM[type];
    const stored = (project[list] ?? []).filter(isPlain);
    stored.forEach((item, i) => (item.track = clean[list][i].track));
  }
  return project;
}
