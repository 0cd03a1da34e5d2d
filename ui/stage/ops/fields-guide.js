// What assistants read about the fields that an item can be given.
import { MASK_SHAPES } from '../model/catalog.js';
import { ITEM_FIELDS, rangeOf } from '../model/item-fields.js';

const range = (name) => rangeOf(name).join('..');

const TOLD = `set-item fields per item kind (project_update op set-item {id, ...fields}; null removes an optional field)

All items: label (0..11 or null), disabled (true/false), group (group id), keys (use set-key instead).
Easing (set-key / set-ease "ease"): a catalog id (catalog easings) or your own curve {name?, segs: [[c1x, c1y, c2x, c2y, ex, ey], ...]}: 1 to 8 cubic parts from 0,0, each to its end ex, ey; ex rising, the last part ends at 1,1; control x stays inside its part; y -1..2 (above 1 or below 0 overshoots). Example: {"name": "Pop", "segs": [[0.3, 1.6, 0.6, 1.3, 1, 1]]}.
Visual items (main clips, video-layer clips and pictures, text, shapes) also take:
- x, y: move from the item's normal place, as fractions of the frame width (x) and height (y); 0.1 = 10 % right / down. Text: y is NOT a move, see below.
- scale: size factor (1 = normal, 1.3 = 30 % bigger), around the item's centre.
- rotation: degrees, clockwise.
- opacity: ${range('opacity')}.
- crop: {l, t, r, b}: how much to cut from each side, fractions ${range('crop.l')} of the item (l + r and t + b at most 0.95).
- mask: {shape: rect | ellipse | rounded | triangle, x, y, w, h, radius?, rotation?, feather?, invert?}: x, y = centre and w, h = size as fractions of the item's own box BEFORE its move and scale (0.5, 0.5, 1, 1 = the whole item); radius ${range('mask.radius')} of the short side (rounded corners), rotation degrees, feather ${range('mask.feather')} (soft edge), invert true shows the outside.
Main clip: speed (${range('speed')}), volume (0 = silent, 1 = normal = 100 %, up to 9 = 900 %; above 1 the export ends in a safety limiter at -1 dBFS), reverse, transition {type, duration, ...settings} (use set-transition; guide topic "transitions"), effect (use set-effect), filter (use set-filter), detached, blur (${range('blur')}), blurEdge (${range('blurEdge')}, soft edge of the blurred picture), blurEdgeDir ("in" | "both" | "out", which way the soft edge fades; null = "in"), fit ("fit" | "fill" | null).
Video-layer clip or picture (overlay): start, duration (timeline s), in (s into the media), track (video layer id), mode ("full" = the frame, "top" = top half, "card" = a card in the upper part), volume (${range('volume')}, 1 = 100 %), speed, reverse, filter, blur, blurEdge, blurEdgeDir, fit. A placed sequence also takes blend.
Text item (type title): text, style and anim (catalog ids), size (factor of the style's size, ${range('size')}), color ("#RRGGBB"), start, duration, track (text layer id), y = the middle of the text as a fraction of the frame height (0 = top, 0.22 = default), x = sideways move (fraction of the width); font (family name, catalog textFonts and fonts), weight (100..900) or bold (true/false), italic, underline, strike (true/false), align (left | center | right), letterSpacing (-0.1..0.5 of the text size, added to the style's own), lineHeight (0.6..2 times the style's own); null = as the style says.
Shape: kind (rect | ellipse | triangle | rounded), w, h (fractions of the frame width and height), radius (${range('radius')} of the short side; 0.5 = round ends), fill ("#RRGGBB" or null = none), stroke ({color, width: fraction of the frame's short side, 0..0.2} or null), start, duration, track. A shape is centred on the frame and moved by x, y.
Sound: start, duration, in, track (audio layer id), volume (${range('volume')}, 1 = 100 %, 9 = 900 %), fadeIn, fadeOut (s), speed.
Adjustment item: strength (${range('strength')}), filter, grade (use set-adjustment), start, duration, track, blur.`;

/** Numbers that nobody has described yet, by their rows. */
const others = () =>
  Object.entries(ITEM_FIELDS)
    .filter(([name]) => !name.includes('.') && !new RegExp(`\\b${name}\\b`).test(TOLD))
    .map(
      ([name, { label, kinds }]) =>
        `\n- ${name} (${range(name)}): ${label}, of ${kinds.join(', ')}.`,
    )
    .join('');

export const fieldsGuide = () =>
  `${TOLD}${others()}\nTimes are seconds on the timeline unless said otherwise. Frame size: project_get (canvas).`;

/** The same in short for what lies inside a crop and a mask. */
export const CROP_FIELDS = {
  shape: Object.fromEntries(['l', 't', 'r', 'b'].map((side) => [side, range(`crop.${side}`)])),
  of: 'the item, before its move and scale',
};
export const MASK_FIELDS = {
  shapes: MASK_SHAPES,
  fields: {
    shape: 'one of shapes',
    x: "centre, fraction of the item's own box",
    y: 'centre',
    w: `${range('mask.w')} of the box`,
    h: `${range('mask.h')} of the box`,
    radius: range('mask.radius'),
    rotation: 'degrees',
    feather: range('mask.feather'),
    invert: 'true/false',
  },
  of: "the item's own box, before its move and scale",
};
