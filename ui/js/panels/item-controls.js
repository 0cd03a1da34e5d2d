// What the Controls panel changes of one picked item beside its colour: words, place, sound, motion and
// the transition before it.
import { PRESETS as MOTIONS, motionOf, presetDefaults } from '../../stage/motion.js';
import { changeTransition, cutPlace } from '../../stage/transition-sound.js';
import {
  PRESETS as TRANSITIONS,
  cleanTransition,
  presetIdOf,
  switchTransition,
  transitionDef,
} from '../../stage/transitions.js';
import { editableText, groupById, setCaptionText } from '../captions/caption-edit.js';
import { el } from '../dom.js';
import { K, VISUAL, findItem, localTime, val, write } from '../items/item-api.js';
import { itemRows } from '../items/item-rows.js';
import { section, tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const PERCENT = { step: 0.01, mul: 100, unit: '%' };
const SHIFT = { min: -1, max: 1, step: 0.005, mul: 100, dec: 1, unit: '%', usual: 0 };
const NO_MOTION = ['clip', 'audio', 'adjust'];
const SIDES = [
  ['in', 'Comes in'],
  ['out', 'Goes out'],
  ['loop', 'All the time'],
];

/** Adds the sections of `ref` {type, id} to `root`; answers their update functions. */
export function itemSections(S, { type, id }, root) {
  const rows = itemRows(S);
  const updates = [];
  // A panel may be told of a change that took its item away before it is built anew.
  let last = {};
  const item = () => (last = findItem(S.project, type, id) ?? last);
  const part = (title) => section(root, title).body;

  function change(label, fn, { live = false, key = label } = {}) {
    const opts = { label: `Change ${label}`, live, src: 'insp', key: `insp:${id}:${key}` };
    S.updateItem(type, id, fn, opts);
  }
  function field(host, key, { label, usual, ...range }) {
    const set = (v, live) =>
      change(label.toLowerCase(), (it) => (it[key] = v), { live: !!live, key });
    const current = () => item()[key] ?? usual;
    updates.push(rows.number(host, { label, usual, current, write: set, ...range }));
  }
  /** A value that may have keyframes; without any it holds for the whole item. */
  function moving(host, prop, { label, ...range }) {
    const at = () => localTime(S, type, item());
    const set = (v, live) =>
      change(label.toLowerCase(), (it) => write(it, prop, v, at(), S.project.canvas.fps), {
        live: !!live,
        key: prop,
      });
    const current = () => val(item(), prop, at());
    updates.push(rows.number(host, { label, current, write: set, ...range }));
  }

  function words() {
    const host = part('Words');
    const area = el(
      '<textarea class="input" rows="3" aria-label="Words" spellcheck="false"></textarea>',
    );
    area.addEventListener('input', () => {
      const text = area.value.toWellFormed();
      const opts = { label: 'Edit text', src: 'insp', key: `insp:${id}:text` };
      S.updateItem(type, id, (it) => (it.text = text), opts);
    });
    updates.push(() => {
      if (area.value !== item().text) area.value = item().text;
    });
    host.append(area);
    updates.push(
      rows.select(host, {
        label: 'Style',
        options: M.TITLE_STYLES.map((style) => [style.id, style.label]),
        current: () => M.titleStyleOf(item().style).id,
        write: (style) =>
          change('text style', (it) => {
            it.style = style;
            it.color = M.titleStyleOf(style).color ?? it.color;
          }),
      }),
    );
    field(host, 'size', { label: 'Text size', min: 0.4, max: 2.5, usual: 1, ...PERCENT });
    updates.push(
      rows.color(host, {
        label: 'Colour',
        current: () => item().color,
        write: (color) => change('text colour', (it) => (it.color = color)),
      }),
    );
  }

  function place() {
    const host = part('Transform');
    const down = type === 'title' ? { ...SHIFT, min: 0.05, max: 0.95, usual: 0.22 } : SHIFT;
    moving(host, 'x', { label: 'Position X', ...SHIFT });
    moving(host, 'y', { label: 'Position Y', ...down });
    moving(host, 'scale', { label: 'Scale', min: 0.05, max: 4, usual: 1, ...PERCENT });
    moving(host, 'rotation', { label: 'Rotation', min: -360, max: 360, unit: '°', usual: 0 });
    moving(host, 'opacity', { label: 'Opacity', min: 0, max: 1, usual: 1, ...PERCENT });
  }

  function sound() {
    const host = part('Sound');
    moving(host, 'volume', {
      ...{ label: 'Volume', min: 0, max: K.VOLUME_MAX, usual: type === 'overlay' ? 0 : 1 },
      ...{ ...PERCENT, mark: 1, curve: { toPos: K.volumeToSlider, fromPos: K.sliderToVolume } },
    });
    if (type !== 'audio') return;
    const max = Math.max(0.1, Math.min(10, item().duration));
    const fade = { min: 0, max, step: 0.1, dec: 1, unit: ' s', usual: 0 };
    field(host, 'fadeIn', { label: 'Fade in', ...fade });
    field(host, 'fadeOut', { label: 'Fade out', ...fade });
  }

  function motion() {
    const host = part('Motion');
    for (const [side, label] of SIDES) {
      const list = MOTIONS.filter(
        (preset) => preset.sides.includes(side) && (type === 'title' || !preset.text),
      );
      const set = (preset) =>
        tryEdit(
          S,
          'Change motion',
          (project) =>
            M.setMotion(
              project,
              [{ type, id }],
              side,
              preset ? presetDefaults(preset, side) : null,
            ),
          { src: 'insp' },
        );
      updates.push(
        rows.select(host, {
          label,
          options: [['', 'None'], ...list.map((preset) => [preset.id, preset.label])],
          current: () => motionOf(item())?.[side]?.id ?? '',
          write: set,
        }),
      );
    }
  }

  if (type === 'title') words();
  if (type === 'shape')
    updates.push(
      rows.color(part('Shape'), {
        label: 'Fill',
        current: () => item().fill ?? '#FFFFFF',
        write: (color) => change('fill', (it) => (it.fill = color)),
      }),
    );
  if (VISUAL.includes(type)) place();
  if (hasSound(S, type, item())) sound();
  if (!NO_MOTION.includes(type)) motion();
  if (type === 'clip') updates.push(...transitionSection(S, id, root));
  updates.forEach((update) => update());
  return updates;
}

/** The words of one caption; how captions look is set for all of them. */
export function captionSection(S, id, root) {
  const host = section(root, 'Words').body;
  const area = el(
    '<textarea class="input" rows="3" aria-label="Words" spellcheck="false"></textarea>',
  );
  host.append(area);
  area.addEventListener('input', () => {
    const group = groupById(S, id);
    if (group) setCaptionText(S, group, area.value.toWellFormed());
  });
  const update = () => {
    const group = groupById(S, id);
    if (group && document.activeElement !== area) area.value = editableText(S, group);
  };
  update();
  return [update];
}

function hasSound(S, type, item) {
  if (type === 'audio') return true;
  if (type !== 'clip' && type !== 'overlay') return false;
  const media = S.media(item.media);
  return !!item.nest || (media?.kind === 'video' && media.hasAudio !== false);
}

/** The transition into the main clip `id`; nothing where no clip stands right before it. */
export function transitionSection(S, id, root) {
  if (!cutPlace(M, S.project, id)) return [];
  const rows = itemRows(S);
  const host = section(root, 'Transition').body;
  const now = () => cleanTransition(findItem(S.project, 'clip', id)?.transition);
  const change = (label, fn, sound, opts) =>
    tryEdit(
      S,
      label,
      (project) => changeTransition(M, project, M.openItem(project, id).item, fn, sound),
      { src: 'insp', ...opts },
    );
  const kind = rows.select(host, {
    label: 'Transition',
    options: TRANSITIONS.map((preset) => [preset.id, preset.label]),
    current: () => presetIdOf(now()),
    write: (preset) =>
      change(
        preset === 'none' ? 'Remove transition' : 'Change transition',
        (clip) => (clip.transition = switchTransition(clip.transition, preset)),
        'swap',
      ),
  });
  const length = el('<div></div>');
  host.append(length);
  let shown = null;
  let update = () => {};
  const lengthRow = () => {
    const type = now()?.type ?? null;
    if (type !== shown) {
      shown = type;
      length.replaceChildren();
      update = () => {};
      const def = type && transitionDef(type);
      if (def)
        update = rows.number(length, {
          ...{ label: 'Duration', min: def.min, max: def.max, usual: def.duration },
          ...{ step: 0.01, dec: 2, unit: ' s', current: () => now()?.duration ?? def.duration },
          write: (duration, live) =>
            change(
              'Change transition length',
              (clip) => (clip.transition = cleanTransition({ ...clip.transition, duration })),
              'keep',
              { live: !!live, key: `insp:${id}:transition` },
            ),
        });
    }
    update();
  };
  lengthRow();
  return [kind, lengthRow];
}
