// Transitions of the main video layer: how the clip after a cut replaces the one before it. Finding
// kinds and ready-made ones, the record on a clip, its time, and what assistants are told.

import { clamp, isPlain, roundMs, roundTo } from './model/numbers.js';
import { EASES, cleanBezier, easeValid } from './motion.js';
import { cleanBurn } from './vfx.js';
import { PRESET_GROUPS, PRESET_LIST, SOUND_FITS } from './transitions-more.js';
import { ALIASES, KIND_LIST, TRANSITION_GROUPS, TR_MAX, TR_MIN } from './transitions/kinds.js';

export const TRANSITION_LIST = KIND_LIST.map((def) => ({ ...def, sounds: SOUND_FITS[def.id] }));

const KINDS = new Map(TRANSITION_LIST.map((def) => [def.id, def]));
const NONE = KINDS.get('none');

/** The definition of a kind, also by an id of an older version; null for an unknown one. */
export function transitionDef(id) {
  return KINDS.get(ALIASES.get(id)?.type ?? id) ?? null;
}

/** The setting of a kind that says which way it goes, or null. */
export function dirParam(def) {
  return def?.params.find((p) => p.key === 'dir') ?? null;
}

export const TR_PRESET_GROUPS = PRESET_GROUPS;

export const PRESETS = PRESET_LIST.map((preset) => {
  const { label, duration, description, sounds } = KINDS.get(preset.kind);
  return { label, duration, description, ...preset, sounds: SOUND_FITS[preset.id] ?? sounds };
});

const BY_ID = new Map(PRESETS.map((preset) => [preset.id, preset]));

/** A ready-made transition, or null. */
export function presetOf(id) {
  return BY_ID.get(id) ?? null;
}

// ---------------------------------------------------------------- Values and records

/** A clean value of a setting, or undefined. */
export function cleanTrParam(p, v) {
  if (v === null || v === undefined) return undefined;
  if (p.kind === 'num') {
    const n = typeof v === 'number' || (typeof v === 'string' && v.trim()) ? Number(v) : NaN;
    if (!Number.isFinite(n)) return undefined;
    return roundTo(clamp(n, p.min, p.max), p.step >= 1 ? 0 : 4);
  }
  if (p.kind === 'choice') return p.options.some(([value]) => value === v) ? v : undefined;
  if (p.kind === 'toggle') return typeof v === 'boolean' ? v : undefined;
  if (p.kind === 'color')
    return typeof v === 'string' && /^#[0-9a-f]{6}$/i.test(v) ? v.toUpperCase() : undefined;
  return typeof v === 'string' ? (easeValid(v) ? v : undefined) : (cleanBezier(v) ?? undefined);
}

const same = (a, b) => a === b || JSON.stringify(a) === JSON.stringify(b);

/** The kind of a record that has a transition, or null. */
function kindOf(tr) {
  const def = isPlain(tr) ? transitionDef(tr.type) : null;
  return def === NONE ? null : def;
}

const isSoundNote = (note) =>
  isPlain(note) && typeof note.item === 'string' && typeof note.clip === 'string';

/** The stored form of a clip's transition: what is standard is left out. Null for none or unknown. */
export function cleanTransition(tr) {
  const def = kindOf(tr);
  if (!def) return null;
  const alias = ALIASES.get(tr.type);
  const given = { ...alias, ...tr };
  const clean = def.burn ? burnRecord(def, given) : { type: def.id, duration: lengthOf(def, tr) };
  if (!def.burn)
    for (const p of def.params) {
      const value = cleanTrParam(p, given[p.key]);
      if (p.key === 'dir') clean.dir = value ?? p.def;
      else if (value !== undefined && !same(value, p.def)) clean[p.key] = value;
    }
  const preset = presetOf(tr.preset);
  if (preset && !preset.own && preset.kind === def.id) clean.preset = preset.id;
  if (isSoundNote(tr.sound)) clean.sound = { ...tr.sound };
  return clean;
}

/** The record's own length, else the one of its kind; never limited here, so old projects play on. */
function lengthOf(def, tr) {
  if (Number.isFinite(tr.duration)) return tr.duration;
  return ALIASES.get(tr.type)?.duration ?? def.duration;
}

/** A film burn always holds its own settings; those of the newer styles only where they differ. */
function burnRecord(def, tr) {
  const clean = cleanBurn(tr);
  if (!isStyledBurn(tr)) return clean;
  clean.duration = roundTo(clamp(lengthOf(def, tr), TR_MIN, TR_MAX), 4);
  clean.style = tr.style;
  for (const key of ['slip', 'marks']) {
    const p = def.params.find((one) => one.key === key);
    const value = cleanTrParam(p, tr[key]);
    if (value !== undefined && value !== p.def) clean[key] = value;
  }
  return clean;
}

