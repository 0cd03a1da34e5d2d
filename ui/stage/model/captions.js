// Captions are made from the spoken words whenever they are needed and are never stored: which
// words a clip shows, where they break, when and where each caption is on screen.
import { segmentWords } from './captions-breaks.js';
import { captionGeometry, captionLines, captionMiss } from './captions-layout.js';
import { captionSettings } from './captions-settings.js';
import { captionStyleOf } from './captions-styles.js';
import { applyCaptionTimes, isEdited, spreadCaptionWords } from './captions-times.js';
import { parseCaptionText, pickKey, wordClass } from './captions-words.js';
import { normalizeCaptionLine } from './clean-members.js';
import { isWithin } from './frames.js';
import { findNest } from './items.js';
import { homeCaptionTrack, layersOf } from './layers.js';
import { CAPTION_TAIL, NEST_DEPTH_MAX, TICK_VOLUME } from './limits.js';
import { clampNum, isPlain, roundMs } from './numbers.js';
import { freeCaptionEnd, layout, speedOf, wordsHere } from './time.js';

// ---- which clips speak ----------------------------------------------------------------------

const TOO_SHORT = 1e-4;

function* speakingClips(project, sequence, level) {
  for (const { clip, start, end } of layout(sequence).clips) {
    if (clip.disabled) continue;
    if (!clip.nest) {
      yield { clip, start, end };
      continue;
    }
    const nest = level < NEST_DEPTH_MAX && findNest(project, clip.nest);
    if (!nest) continue;
    const rate = speedOf(clip);
    const from = clip.in ?? 0;
    for (const inner of speakingClips(project, nest, level + 1)) {
      const a = Math.max(inner.start, from);
      const b = Math.min(inner.end, clip.out ?? 0);
      if (b - a < TOO_SHORT) continue;
      const speed = speedOf(inner.clip);
      const source = (t) => inner.clip.in + (t - inner.start) * speed;
      yield {
        clip: { ...inner.clip, in: source(a), out: source(b), speed: speed * rate },
        start: start + (a - from) / rate,
        end: start + (b - from) / rate,
      };
    }
  }
}

/** The main clips whose words become captions: [{clip, start, end}] in timeline seconds. */
export function captionSegments(project) {
  const segments = [...speakingClips(project, project, 0)];
  const typed = freeCaptionEnd(project);
  if (typed > 0) {
    // Captions typed by hand hold timeline times: one clip that covers them plays them as they are.
    segments.push({
      clip: { id: 'free', media: '', in: 0, out: typed + 1, speed: 1 },
      start: 0,
      end: Math.max(typed + CAPTION_TAIL, layout(project).duration),
    });
  }
  return segments;
}

// ---- which words a clip shows ---------------------------------------------------------------

/** The shown words of each file, in order, with a quick way to those of a stretch. */
function spokenWords(words) {
  const files = new Map();
  for (const word of words ?? []) {
    if (word.off || !String(word.text ?? '').trim()) continue;
    const start = Number(word.start) || 0;
    const end = Math.max(start, Number(word.end ?? start) || 0);
    const media = word.media ?? '';
    if (!files.has(media)) files.set(media, []);
    const list = files.get(media);
    const entry = { word, text: String(word.text), start, end, br: word.br, nb: word.nb };
    // Two typed captions may be on screen at once, and their words do not mix.
    entry.first = word.free && word.nb && list.length ? list.at(-1).first : entry;
    list.push(entry);
  }
  for (const list of files.values()) {
    const place = new Map(list.map((entry, i) => [entry, i]));
    list.sort(
      (a, b) =>
        a.first.start - b.first.start ||
        place.get(a.first) - place.get(b.first) ||
        a.start - b.start,
    );
    list.forEach((entry, i) => {
      entry.order = i;
      entry.middle = (entry.start + entry.end) / 2;
    });
  }
  const byMiddle = new Map(
    [...files].map(([media, list]) => [media, [...list].sort((a, b) => a.middle - b.middle)]),
  );
  return ({ media, in: from, out: to }) => {
    const list = byMiddle.get(media ?? '') ?? [];
    const first = (t) => {
      let [low, high] = [0, list.length];
      while (low < high) {
        const mid = (low + high) >> 1;
        if (list[mid].middle < t) low = mid + 1;
        else high = mid;
      }
      return low;
    };
    return list.slice(first(from), first(to)).sort((a, b) => a.order - b.order);
  };
}

/** What it costs to show words as one stacked caption that would not fit. */
function fitCost(run, geo, maxWords) {
  return (i, j) => {
    const count = j - i;
    if (count < 2 || count > maxWords + 2) return 0;
    const words = run.slice(i, j);
    const letters = words.reduce((sum, { text }) => sum + wordClass(text).length, 0);
    if (letters < 16) return 0;
    return 40 * captionMiss(geo, words, pickKey(words.map(({ word }) => word)));
  };
}

