// The groups of numbers that the inspector shows of an item, made from the rows of item-fields.js.
//
// Each takes `env` and the host that it writes into. `env`: the session `S`, the editor's context `ctx`,
// the picked items `refs` [{type, id}], the panel's `rows`, `fields` (takes functions that repaint),
// `watch(fn)` (what `fn` answers decides which rows there are) and `rebuild()`.
import { fieldOf } from '../../stage/model/item-fields.js';
import { el } from '../dom.js';
import { K, LIST, MASK_DEFAULT, findItem, span } from '../items/item-api.js';
import { kfNumber } from '../keyframes/keyframe-ui.js';
import { section, switchRow } from '../panel-kit.js';
import { M } from '../stage-api.js';

/** The kind of item as the tables of the model name it. */
export const modelType = (type) => (type === 'audio' ? 'sound' : type);

export const firstItem = ({ S, refs: [ref] }) => findItem(S.project, ref.type, ref.id);

/** One change of every picked item: `fn(item, project)`. */
export function changeItems({ S, refs }, label, fn, opts) {
  const [first] = refs;
  const all = (project) => {
    for (const { type, id } of refs) {
      const item = findItem(project, type, id);
      if (item) fn(item, project);
    }
  };
  return S.updateItem(first.type, first.id, (_, project) => all(project), {
    label,
    src: 'insp',
    ...opts,
  });
}

/** The row of one number; `more` overrules what the table says. */
export function number(env, host, prop, more = {}) {
  const { S, refs, fields, rows } = env;
  const { label, usual, min, max, step, mul, dec, unit } = fieldOf(prop, modelType(refs[0].type));
  const range = { label, usual, min, max, step, mul, dec, unit };
  return kfNumber({ S, fields, rows }, host, { refs, prop, ...range, ...more });
}

export function button(host, text, title, run) {
  const one = el('<button class="btn sm ghost" type="button"></button>');
  Object.assign(one, { textContent: text, title });
  one.addEventListener('click', run);
  host.append(one);
  return one;
}

/** Buttons at the end of a group. */
export function buttonRow(host) {
  const row = el('<div class="insp-buttons"></div>');
  host.append(row);
  return row;
}

export function note(host, text) {
  const line = el('<p class="col-hint"></p>');
  line.textContent = text;
  host.append(line);
  return line;
}

/** A section with a heading, in which `write(env, body)` makes the rows. */
export const titled = (title, write) => (env, host) =>
  section(host, title, { rows: (body) => write(env, body) });

// --- Place --------------------------------------------------------------------------------------------

export const PLACE = ['x', 'y', 'scale', 'rotation', 'opacity'];

const SIDES = ['l', 't', 'r', 'b'].map((side) => `crop.${side}`);

const onPicture = ({ ctx, refs }, host, label, mode) => {
  const handles = () => ctx.handles;
  return button(host, label, 'Change it with the mouse on the picture', () =>
    handles()?.setMode(handles().mode === mode ? 'transform' : mode, refs[0]?.id),
  );
};

const dropKeys = (item, props) => {
  for (const prop of props) if (item.keys) delete item.keys[prop];
};

export function cropRows(env, body) {
  for (const prop of SIDES) number(env, body, prop);
  const buttons = buttonRow(body);
  const reset = button(buttons, 'Reset', 'Shows the whole picture again', () =>
    changeItems(env, 'Reset crop', (item) => {
      delete item.crop;
      dropKeys(item, SIDES);
    }),
  );
  onPicture(env, buttons, 'Crop on picture', 'crop');
  env.fields.push(() => {
    const item = firstItem(env);
    reset.disabled = !item || (!item.crop && !SIDES.some((prop) => K.hasKeys(item, prop)));
  });
}

// --- Mask ---------------------------------------------------------------------------------------------

const SHAPES = [
  ['', 'None'],
  ['rect', 'Rectangle'],
  ['ellipse', 'Ellipse'],
  ['rounded', 'Rounded'],
  ['triangle', 'Triangle'],
];
const MASK_NUMBERS = ['x', 'y', 'w', 'h', 'radius', 'feather'].map((name) => `mask.${name}`);

export function maskRows(env, body, { none = true } = {}) {
  const mask = () => firstItem(env)?.mask;
  const shape = () => mask()?.shape ?? '';
  const chips = el('<div class="insp-chips" role="group" aria-label="Shape of the mask"></div>');
  for (const [id, label] of SHAPES.filter(([id]) => id || none)) {
    const chip = el('<button class="chip" type="button"></button>');
    chip.textContent = label;
    chip.dataset.shape = id;
    chip.addEventListener('click', () => {
      changeItems(env, id ? 'Change mask' : 'Remove mask', (item) => {
        if (id) item.mask = { ...MASK_DEFAULT, ...item.mask, shape: id };
        else {
          delete item.mask;
          dropKeys(item, MASK_NUMBERS);
        }
      });
      env.ctx.handles?.setMode(id ? 'mask' : 'transform', env.refs[0]?.id);
    });
    chips.append(chip);
  }
  body.append(chips);
  env.fields.push(() => {
    for (const chip of chips.children)
      chip.setAttribute('aria-pressed', String(chip.dataset.shape === shape()));
  });
  env.watch(shape);
  if (!shape()) return;
  for (const prop of MASK_NUMBERS)
    if (prop !== 'mask.radius' || shape() === 'rounded') number(env, body, prop);
  const invert = switchRow(body, {
    label: 'Invert',
    get: () => !!mask()?.invert,
    on: (on) =>
      changeItems(env, 'Invert mask', (item) => (item.mask = { ...item.mask, invert: on })),
  });
  env.fields.push(invert.paint);
  onPicture(env, buttonRow(body), 'Mask on picture', 'mask');
}

