// Which videos can be listened to for captions, and in which language.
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
