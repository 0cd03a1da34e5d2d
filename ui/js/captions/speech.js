// Which videos can be listened to for captions, and in which language.
import { mainTrack, trackLabel } from '../../stage/model/layers.js';
import { CAPTION_LANGUAGES, getDefaults } from '../defaults.js';
import { isMissing } from '../engine.js';

export const LANGS = CAPTION_LANGUAGES.map(([id, label]) => ({ id, label }));

let language = '';

/** The ids of the main clips' files that have sound, in timeline order. */
export const speechMedia = (S) => [
  ...new Set(
    S.project.clips
      .map((clip) => S.media(clip.media))
      .filter((media) => media && media.hasAudio !== false)
      .map((media) => media.id),
  ),
];

export const NO_VIDEO = 'Add a video to the timeline first.';

/** Why there is nothing to listen to, and what helps. */
export function noSpeech(S) {
  const { clips, overlays = [] } = S.project;
  const isVideo = (item) => S.media(item.media)?.kind === 'video';
  const layer = trackLabel(mainTrack(S.project, 'video')) || 'the main layer';
  if (clips.some(isVideo))
    return `The videos on ${layer} have no sound. Put the one that speaks there.`;
  if (clips.some((clip) => clip.nest)) return 'Open the sequence that holds the video first.';
  if (overlays.some(isVideo))
    return `There is no video on ${layer}. Put the one that speaks there.`;
  return NO_VIDEO;
}

/** `wanted` when it can be used, else the file of the picked clip, else the first; "" without any. */
export function pickMedia(S, wanted) {
  const usable = speechMedia(S);
  const picked = S.sel?.type === 'clip' ? S.selected?.media : '';
  return [wanted, picked].find((id) => usable.includes(id)) ?? usable[0] ?? '';
}

/** Whether the tools that find words are there; without a status nobody knows better. */
export function canTranscribe(status) {
  if (!status) return true;
  if (Array.isArray(status.missing)) return !isMissing(status, 'captions');
  const { tools, engine } = status;
  return !!(tools?.whisper && tools?.whisperModel) || engine?.installed === true;
}

export function defaultLang(S) {
  const own = S.root.captions;
  const known = own?.words?.length && LANGS.some(({ id }) => id === own.language);
  return language || (known ? own.language : getDefaults().lang);
}

/** Remembers the language for as long as the page lives. */
export const rememberLang = (id) => void (language = id);