// --- Blur ---------------------------------------------------------------------------------------------

const EDGE_DIRS = [
  ['in', 'Inside the edge'],
  ['both', 'Both sides'],
  ['out', 'Outside the edge'],
];

export function blurRows(env, body) {
  const { rows, refs, fields } = env;
  number(env, body, 'blur');
  if (refs.some(({ type }) => type === 'adjust')) return;
  number(env, body, 'blurEdge', {
    title: 'How softly the blurred picture ends.',
    put: (project, item, v) => M.setBlurEdge(project, item.id, v),
  });
  const soft = () => firstItem(env)?.blurEdge > 0;
  env.watch(soft);
  if (!soft()) return;
  fields.push(
    rows.select(body, {
      label: 'Fade',
      title: 'Where the soft edge lies',
      options: EDGE_DIRS,
      usual: 'in',
      current: () => firstItem(env)?.blurEdgeDir ?? 'in',
      write: (dir) =>
        changeItems(env, 'Change soft edge', (item, project) =>
          M.setBlurEdgeDir(project, item.id, dir),
        ),
    }),
  );
}

// --- Sound and shape ----------------------------------------------------------------------------------

export const volume = (env, body, more) =>
  number(env, body, 'volume', {
    mark: 1,
    curve: { toPos: K.volumeToSlider, fromPos: K.sliderToVolume },
    ...more,
  });

const FILL = '#2468D8';
const LINE = '#FFFFFF';

export function shapeRows(env, body) {
  const { S, rows, fields } = env;
  const item = () => firstItem(env) ?? {};
  const { width, height } = S.project.canvas;
  const key = `insp:${env.refs[0].id}`;
  fields.push(
    rows.color(body, {
      label: 'Fill',
      usual: FILL,
      current: () => item().fill ?? FILL,
      write: (fill) =>
        changeItems(env, 'Change fill', (one) => (one.fill = fill), { key: `${key}:fill` }),
    }),
    rows.color(body, {
      label: 'Outline',
      usual: LINE,
      current: () => item().stroke?.color ?? LINE,
      write: (color) =>
        changeItems(
          env,
          'Change outline',
          (one) => (one.stroke = { width: 0.005, ...one.stroke, color }),
          { key: `${key}:outline` },
        ),
    }),
  );
  const write = (v, live) =>
    changeItems(
      env,
      'Change outline width',
      (one) => (one.stroke = v ? { color: LINE, ...one.stroke, width: v } : null),
      { live: !!live, key: `${key}:stroke` },
    );
  fields.push(
    rows.number(body, {
      label: 'Outline width',
      min: 0,
      max: 0.05,
      step: 0.001,
      usual: 0,
      write,
      mul: Math.min(width, height),
      unit: ' px',
      current: () => item().stroke?.width ?? 0,
    }),
  );
  env.watch(() => item().kind);
  if (item().kind === 'rounded') number(env, body, 'radius');
  for (const prop of ['w', 'h']) number(env, body, prop, { usual: undefined });
}

// --- Time ---------------------------------------------------------------------------------------------

const place = (env, prop) => ({
  slider: false,
  usual: undefined,
  max: Math.max(3600, env.S.duration),
  put: (project, item, v) => M.setItemFields(project, item.id, { [prop]: v }),
});

export function timeRows(env, body) {
  const { S, refs, fields } = env;
  const [{ type, id }] = refs;
  number(env, body, 'start', place(env, 'start'));
  number(env, body, 'duration', place(env, 'duration'));
  const item = firstItem(env);
  const file = LIST[type] && S.media(item.media);
  if (file?.kind !== 'image' && file?.duration > 0)
    number(env, body, 'in', {
      ...place(env, 'in'),
      max: Math.max(0, file.duration - 0.1),
    });
  const here = button(buttonRow(body), 'Move start to playhead', 'Lets it begin now', () =>
    S.updateItem(
      type,
      id,
      (one, project) =>
        M.setItemFields(project, one.id, { start: Math.round(S.time * 1000) / 1000 }),
      { label: 'Change start', src: 'insp' },
    ),
  );
  fields.push(() => {
    const now = findItem(S.project, type, id);
    here.disabled = !now || Math.abs(span(S, type, now).start - S.time) < 0.001;
  });
}
