// How all captions of the film look: the Captions tab beside Controls.
import { ic } from '../../icons/icons.js';
import { captionStyleOf } from '../../stage/model/captions-styles.js';
import { el } from '../dom.js';
import { fontPickerRow } from '../fonts/fontpicker.js';
import { isSame, itemRows } from '../items/item-rows.js';
import { section, switchRow, tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const PERCENT = { step: 0.01, mul: 100, unit: '%' };
const FOLLOW = ['', 'Follow the style'];
const MODES = [
  { id: 'caption', label: 'One line' },
  { id: 'stack', label: 'Stacked' },
  { id: 'mixed', label: 'Mixed' },
];
const FONT_ROLES = [
  ['sans', 'Sans font'],
  ['serif', 'Serif font'],
];
const FILLED = 0.9; // of the width
const names = (list) => [FOLLOW, ...list.map(({ id, label }) => [id, label])];

/** How the words come and go; while that follows the style, a sentence says so. */
function motionRows(host, { rows, now, own, change }) {
  const follows = switchRow(host, {
    label: 'Follow the style',
    get: () => !own().motion,
    on: (on) =>
      change('Change caption motion', 'motion', (captions) => {
        captions.motion = on ? null : structuredClone(now().motion);
      }),
  });
  const box = el('<div class="caps-motion"></div>');
  host.append(box);
  let updates = [];
  let drawn = null;

  const stepOf = (side) => (side === 'in' ? 'Change motion in' : 'Change motion out');
  const put = (side, key, value, live) =>
    change(
      key === 'fx' ? 'Change motion effects' : stepOf(side),
      `motion-${side}-${key}`,
      (captions) => {
        const motion = structuredClone(captions.motion ?? now().motion);
        motion[side][key] = value;
        captions.motion = motion;
      },
      !!live,
    );
  const of = (side) => now().motion[side];
  const list = (side, key, label, entries) =>
    rows.select(box, {
      label,
      options: entries.map((entry) => [entry.id, entry.label]),
      current: () => of(side)[key],
      write: (id) => put(side, key, id),
    });
  const seconds = (side, max) =>
    rows.number(box, {
      label: 'Duration',
      txLabel: stepOf(side),
      min: 0.05,
      max,
      step: 0.01,
      unit: 's',
      current: () => of(side).duration,
      write: (v, live) => put(side, 'duration', v, live),
    });
  const on = (side, key, label) =>
    switchRow(box, { label, get: () => !!of(side)[key], on: (v) => put(side, key, v) }).paint;

  function effects() {
    const row = el('<div class="flt-chips" role="group" aria-label="Effects"></div>');
    const paint = () => {
      for (const chip of row.children)
        chip.setAttribute('aria-pressed', String(of('in').fx.includes(chip.dataset.fx)));
    };
    for (const { id, label } of M.CAPTION_MOTIONS.fx) {
      const chip = el(`<button class="chip" type="button" data-fx="${id}">${label}</button>`);
      chip.addEventListener('click', () => {
        const chosen = new Set(of('in').fx);
        if (!chosen.delete(id)) chosen.add(id);
        const order = M.CAPTION_MOTIONS.fx.map((fx) => fx.id);
        put(
          'in',
          'fx',
          order.filter((fx) => chosen.has(fx)),
        );
      });
      row.append(chip);
    }
    box.append(row);
    return paint;
  }

  function draw() {
    drawn = !!own().motion;
    box.replaceChildren();
    if (!drawn) {
      box.append(el('<p class="col-hint">The style decides how the words come in and go out.</p>'));
      updates = [];
      return;
    }
    const { inTypes, outTypes, by, eases } = M.CAPTION_MOTIONS;
    box.append(el('<h4>Coming in</h4>'));
    updates = [
      list('in', 'type', 'Style', inTypes),
      list('in', 'by', 'Animate', by),
      on('in', 'followSpeech', 'Follow the speech'),
      seconds('in', 1.5),
      rows.number(box, {
        label: 'Distance',
        txLabel: stepOf('in'),
        min: 0,
        max: 1.5,
        step: 0.05,
        mul: 100,
        unit: '%',
        current: () => of('in').distance,
        write: (v, live) => put('in', 'distance', v, live),
      }),
      list('in', 'ease', 'Easing', eases),
      on('in', 'fade', 'Fade in'),
      effects(),
    ];
    box.append(el('<h4>Going out</h4>'));
    updates.push(
      list('out', 'type', 'Style', outTypes),
      seconds('out', 1),
      on('out', 'fade', 'Fade out'),
    );
  }
  return () => {
    follows.paint();
    if (drawn !== !!own().motion) draw();
    updates.forEach((update) => update());
  };
}

/**
 * Adds the settings to `root`; answers their update functions. `addStyle(host, S)` adds the choice of the
 * style, or what tells it, and may answer an update function.
 */
export function captionSettings(S, root, addStyle) {
  const rows = itemRows(S);
  const back = itemRows(S, { resets: true }); // rows with a button for the usual value
  const updates = [];
  const now = () => M.captionSettings(S.project);
  const own = () => S.project.captions ?? {};
  const change = (label, key, fn, live = false) =>
    tryEdit(S, label, (project) => fn((project.captions ??= M.captionDefaults())), {
      live,
      src: 'capset',
      key: `cap:${key}`,
    });

  function number(host, key, { label, edit, kind = rows, ...range }) {
    const write = (v, live) => change(edit, key, (captions) => (captions[key] = v), !!live);
    const current = () => now()[key] ?? range.usual;
    const row = kind.number(host, { label, txLabel: edit, current, write, ...range });
    updates.push(row);
    return row;
  }
  function choice(host, key, { label, edit, options, read = (v) => v ?? '' }) {
    const write = (v) => {
      const value = { '': null, true: true, false: false }[v];
      change(edit, key, (captions) => (captions[key] = value === undefined ? v : value));
    };
    updates.push(rows.select(host, { label, options, current: () => read(own()[key]), write }));
  }
  function color(host, key, label) {
    const write = (v) => change('Change caption colour', key, (captions) => (captions[key] = v));
    updates.push(rows.color(host, { label, current: () => now()[key], write }));
    const follow = el(`<button class="irow-reset" type="button">${ic('rotate-ccw', 13)}</button>`);
    follow.title = 'Follow the style';
    follow.setAttribute('aria-label', `${label}: follow the style`);
    follow.addEventListener('click', () =>
      change('Follow the style colour', key, (captions) => (captions[key] = null)),
    );
    host.lastElementChild.append(follow);
    updates.push(() => {
      const usual = captionStyleOf(now().style)[key];
      follow.disabled = isSame(own()[key] || usual, usual);
    });
  }

  const shown = switchRow(root, {
    label: 'Show captions',
    get: () => own().enabled !== false,
    on: (on) => change('Captions on or off', 'on', (captions) => (captions.enabled = on)),
  });
  updates.push(shown.paint);
  updates.push(addStyle?.(root, S) ?? (() => {}));

  const layout = section(root, 'Layout').body;
  choice(layout, 'mode', { label: 'Mode', edit: 'Change caption mode', options: names(MODES) });
  const perLine = number(layout, 'maxWords', {
    label: 'Words per line',
    edit: 'Change words per line',
    min: 1,
    max: 8,
    usual: 3,
  });
  number(layout, 'y', {
    label: 'Position',
    edit: 'Move captions',
    min: 0.1,
    max: 0.95,
    usual: 0.66,
    ...PERCENT,
  });
  number(layout, 'size', {
    label: 'Size',
    edit: 'Change caption size',
    min: 0.5,
    max: 2,
    usual: 1,
    ...PERCENT,
    step: 0.05,
  });

  const words = el('<p class="col-hint"></p>');
  layout.append(words);
  updates.push(() => {
    const fixed = captionStyleOf(now().style).words;
    words.hidden = !fixed;
    perLine.row.el.toggleAttribute('inert', !!fixed);
    words.textContent = `This style always shows ${fixed} ${fixed === 1 ? 'word' : 'words'} at a time.`;
  });

  const spoken = section(root, 'Spoken word').body;
  choice(spoken, 'active', {
    label: 'Marking',
    edit: 'Change spoken word marking',
    options: names(M.CAPTION_ACTIVE),
  });

  const text = section(root, 'Text').body;
  color(text, 'color', 'Text colour');
  color(text, 'highlight', 'Highlight');
  choice(text, 'uppercase', {
    label: 'Capital letters',
    edit: 'Change capital letters',
    options: [FOLLOW, ['true', 'On'], ['false', 'Off']],
    read: (v) => (typeof v === 'boolean' ? String(v) : ''),
  });

  const spacing = section(root, 'Fonts and spacing').body;
  const fonts = FONT_ROLES.map(([role, label]) => {
    const row = fontPickerRow({
      label,
      role,
      get: () => now().fonts[role],
      onPick: (ref) =>
        change('Change caption font', `font-${role}`, (captions) => {
          captions.fonts = { ...captions.fonts, [role]: ref };
        }),
    });
    spacing.append(row.el);
    return [role, row];
  });
  const poster = el(
    '<p class="col-hint">This style uses its own poster letters, so there is no font to choose.</p>',
  );
  spacing.append(poster);
  updates.push(() => {
    const { roles } = captionStyleOf(now().style);
    for (const [role, row] of fonts) {
      row.el.hidden = !roles.includes(role);
      row.sync();
    }
    poster.hidden = fonts.some(([role]) => roles.includes(role));
  });
  number(spacing, 'lineHeight', {
    label: 'Line spacing',
    edit: 'Change line spacing',
    min: 0.6,
    max: 2,
    usual: 1,
    ...PERCENT,
    step: 0.05,
    kind: back,
  });
  number(spacing, 'letterSpacing', {
    label: 'Letter spacing',
    edit: 'Change letter spacing',
    min: -0.1,
    max: 0.5,
    usual: 0,
    ...PERCENT,
    kind: back,
  });

  const motion = section(root, 'Motion').body;
  number(motion, 'speed', {
    label: 'Speed',
    edit: 'Change caption speed',
    min: 0.25,
    max: 3,
    usual: 1,
    ...PERCENT,
    step: 0.05,
    kind: back,
  });
  updates.push(motionRows(motion, { rows, now, own, change }));

  const timing = section(root, 'Timing and sound').body;
  const rate = () => S.project.canvas?.fps || 30;
  updates.push(
    rows.number(timing, {
      label: 'Text comes in early',
      txLabel: 'Change caption timing',
      min: 0,
      max: 15,
      step: 1,
      unit: 'frames',
      usual: 0,
      current: () => Math.round((now().lead || 0) * rate()),
      write: (frames, live) =>
        change(
          'Change caption timing',
          'lead',
          (captions) => (captions.lead = frames / rate()),
          !!live,
        ),
    }),
  );
  const fill = switchRow(timing, {
    label: 'Fill the width',
    get: () => now().fit > 0,
    on: (on) => change('Fill the width', 'fit', (captions) => (captions.fit = on ? FILLED : 0)),
  });
  const width = rows.number(timing, {
    label: 'How much of the width',
    txLabel: 'Fill the width',
    min: 0.5,
    max: 1,
    usual: FILLED,
    ...PERCENT,
    current: () => now().fit || FILLED,
    write: (v, live) => change('Fill the width', 'fit', (captions) => (captions.fit = v), !!live),
  });
  updates.push(fill.paint, width, () => width.row.el.toggleAttribute('inert', !now().fit));
  const tick = own().tick;
  const sounds = (S.sfx ?? []).map(({ name, label }) => [name, label]);
  if (tick && !sounds.some(([name]) => name === tick)) sounds.push([tick, tick]);
  updates.push(
    rows.select(timing, {
      label: 'Tick sound',
      options: [['', 'Off'], ...sounds],
      current: () => own().tick ?? '',
      write: (name) =>
        change('Change tick sound', 'tick', (captions) => (captions.tick = name || null)),
    }),
  );
  timing.append(
    el('<p class="col-hint">A soft sound each time a new line of captions appears.</p>'),
  );
  updates.forEach((update) => update());
  return updates;
}

/** The name of the style, where its gallery is in another tab. */
export function styleRow(host, S) {
  const row = el(`
    <div class="caps-style">
      Style: <b></b>
      <p class="col-hint">Pick another style in the Captions tab next to this one.</p>
    </div>`);
  host.append(row);
  const name = row.querySelector('b');
  return () => (name.textContent = captionStyleOf(M.captionSettings(S.project).style).label);
}

/** The settings as a panel. */
export function createCaptionSettings(S, host, ctx, { addStyle = styleRow } = {}) {
  const root = el('<div class="insp-host"></div>');
  host.append(root);
  const updates = captionSettings(S, root, addStyle);
  const end = S.on('change', () => updates.forEach((update) => update()));
  return {
    destroy() {
      end();
      root.remove();
    },
  };
}
