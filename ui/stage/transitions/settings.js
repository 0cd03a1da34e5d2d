// What a transition kind lets people set: one record a setting, which Controls, checks and the
// guide for assistants all read. `mul`, `dec` and `unit` say how a number is shown.

export const DIRS4 = ['left', 'right', 'up', 'down'];
export const DIRS_DIAGONAL = ['up-left', 'up-right', 'down-left', 'down-right'];

export const DIR_LABELS = {
  left: 'Left',
  right: 'Right',
  up: 'Up',
  down: 'Down',
  in: 'In',
  out: 'Out',
  cw: 'Clockwise',
  ccw: 'Anticlockwise',
  'up-left': 'Up and left',
  'up-right': 'Up and right',
  'down-left': 'Down and left',
  'down-right': 'Down and right',

  horizontal: 'Sideways',
  vertical: 'Up and down',
  center: 'From the middle',
  all: 'All over',
};

const PERCENT = { mul: 100, dec: 0, unit: '%' };

export const P_CHOICE = (key, label, options, def, more) => ({
  key,
  label,
  kind: 'choice',
  options,
  def,
  ...more,
});
export const P_NUM = (key, label, min, max, step, def, more) => ({
  key,
  label,
  kind: 'num',
  min,
  max,
  step,
  def,
  ...more,
});
export const P_COLOR = (key, label, def, more) => ({ key, label, kind: 'color', def, ...more });
export const P_TOGGLE = (key, label, def, more) => ({ key, label, kind: 'toggle', def, ...more });

export const P_DIR = (dirs, def, more) => {
  const options = dirs.map((id) => [id, DIR_LABELS[id]]);
  return P_CHOICE('dir', 'Direction', options, def, { hint: 'Which way it moves.', ...more });
};

/** Its standard is null: the kind's own easing, which `shown` names. */
export const P_EASE = (shown, more) => ({
  key: 'ease',
  label: 'Easing',
  kind: 'ease',
  def: null,
  shown,
  hint: 'How the speed changes on the way.',
  ...more,
});
export const P_AMOUNT = (more) =>
  P_NUM('amount', 'Strength', 0, 2, 0.05, 1, {
    ...PERCENT,
    hint: 'How strong the movement is.',
    ...more,
  });
export const P_BLUR = (def, more) =>
  P_NUM('blur', 'Motion blur', 0, 2, 0.05, def, {
    ...PERCENT,
    hint: 'How much the picture blurs while it moves.',
    ...more,
  });
export const P_SOFT = (def, more) =>
  P_NUM('softness', 'Soft edge', 0, 1, 0.01, def, {
    ...PERCENT,
    hint: 'How soft the edge is.',
    ...more,
  });
export const P_SEED = P_NUM('seed', 'Variation', 0, 999, 1, 1, {
  hint: 'Another number gives another random look.',
});

/** Where in the transition the clips change. */
export const CUT = (def, more) =>
  P_NUM('cut', 'Cut point', 0.1, 0.9, 0.01, def, {
    ...PERCENT,
    hint: 'Where in the transition the clips change.',
    ...more,
  });
export const HOLD = (max, def, hint) =>
  P_NUM('hold', 'Hold', 0, max, 0.01, def, { unit: ' s', dec: 2, hint });

/** The blur of the camera moves, which follows the move itself. */
export const P_CAMERA_BLUR = P_BLUR(1, {
  max: 1.5,
  hint: "How long the camera's shutter stays open: the blur follows the move.",
});

/** A number from 0 (or `min`) to `max`, shown as a percentage. */
export const P_PERCENT = (key, label, min, max, step, def, hint) =>
  P_NUM(key, label, min, max, step, def, { ...PERCENT, hint });
