// Prints the ids that assistants may use, and what the fields of items can be:
// {"ok": true, "catalogue": {list: entries}, "fields": {itemFields, crop, mask}}.
import { EASINGS } from './keyframes.js';
import * as M from './model.js';
import { CROP_FIELDS, fieldsGuide, MASK_FIELDS } from './ops/fields-guide.js';

const only = (list, ...keys) =>
  list.map((entry) => Object.fromEntries(keys.map((key) => [key, entry[key]])));

const catalogue = {
  captionStyles: M.CAPTION_STYLES,
  transitions: M.TRANSITIONS,
  effects: M.EFFECTS,
  titleStyles: M.TITLE_STYLES,
  titleAnims: M.TITLE_ANIMS,
  builtinFonts: M.BUILTIN_FONTS,
  textFonts: M.TITLE_BUILTIN_FONTS.map((font) => font.family),
  filters: only(M.FILTERS, 'id', 'name', 'group'),
  filterGroups: M.FILTER_GROUPS,
  labelColors: M.LABEL_COLORS,
  shapeKinds: M.SHAPE_KINDS,
  maskShapes: M.MASK_SHAPES,
  blendModes: M.BLEND_MODES,
  gradeFields: M.GRADE_FIELDS.map((field) => field.key),
  gradeTints: M.GRADE_TINTS.map((tint) => tint.key),
  speed: { min: M.SPEED_MIN, max: M.SPEED_MAX },
  easings: only(EASINGS, 'id', 'name'),
};

const fields = { itemFields: fieldsGuide(), crop: CROP_FIELDS, mask: MASK_FIELDS };

process.stdout.write(`${JSON.stringify({ ok: true, catalogue, fields })}\n`);