// Most edits leave the words alone, and finding the breaks of an hour takes longer than all the rest.
const broken = new Map();
const BROKEN_MOST = 2000; // runs of words
const SPOKEN = ['text', 'start', 'end', 'br', 'nb'];
const sameWords = (a, b) => a.every((word, i) => SPOKEN.every((name) => word[name] === b[i][name]));

/** `segmentWords`, remembered for each run; what stacked captions cost depends on more than the words. */
function breaksOf(run, target, strict, extra) {
  if (extra || !run.length) return segmentWords(run, target, strict, extra);
  const key = JSON.stringify([run[0].word.id, run.length, target, strict]);
  const known = broken.get(key);
  if (known && sameWords(known.run, run)) return known.starts;
  if (broken.size >= BROKEN_MOST) broken.clear();
  const starts = segmentWords(run, target, strict);
  broken.set(key, { run, starts });
  return starts;
}

// ---- captions -------------------------------------------------------------------------------

// The page asks for the same captions many times: the timeline, the player and the panels do for every change,
// and most changes leave them as they are.
const worked = []; // {key, words, runs}, the newest first
const WORKED_MOST = 2;
const TOLD = ['id', 'media', 'text', 'start', 'end', 'off', 'key', 'br', 'nb', 'free'];

const sameLine = (a, b) => a === b || (!!a && !!b && JSON.stringify(a) === JSON.stringify(b));

/** Whether words are what they were when `told` was noted. */
function areTold(words, told) {
  if (told.length !== words.length * (TOLD.length + 1)) return false;
  let at = 0;
  for (const word of words) {
    for (const name of TOLD) if (word[name] !== told[at++]) return false;
    if (!sameLine(word.line, told[at++])) return false;
  }
  return true;
}

/** The words as one list of what captions are made from; words themselves are changed in place. */
function tell(words) {
  const told = [];
  for (const word of words) {
    for (const name of TOLD) told.push(word[name]);
    told.push(word.line && structuredClone(word.line));
  }
  return told;
}

/**
 * The captions of each clip, in the order of their words: [{clip, start, end, groups}].
 * `captionGroups` is the same in one list. Both are shared by all who ask: nobody changes them.
 */
export function captionRuns(project) {
  const words = wordsHere(project).filter(isPlain);
  const segments = captionSegments(project);
  const { words: _, ...settings } = project.captions ?? {};
  const layers = layersOf(project).filter(({ kind }) => kind === 'captions');
  const places = segments.map(({ clip, start, end }) => [
    ...[clip.id, clip.media, clip.in, clip.out, clip.speed],
    ...[start, end],
  ]);
  const key = JSON.stringify([settings, project.canvas, layers, places]);
  const known = worked.find((one) => one.key === key && areTold(words, one.told));
  if (known) return known.runs;
  const runs = workOut(project, segments);
  worked.unshift({ key, told: tell(words), runs });
  worked.length = Math.min(worked.length, WORKED_MOST);
  return runs;
}

function workOut(project, segments) {
  const cs = captionSettings(project);
  const style = captionStyleOf(cs.style);
  const layers = layersOf(project);
  const captionLayers = new Map(layers.filter((t) => t.kind === 'captions').map((t) => [t.id, t]));
  const home = homeCaptionTrack(project)?.id ?? 'C';
  const ctx = {
    width: project.canvas?.width,
    height: project.canvas?.height,
    settings: cs,
  };
  const geo = cs.mode === 'stack' ? captionGeometry(style, ctx) : null;
  const wordsOf = spokenWords(wordsHere(project));
  const translated = cs.translation?.show !== false ? cs.translation?.lines : null;
  const textFor = (first, line) =>
    (translated && Object.hasOwn(translated, first) && translated[first]) || line?.text || null;
  const times = new Map();

  const runs = segments.map(({ clip, start, end }) => {
    const run = wordsOf(clip);
    const speed = speedOf(clip);
    const at = (t) => start + (clampNum(t, clip.in, clip.out, clip.in) - clip.in) / speed;
    const shown = run.map(({ word, text, start: from, end: to }) => {
      const t = Math.max(start, at(from) - cs.lead);
      return { id: word.id, text, start: t, end: Math.max(t, at(to) - cs.lead), key: !!word.key };
    });
    const extra = geo && fitCost(run, geo, cs.maxWords);
    const starts = breaksOf(run, cs.maxWords, style.words ?? 0, extra);

    const groups = starts.map((from, k) => {
      const words = shown.slice(from, starts[k + 1]);
      const line = normalizeCaptionLine(run[from].word.line);
      const first = words[0].id;
      const uses = (times.get(first) ?? 0) + 1;
      times.set(first, uses);
      return {
        id: `c-${first}${uses > 1 ? `-${uses}` : ''}`,
        clip: clip.id,
        start: words[0].start,
        end: words.at(-1).end,
        words,
        first,
        source: words.map(({ id }) => id),
        track: captionLayers.has(line?.track) ? line.track : home,
        raw: null,
        line,
        edited: isEdited(line),
      };
    });

    for (const track of new Set(groups.map((g) => g.track))) {
      const layer = groups.filter((g) => g.track === track);
      layer.forEach((g, k) => {
        const next = layer[k + 1]?.start ?? Infinity;
        g.end = Math.max(
          g.start,
          Math.min(end, next - g.end < CAPTION_TAIL ? next : g.end + CAPTION_TAIL),
        );
        g.raw = { start: g.start, end: g.end };
      });
      applyCaptionTimes(layer, start, end);
    }
    return { clip, start, end, groups };
  });

  const all = runs.flatMap(({ groups }) => groups).sort((a, b) => a.start - b.start);
  all.forEach((g, i) => {
    const layer = captionLayers.get(g.track);
    g.x = clampNum(g.line?.x ?? layer?.x, 0, 1, cs.x);
    g.y = clampNum(g.line?.y ?? layer?.y, 0, 1, cs.y);
    const text = textFor(g.first, g.line);
    const typed = text ? parseCaptionText(text) : [];
    g.text = typed.length ? text : null;
    if (typed.length) g.words = spreadCaptionWords(g, typed);
    const ends = i === 0 || i === all.length - 1;
    g.mode = cs.mode === 'stack' || (cs.mode === 'mixed' && ends) ? 'stack' : 'caption';
    g.keyIndex = pickKey(g.words);
    g.key = g.words[g.keyIndex].id;
    Object.assign(g, captionLines(g.words, g.keyIndex, g.mode, style, ctx));
  });
  return runs;
}

