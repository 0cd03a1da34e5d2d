// How a text item comes in and goes out.
import {
  TITLE_ANIMS,
  TITLE_ANIMS_OUT,
  TITLE_ANIM_IN_DEFAULT,
  TITLE_ANIM_OUT_DEFAULT,
  TITLE_DIRS,
  TITLE_DIR_IN_DEFAULT,
  TITLE_DIR_OUT_DEFAULT,
  titlePlace,
  titleStyleOf,
} from './catalog.js';
import { roundTo } from './numbers.js';

/** What a new text item gets when the person picked no animation. */
export const titleLookDefaults = (styleId) =>
  styleId === 'plain'
    ? { anim: 'none', animOut: 'none' }
    : { anim: TITLE_ANIM_IN_DEFAULT, animOut: TITLE_ANIM_OUT_DEFAULT };

/** Another style, with its colour. A text that nobody has moved goes where such texts belong. */
export function setTitleStyle(title, style) {
  const { y = title.y, color = title.color } = titleStyleOf(style);
  const unmoved = title.y === titlePlace(title.style) && !title.keys?.y;
  Object.assign(title, { style, color, y: unmoved ? y : title.y });
}

const listed = (anims, id) => anims.some((anim) => anim.id === id);

export const titleAnimIn = (t) => ({
  type: listed(TITLE_ANIMS, t.anim) ? t.anim : TITLE_ANIM_IN_DEFAULT,
  dir: TITLE_DIRS.includes(t.animDir) ? t.animDir : TITLE_DIR_IN_DEFAULT,
});

export const titleAnimOut = (t) => ({
  type: listed(TITLE_ANIMS_OUT, t.animOut) ? t.animOut : TITLE_ANIM_OUT_DEFAULT,
  dir: TITLE_DIRS.includes(t.animOutDir) ? t.animOutDir : TITLE_DIR_OUT_DEFAULT,
});

/** Whether an animation, coming in or going out, has a direction. */
export const titleAnimHasDir = (type, out) =>
  (out ? TITLE_ANIMS_OUT : TITLE_ANIMS).some((anim) => anim.id === type && !!anim.dir);

/** Where a sliding text starts or ends, away from its place: a share of its width, and pixels. */
export function titleSlideOffset(dir, fontSize) {
  const y = roundTo(1.4 * (fontSize > 0 ? fontSize : 100), 2);
  if (dir === 'right') return { xPercent: 30, y: 0 };
  if (dir === 'top') return { xPercent: 0, y: -y };
  if (dir === 'bottom') return { xPercent: 0, y };
  return { xPercent: -30, y: 0 };
}
