// The settings of speech captions, with everything that a project leaves to its style filled in.
import { fontRef } from './fonts.js';
import { cleanSfxName } from './clean-members.js';
import { clampNum, isPlain } from './numbers.js';
import {
  CAPTION_ACTIVE,
  CAPTION_MODES,
  CAPTION_MOTIONS,
  captionStyleOf,
} from './captions-styles.js';

/** The numbers among the settings: [least, most, usual]. */
export const CAPTION_NUMBERS = {
  x: [0, 1, 0.5],
  y: [0, 1, 0.66],
  size: [0.2, 4, 1],
  maxWords: [1, 8, 3],
  lineHeight: [0.6, 2, 1],
  letterSpacing: [-0.1, 0.5, 0],
  speed: [0.25, 3, 1],
  lead: [0, 1, 0],
  fit: [0, 1, 0],
};

/** What a project without captions settings has; null means "as the style says". */
export function captionDefaults() {
  return {
    enabled: true,
    style: 'bold-pop',
    mode: null,
    y: 0.66,
    x: 0.5,
    size: 1,
    maxWords: 3,
    color: null,
    highlight: null,
    uppercase: null,
    active: null,
    motion: null,
    fonts: { sans: null, serif: null },
    lineHeight: null,
    letterSpacing: null,
    speed: 1,
    lead: 0,
    fit: 0,
    tick: null,
    language: 'auto',
    words: [],
  };
}

/** Picks a style, which decides anew about everything that it sets. */
export function applyCaptionStyle(captions, id) {
  const style = captionStyleOf(id);
  const follow = { mode: null, color: null, highlight: null, uppercase: null };
  Object.assign(captions, { style: id, ...follow, active: null, motion: null });
  captions.maxWords = style.words ?? style.maxWords ?? captions.maxWords;
}

const listed = (list, v, other) => (list.some(({ id }) => id === v) ? v : other);
const flag = (v, other) => (typeof v === 'boolean' ? v : other);
const effects = (v, other) =>
  Array.isArray(v)
    ? CAPTION_MOTIONS.fx.map(({ id }) => id).filter((id) => v.includes(id))
    : [...other];

/** A complete motion: the person's members where they are valid, else the style's. */
export function resolveMotion(user, base) {
  const into = isPlain(user?.in) ? user.in : {};
  const out = isPlain(user?.out) ? user.out : {};
  return {
    in: {
      type: listed(CAPTION_MOTIONS.inTypes, into.type, base.in.type),
      by: listed(CAPTION_MOTIONS.by, into.by, base.in.by),
      followSpeech: flag(into.followSpeech, base.in.followSpeech),
      duration: clampNum(into.duration, 0.01, 3, base.in.duration),
      distance: clampNum(into.distance, 0, 3, base.in.distance),
      ease: listed(CAPTION_MOTIONS.eases, into.ease, base.in.ease),
      fade: flag(into.fade, base.in.fade),
      fx: effects(into.fx, base.in.fx),
    },
    out: {
      type: listed(CAPTION_MOTIONS.outTypes, out.type, base.out.type),
      duration: clampNum(out.duration, 0.01, 2, base.out.duration),
      fade: flag(out.fade, base.out.fade),
      fx: effects(out.fx, base.out.fx),
    },
  };
}

/** Every caption setting of a project, resolved against its style. */
export function captionSettings(project) {
  const c = { ...captionDefaults(), ...project?.captions };
  const style = captionStyleOf(String(c.style));
  const number = (name, usual = CAPTION_NUMBERS[name][2]) => {
    const [least, most] = CAPTION_NUMBERS[name];
    return clampNum(c[name], least, most, usual);
  };
  return {
    ...c,
    style: style.id,
    maxWords: style.words ?? Math.round(number('maxWords', style.maxWords)),
    mode: listed(CAPTION_MODES, c.mode, style.mode),
    color: c.color || style.color,
    highlight: c.highlight || style.highlight,
    uppercase: c.uppercase === null ? style.uppercase : !!c.uppercase,
    active: listed(CAPTION_ACTIVE, c.active, style.active),
    motion: resolveMotion(c.motion, style.motion),
    x: number('x'),
    y: number('y'),
    size: number('size'),
    fonts: { sans: fontRef(c.fonts?.sans), serif: fontRef(c.fonts?.serif) },
    lineHeight: number('lineHeight'),
    letterSpacing: number('letterSpacing'),
    speed: number('speed'),
    lead: number('lead'),
    fit: number('fit'),
    tick: cleanSfxName(c.tick),
  };
}