/** The captions of a sequence, in order. */
export const captionGroups = (project) =>
  captionRuns(project)
    .flatMap(({ groups }) => groups)
    .sort((a, b) => a.start - b.start);

// ---- when they come -------------------------------------------------------------------------

/** When each word (by id) and each line of a caption comes on screen. */
export function captionShowTimes(g, mIn, speed) {
  const s = speed > 0 ? speed : 1;
  const span = Math.max(0.05, g.end - g.start);
  const within = (t) => Math.max(g.start, Math.min(g.end - 0.05, t));
  const { followSpeech } = mIn;
  const words = new Map();
  let lines;
  if (mIn.by === 'word') {
    const step = Math.min(0.08 / s, span / (g.words.length + 1));
    g.words.forEach((word, i) =>
      words.set(word.id, within(followSpeech ? word.start : g.start + i * step)),
    );
    lines = g.lines.map((line) => words.get(line[0].id));
  } else {
    const step = Math.min(0.14 / s, span / (g.lines.length + 1));
    lines = g.lines.map((line, i) =>
      mIn.by !== 'line' ? g.start : within(followSpeech ? line[0].start : g.start + i * step),
    );
    g.lines.forEach((line, i) => line.forEach((word) => words.set(word.id, lines[i])));
  }
  return { words, lines };
}

/** When a word of a caption (by id, else its first one) has come in and can be read. */
export function captionReadable(project, g, id) {
  const { motion, speed } = captionSettings(project);
  const { words } = captionShowTimes(g, motion.in, speed);
  const comes = words.get(id) ?? words.get(g.words[0]?.id) ?? g.start;
  const coming =
    motion.in.type === 'none' ? 0 : (motion.in.duration ?? 0) / (speed > 0 ? speed : 1);
  return Math.max(g.start, Math.min(comes + coming, g.end - 0.05));
}

const TICKS_APART = 0.06;
const TICK_LENGTH = 0.5;

/** The soft sounds that come with the lines of captions, as sound items. */
export function captionTicks(project) {
  const cs = captionSettings(project);
  if (!cs.enabled || !cs.tick) return [];
  const hidden = new Set(
    layersOf(project)
      .filter((t) => t.hidden)
      .map((t) => t.id),
  );
  const lines = captionGroups(project)
    .filter((g) => !hidden.has(g.track))
    .flatMap((g) => captionShowTimes(g, cs.motion.in, cs.speed).lines)
    .sort((a, b) => a - b);
  const kept = [];
  for (const t of lines) if (!kept.length || t - kept.at(-1) > TICKS_APART) kept.push(t);
  return kept.map((start, i) => ({
    id: `tick${i}`,
    kind: 'sfx',
    sfx: cs.tick,
    in: 0,
    volume: TICK_VOLUME,
    fadeIn: 0,
    fadeOut: 0,
    start: roundMs(start),
    duration: roundMs(clampNum(kept[i + 1] - start, 0.05, TICK_LENGTH, TICK_LENGTH)),
  }));
}

/** Every caption on screen at `t`, the front one first. */
export function captionsAt(project, t) {
  if (!Number.isFinite(t) || !captionSettings(project).enabled) return [];
  const rank = new Map();
  layersOf(project).forEach((layer, i) => {
    if (layer.kind === 'captions' && !layer.hidden) rank.set(layer.id, i);
  });
  return captionGroups(project)
    .filter((g) => rank.has(g.track) && isWithin(t, g.start, g.end))
    .sort((a, b) => rank.get(a.track) - rank.get(b.track));
}

export const captionAt = (project, t) => captionsAt(project, t)[0] ?? null;
