// Problems of clips, video layers, text and sounds, and of the members that every item may have.
import { easeProblem, KEY_PROPS } from '../keyframes.js';
import {
  DENOISE_LEVELS,
  EFFECTS,
  MASK_SHAPES,
  OVERLAY_MODES,
  SHAPE_KINDS,
  TITLE_ANIMS,
  TITLE_ANIMS_OUT,
  TITLE_DIRS,
  TITLE_STYLES,
} from '../model/catalog.js';
import { cleanSfxName } from '../model/clean-members.js';
import { titleFontOf, titleFontProblem } from '../model/fonts.js';
import { findMedia, findNest } from '../model/items.js';
import { isPlain } from '../model/numbers.js';
import { transitionDef, transitionProblem } from '../transitions.js';
import { fmt, fontMissing } from './args.js';
import { given, hasId, isNumber, LABELS, report, written, writtenItems } from './report.js';

// ---- main clips -----------------------------------------------------------------------------

function checkTransition(add, transition, where) {
  if (given(transition) && !isPlain(transition))
    add(where, 'A transition must be {type, duration, …}: use set-transition.');
  const { type } = transition ?? {};
  if (!type || type === 'none') return;
  if (!transitionDef(type)) add(where, `Unknown transition "${type}".`);
  else {
    const problem = transitionProblem(transition);
    if (problem) add(where, `Transition: ${problem}`);
  }
}

export function clipProblems(raw, project) {
  const { problems, add } = report();
  written(raw, 'clips').forEach(({ item, where }, i) => {
    const clip = project.clips[i];
    const media = findMedia(project, clip.media);
    add.when(
      !clip.nest && !media,
      where,
      `Clip uses media "${clip.media}", which is not in the project.`,
    );
    add.when(clip.in < 0, where, 'Clip starts before the beginning of its media.');
    add.when(clip.out <= clip.in, where, 'Clip ends before it starts.');
    add.when(
      !clip.nest &&
        media?.duration > 0 &&
        media.kind !== 'image' &&
        clip.out > media.duration + 0.01,
      where,
      `Clip ends at ${fmt(clip.out)} s but its media is only ${fmt(media?.duration)} s long.`,
    );
    checkTransition(add, item.transition, where);
    add.when(
      given(item.effect) && !isPlain(item.effect),
      where,
      'An effect must be {type, amount}: use set-effect.',
    );
    const effect = item.effect?.type;
    add.when(
      effect && effect !== 'slow-zoom' && !hasId(EFFECTS, effect),
      where,
      `Unknown effect "${effect}".`,
    );
    add.when(
      given(item.gap) && !isNumber(item.gap, 0),
      where,
      'The empty time before a clip (gap) must be a number of seconds, 0 or more.',
    );
  });
  return problems;
}

// ---- text, video layers and sounds ----------------------------------------------------------

export function titleProblems(raw, project) {
  const { problems, add } = report();
  written(raw, 'titles').forEach(({ item, where }, i) => {
    const title = project.titles[i];
    const { style, anim, animOut } = { style: 'hook', anim: 'rise', ...item };
    add.when(!hasId(TITLE_STYLES, style), where, `Unknown text style "${style}".`);
    add.when(!hasId(TITLE_ANIMS, anim), where, `Unknown text animation "${anim}".`);
    add.when(
      given(animOut) && !hasId(TITLE_ANIMS_OUT, animOut),
      where,
      `Unknown text out animation "${animOut}".`,
    );
    for (const key of ['animDir', 'animOutDir'])
      add.when(
        given(item[key]) && !TITLE_DIRS.includes(item[key]),
        where,
        `Unknown text direction "${item[key]}" (${key}).`,
      );
    add.when(!(title.duration > 0), where, 'The text item has no length.');
    const problem = titleFontProblem(item);
    if (problem) add(where, problem);
    else if (!titleFontOf(title).known) add(where, fontMissing(title.font.family));
  });
  return problems;
}

