// The effects of texts (drop shadow, glow, outline) and how items mix with what lies below them.
import { BLEND_MODES, TEXT_FX } from '../../stage/model/catalog.js';
import { el } from '../dom.js';
import { perChange, rowsOnce, section, switchRow, tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { findItem } from './item-api.js';
import { itemRows } from './item-rows.js';

const SMALL = { step: 0.005, mul: 100, dec: 1, unit: '%' };
const PERCENT = { step: 0.01, mul: 100, unit: '%' };

/** The sliders of each effect, in shares of the text's size. */
const EFFECTS = {
  shadow: {
    label: 'Drop shadow',
    controls: {
      x: { label: 'Distance X', min: -0.5, max: 0.5, ...SMALL },
      y: { label: 'Distance Y', min: -0.5, max: 0.5, ...SMALL },
      blur: { label: 'Blur', min: 0, max: 0.5, ...SMALL },
      opacity: { label: 'Opacity', min: 0, max: 1, ...PERCENT },
    },
  },
  glow: {
    label: 'Glow',
    controls: {
      size: { label: 'Size', min: 0, max: 1, ...PERCENT },
      strength: { label: 'Strength', min: 0, max: 1, ...PERCENT },
    },
  },
  outline: {
    label: 'Outline',
    controls: { width: { label: 'Width', min: 0, max: 0.3, ...SMALL } },
  },
};

let session = null;
/** The session of groups that are not given one. */
export const useTextFxSession = (S) => (session = S);

/** Repaints on every change until the group has left the page, when it was on it. */
function follow(S, root, refresh) {
  let shown = false;
  const end = S.on('change', () => {
    if (shown && !root.isConnected) return end();
    shown ||= root.isConnected;
    return refresh();
  });
  return () => {
    end();
    root.remove();
  };
}

/**
 * The group "Effects" of the texts among `refs` [{type, id}]: {el, refresh(), destroy()}, or null
 * without a text. `rows` are those of the panel; a card that has a heading gives an empty `title`.
 */
export function mountTextFxPanel(
  host,
  refs,
  { S = session, rows = itemRows(S), title = 'Effects' } = {},
) {
  const texts = refs.filter(({ type }) => type === 'title');
  if (!texts.length) return null;
  const updates = [];
  const refresh = () => updates.forEach((update) => update());
  const { root } = section(host, title, {
    rows(body) {
      effectRows(body, texts, S, rows, updates);
      refresh();
    },
  });
  root.setAttribute('data-text-fx-panel', '');
  return { el: root, refresh, destroy: follow(S, root, refresh) };
}

/** The rows of every effect; `updates` takes what repaints them. */
function effectRows(body, texts, S, rows, updates) {
  const find = () => texts.map(({ type, id }) => findItem(S.project, type, id)).filter(Boolean);
  const titles = perChange(S, find);

  const change = (label, patch, opts) =>
    tryEdit(
      S,
      label,
      (project) => {
        for (const title of find()) M.setTextFx(project, title.id, patch(title));
      },
      { src: 'insp', ...opts },
    );

  for (const [key, { label, controls }] of Object.entries(EFFECTS)) {
    const name = label.toLowerCase();
    const having = () => titles().filter((title) => title.fx?.[key]);
    const now = () => having()[0]?.fx[key] ?? {};
    const standard = (member) => TEXT_FX[key][member].def;
    const part = el('<div class="insp-part"></div>');
    part.dataset.fx = key;
    body.append(part);
    const toggle = switchRow(part, {
      label,
      get() {
        const count = having().length;
        return count ? count === titles().length || 'mixed' : false;
      },
      // A text that has the effect already keeps its own.
      on: (on) =>
        change(`Turn ${on ? 'on' : 'off'} ${name}`, (title) => ({
          [key]: on ? (title.fx?.[key] ?? true) : null,
        })),
    });
    const settings = el('<div class="sec-body" hidden></div>');
    part.append(settings);
    const inner = [];
    const fill = rowsOnce(settings, () => inner.push(...controlRows()));
    updates.push(() => {
      toggle.paint();
      settings.hidden = !having().length;
      if (!settings.hidden) fill(true);
      inner.forEach((update) => update());
    });

    const set = (what, member, v, live) =>
      change(what, (title) => (title.fx?.[key] ? { [key]: { [member]: v } } : {}), {
        live: !!live,
        key: `textfx ${texts.map(({ id }) => id).join()} ${key} ${member}`,
      });
    const controlRows = () => [
      ...Object.entries(controls).map(([member, { label: control, ...range }]) => {
        const what = `${name} ${control.toLowerCase()}`;
        const usual = standard(member);
        return rows.number(settings, {
          label: control,
          txLabel: `Change ${what}`,
          usual,
          ...range,
          current: () => now()[member] ?? usual,
          write: (v, live) => set(`Change ${what}`, member, v, live),
          reset: () => set(`Reset ${what}`, member, usual),
        });
      }),
      rows.color(settings, {
        label: 'Colour',
        usual: standard('color'),
        current: () => now().color ?? standard('color'),
        write: (v) => set(`Change ${name} colour`, 'color', v),
        reset: () => set(`Reset ${name} colour`, 'color', standard('color')),
      }),
    ];
  }
}

// --- Blend --------------------------------------------------------------------------------------------

const words = (id) => id[0].toUpperCase() + id.slice(1).replaceAll('-', ' ');

export const BLEND_LABELS = Object.fromEntries(
  BLEND_MODES.map((id) => [id, words(id).replace(/color/i, (one) => `${one[0]}olour`)]),
);

/** Those of the picked items that can mix with what lies below them. */
export const blendRefs = (refs) =>
  refs.filter(({ type }) => ['title', 'shape', 'overlay', 'comp'].includes(type));

/** The row "Blend" of the items among `refs` that can: {el, refresh(), destroy()}, or null. */
export function mountBlendRow(host, refs, { S = session, rows = itemRows(S) } = {}) {
  const blended = blendRefs(refs);
  if (!blended.length) return null;
  const root = el('<div data-blend-row></div>');
  host.append(root);
  const refresh = rows.select(root, {
    label: 'Blend',
    title: 'How it mixes with what is under it.',
    usual: 'normal',
    options: Object.entries(BLEND_LABELS),
    mixed: 'Different modes',
    current() {
      const modes = new Set(
        blended.map(({ type, id }) => findItem(S.project, type, id)?.blend ?? 'normal'),
      );
      return modes.size > 1 ? null : [...modes][0];
    },
    write: (mode) =>
      tryEdit(
        S,
        'Change blend',
        (project) => {
          for (const { type, id } of blended) M.setBlend(project, type, id, mode);
        },
        { src: 'insp' },
      ),
  });
  return { el: root, refresh, destroy: follow(S, root, refresh) };
}
