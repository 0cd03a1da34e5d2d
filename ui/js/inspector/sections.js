// What the inspector shows of an item besides its plain numbers: words, colour, effects, speed, sound.
// Every section takes `env` (see groups.js) and the host that it writes into.
import { filterDef } from '../../stage/filters.js';
import { EFFECT_KINDS } from '../../stage/model/effect-kinds.js';
import { itemEffects } from '../../stage/model/effects-off.js';
import { ITEM_FIELDS, SPARE_FIELDS } from '../../stage/model/item-fields.js';
import { speedOf } from '../adv.js';
import { mountColorPanel } from '../color/color-panel.js';
import { filterTarget, setFilterOn } from '../color/filter-ops.js';
import { colourTargets } from '../color/look-ops.js';
import { el, putText, putWords } from '../dom.js';
import { vfxGroup } from '../effects/vfx-ui.js';
import { secs } from '../format.js';
import { fitRefs, mountFitRow, mountSequenceFit } from '../items/fit-row.js';
import { K, findItem, span } from '../items/item-api.js';
import { mountBlendRow, mountTextFxPanel } from '../items/text-fx-panel.js';
import { effectObject } from '../ops.js';
import { perChange, section, tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { openSpeed } from '../timeline/speed.js';
import { toast } from '../ui.js';
import {
  PLACE,
  blurRows,
  button,
  buttonRow,
  changeItems,
  cropRows,
  firstItem,
  maskRows,
  note,
  number,
  titled,
  volume,
} from './groups.js';
import { noiseRow } from './noise-row.js';

const PERCENT = { step: 0.01, mul: 100, unit: '%' };

/** The effects that the first picked item can have, by key. */
export function effectsOf(env) {
  const read = () => itemEffects(env.S.project, firstItem(env)).map((one) => [one.key, one]);
  env.effects ??= perChange(env.S, () => new Map(read()));
  return env.effects();
}

const mediaOf = (env) => env.S.media(firstItem(env)?.media);

// --- Place --------------------------------------------------------------------------------------------

/** Position, size and turn, with how the picture fits and mixes. */
export function placeRows(env, body) {
  const { S, refs, rows, ends } = env;
  for (const prop of PLACE) number(env, body, prop);
  if (firstItem(env).nest) mountSequenceFit(body, refs[0], { S });
  else if (fitRefs(S, refs).length) mountFitRow(body, refs, { S });
  const blend = mountBlendRow(body, refs, { S, rows });
  if (blend) ends.push(blend.destroy);
}

// --- Effects ------------------------------------------------------------------------------------------

/** A section for an effect, when the item can have it; open when it has. */
const effectSection = (key, title, write) => (env, host) => {
  const effect = () => effectsOf(env).get(key);
  env.watch(() => !!effect());
  const now = effect();
  if (now) section(host, title, { folded: !now.has, rows: (body) => write(env, body) });
};

/** The rows of an effect that is nothing but numbers. */
export const numberRows = (key) => (env, body) => {
  for (const prop of SPARE_FIELDS) if (ITEM_FIELDS[prop].effect === key) number(env, body, prop);
};

export const numberSections = Object.entries(EFFECT_KINDS)
  .filter(([, { members }]) => !members)
  .map(([key, { label }]) => effectSection(key, label, numberRows(key)));
export const cropSection = effectSection('crop', 'Crop', cropRows);
export const maskSection = effectSection('mask', 'Mask', maskRows);
export const blurSection = effectSection('blur', 'Blur', blurRows);

const AMOUNT = { label: 'Strength', min: 0, max: 1, ...PERCENT };

export function motionEffectRows(env, body) {
  const { rows, fields } = env;
  const effect = () => M.clipEffect(firstItem(env) ?? {});
  fields.push(
    rows.select(body, {
      label: 'Effect',
      title: 'Zooms or moves the picture all the time.',
      usual: 'none',
      options: M.EFFECTS.map(({ id, label }) => [id, label]),
      current: () => effect()?.type ?? 'none',
      write: (id) => changeItems(env, 'Change effect', (item) => (item.effect = effectObject(id))),
    }),
  );
  const type = () => effect()?.type ?? '';
  env.watch(type);
  if (!type()) return;
  const usual = M.EFFECTS.find(({ id }) => id === type()).amount;
  fields.push(
    rows.number(body, {
      ...AMOUNT,
      usual,
      txLabel: 'Change effect strength',
      current: () => effect()?.amount ?? usual,
      write: (amount, live) =>
        changeItems(
          env,
          'Change effect strength',
          (item) => (item.effect = { ...effect(), amount }),
          { live: !!live, key: `insp:${env.refs[0].id}:effect` },
        ),
    }),
  );
}
export const motionEffectSection = effectSection('effect', 'Motion effect', motionEffectRows);

export function filterRows(env, body) {
  const { S, ctx, rows, fields, refs } = env;
  const [{ type, id }] = refs;
  const target = () => filterTarget(S);
  const own = () => {
    const filter = target().own;
    return filter && filter.id !== 'none' ? filter : null;
  };
  const line = note(body, '');
  fields.push(() => {
    const { inherited } = target();
    const name = filterDef((own() ?? inherited)?.id)?.name;
    const where = inherited ? ', on the whole video' : '';
    putText(line, name ? name + where : 'No filter. Pick one in the Filters tab.');
  });
  env.watch(() => !!own());
  if (own())
    fields.push(
      rows.number(body, {
        label: 'Strength',
        min: 0,
        max: 1,
        usual: 1,
        ...PERCENT,
        txLabel: 'Change filter strength',
        current: () => own()?.strength ?? 1,
        write(strength, live) {
          const opts = { live: !!live, key: `filter-strength:${type}${id}` };
          const change = (item) => (item.filter = { ...item.filter, strength });
          setFilterOn(S, type, id, change, 'Change filter strength', opts);
        },
      }),
    );
  button(buttonRow(body), own() ? 'Change…' : 'Choose…', 'Opens the Filters tab', () =>
    ctx.showPanel('filters', true),
  );
}
export const filterSection = effectSection('filter', 'Filter', filterRows);

export const vfxRows = (kind) => (env, body) =>
  env.fields.push(vfxGroup(body, env.refs[0], kind, env.rows, env.refs[0].type, env.S));
const lookSection = effectSection('vlook', 'Look', vfxRows('look'));
const overlaySection = effectSection('vover', 'Overlay', vfxRows('overlay'));

export function looksSection(env, host) {
  lookSection(env, host);
  overlaySection(env, host);
}

/** The colour panel of the picked items; `parts` as in color-panel.js. */
export function colourSection(env, host, parts) {
  const targets = colourTargets(env.S, env.refs);
  if (!targets.length) return;
  const panel = mountColorPanel(host, targets, { ctx: env.ctx, parts });
  env.changes.push(panel.refresh);
  env.ends.push(panel.destroy);
}

export function textFxSection(env, host) {
  const { S, refs, rows, ends } = env;
  const panel = mountTextFxPanel(host, refs, { S, rows });
  if (panel) ends.push(panel.destroy);
}

// --- Words --------------------------------------------------------------------------------------------

export const wordsSection = titled('Words', (env, body) => {
  const { S, refs, fields } = env;
  const [{ type, id }] = refs;
  const area = el(
    '<textarea class="input" rows="3" aria-label="Words" spellcheck="false"></textarea>',
  );
  area.addEventListener('input', () => {
    const text = area.value.toWellFormed();
    const opts = { label: 'Edit text', src: 'insp', key: `insp:${id}:text` };
    S.updateItem(type, id, (item) => (item.text = text), opts);
  });
  fields.push(() => putWords(area, findItem(S.project, type, id)?.text ?? ''));
  body.append(area);
});

/** The ready-made look of a text: choosing another one also takes its colour. */
export const textLookSection = titled('Look', (env, body) => {
  env.fields.push(
    env.rows.select(body, {
      label: 'Style',
      options: M.TITLE_STYLES.map((style) => [style.id, style.label]),
      current: () => M.titleStyleOf(firstItem(env)?.style).id,
      write: (style) =>
        changeItems(env, 'Change text style', (item) => M.setTitleStyle(item, style)),
    }),
  );
});

export function textColourRows(env, body) {
  number(env, body, 'size');
  const usual = M.titleStyleOf(firstItem(env).style).color ?? '#FFFFFF';
  env.watch(() => firstItem(env)?.style);
  env.fields.push(
    env.rows.color(body, {
      label: 'Colour',
      usual,
      current: () => firstItem(env)?.color ?? usual,
      write: (color) =>
        changeItems(env, 'Change text colour', (item) => (item.color = color), {
          key: `insp:${env.refs[0].id}:color`,
        }),
    }),
  );
}

// --- Speed and sound ----------------------------------------------------------------------------------

export function speedRows(env, body) {
  const { S, refs, fields } = env;
  const [{ type, id }] = refs;
  const item = firstItem(env);
  if (item.nest) {
    note(body, 'A sequence plays at its own speed.');
    return;
  }
  const row = el(`
    <div class="insp-read"><span>Speed</span><b></b>
      <button class="btn sm" type="button">Change…</button></div>`);
  const change = row.querySelector('button');
  change.addEventListener('click', () => {
    const { left, bottom } = change.getBoundingClientRect();
    openSpeed(S, [{ type, id, item: findItem(S.project, type, id) }], { x: left, y: bottom + 4 });
  });
  body.append(row);
  const length = el('<div class="insp-read"><span>Length</span><b></b></div>');
  if (type === 'clip') body.append(length);
  fields.push(() => {
    const now = findItem(S.project, type, id);
    if (!now) return;
    const back = now.reverse ? ' · backwards' : '';
    putText(row.querySelector('b'), `${speedOf(now).toFixed(2)}×${back}`);
    putText(length.querySelector('b'), secs(span(S, type, now).dur, 2));
  });
}

/** Whether an item plays a file that has sound. */
export function isHeard(env) {
  const item = firstItem(env);
  const media = mediaOf(env);
  return (
    !!item?.nest ||
    media?.kind === 'audio' ||
    (!!media && media.hasAudio !== false && media.kind === 'video')
  );
}

export function soundRows(env, body) {
  const item = firstItem(env);
  env.watch(() => [isHeard(env), !!firstItem(env)?.detached]);
  if (mediaOf(env)?.kind === 'image') note(body, 'Pictures have no sound.');
  else if (!isHeard(env)) note(body, 'This video has no sound.');
  else if (item.detached) note(body, 'Its sound is an item of its own on the timeline.');
  else {
    volume(env, body);
    noiseRow(env, body);
  }
}

// --- For all clips --------------------------------------------------------------------------------------

/**
 * Gives every main clip the picked one's settings. Keyframes go along: a plain value under the keyframes
 * of another clip would never be seen.
 */
export function applyToClips(env, label, props, done) {
  const { S, refs } = env;
  const changed = tryEdit(
    S,
    label,
    (project) => {
      const source = findItem(project, 'clip', refs[0].id);
      for (const { id } of project.clips.filter((clip) => clip !== source)) {
        const { item } = M.openItem(project, id);
        for (const prop of props) {
          if (source[prop] === undefined) delete item[prop];
          else item[prop] = structuredClone(source[prop]);
          const keys = source.keys?.[prop];
          if (keys) item.keys = { ...item.keys, [prop]: structuredClone(keys) };
          else if (item.keys) delete item.keys[prop];
        }
        K.cutKeys(item, K.itemLength(item));
      }
    },
    { src: 'insp' },
  );
  if (changed) toast(`${done} You can undo it.`, { timeout: 2800 });
}