export function overlayProblems(raw, project) {
  const { problems, add } = report();
  for (const { item, where } of written(raw, 'overlays')) {
    const { mode = 'full', media, nest } = item;
    add.when(!hasId(OVERLAY_MODES, mode), where, `Unknown b-roll mode "${mode}".`);
    if (!media && !nest)
      add(
        where,
        'A video-layer item needs "media" (an imported picture or video) or "nest" (a sequence). Adjustment layers go in "adjust" (add-adjustment), shapes in "shapes" (add-shape), text in "titles" (add-title).',
      );
    else
      add.when(
        !nest && !findMedia(project, media),
        where,
        `B-roll uses media "${media}", which is not in the project.`,
      );
  }
  return problems;
}

export function soundProblems(raw, project) {
  const { problems, add } = report();
  written(raw, 'audio').forEach(({ item, where }, i) => {
    if (item.kind === 'sfx')
      add.when(!cleanSfxName(item.sfx), where, 'Sound effect has no proper name.');
    else
      add.when(
        !findMedia(project, item.media),
        where,
        `Sound uses media "${item.media}", which is not in the project.`,
      );
    add.when(!(project.audio[i].duration > 0), where, 'Sound has no length.');
  });
  return problems;
}

// ---- what every item may have ---------------------------------------------------------------

function checkKeys(add, { type, item, where }) {
  for (const [prop, keys] of Object.entries(isPlain(item.keys) ? item.keys : {})) {
    if (!KEY_PROPS.includes(prop)) {
      add(where, `"${prop}" can not have keyframes.`);
      continue;
    }
    add.when(type === 'sound' && prop !== 'volume', where, 'A sound only has volume keyframes.');
    if (!Array.isArray(keys)) {
      add(where, `Keyframes of ${prop} must be a list.`);
      continue;
    }
    const times = new Set();
    for (const key of keys) {
      if (!isNumber(key?.t) || !isNumber(key?.v)) {
        add(where, `A ${prop} keyframe has no proper t or v.`);
        continue;
      }
      add.when(
        prop === 'volume' && !isNumber(key.v, 0, 9),
        where,
        'A volume keyframe must be 0 to 9 (0 to 900 %).',
      );
      const problem = given(key.ease) && easeProblem(key.ease);
      if (problem)
        add(
          where,
          isPlain(key.ease)
            ? `A ${prop} keyframe has a bad curve. ${problem}`
            : `Unknown easing "${key.ease}" on a ${prop} keyframe.`,
        );
      const ms = Math.round(key.t * 1000);
      add.when(times.has(ms), where, `Two ${prop} keyframes share a time.`);
      times.add(ms);
    }
  }
}

export function itemProblems(raw, project) {
  const { problems, add } = report();
  const types = ['clip', 'overlay', 'title', 'shape', 'sound', 'comp'];
  for (const entry of writtenItems(raw, types)) {
    const { type, item, where } = entry;
    const label = LABELS[type];
    add.when(
      given(item.label) && !(Number.isInteger(item.label) && isNumber(item.label, 0, 11)),
      where,
      'A label is a number from 0 to 11.',
    );
    const mask = item.mask?.shape;
    add.when(given(mask) && !MASK_SHAPES.includes(mask), where, `Unknown mask shape "${mask}".`);
    add.when(
      type === 'shape' && given(item.kind) && !SHAPE_KINDS.includes(item.kind),
      where,
      `Unknown shape "${item.kind}".`,
    );
    add.when(
      item.reverse && !item.reversed?.file,
      where,
      `${label} is set to play backwards but its reversed copy is not made yet (media.reverse).`,
    );
    add.when(
      given(item.denoise) && !DENOISE_LEVELS.includes(item.denoise),
      where,
      `Unknown background noise level "${item.denoise}". Use light, medium or strong.`,
    );
    checkKeys(add, entry);
    add.when(
      item.nest && !findNest(project, item.nest),
      where,
      `${label} shows nest "${item.nest}", which does not exist.`,
    );
  }
  return problems;
}
