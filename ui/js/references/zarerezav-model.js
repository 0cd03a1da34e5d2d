// What the Za-Rerezav tab says of reference videos: the states of their cards, and a measured sheet in
// plain words. Stored sheets may be old or damaged: whatever they hold is read here, never trusted.
import { clock, count, inWords } from '../format.js';

export const MAX_REFS = 8;
export const NOTE_MIN = 3;
export const NOTE_MAX = 500;
export const LIMIT_SENTENCE = 'A project can learn from 8 videos at most. Remove one first.';
export const TOO_LONG = 'This video is longer than 3 minutes; the first 3 minutes are used.';
export const NOTE_LABEL = 'What should be learned from this video?';
export const PLACEHOLDERS = [
  'The fast cuts in the first 5 seconds',
  'Where the captions sit and how big they are',
  'The warm colours',
  'How the title slides in at the start',
  'Zoom in on every new point',
  'How long each shot stays on screen',
];

/** The facts of a card whose files are not there any more. */
export const GONE = Object.freeze({ gone: true });

export const noteLen = (note) => [...String(note ?? '').trim()].length;
export const noteOk = (note) => noteLen(note) >= NOTE_MIN && noteLen(note) <= NOTE_MAX;

// --- Cards -------------------------------------------------------------------------------------------

const BUSY = ['queued', 'preparing', 'downloading', 'analysing', 'waiting'];
const BROKEN = ['failed', 'unprepared', 'gone'];

// What a card that somebody works on shows; `kind` is the kind of work.
const LIVE = {
  analyse: ({ msg }) => ({ key: 'analysing', label: 'Analysing…', text: msg || 'Analysing…' }),
  wait: ({ msg }) => ({ key: 'waiting', label: msg || 'Waiting for its turn.' }),
  download: ({ msg }) => ({ key: 'downloading', label: msg || 'Downloading…' }),
  prepare: ({ msg }) => ({ key: 'preparing', label: msg || 'Making the copy…' }),
};
const QUEUED = {
  key: 'queued',
  label: 'Waiting…',
  text: 'This video is waiting for its turn to be copied.',
};

/**
 * What a card shows: {key, label, tone, text, retry, needsAnalysis, ready, prepared, pct}. `facts` are
 * the answer of reference.get or `GONE`, `live` the work {kind, msg, pct} that goes on.
 */
export function cardState(record, facts, live) {
  const prepared = !!facts?.video;
  const hasSheet = facts?.state === 'ready';
  const stale = hasSheet && !!facts.stale;
  const good = noteOk(record.note);
  const info = facts?.info ?? {};
  const then =
    typeof info.noteAtAnalysis === 'string' ? info.noteAtAnalysis : record.noteAtAnalysis;
  const changed = hasSheet && String(then ?? '').trim() !== String(record.note ?? '').trim();

  const state = (key, label, tone, text = '', more = {}) => ({
    key,
    label,
    tone,
    text,
    retry: false,
    needsAnalysis: false,
    ready: hasSheet && !stale,
    prepared,
    pct: null,
    ...more,
  });
  if (facts?.gone)
    return state(
      'gone',
      'Files are gone',
      'err',
      'The files of this video were removed (Undo does not bring files back). Remove this card, or add the video again.',
      { ready: false },
    );
  if (live) {
    const { key, label, text = '' } = LIVE[live.kind]?.(live) ?? QUEUED;
    const moves = ['analyse', 'download', 'prepare'].includes(live.kind);
    return state(key, label, 'busy', text, { ready: false, pct: moves ? (live.pct ?? 0) : null });
  }
  const broken = { retry: true, ready: false };
  if ((facts ?? record).state === 'failed') {
    const why = info.error || record.error || 'Something went wrong with this video.';
    return state('failed', 'Did not work', 'err', String(why), broken);
  }
  if (facts && !prepared && !hasSheet) {
    // Only the list knows of a copy that was stopped.
    const why = record.state === 'failed' && record.error;
    const unfinished = 'The copy of this video for the analysis was not finished.';
    return state('unprepared', 'Did not work', 'err', why || unfinished, broken);
  }
  const again = (key, text, more) => state(key, 'Analyse again', 'warn', text, more);
  if (facts?.interrupted && !hasSheet)
    return again(
      'interrupted',
      facts.message || 'The analysis stopped because the app was closed. Press Analyse again.',
      { needsAnalysis: good && prepared, ready: false },
    );
  if (stale)
    return again(
      'stale',
      'This app learned to measure more since this video was analysed. Analyse it again.',
      { needsAnalysis: good },
    );
  if (changed)
    return again(
      'changed',
      'You changed the note after the analysis. Analyse again to use the new note.',
      { needsAnalysis: good },
    );
  if (hasSheet) return state('ready', 'Ready', 'ok');
  if (!good) return state('needs-note', 'Write a note', 'warn', 'Write a note to use this video.');
  return state('ready-to-analyse', 'Ready to analyse', 'accent', '', { needsAnalysis: prepared });
}

