// Effect Control: a card for each effect that the picked items can have, made of the same rows as
// Controls.
import { ic } from '../../icons/icons.js';
import { cardOf } from '../../stage/model/drawn.js';
import { mountColorPanel } from '../color/color-panel.js';
import { WORDS } from '../cutout/words.js';
import { el } from '../dom.js';
import { fxButtons } from '../effects/fx-menu.js';
import { MASK_DEFAULT, VISUAL } from '../items/item-api.js';
import { mountBlendRow, mountTextFxPanel } from '../items/text-fx-panel.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import {
  EFFECT_KINDS,
  isAtRest,
  removeFx,
  resetFx,
  resetMotion,
  resetWouldChange,
  setFxOff,
  sharedEffects,
  summaryOf,
} from './fx-model.js';
import {
  PLACE,
  blurRows,
  button,
  buttonRow,
  cropRows,
  firstItem,
  maskRows,
  note,
  number,
} from './groups.js';
import { foldCard as card, iconButton } from './fold-card.js';
import { noiseRow } from './noise-row.js';
import { colourSection, filterRows, motionEffectRows, numberRows, vfxRows } from './sections.js';

const CAPTIONS = 'Captions have their own tab. Open the Captions tab to change how they look.';
const NOTHING = 'Pick a clip, picture, text or sound on the timeline to see its effects.';
const NO_EFFECTS = 'This item has no effects to set. Use the Controls tab for its other settings.';
const NO_SHARED =
  'The picked items have no effects in common. Pick fewer items to change their effects.';
const BROKEN = 'The settings of this effect could not be shown.';
const MOTION =
  'Where the picture sits, how big it is, how much it turns and how see-through it is.';

const mounted = (mount) => (env, body) =>
  env.ends.push(mount(body, env.refs, { ...env, title: '' }).destroy);

/** The rows of each card. An effect that is nothing but numbers needs none here. */
const ROWS = {
  crop: cropRows,
  mask: (env, body) => maskRows(env, body, { none: false }),
  cutout: (env, body) => env.cards.cutout(body, env),
  blur: blurRows,
  effect: motionEffectRows,
  transition: (env, body) => env.cards.transition(body, env),
  filter: filterRows,
  grade: (env, body) => colourSection(env, body, 'colour'),
  lut: (env, body) => colourSection(env, body, 'look'),
  vlook: vfxRows('look'),
  vover: vfxRows('overlay'),
  blend: mounted(mountBlendRow),
  textfx: mounted(mountTextFxPanel),
  denoise: noiseRow,
};

/** The card of an effect that is not set: what it is for, and "Add". */
function emptyCard(host, key, add) {
  const { label, hint, tip = '' } = EFFECT_KINDS[key];
  const root = el(`
    <section class="fxc empty"><div><b></b><p class="col-hint"></p></div>
      <button class="btn sm" type="button">Add</button></section>`);
  root.dataset.fx = key;
  root.querySelector('b').textContent = label;
  root.querySelector('p').textContent = hint ?? '';
  const button = root.querySelector('button');
  button.title = tip;
  button.setAttribute('aria-label', `Add ${label.toLowerCase()}`);
  button.addEventListener('click', add);
  host.append(root);
}

function fill(env, body, rows) {
  try {
    rows(env, body);
  } catch (error) {
    console.error(error);
    body.replaceChildren();
    note(body, BROKEN);
  }
}

/** A copy that pops out of a card has these settings from there: says so, and answers whether it is one. */
function noteCard(env, body) {
  const item = firstItem(env);
  const card = item?.cutout?.pop && cardOf(env.S.project, item);
  if (!card) return false;
  note(body, WORDS.followLine);
  button(buttonRow(body), WORDS.goToCard, '', () => env.S.select(card.type, card.item.id));
  return true;
}

function effectCard(env, host, { key, label, on }) {
  const { S, refs, kept } = env;
  const ids = refs.map(({ id }) => id);
  const edit = (name, change) =>
    tryEdit(S, name, (project) => ids.forEach((id) => change(project, id)));
  const isOff = () => !!firstItem(env)?.fxOff?.includes(key);

  const follows = key === 'mask' || EFFECT_KINDS[key].follows;
  const { head, update } = card(host, kept, {
    id: key,
    title: label,
    rows(body) {
      if (!follows || !noteCard(env, body)) fill(env, body, ROWS[key] ?? numberRows(key));
    },
    summary() {
      const has =
        firstItem(env) && sharedEffects(S.project, ids).find((one) => one.key === key)?.has;
      if (isOff()) return 'Off';
      return has && ids.length === 1 ? summaryOf(S.project, ids[0], key) : '';
    },
  });
  head.parentElement.classList.toggle('off', !on);
  const eye = on
    ? `Turn ${label} off. Its settings are kept, and you can turn it on again.`
    : `Turn ${label} back on.`;
  const reset = iconButton('rotate-ccw', `Reset ${label}`, () =>
    edit(`Reset ${label}`, (project, id) => resetFx(project, id, key)),
  );
  const remove = key === 'cutout' ? 'Take remove background off' : `Remove ${label}`;
  head.append(
    iconButton(on ? 'eye' : 'eye-off', eye, () =>
      edit(`Turn ${on ? 'off' : 'on'} ${label}`, (project, id) => setFxOff(project, id, key, on)),
    ),
    reset,
    iconButton('x', remove, () => {
      kept.open.delete(key);
      edit(`Remove ${label}`, (project, id) => removeFx(project, id, key));
      env.rebuild();
    }),
  );
  env.fields.push(() => {
    const item = firstItem(env);
    if (!item) return;
    update();
    const has = sharedEffects(S.project, ids).find((one) => one.key === key)?.has;
    reset.disabled = !has || !ids.some((id) => resetWouldChange(S.project, id, key));
  });
}

