// Problems of captions: their settings, the spoken words, changes by hand and the translation.
import {
  CAPTION_ACTIVE,
  CAPTION_LINE_FIELDS,
  CAPTION_MODES,
  CAPTION_MOTIONS,
  CAPTION_NUMBERS,
  CAPTION_STYLE_IDS,
} from '../model.js';
import { fontRef } from '../model/fonts.js';
import { CAPTION_SHIFT_MAX } from '../model/limits.js';
import { isPlain } from '../model/numbers.js';
import { idsOf } from './args.js';
import { given, hasId, isNumber, placeOf, report } from './report.js';

const captionsOf = (raw) => (isPlain(raw.captions) ? raw.captions : {});

export function captionProblems(raw) {
  const { problems, add } = report();
  const { style, mode, active } = captionsOf(raw);
  add.when(
    given(style) && !CAPTION_STYLE_IDS.includes(style),
    'captions.style',
    `Unknown caption style "${style}".`,
  );
  add.when(
    given(mode) && !hasId(CAPTION_MODES, mode),
    'captions.mode',
    `Unknown caption mode "${mode}".`,
  );
  add.when(
    given(active) && !hasId(CAPTION_ACTIVE, active),
    'captions.active',
    `Unknown active-word marking "${active}".`,
  );
  const { motion, fonts } = captionsOf(raw);
  for (const [side, types] of [
    ['in', CAPTION_MOTIONS.inTypes],
    ['out', CAPTION_MOTIONS.outTypes],
  ]) {
    const type = motion?.[side]?.type;
    add.when(
      given(type) && !hasId(types, type),
      'captions.motion',
      `Unknown caption motion "${type}". Types: ${idsOf(types)}.`,
    );
  }
  for (const font of Object.values(isPlain(fonts) ? fonts : {}))
    add.when(
      given(font) && !fontRef(font),
      'captions.fonts',
      'This is no font as captions keep it: use set-captions {fonts: {sans: <a family>}}.',
    );
  for (const [name, [least, most]] of Object.entries(CAPTION_NUMBERS)) {
    const v = captionsOf(raw)[name];
    // Too much or too little is held to the range when it is read.
    add.when(
      given(v) && name !== 'x' && name !== 'y' && !isNumber(v),
      `captions.${name}`,
      `This must be a number from ${least} to ${most}.`,
    );
  }
  return problems;
}

/** The words as written. Their places are worded only for a problem: films have thousands. */
const wordsOf = (raw) =>
  (Array.isArray(captionsOf(raw).words) ? captionsOf(raw).words : [])
    .map((word, index) => ({ word, where: () => `captions.${placeOf('words', index, word)}` }))
    .filter(({ word }) => isPlain(word));

export function wordProblems(raw) {
  const { problems, add } = report();
  const files = new Map((raw.media ?? []).map((media) => [media?.id, media]));
  const known = new Set();
  for (const { word, where } of wordsOf(raw)) {
    const { id, start, end } = word;
    add.when(!id, where, 'Word has no id.');
    add.when(
      word.br && word.nb,
      where,
      'Word is marked both to start a caption (br) and never to start one (nb).',
    );
    if (id && known.has(id)) add(where, `Word id "${id}" is used twice.`);
    known.add(id);
    if (!isNumber(start) || !isNumber(end)) add(where, 'Word has no proper start or end time.');
    else {
      add.when(end < start, where, 'Word ends before it starts.');
      add.when(start < 0, where, 'Word starts before 0.');
    }
    if (word.free === true) continue;
    const media = files.get(word.media);
    if (!given(word.media))
      add(where, 'Word has no "media"; typed captions have "free": true and times of the film.');
    else if (!media)
      add(where, `Word belongs to media "${word.media}", which is not in the project.`);
    else
      add.when(
        media.duration > 0 && start > media.duration + 0.01,
        where,
        'Word is after the end of its media.',
      );
  }
  return problems;
}

function checkLine(add, line, where, layers) {
  if (!isPlain(line)) {
    add(where, "A caption's changes (line) must be an object.");
    return;
  }
  for (const [k, v] of Object.entries(line)) {
    if (!CAPTION_LINE_FIELDS.includes(k))
      add(where, `A caption has no setting "${k}". Settings: ${CAPTION_LINE_FIELDS.join(', ')}.`);
    else if (k === 'text')
      add.when(typeof v !== 'string', where, "A caption's text must be words.");
    else if (k === 'x' || k === 'y')
      add.when(!isNumber(v, 0, 1), where, `A caption's ${k} must be a number from 0 to 1.`);
    else if (k !== 'track')
      add.when(
        !isNumber(v, -CAPTION_SHIFT_MAX, CAPTION_SHIFT_MAX),
        where,
        `A caption's ${k} must be a number of seconds from -60 to 60.`,
      );
    else if (typeof v !== 'string') add(where, "A caption's layer (track) must be a layer id.");
    else
      add.when(
        !layers.has(v),
        where,
        `A caption is on layer "${v}", which is not a caption layer.`,
      );
  }
}

function checkTranslation(add, translation, words) {
  const where = 'captions.translation';
  if (!isPlain(translation)) {
    add(where, 'The translation must be an object {lang, show, lines}.');
    return;
  }
  const { lang, show, lines } = translation;
  add.when(
    given(lang) && typeof lang !== 'string',
    where,
    'The translation\'s "lang" must be a language code such as "en".',
  );
  add.when(
    given(show) && typeof show !== 'boolean',
    where,
    'The translation\'s "show" must be true or false.',
  );
  if (given(lines) && !isPlain(lines)) {
    add(where, 'The translation\'s "lines" must be an object {firstWordId: text}.');
    return;
  }
  for (const [k, text] of Object.entries(lines ?? {})) {
    add.when(typeof text !== 'string', where, `The translated line for "${k}" must be text.`);
    add.when(
      !words.has(k),
      where,
      `The translation has a line for word "${k}", which does not exist.`,
    );
  }
}

/** Captions changed by hand, and their places. */
export function lineProblems(raw, project) {
  const { problems, add } = report();
  const captions = captionsOf(raw);
  for (const side of ['x', 'y'])
    add.when(
      given(captions[side]) && !isNumber(captions[side], 0, 1),
      `captions.${side}`,
      `Captions ${side} must be a number from 0 to 1.`,
    );
  const layers = new Set(project.tracks.filter((t) => t.kind === 'captions').map((t) => t.id));
  const words = wordsOf(raw);
  for (const { word, where } of words)
    if (given(word.line)) checkLine(add, word.line, where, layers);
  if (given(captions.translation))
    checkTranslation(add, captions.translation, new Set(words.map(({ word }) => word.id)));
  return problems;
}