/** {type, duration, every setting}: what drawing receives. Null for no transition. */
export function fullTransition(tr) {
  const clean = cleanTransition(tr);
  if (!clean) return null;
  const full = { type: clean.type, duration: clean.duration };
  for (const p of transitionDef(clean.type).params) full[p.key] = clean[p.key] ?? p.def;
  return full;
}

/** A kind at its standard length. */
export function newTransition(id, patch = {}) {
  return cleanTransition({ ...patch, type: id });
}

/** The transition that a card makes. */
export function presetTransition(id, patch = {}) {
  const preset = presetOf(id);
  if (!preset || preset.own) return newTransition(preset?.kind ?? id, patch);
  const { kind: type, duration, cut, params } = preset;
  return cleanTransition({
    duration,
    ...(cut === undefined ? {} : { cut }),
    ...params,
    ...patch,
    type,
    preset: id,
  });
}

/** The card that stands for a transition. */
export function presetIdOf(tr) {
  const clean = cleanTransition(tr);
  return clean?.preset ?? clean?.type ?? 'none';
}

/** Another kind at the same cut: a direction or a length chosen by hand stays where it fits. */
export function switchTransition(tr, id, patch = {}) {
  const preset = presetOf(id);
  if (preset && !preset.own) return presetTransition(id, patch);
  const def = transitionDef(id);
  if (!def || def === NONE) return null;
  const old = cleanTransition(tr);
  if (!old) return newTransition(id, patch);
  const { type, duration: aliasLength, ...aliasFields } = ALIASES.get(id) ?? {};
  if (old.type === def.id) return cleanTransition({ ...old, ...aliasFields, ...patch });
  const kept = {};
  if (!type && old.dir && dirParam(def)?.options.some(([value]) => value === old.dir))
    kept.dir = old.dir;
  const oldDef = transitionDef(old.type);
  const byHand = Math.abs(old.duration - oldDef.duration) > 1e-6;
  if (byHand && !def.burn && !oldDef.burn) kept.duration = clamp(old.duration, def.min, def.max);
  return newTransition(id, { ...kept, ...patch });
}

/** Whether a setting's row shows for the full settings `t`. */
export function trParamShown(p, t) {
  return Object.entries(p.when ?? {}).every(([key, values]) => values.includes(t[key]));
}

/** The share of a transition before the change of clip. */
export function cutOfTr(def, tr) {
  const own = def.burn || def.params.some((p) => p.key === 'cut');
  return own && Number.isFinite(tr?.cut) ? tr.cut : def.cut;
}

/** A film burn of one of the newer styles, which the kit draws. */
export function isStyledBurn(tr) {
  const def = kindOf(tr);
  return (
    !!def?.burn && tr.style !== 'streaks' && cleanTrParam(def.params[0], tr.style) !== undefined
  );
}

/** Whether it needs the picture pass. */
export function hasPass(tr) {
  return !!kindOf(tr)?.pass || (isStyledBurn(tr) && tr.style === 'slip');
}

/** How far it zooms a picture at most, so that footage is taken large enough; 0 = as usual. */
export function zoomPeak(tr) {
  return kindOf(tr)?.peak ?? 0;
}

/** The built-in sounds that suit it, the best first; an empty first name: silent by itself. */
export function soundsOf(tr) {
  const clean = cleanTransition(tr);
  if (!clean) return [];
  const { preset, type, dir } = clean;
  return SOUND_FITS[preset] ?? SOUND_FITS[`${type}:${dir}`] ?? SOUND_FITS[type];
}

// ---------------------------------------------------------------- Time

/** How long it runs before and after the cut; it never takes more than half of a clip. */
export function transitionSpan(tr, lenA, lenB) {
  const def = kindOf(tr);
  if (!def) return { pre: 0, post: 0 };
  const { duration, cut } = def.burn
    ? cleanTransition(tr)
    : { duration: lengthOf(def, tr), cut: cutOfTr(def, tr) };
  if (def.poses) {
    const half = Math.min(duration / 2, lenA / 2, lenB / 2);
    return half < 0.02 ? { pre: 0, post: 0 } : { pre: half, post: half };
  }
  const pre = Math.max(0, Math.min(duration * cut, lenA / 2));
  const post = Math.max(0, Math.min(duration * (1 - cut), lenB / 2));
  return pre + post < 0.04 ? { pre: 0, post: 0 } : { pre, post };
}

