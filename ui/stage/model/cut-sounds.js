// Which sound came with which transition. The transition notes it: {item, clip, start, off, as}. A person who
// changes that sound owns it from then on, and its note says so with an empty `as`; what the program does to it for
// its own reasons does not count.
import { itemsOf } from './items.js';
import { roundMs } from './numbers.js';
import { mainLayout } from './time.js';

const SAME = 0.0015;

const MARKS = [
  'keys',
  'group',
  'link',
  'label',
  'disabled',
  'denoise',
  'reverse',
  'fxOff',
  'media',
];

/** Everything about a sound but its place in time: another print means that somebody changed it. */
function printOf(item) {
  const { sfx = '', volume = 1, fadeIn = 0, fadeOut = 0, speed = 1, track } = item;
  const numbers = [item.in ?? 0, item.duration, volume, fadeIn, fadeOut, speed].map(roundMs);
  const marks = MARKS.filter((key) => item[key] !== undefined && item[key] !== null)
    .filter((key) => item[key] !== false)
    .map((key) => key + JSON.stringify(item[key]));
  return [sfx, ...numbers, track, ...marks].join('|');
}

export const near = (a, b) => Math.abs(a - b) <= SAME;
const AT_CUT = 0.5; // seconds; a sound that is further from its cut was taken elsewhere

/**
 * The sounds that came with the transitions into main clips, in the order of the film:
 * {clip, index, start, item, changed, touched, locked}, where `start` is when the clip begins, and `changed`
 * leaves out the sound's place.
 */
export function cutSounds(project, clips = itemsOf(project, 'clip')) {
  const noted = clips.filter((clip) => clip?.transition?.sound?.clip === clip?.id);
  if (!noted.length) return [];
  const sounds = new Map(itemsOf(project, 'sound').map((item) => [item.id, item]));
  const places = new Map(mainLayout(project).clips.map((place) => [place.clip.id, place]));
  const locked = new Set((project.tracks ?? []).filter((t) => t.locked).map(({ id }) => id));
  return noted.flatMap((clip) => {
    const { sound: note } = clip.transition;
    const item = sounds.get(note.item);
    if (!item) return [];
    const { start = null, index = -1 } = places.get(clip.id) ?? {};
    const inPlace =
      near(item.start, note.start) || (start !== null && near(item.start - start, note.off));
    const changed = printOf(item) !== note.as;
    const touched = changed || !inPlace;
    return [{ clip, index, start, item, changed, touched, locked: locked.has(item.track) }];
  });
}

/** The item that came with the clip's transition: {item, touched, locked}, or null. */
export const soundOf = (project, clip) => (clip && cutSounds(project, [clip])[0]) ?? null;

/** Those that nobody changed: they go where their cuts go, and away with them. */
export const soundsThatFollow = (project, clips) =>
  cutSounds(project, clips).filter((own) => !own.touched && !own.locked);

/** Whether one is heard at its cut, also when somebody made it quieter or a little later. */
export function isAtCut({ clip, index, item, touched }) {
  const { off } = clip.transition.sound;
  return !touched || (index > 0 && off <= AT_CUT && off + item.duration >= -AT_CUT);
}

/** Whether the cut of a sound is no longer where it was when the sound was noted. */
export function hasCutMoved({ clip, start }) {
  const { sound: note } = clip.transition;
  return !near(start, note.start - note.off);
}

/** Those that are heard at their cuts. */
export const soundsAtCuts = (project) =>
  cutSounds(project).filter((own) => !own.locked && isAtCut(own));

/** Notes with which transition a sound came, and how it lies there; `touched` when somebody changed it. */
export function writeNote(clip, item, start, touched = false) {
  clip.transition.sound = {
    item: item.id,
    clip: clip.id,
    start: roundMs(item.start),
    off: roundMs(item.start - start),
    as: touched ? '' : printOf(item),
  };
}

/** Notes how the sounds lie now: the next edit then shows whether they were moved, or their cuts. */
export function noteCutSounds(project) {
  for (const { clip, item, start, touched, locked } of cutSounds(project)) {
    const { sound: note } = clip.transition;
    if (locked) continue;
    if (touched) writeNote(clip, item, start, true);
    else if (near(item.start - start, note.off)) note.start = roundMs(start + note.off);
  }
}

/**
 * Notes which sounds lie beside cuts that are where they were: somebody moved them by hand, which an older version
 * did not write down, and which nobody can see any more once the cuts move, too.
 */
export function noteMovedSounds(project) {
  for (const own of cutSounds(project))
    if (own.touched && !own.locked && !hasCutMoved(own))
      writeNote(own.clip, own.item, own.start, true);
}

/** Runs a change that moves sounds to make room: they stay those of their transitions. */
export function notByHand(project, change) {
  const own = cutSounds(project).map((one) => ({ ...one, was: one.item.start }));
  const answer = change();
  for (const { clip, item, touched, was } of own) {
    const note = clip.transition?.sound;
    if (!note) continue;
    note.start = roundMs(note.start + item.start - was);
    if (!touched) note.as = printOf(item);
  }
  return answer;
}

/** Takes away the sounds that came with the transitions into these clips, and that nobody changed. */
export function dropCutSounds(project, clips) {
  const gone = new Set(soundsThatFollow(project, clips).map(({ item }) => item));
  if (gone.size) project.audio = project.audio.filter((item) => !gone.has(item));
}

/** The sound that a note was written for, when nobody had changed it, or an empty text. */
export const soundNoted = (note) => note?.again ?? String(note?.as ?? '').split('|')[0];

/** The transition has no cut now; with the next one it brings its sound again. */
export function awaitCut(clip, sfx) {
  clip.transition.sound = { item: '', clip: clip.id, again: sfx };
}

/** Another clip comes in as this one did: the transition and its sound are its own now. */
export function passTransition(from, to) {
  to.transition = from.transition ?? null;
  from.transition = null;
  if (to.transition?.sound) to.transition.sound.clip = to.id;
}
