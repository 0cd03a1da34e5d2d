// The sound effect that a transition may bring, with its loudest moment on the cut. It is an ordinary
// sound item; the transition only notes which one it brought and how it was put down. A person who
// changes that item owns it from then on.
import {
  awaitCut,
  cutSounds,
  hasCutMoved,
  isAtCut,
  near,
  noteCutSounds,
  soundOf,
  soundsAtCuts,
  soundsThatFollow,
  writeNote,
} from './model/cut-sounds.js';
import { uid } from './model/ids.js';
import { roundMs } from './model/numbers.js';
import { spotFinder } from './model/places.js';
import { layout } from './model/time.js';
import { SOUND_FACTS } from './sound-facts.js';
import { soundsOf, transitionSpan } from './transitions.js';

export const SOUND_VOLUME = 0.8;
const SHORT = 0.25; // seconds; a shorter sound starts with the transition
const TAIL = 1.5; // the longest that a sound rings on after its loudest moment

export function soundKnown(key) {
  return Object.hasOwn(SOUND_FACTS, key);
}

/** The sound that a transition brings by itself, or "". */
export function defaultSound(tr) {
  return soundsOf(tr)[0] ?? '';
}

// Silence at the start of a file is left out, or the sound would come late.
const beginOf = ([, , first]) => (first > 0.05 ? first - 0.02 : 0);

/** A whole built-in sound as an item plays it: {in, duration}; null for others. */
export function wholeSound(key) {
  if (!soundKnown(key)) return null;
  const from = beginOf(SOUND_FACTS[key]);
  return { in: roundMs(from), duration: roundMs(SOUND_FACTS[key][0] - from) };
}

/** The part of a sound that is worth hearing; `peak` is counted from `in`. */
export function heardPart(key) {
  if (!soundKnown(key)) return null;
  const [length, peak, first, last] = SOUND_FACTS[key];
  const from = beginOf(SOUND_FACTS[key]);
  const whole = Math.min(length, last + 0.05);
  const to = Math.min(whole, peak + TAIL);
  return {
    in: roundMs(from),
    duration: roundMs(to - from),
    peak: roundMs(peak - from),
    heard: roundMs(last - first),
    fadeOut: to < whole ? 0.4 : 0,
  };
}

/**
 * Where a sound goes at a cut at time `at`, when the transition runs `pre` seconds before it and the
 * video ends at `end`; null when nothing worth hearing is left.
 */
export function placeSound(key, { at, pre = 0, end = Infinity }) {
  const part = heardPart(key);
  if (!part) return null;
  let start = at - (part.heard <= SHORT ? pre : part.peak);
  let { in: from, duration, fadeOut } = part;
  let fadeIn = 0;
  if (start < 0) {
    from -= start;
    duration += start;
    start = 0;
    fadeIn = 0.03;
  }
  start = roundMs(start);
  if (start + duration > end) {
    duration = Math.floor((end - start) * 1000 + 1e-6) / 1000;
    fadeOut = roundMs(Math.min(0.15, duration / 3));
  }
  if (duration < 0.05) return null;
  return { start, in: roundMs(from), duration: roundMs(duration), fadeIn, fadeOut };
}

/** The cut before the main clip at `i` of a layout: {at, pre, end}, or null where there is none. */
function cutBefore({ clips, duration }, i) {
  if (i < 1 || clips[i].start - clips[i - 1].end > 0.0005) return null;
  const [a, b] = [clips[i - 1], clips[i]];
  const { pre } = transitionSpan(b.clip.transition, a.end - a.start, b.end - b.start);
  return { at: b.start, pre, end: duration };
}

/** The same for the clip with that id. */
export function cutPlace(p, id) {
  const laid = layout(p);
  return cutBefore(
    laid,
    laid.clips.findIndex((seg) => seg.clip.id === id),
  );
}

export { soundOf };

/** Whether a sound is an effect and no song or voice. */
export const isEffect = (item) => item.kind === 'sfx' || !!item.sfx || !!item.pack;

/** The audio layers in the order in which a sound effect looks for room. */
export function soundTracks(p) {
  const holdsEffects = new Set((p.audio ?? []).filter(isEffect).map((item) => item.track));
  const rank = (track) => {
    if (/sound\s*(fx|effects)/i.test(track.name ?? '')) return 0;
    if (holdsEffects.has(track.id)) return 1;
    return track.id === 'A3' ? 2 : 3;
  };
  return (p.tracks ?? [])
    .filter((track) => track.kind === 'audio' && !track.main && !track.locked)
    .sort((a, b) => rank(a) - rank(b));
}