function motionCard(env, host) {
  const { S, refs, kept } = env;
  const [{ type, id }] = refs;
  const { head, update } = card(host, kept, {
    id: 'place',
    title: 'Motion',
    rows(body) {
      if (!noteCard(env, body))
        fill(env, body, () => PLACE.forEach((prop) => number(env, body, prop)));
    },
  });
  head.title = MOTION;
  const reset = iconButton('rotate-ccw', 'Reset Motion', () =>
    S.updateItem(type, id, (item) => resetMotion(item, type), { label: 'Reset Motion' }),
  );
  head.append(reset);
  update();
  env.fields.push(() => (reset.disabled = !firstItem(env) || isAtRest(firstItem(env), type)));
}

/** Where the ready-made ones of an effect are chosen. */
const LIBRARIES = { effect: 'effects', transition: 'transitions', filter: 'filters' };

/** Adding an effect gives it a first setting, or opens its card with the tool for it. */
function add(env, host, key) {
  const { S, ctx, refs, kept } = env;
  const { label, begins } = EFFECT_KINDS[key];
  kept.open.add(key);
  if (key === 'cutout') ctx.cutout.turnOn(refs);
  const first = key === 'mask' ? () => ({ mask: { ...MASK_DEFAULT } }) : begins && (() => begins);
  if (first)
    tryEdit(S, `Add ${label}`, (project) => {
      for (const { id } of refs) M.setItemFields(project, id, first());
    });
  if (key === 'crop' || key === 'mask') ctx.handles?.setMode(key, refs[0]?.id);
  if (LIBRARIES[key]) ctx.showPanel(LIBRARIES[key], true);
  env.rebuild();
  host.querySelector(`[data-fx="${key}"]`)?.scrollIntoView({ block: 'nearest' });
}

/** Builds the tab in `host`. */
export function renderFxTab(env, host) {
  // A picked transition is an effect of the clip that it leads into, and the only one that is meant.
  const cut = env.refs[0]?.type === 'transition';
  if (cut) env.refs = [{ type: 'clip', id: env.refs[0].id }];
  const { S, ctx, refs, kept } = env;
  const bar = el('<div class="fxc-bar"></div>');
  const more = el(`<button class="btn sm" type="button">${ic('plus', 14)}Add effect</button>`);
  more.addEventListener('click', () => ctx.showPanel('effects', true));
  const copying = fxButtons(S);
  env.ends.push(copying.destroy);
  bar.append(more, copying.el);
  host.append(bar);

  if (refs.some(({ type }) => type === 'caption')) {
    note(host, CAPTIONS);
    return;
  }
  if (!refs.length) {
    note(host, NOTHING);
    const { body } = card(host, kept, { id: 'whole', title: 'Colour (whole video)' });
    const panel = mountColorPanel(body, 'project', { ctx });
    env.changes.push(panel.refresh);
    env.ends.push(panel.destroy);
    return;
  }
  const ids = refs.map(({ id }) => id);
  const effects = () =>
    sharedEffects(S.project, ids).filter(({ key }) => !cut || key === 'transition');
  env.watch(() => effects().map(({ key, on, has }) => [key, on, has || kept.open.has(key)]));
  const list = effects();
  env.cards.component?.(host, env);
  if (refs.length > 1 && list.length)
    note(
      host,
      `${refs.length} items are picked. These are the effects they all have. A change goes to every one of them.`,
    );
  if (refs.length === 1 && !cut && VISUAL.includes(refs[0].type)) motionCard(env, host);
  if (!list.length) note(host, refs.length > 1 ? NO_SHARED : NO_EFFECTS);
  for (const effect of list) {
    const { key, has } = effect;
    if (has) kept.open.add(key);
    if (has || kept.open.has(key)) effectCard(env, host, effect);
    else emptyCard(host, key, () => add(env, host, key));
  }
}
