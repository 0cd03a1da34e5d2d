// The sound of a transition in the editor: whether transitions bring one, and the Sound row.
import { ic } from '../../icons/icons.js';
import { refuse } from '../../stage/model/refuse.js';
import { keepHeard, setSource } from '../../stage/play/media.js';
import { changeTransition, soundKnown, soundOf } from '../../stage/transition-sound.js';
import { soundsOf } from '../../stage/transitions.js';
import { sfxUrl } from '../api.js';
import { el } from '../dom.js';
import { step } from '../ops/step.js';
import { getSetting, setSetting } from '../settings.js';
import { mainLock } from '../tracks.js';
import { openMenu, toast } from '../ui.js';

/** The words of a transition's sound. */
export const SW = {
  toggle: 'Sound with the transition',
  toggleTip:
    'A sound effect is added with each transition. You can move, change or delete it like any other sound.',
  card: 'Comes with a sound',
  none: 'No sound',
  add: 'Add sound',
  change: 'Change',
  other: 'Other…',
  play: 'Hear this sound',
  stop: 'Stop',
  yours: 'You changed this sound, so it stays as it is when the transition changes.',
  skipped: 'There was no free place for the sound, so only the transition was added.',
  noRoom: 'There is no free place for this sound here.',
  missing: 'This sound is not available yet in this version of Ovrel.',
  kept: 'You changed that sound, so it stays on the timeline.',
};

const LOCKED = 'This layer is locked. Unlock it to change the transition.';
const SETTING = 'transitionSound';

/** Whether a new transition brings its sound. */
export const soundOn = () => getSetting(SETTING, true) !== false;
export const setSoundOn = (on) => setSetting(SETTING, !!on);

/** Changes a cut inside an edit; `res` gathers what became of the sounds of all changed cuts. */
export function changeCut(project, clip, change, sound, res = {}) {
  const done = changeTransition(project, clip, change, sound);
  for (const key of ['skipped', 'kept', 'unknown']) res[key] ||= !!done[key];
  return done;
}

/** Says once that a sound found no place. */
export function tellSkipped(res, text = SW.skipped) {
  if (res.skipped) toast(text, { timeout: 5000 });
}

const clipOf = (S, id) => S.project.clips.find((clip) => clip.id === id) ?? null;
const ownSound = (S, id) => soundOf(S.project, clipOf(S, id));

/** The name of the built-in sound that came with a cut, or "". */
export const soundKeyAt = (S, id) => ownSound(S, id)?.item.sfx ?? '';

/** Gives a cut another built-in sound, or none with "". */
export function setCutSound(S, id, key) {
  const res = {};
  const done = step(
    S,
    key ? 'Change transition sound' : 'Remove transition sound',
    (project) => {
      if (mainLock(project)) refuse(LOCKED);
      const clip = project.clips.find((one) => one.id === id);
      if (clip?.transition) changeCut(project, clip, () => {}, key, res);
    },
    { src: 'insp' },
  );
  if (done === false) return false;
  tellSkipped(res, SW.noRoom);
  if (res.unknown) toast(SW.missing, { timeout: 5000 });
  if (!key && res.kept) toast(SW.kept, { timeout: 4000 });
  return true;
}

// --- Hearing it ---------------------------------------------------------------------------------

let heard = null; // {audio, timer, onStop}

/** Ends the sound that a Sound row plays. */
export function stopCutSound() {
  if (!heard) return;
  const { audio, timer, onStop } = heard;
  heard = null;
  clearTimeout(timer);
  audio.pause();
  setSource(audio, '');
  onStop();
}

/** Plays the part of the sound that the item plays, once. */
function playItem(item, onStop) {
  stopCutSound();
  const audio = new Audio(sfxUrl(item.sfx));
  const mine = { audio, timer: 0, onStop };
  heard = mine;
  const end = () => {
    if (heard === mine) stopCutSound();
  };
  audio.volume = Math.min(1, item.volume ?? 1);
  keepHeard(audio);
  audio.addEventListener('loadedmetadata', () => (audio.currentTime = item.in ?? 0), {
    once: true,
  });
  audio.addEventListener('playing', () => (mine.timer = setTimeout(end, item.duration * 1000)), {
    once: true,
  });
  for (const event of ['ended', 'error']) audio.addEventListener(event, end);
  audio.play().catch(end);
}

// --- The row ------------------------------------------------------------------------------------

const labelOf = (S, key) => S.sfx?.find?.(({ name }) => name === key)?.label ?? key;

function nameOf(S, item) {
  if (item.sfx) return labelOf(S, item.sfx);
  return S.media(item.media)?.name ?? 'Sound';
}

function soundMenu(S, ctx, id) {
  const now = soundKeyAt(S, id);
  const fits = soundsOf(clipOf(S, id)?.transition).filter(soundKnown);
  const keys = now && !fits.includes(now) ? [now, ...fits] : fits;
  return [
    ...keys.map((key) => ({
      label: labelOf(S, key),
      checked: key === now,
      run: () => setCutSound(S, id, key),
    })),
    ...(keys.length ? [{ sep: true }] : []),
    {
      label: SW.other,
      run() {
        ctx.showPanel('audio', true);
        window.dispatchEvent(new Event('ovr-sound-effects'));
      },
    },
    { label: SW.none, checked: !now, run: () => setCutSound(S, id, '') },
  ];
}

/** The Sound row of a cut: {el, refresh(), destroy()}. */
export function soundRow(S, ctx, id) {
  const row = el(`
    <div class="row-switch">
      <span>Sound</span>
      <span class="tr-sound-name"></span>
      <button class="ib" type="button"></button>
      <button class="btn sm" type="button" aria-haspopup="menu"></button>
    </div>`);
  const name = row.querySelector('.tr-sound-name');
  const [play, change] = row.querySelectorAll('button');
  let playing = false;

  const paintPlay = () => {
    const text = playing ? SW.stop : SW.play;
    play.innerHTML = ic(playing ? 'player-stop' : 'player-play', 14);
    play.title = text;
    play.setAttribute('aria-label', text);
  };
  const refresh = () => {
    const own = ownSound(S, id);
    name.textContent = own ? nameOf(S, own.item) : SW.none;
    name.classList.toggle('muted', !own);
    name.title = own?.touched ? SW.yours : '';
    play.hidden = !own?.item.sfx;
    change.textContent = own ? SW.change : SW.add;
    paintPlay();
  };

  play.addEventListener('click', () => {
    if (playing) {
      stopCutSound();
      return;
    }
    const own = ownSound(S, id);
    if (!own) return;
    ctx.pause();
    playItem(own.item, () => {
      playing = false;
      paintPlay();
    });
    playing = true;
    paintPlay();
  });
  change.addEventListener('click', () => openMenu(change, soundMenu(S, ctx, id)));
  refresh();
  return {
    el: row,
    refresh,
    destroy() {
      if (playing) stopCutSound();
      row.remove();
    },
  };
}