/** Forgets the notes whose sound is gone, and those that were copied along to another clip. */
export function dropGoneSounds(p) {
  const sounds = new Set((p.audio ?? []).map((item) => item.id));
  for (const clip of p.clips ?? []) {
    const note = clip.transition?.sound;
    if (note && (note.clip !== clip.id || !(note.again || sounds.has(note.item))))
      delete clip.transition.sound;
  }
}

/** Gives transitions that have a cut again the sounds that they had there. */
export function bringSoundsBack(p) {
  for (const clip of p.clips ?? []) {
    const { again } = clip.transition?.sound ?? {};
    if (again && cutPlace(p, clip.id)) changeTransition(p, clip, () => {}, again);
  }
}

/**
 * Changes a main clip's transition and looks after its sound, inside the caller's one edit.
 * `change(clip)` sets clip.transition. `sound` is "keep" (the kind stayed the same), "swap" or "auto"
 * (another kind; "auto" also gives a silent cut its sound), "" (no sound) or the name of a sound.
 *
 * Answers {item?, kept?, skipped?, unknown?}: the sound now at the cut; one that somebody changed
 * stayed as it was; there was no free place for the sound; this version does not have the sound.
 */
export function changeTransition(p, clip, change, sound = 'keep') {
  const own = soundOf(p, clip);
  const note = clip.transition?.sound;
  const mine = own && !own.touched && !own.locked;
  const remove = () => {
    p.audio = p.audio.filter((item) => item !== own.item);
  };
  change(clip);
  const tr = clip.transition;
  if (!tr || !soundsOf(tr).length) {
    if (tr) delete tr.sound;
    if (mine) remove();
    return {};
  }
  delete tr.sound;

  if (['keep', 'swap', 'auto'].includes(sound)) {
    if (own && !mine) {
      tr.sound = note;
      return { item: own.item, kept: true };
    }
    if (sound === 'keep') {
      if (!own) return {};
      tr.sound = note;
      layAtCuts(p, cutSounds(p, [clip]), { add: false });
      return { item: own.item };
    }
    if (!own && sound === 'swap') return {};
    if (own) remove();
    const next = defaultSound(tr);
    return next ? putDown(p, clip, next) : {};
  }
  if (mine) remove();
  if (!sound) return own && !mine ? { kept: true } : {};
  return putDown(p, clip, sound);
}

function putDown(p, clip, key) {
  if (!soundKnown(key)) return { unknown: true };
  const cut = cutPlace(p, clip.id);
  const place = cut && placeSound(key, cut);
  if (!place) return { skipped: true };
  const { start, in: from, duration, fadeIn, fadeOut } = place;
  const prefer = soundTracks(p).map((one) => one.id);
  const track = spotFinder(p).find('audio', start, duration, { prefer });
  const item = {
    id: uid('a'),
    kind: 'sfx',
    sfx: key,
    start,
    in: from,
    duration,
    volume: SOUND_VOLUME,
    fadeIn,
    fadeOut,
    track,
  };
  p.audio = [...(p.audio ?? []), item];
  writeNote(clip, item, cut.at);
  return { item };
}

/** Where a sound goes now, an entry of `cutSounds`; null where it has no cut, or nothing worth hearing is left. */
function placeNow(laid, { clip, index, item, touched }) {
  if (touched || !soundKnown(item.sfx))
    return { start: roundMs(Math.max(0, laid.clips[index].start + clip.transition.sound.off)) };
  const cut = cutBefore(laid, index);
  return cut && placeSound(item.sfx, cut);
}

/**
 * Lays sounds of transitions where their clips begin now; `own` are entries of `cutSounds`. All leave their places
 * first, so that they stay on their layers. Without room one stays, unless layers may be added.
 */