/** Why "Analyse" is off; empty when it is not. `cards` are [{record, state}]. */
export function analyseWhy(cards, running) {
  if (!cards.length) return 'Add a video first.';
  if (running) return '';
  // A note would not help a video that did not work.
  const needsNote = ({ record, state }) => !noteOk(record.note) && !BROKEN.includes(state.key);
  const bare = cards.flatMap((card, i) => (needsNote(card) ? [String(i + 1)] : []));
  if (bare.length && cards.length === 1) return 'Write what to learn from this video first.';
  if (bare.length)
    return `Write what to learn from ${bare.length === 1 ? 'video' : 'videos'} ${inWords(bare)} first.`;
  const some = (keys) => cards.some(({ state }) => keys.includes(state.key));
  if (some(BUSY)) return 'Wait until every video is copied.';
  if (cards.some(({ state }) => state.needsAnalysis)) return '';
  return some(BROKEN)
    ? 'Fix or remove the video that did not work first.'
    : 'Every video is analysed.';
}

export const readyIds = (cards) =>
  cards.filter(({ state }) => state.ready).map(({ record }) => record.id);

/** The reasons of a suggestion for one edit: "Auto cut", "Captions" or "Zoom". */
export const whyFor = (suggestion, prefix) =>
  (suggestion?.why ?? []).filter((sentence) => String(sentence).startsWith(prefix));

// --- Links and times -----------------------------------------------------------------------------------

export function hostOf(link) {
  const host = URL.canParse(link) ? new URL(link).hostname : '';
  return host.replace(/^www\./, '').replace(/^m\./, '');
}