/** The longest that a kind can be between clips of these lengths. */
export function maxTransition(def, lenA, lenB, cut) {
  const at = Number.isFinite(cut) ? cut : def.cut;
  const before = at > 0 ? lenA / 2 / at : Infinity;
  const after = at < 1 ? lenB / 2 / (1 - at) : Infinity;
  return roundMs(Math.min(def.max, before, after));
}

/** Progress 0..1 at s seconds from its start; a hidden change of clip stays on the real cut. */
export function progressAt(def, { pre, post }, s, at) {
  const length = pre + post;
  if (!(length > 0)) return 0;
  const t = clamp(s, 0, length);
  if (def.overlap || pre <= 0 || post <= 0) return t / length;
  const cut = Number.isFinite(at) ? at : def.cut;
  return t < pre - 1e-7 ? (t / pre) * cut : cut + (Math.max(0, t - pre) / post) * (1 - cut);
}

// ---------------------------------------------------------------- Words for people and assistants

const list = (values) => values.join(', ');
const READY_MADE = PRESETS.filter((preset) => !preset.own);

/** What is wrong with a transition that an assistant or a file gives, in one sentence; "" if nothing. */
export function transitionProblem(tr) {
  if (!tr?.type || tr.type === 'none') return '';
  const def = transitionDef(tr.type);
  if (!def) {
    const kinds = list(TRANSITION_LIST.map((one) => one.id));
    const presets = list(READY_MADE.map((one) => one.id));
    return `Unknown transition "${tr.type}". Transitions: ${kinds}. Ready-made: ${presets}.`;
  }
  const { duration } = tr;
  if (duration !== null && duration !== undefined) {
    if (!Number.isFinite(duration)) return 'The duration must be a number of seconds.';
    const low = !def.burn ? 0.05 : isStyledBurn(tr) ? 0.1 : 0.4;
    if (duration < low || duration > def.max)
      return def.burn
        ? `A film burn is ${low} to ${def.max} seconds long.`
        : `The duration of ${def.label} must be 0.05 to ${def.max} seconds.`;
  }
  for (const [key, value] of Object.entries(tr)) {
    if (['type', 'duration', 'preset'].includes(key) || value === null || value === undefined)
      continue;
    if (key === 'sound' && isSoundNote(value)) continue;
    const p = def.params.find((one) => one.key === key);
    if (!p) {
      const keys = list(['duration', ...def.params.map((one) => one.key)]);
      return `${def.label} has no setting "${key}". It has: ${keys}.`;
    }
    const problem = valueProblem(p, value);
    if (problem) return problem;
  }
  return '';
}

function valueProblem(p, value) {
  if (p.kind === 'num')
    return Number.isFinite(value) && value >= p.min && value <= p.max
      ? ''
      : `"${p.key}" must be a number from ${p.min} to ${p.max}.`;
  if (cleanTrParam(p, value) !== undefined) return '';
  if (p.kind === 'choice') {
    const shown = typeof value === 'object' ? JSON.stringify(value) : value;
    return `Unknown ${p.key} "${shown}". Use ${list(p.options.map(([id]) => id))}.`;
  }
  if (p.kind === 'color') return `"${p.key}" must be a colour like #2F6BFF.`;
  if (p.kind === 'toggle') return `"${p.key}" must be true or false.`;
  return 'Unknown ease. Use an easing id (cubic-in-out, expo-out, ...) or {bezier: [x1, y1, x2, y2]}.';
}

function valueWords(p, value) {
  if (p.kind === 'ease') {
    if (typeof value !== 'string') return 'custom curve';
    return EASES.find((ease) => ease.id === value)?.label.toLowerCase() ?? value;
  }
  if (p.kind === 'toggle') return value ? 'on' : 'off';
  if (p.kind === 'choice') return p.options.find(([id]) => id === value)[1].toLowerCase();
  if (p.kind === 'num') return `${roundTo(value * (p.mul ?? 1), 4)}${p.unit ?? ''}`;
  return value;
}

/** One line for people, such as "Whip right, 0.35 s, motion blur 50%". */
export function transitionSummary(tr) {
  const full = fullTransition(tr);
  if (!full) return '';
  const def = transitionDef(full.type);
  const dir = dirParam(def);
  const made = fullTransition(presetTransition(presetIdOf(tr))) ?? {};
  const differs = (p) => !same(full[p.key], p.def) && !same(full[p.key], made[p.key]);
  return list([
    def.label + (dir ? ` ${valueWords(dir, full.dir)}` : ''),
    `${roundMs(full.duration)} s`,
    ...def.params
      .filter((p) => p !== dir && differs(p))
      .map((p) => `${p.label.toLowerCase()} ${valueWords(p, full[p.key])}`),
  ]);
}