function layAtCuts(p, own, { add = true } = {}) {
  if (!own.length) return;
  const all = p.audio;
  const moving = new Set(own.map(({ item }) => item));
  p.audio = all.filter((item) => !moving.has(item));
  const laid = layout(p);
  const spots = spotFinder(p);
  const prefer = soundTracks(p).map(({ id }) => id);
  const gone = new Set();
  for (const one of own) {
    const { clip, index, item, touched } = one;
    const place = placeNow(laid, one);
    // Without a cut, before the first clip or after empty time, there is no transition to be heard.
    if (!place) {
      gone.add(item);
      awaitCut(clip, item.sfx);
      continue;
    }
    const { start: at, duration } = { ...item, ...place };
    const track = spots.find('audio', at, duration, { own: item.track, prefer, add });
    if (track) Object.assign(item, place);
    spots.put(item, track ?? item.track);
    writeNote(clip, item, laid.clips[index].start, touched);
  }
  p.audio = all.filter((item) => !gone.has(item));
}

/** The film as it is laid out without these sounds. */
function layoutWithout(p, sounds) {
  const all = p.audio;
  p.audio = all.filter((item) => !sounds.has(item));
  const laid = layout(p);
  p.audio = all;
  return laid;
}

/**
 * After any edit: the sounds of transitions are where their cuts are, and end with the film; those that somebody
 * changed are as far from their cuts as before. A sound that moved while its cut did not was moved by hand.
 */
export function followTheirCuts(p) {
  const all = cutSounds(p).map((own) => {
    const cutMoved = hasCutMoved(own);
    return { ...own, cutMoved, touched: cutMoved ? own.changed : own.touched };
  });
  if (!all.length) return;
  const following = all.filter(({ touched }) => !touched).map(({ item }) => item);
  const laid = layoutWithout(p, new Set(following));
  const moving = all.filter((own) => {
    if (own.locked || (own.touched && !(own.cutMoved && isAtCut(own)))) return false;
    const place = placeNow(laid, own);
    return !place || Object.keys(place).some((k) => !near(place[k], own.item[k] ?? 0));
  });
  layAtCuts(p, moving);
  noteCutSounds(p);
}

/** Lays all of them at their cuts anew, in a sequence that was put together from another. */
export const layCutSounds = (p) => layAtCuts(p, soundsAtCuts(p));

/**
 * Runs a change of what lies on many layers as if the sounds of transitions were not there: they neither move nor
 * stand in the way. Afterwards they are at their cuts, and those without a cut are gone.
 */
export function besideCutSounds(p, change) {
  const all = p.audio;
  const own = new Set(soundsThatFollow(p).map(({ item }) => item));
  if (!own.size) return change();
  p.audio = all.filter((item) => !own.has(item));
  try {
    const answer = change();
    const order = new Map(all.map((item, i) => [item, i]));
    const place = (item) => order.get(item) ?? all.length;
    p.audio = [...p.audio, ...own].sort((a, b) => place(a) - place(b));
    const left = cutSounds(p).filter(({ item }) => own.delete(item));
    p.audio = p.audio.filter((item) => !own.has(item));
    layAtCuts(
      p,
      left.map((one) => ({ ...one, touched: false })),
    );
    return answer;
  } catch (error) {
    p.audio = all;
    throw error;
  }
}

/**
 * Runs `change(ids)` of picked items. When main clips are among them, the sounds of transitions are left out: they
 * go where the clips go, and do not have to fit in between those of other cuts.
 */
export function withoutCutSounds(p, ids, change) {
  const clips = new Set((p.clips ?? []).map(({ id }) => id));
  const own = soundsThatFollow(p).map(({ item }) => item.id);
  if (!ids.some((id) => clips.has(id)) || own.includes(ids[0])) return change(ids);
  const answer = besideCutSounds(p, () => change(ids.filter((id) => !own.includes(id))));
  const left = ids.filter((id) => own.includes(id) && p.audio.some((item) => item.id === id));
  return { ...answer, ids: [...answer.ids, ...left] };
}

/**
 * Entries `{type, item}` that are to be copied, where each clip names the sound of its transition as `sound`: the
 * copy brings one of its own.
 */
export function namingCutSounds(p, found) {
  const clips = found.filter(({ type }) => type === 'clip').map(({ item }) => item);
  const own = soundsThatFollow(p, clips);
  const names = new Map(own.map(({ clip, item }) => [clip.id, item.sfx]));
  const sounds = new Set(own.map(({ item }) => item.id));
  return found
    .filter(({ item }) => !sounds.has(item.id))
    .map((one) => (names.has(one.item.id) ? { ...one, sound: names.get(one.item.id) } : one));
}

/** Puts the sounds that copied clips name at their cuts. */
export function addNamedSounds(p, copies) {
  for (const { item, sound } of copies)
    if (sound && item.transition) changeTransition(p, item, () => {}, sound);
}
