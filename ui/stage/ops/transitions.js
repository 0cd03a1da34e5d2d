// The operation on cuts: a transition and, when wanted, the sound that suits it.
import { SOUND_FACTS } from '../sound-facts.js';
import { changeTransition, defaultSound, soundKnown, soundOf } from '../transition-sound.js';
import {
  cleanTransition,
  presetIdOf,
  presetOf,
  presetTransition,
  transitionDef,
  transitionProblem,
} from '../transitions.js';
import { ANY, clipRef, fail, isMissing, mainOpen, op } from './args.js';
import { present } from '../model/numbers.js';

const NOT_SETTINGS = ['op', 'note', 'sequence', 'clip', 'all', 'type', 'sound'];

const NO_PLACE = 'There was no free place for the sound.';
const BY_HAND = 'The sound that came with this cut was changed by hand, so it was left as it is.';
const SILENT =
  'This transition has no sound by itself. Name one of its sounds (guide topic "transitions") to add it.';

function checkSound(sound) {
  if (sound === undefined || sound === null || typeof sound === 'boolean') {
    if (sound && !Object.keys(SOUND_FACTS).length)
      fail('Sounds of transitions are not available yet in this version of Ovrel.');
  } else if (!soundKnown(sound))
    fail(
      `"sound" is true, false or the name of a built-in sound effect (lib-...). There is no sound "${sound}".`,
    );
}

/** The cuts that are meant, each by the clip after it. */
function cutsOf(project, a, type) {
  const clips = project.clips ?? [];
  if (a.all) {
    if (clips.length < 2)
      fail('There is no cut yet: the main video layer has fewer than two clips.');
    return clips.slice(1);
  }
  const clip = clipRef(project, a.clip);
  if (clip === clips[0] && type !== 'none')
    fail('The first clip has no clip before it, so it cannot have a transition.');
  return [clip];
}

/** The settings that a cut gets: given ones over its own when the kind stays the same. */
function transitionFor(current, { type, preset, given }) {
  if (preset) return presetTransition(preset, present(given));
  const kind = transitionDef(type).id;
  const start = current && transitionDef(current.type)?.id === kind ? { ...current } : {};
  // An id of an older version says itself which way it goes.
  if (type !== kind) delete start.dir;
  const next = { ...start, ...given, type };
  // A preset that was changed by hand is still named by it; null sets one setting back.
  return cleanTransition(present(next));
}

function wantedSound(project, clip, sound, samePreset) {
  if (typeof sound === 'string') return sound;
  if (sound === false) return '';
  const has = !!soundOf(project, clip);
  if (sound === true && !has) return 'auto';
  return samePreset ? 'keep' : 'swap';
}

function cutAnswer(project, clip) {
  const { sound, ...transition } = clip.transition ?? {};
  const item = soundOf(project, clip)?.item;
  return {
    transition: clip.transition ? transition : null,
    sound: item ? { item: item.id, name: item.sfx ?? item.media } : undefined,
  };
}

/** Without a kind, settings are those of the transitions that are there. */
function typeOf(project, a, given) {
  if (a.type !== undefined || (!Object.keys(given).length && isMissing(a.sound)))
    return a.type || 'none';
  const types = new Set(cutsOf(project, a, 'none').map((clip) => clip.transition?.type ?? 'none'));
  const [type] = types;
  return types.size > 1 || type === 'none' ? fail('Say which transition ("type").') : type;
}

function setTransition(project, a) {
  mainOpen(project);
  checkSound(a.sound);
  const given = Object.fromEntries(
    Object.entries(a).filter(([key, v]) => !NOT_SETTINGS.includes(key) && v !== undefined),
  );
  const type = typeOf(project, a, given);
  const ready = presetOf(type);
  const preset = ready && !ready.own ? type : null;
  const kind = preset ? ready.kind : type;
  const unknown = transitionProblem({ type: kind });
  if (unknown) fail(unknown);
  const cuts = cutsOf(project, a, type);
  const problem = transitionProblem({ ...given, type: kind });
  if (problem) fail(problem);

  const notes = new Set();
  for (const clip of cuts) {
    const before = clip.transition;
    const hadSound = !!before?.sound;
    const next =
      kind === 'none'
        ? null
        : transitionFor(cleanTransition(before), { type: kind, preset, given });
    const change = (cut) => {
      cut.transition = next;
    };
    if (!a.sound && !hadSound) {
      change(clip);
      continue;
    }
    const same = presetIdOf(before) === presetIdOf(next);
    const had = !!soundOf(project, clip);
    const done = changeTransition(project, clip, change, wantedSound(project, clip, a.sound, same));
    if (done.skipped) notes.add(NO_PLACE);
    if (done.kept && a.sound !== undefined && a.sound !== null) notes.add(BY_HAND);
    if (a.sound === true && !had && next && !defaultSound(next)) notes.add(SILENT);
  }

  const { transition, sound } = cutAnswer(project, cuts[0]);
  const told = notes.size ? { notes: [...notes] } : {};
  if (!a.all) return { clip: cuts[0].id, transition, ...(sound && { sound }), ...told };
  const sounds = cuts.map((clip) => cutAnswer(project, clip).sound).filter(Boolean);
  return { cuts: cuts.length, transition, ...(sounds.length && { sounds }), ...told };
}

export const transitionOps = { 'set-transition': op(ANY, setTransition) };