/** The settings as an assistant writes them, such as "whip 0.35s (dir left, blur 0.5)". */
export function transitionCode(tr) {
  const clean = cleanTransition(tr);
  if (!clean) return '';
  const word = (v) => (typeof v === 'object' ? JSON.stringify(v) : v);
  const parts = transitionDef(clean.type)
    .params.filter((p) => clean[p.key] !== undefined)
    .map((p) => `${p.key} ${word(clean[p.key])}`);
  if (clean.preset) parts.unshift(`preset ${clean.preset}`);
  const settings = parts.length ? ` (${list(parts)})` : '';
  return `${clean.type} ${roundMs(clean.duration)}s${settings}`;
}

const GUIDE_TOP = `Transitions: how a clip on the main video layer comes in from the one before it.
Set one with the op set-transition {clip, type, duration?, ...settings}; "clip" is the clip AFTER the cut. type "none" removes it. all: true sets every cut.
Settings that are not given keep what the cut has when the kind stays the same, or are standard. Read them back with describe.
A transition is cut short when a clip is short: it never takes more than half of a clip. There is none on the first clip, across empty time, or on other video layers.
"both pictures" kinds show the two clips at the same time. They use the frames before and after the cut in the source files, and hold a still frame when there are none.
Sound: a cut you set stays silent unless you ask. sound: true adds the sound that suits it (the first name after "Sounds"), sound: "<name>" adds that built-in sound effect, sound: false takes away the one that came with it. It is an ordinary sound item on a free audio layer, with its loudest moment on the cut and not tied to it: describe shows its id, and set-item, move-item and remove-item work on it as on any other sound. A sound somebody changed by hand is never replaced or removed by a new transition. Add sounds when the person asks for them or wants a lively edit; not on every cut of a calm or spoken video.`;

const CROSSFADE =
  'A crossfade is no transition. For a cut at t let the next clip begin 1 s into its file, then add-overlay ' +
  '{media: <next>, start: t - 1, duration: 1, in: 0, mode: "full"} with set-key for opacity: 0 at 0 s and 1 at 1 s.';

/** The plain-text guide of the assistants' topic "transitions". */
export function transitionGuide() {
  const aliases = [...ALIASES].map(([id, { type, dir }]) => `${id} = ${type} ${dir}`);
  const lines = [
    GUIDE_TOP,
    `Older ids still work: ${list(aliases)}.`,
    '',
    'Ready-made (use the id as type, with any setting of its kind on top; they are stored as the kind):',
  ];
  for (const group of PRESET_GROUPS) {
    const entries = READY_MADE.filter((preset) => preset.group === group).map((preset) => {
      const sound = preset.sounds[0] ? `, sound ${preset.sounds[0]}` : '';
      return `${preset.id} (${preset.kind}, ${preset.duration} s${sound})`;
    });
    if (entries.length) lines.push(`  ${group}: ${list(entries)}`);
  }
  lines.push('');
  for (const group of TRANSITION_GROUPS) {
    lines.push(`${group}:`);
    for (const def of TRANSITION_LIST.filter((one) => one.group === group))
      lines.push(kindLine(def), ...def.params.map(settingLine));
  }
  lines.push('', CROSSFADE);
  return lines.join('\n');
}

function kindLine(def) {
  const { id, label, description, duration, min, max, sounds } = def;
  const names = list(sounds.filter(Boolean));
  const silent = sounds[0] ? '' : 'none by itself; ';
  return [
    `  ${id} (${label}): ${description} ${duration} s standard, ${min} to ${max} s.`,
    def.overlap ? ' Both pictures.' : '',
    sounds.length ? ` Sounds: ${silent}${names}.` : '',
  ].join('');
}

function settingLine(p) {
  const ranges = {
    num: () => `${p.min} to ${p.max}`,
    choice: () => p.options.map(([id]) => id).join(' | '),
    color: () => '#RRGGBB',
    toggle: () => 'true | false',
    ease: () => 'easing id or {bezier: [x1, y1, x2, y2]}',
  };
  let standard = p.def ?? 'from the other settings';
  if (p.kind === 'ease') standard = typeof p.shown === 'string' ? p.shown : JSON.stringify(p.shown);
  return `    ${p.key}: ${ranges[p.kind]()} (standard ${standard})${p.hint ? `. ${p.hint}` : ''}`;
}