/** The first web link in a text, or "". */
export const linkIn = (text) =>
  (/https?:\/\/[^\s<>"']+/i.exec(text)?.[0] ?? '').replace(/[),.;]+$/, '');

export const clockText = (seconds) => clock(seconds);

// --- A sheet in words ------------------------------------------------------------------------------------

const isObject = (v) => !!v && typeof v === 'object' && !Array.isArray(v);
const part = (sheet, name) => (isObject(sheet?.[name]) ? sheet[name] : {});
const list = (v) => (Array.isArray(v) ? v : []);
const rows = (v) => list(v).filter(isObject);
const words = (v) => list(v).filter((text) => typeof text === 'string');
const num = (v) => (Number.isFinite(v) ? v : null);

const percent = (v) => `${Math.round(num(v) * 100)} %`;
const one = (v) => String(Math.round(num(v) * 10) / 10);
const two = (v) => String(Math.round(num(v) * 100) / 100);
const unsure = ({ sure }) => Number.isFinite(sure) && sure < 0.6;
const about = (holder, phrase) => (unsure(holder) ? `about ${phrase}` : phrase);
/** "a, b and 3 more" */
const some = (items, most) =>
  items.slice(0, most).join(', ') + (items.length > most ? ` and ${items.length - most} more` : '');
const hex = (v) => /^#[0-9a-f]{6}$/i.test(v);

const KINDS = {
  fade: 'a fade',
  slide: 'a slide',
  whip: 'a quick whip',
  zoom: 'a zoom',
  flash: 'a flash',
};
const WAYS = { left: 'to the left', right: 'to the right', up: 'upwards', down: 'downwards' };
const worded = (table, word) => (Object.hasOwn(table, word) ? table[word] : '');

function transitionWords(one_) {
  const kind = worded(KINDS, one_.kind) || String(one_.kind ?? 'a change');
  const way = worded(WAYS, one_.dir);
  return `${about(one_, way ? `${kind} ${way}` : kind)} at ${one(one_.t)} s`;
}

function paceLines(pace) {
  const lines = [];
  if (pace.shots === 1) lines.push(`One shot of ${one(pace.meanShot)} s. No cuts were found.`);
  else if (pace.shots > 1)
    lines.push(
      `${Math.round(pace.shots)} shots, ${one(pace.meanShot)} s each on average (shortest ${one(pace.minShot)} s, longest ${one(pace.maxShot)} s).`,
    );
  if (num(pace.firstCut) !== null) lines.push(`The first cut comes at ${one(pace.firstCut)} s.`);
  const counts = list(pace.cutsPer5s).map((v) => num(v) ?? 0);
  if (counts.length > 1 && counts.some((v) => v > 0))
    lines.push(
      `Cuts in every 5 seconds: ${counts.slice(0, 16).join(', ')}${counts.length > 16 ? ' …' : ''}.`,
    );
  const doubtful = rows(pace.cuts).filter(unsure).length;
  if (doubtful) lines.push(`${count(doubtful, 'cut is', 'cuts are')} not certain.`);
  const transitions = rows(pace.transitions).map(transitionWords);
  if (transitions.length)
    lines.push(`${count(transitions.length, 'transition')}: ${some(transitions, 5)}.`);
  return lines;
}

function zoomLines(motion, pace) {
  const lines = [];
  const jumps = rows(pace.cuts).filter(({ punch }) => num(punch) !== null).length;
  if (motion.punchInShare > 0 && jumps)
    lines.push(
      `The picture jumps closer or further away at ${percent(motion.punchInShare)} of the cuts (${jumps} found).`,
    );
  const zooms = rows(motion.zooms).filter(({ scale }) => num(scale) !== null);
  const told = zooms.map((zoom) => {
    const size = `${Math.abs(Math.round((zoom.scale - 1) * 100))} %`;
    const way = zoom.scale >= 1 ? 'closer' : 'further away';
    return `${one(zoom.start)} to ${one(zoom.end)} s, ${about(zoom, size)} ${way}`;
  });
  if (told.length) lines.push(`${count(told.length, 'slow zoom')}: ${some(told, 4)}.`);
  return lines.length ? lines : ['No zooms were found.'];
}

function captionLines(captions) {
  if (captions.present !== true) return ['No burned-in captions were found.'];
  const { y } = captions;
  const place = y < 0.35 ? 'high up' : y < 0.6 ? 'in the middle' : 'low down';
  const say = (phrase) => about(captions, phrase);
  const lines = [
    `Captions are on screen ${say(percent(captions.share))} of the time, ${place} (${say(`${percent(y)} down the frame`)}).`,
    `The text is ${say(percent(captions.height))} of the frame tall and ${say(percent(captions.width))} wide, ${count(num(captions.lines) ?? 1, 'line')} at a time.`,
  ];
  if (captions.medianOnScreen > 0)
    lines.push(`A new caption comes about every ${one(captions.medianOnScreen)} s.`);
  return lines;
}

function titleLines(titles) {
  if (!titles.length) return ['No title cards were found.'];
  const told = titles.map(
    ({ start, end, flat }) => `${one(start)} to ${one(end)} s${flat ? ' on a plain colour' : ''}`,
  );
  return [`${count(titles.length, 'title card')}: ${some(told, 4)}.`];
}

const warmthWord = (v) => (v > 0.08 ? 'warm' : v < -0.03 ? 'cool' : 'neutral');

function colourLines(colour) {
  const lines = [];
  const say = (value) => about(colour, percent(value));
  if (colour.mono === true) lines.push('Black and white.');
  else if (num(colour.chroma) !== null)
    lines.push(
      `${warmthWord(colour.warmth)} colours, brightness ${say(colour.luma)}, contrast ${say(colour.contrast)}, colour strength ${say(colour.chroma)}.`,
    );
  if (colour.blackShare > 0.05)
    lines.push(`${percent(colour.blackShare)} of the picture is plain black.`);
  return lines;
}

function musicLine({ bpm, beatSure, cutsOnBeat }) {
  const beat = { sure: beatSure };
  const speed = num(bpm) === null ? '' : ` at ${about(beat, `${Math.round(bpm)} BPM`)}`;
  const cuts =
    num(cutsOnBeat) === null
      ? ''
      : ` ${about(beat, percent(cutsOnBeat))} of the cuts land on the beat.`;
  return `Music${speed}.${cuts}`;
}

function soundLines(sound) {
  if (sound.present === false) return ['No sound.'];
  const lines = [];
  if (num(sound.loudness) !== null)
    lines.push(`Loudness about ${Math.round(sound.loudness)} LUFS.`);
  if (sound.speech === true) lines.push('Someone talks in it.');
  const pauses = part(sound, 'pauses');
  if (pauses.count > 0) {
    const most = num(pauses.p75) === null ? '' : `, most under ${two(pauses.p75)} s`;
    lines.push(
      `${count(pauses.count, 'pause')}, half of them under ${about(pauses, two(pauses.median))} s${most}.`,
    );
  }
  if (sound.music === true) lines.push(musicLine(sound));
  return lines;
}

/** What a sheet says, as rows {title, lines, swatches?, plain?}. */
export function sheetRows(sheet) {
  const pace = part(sheet, 'pace');
  const titles = rows(sheet?.titles);
  const missing = words(sheet?.notMeasured);
  return [
    { title: 'Pace', lines: paceLines(pace) },
    { title: 'Zooms', lines: zoomLines(part(sheet, 'motion'), pace) },
    { title: 'Captions', lines: captionLines(part(sheet, 'captions')) },
    {
      title: 'Titles',
      lines: titleLines(titles),
      swatches: titles
        .map(({ colour }) => colour)
        .filter(hex)
        .slice(0, 6),
    },
    { title: 'Colour', lines: colourLines(part(sheet, 'colour')) },
    { title: 'Sound', lines: soundLines(part(sheet, 'sound')) },
    {
      title: 'Good to know',
      lines: words(sheet?.notes).filter((text) => !/not measured/i.test(text)),
    },
    {
      title: 'Not measured',
      lines: missing.length ? [`Not measured: ${missing.join(', ')}.`] : [],
      plain: true,
    },
  ].filter(({ lines }) => lines.length);
}

/** At most `most` key frames in the order of time, the first and the last among them. */
export function stripFrames(frames, most = 14) {
  const keys = rows(frames)
    .filter(({ url, file }) => url && !String(file).startsWith('sheet-'))
    .sort((a, b) => a.t - b.t);
  if (keys.length <= most) return keys;
  return Array.from(
    { length: most },
    (_, i) => keys[Math.round((i * (keys.length - 1)) / (most - 1))],
  );
}

/** Two looks side by side, as rows [name, before, after]. */
export const lookWords = (before, after) =>
  [
    ['Brightness', 'luma', percent],
    ['Contrast', 'contrast', percent],
    ['Colour strength', 'chroma', percent],
    ['Warmth', 'warmth', warmthWord],
  ].map(([name, key, say]) => [name, say(before?.[key]), say(after?.[key])]);

/** Text for a place where lines break, but never between a number and its "%". */
export const unbroken = (text) => String(text).replaceAll(' %', '\u00a0%');

/** The summary of a card as sentences: with a capital letter and a full stop. */
export function summaryText(summary, trimmed) {
  const text = String(summary ?? '').trim();
  if (!text) return '';
  const whole = text[0].toUpperCase() + text.slice(1) + (/[.!?]$/.test(text) ? '' : '.');
  return trimmed ? `${whole} ${TOO_LONG}` : whole;
}
