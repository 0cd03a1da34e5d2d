// The sections of sliders of the colour panel: Basic with its tints, Vignette, and the colour families.
import {
  GRADE_FIELDS,
  GRADE_TINTS,
  HSL_BANDS,
  HSL_FIELDS,
  VIGNETTE_FIELDS,
} from '../../stage/grade.js';
import { el, putText } from '../dom.js';
import { paintedSection, txSlider } from '../panel-kit.js';

const PERCENT = { mul: 100, dec: 0, step: 0.01 };
const RESET = ' Double-click to reset.';

/** A button that puts a section back. */
export function resetButton(body, label, title, run) {
  const button = el('<button class="btn sm ghost col-reset" type="button"></button>');
  Object.assign(button, { textContent: label, title });
  button.addEventListener('click', run);
  body.append(button);
  return button;
}

/**
 * One slider of the grade. `read(grade)` finds its value, `patch(v)` gives what changes; `name` is the
 * edit's label.
 */
function slider(env, body, { label, name, read, patch, key, ...more }) {
  const write = (v, live) => env.change(name, patch(v), { live, key });
  const field = txSlider(env.S, body, {
    ...PERCENT,
    min: -1,
    max: 1,
    label,
    txLabel: name,
    write,
    value: read(env.grade()),
    current: () => read(env.grade()),
    reset: () => write(0, false),
    ...more,
  });
  return () => field.set(read(env.grade()));
}

// --- Basic and tints ------------------------------------------------------------------------------------

const TINT_COLOURS = { shadowsTint: '#3A63C8', midtonesTint: '#C99A6B', highlightsTint: '#FFD9A0' };
const BASIC = [...GRADE_FIELDS, ...GRADE_TINTS].map(({ key }) => key);
const nothing = (keys) => Object.fromEntries(keys.map((key) => [key, null]));

function tintRow(env, body, { key, label }) {
  const row = el('<div class="col-tint"></div>');
  const colour = () => env.grade()[key]?.color ?? TINT_COLOURS[key];
  const name = `Change ${label.toLowerCase()}`;
  const update = slider(env, row, {
    label: label.replace(' tint', ''),
    name,
    key,
    min: 0,
    unit: '%',
    read: (grade) => grade[key]?.amount ?? 0,
    patch: (v) => ({ [key]: v ? { color: colour(), amount: v } : null }),
  });
  const swatch = el('<label class="cf-swatch"><input type="color" /></label>');
  const picker = swatch.firstElementChild;
  picker.setAttribute('aria-label', `${label} colour`);
  picker.addEventListener('input', () => {
    const amount = env.grade()[key]?.amount || 0.5;
    env.change(name, { [key]: { color: picker.value, amount } }, { key: `${key} colour` });
  });
  row.append(swatch);
  body.append(row);
  return () => {
    update();
    picker.value = colour().toLowerCase();
    swatch.style.background = colour();
  };
}

export const basicSection = (env, host) =>
  paintedSection(host, env.title('Basic'), (body) => basicRows(env, body));

function basicRows(env, body) {
  const updates = GRADE_FIELDS.map(({ key, label }) =>
    slider(env, body, {
      label,
      name: `Change ${label.toLowerCase()}`,
      key,
      read: (grade) => grade[key] ?? 0,
      patch: (v) => ({ [key]: v }),
    }),
  );
  const heading = el('<h4 class="col-sub">Tints</h4>');
  heading.title = 'Add a colour wash to the dark, middle or bright parts of the picture.';
  body.append(heading);
  updates.push(...GRADE_TINTS.map((tint) => tintRow(env, body, tint)));
  const reset = resetButton(
    body,
    'Reset basic',
    'Puts the basic colour sliders and tints back to 0.',
    () => env.reset('Reset basic colour', nothing(BASIC)),
  );
  return () => {
    updates.forEach((update) => update());
    reset.disabled = !BASIC.some((key) => env.anyHas((grade) => grade[key]));
  };
}

// --- Vignette ---------------------------------------------------------------------------------------------

const VIGNETTE_TITLES = {
  amount: 'Below 0 darkens the corners. Above 0 makes them lighter.',
  size: 'How far in from the corners it reaches.',
  feather: 'How soft the edge is.',
};

export const vignetteSection = (env, host) =>
  paintedSection(host, env.title('Vignette'), (body) => vignetteRows(env, body), {
    folded: !env.anyHas((grade) => grade.vignette),
  });

function vignetteRows(env, body) {
  // Without an amount nothing is stored, so the panel holds the other two.
  const held = { size: 0.5, feather: 0.5 };
  const updates = VIGNETTE_FIELDS.map(({ key, label, min, def }) => {
    const read = ({ vignette }) => vignette?.[key] ?? held[key] ?? 0;
    const name = `Change vignette ${label.toLowerCase()}`;
    const write = (v, live) => {
      if (key !== 'amount') held[key] = v;
      const amount = key === 'amount' ? v : (env.grade().vignette?.amount ?? 0);
      if (key !== 'amount' && !amount) return update();
      const vignette = amount ? { ...held, ...env.grade().vignette, amount, [key]: v } : null;
      env.change(name, { vignette }, { live, key: `vignette ${key}` });
    };
    const field = txSlider(env.S, body, {
      ...PERCENT,
      label,
      min,
      max: 1,
      txLabel: name,
      write,
      value: def,
      title: VIGNETTE_TITLES[key] + RESET,
      current: () => read(env.grade()),
      reset: () => write(def, false),
    });
    const update = () => field.set(read(env.grade()));
    return update;
  });
  const reset = resetButton(body, 'Reset vignette', 'Takes the vignette away.', () => {
    Object.assign(held, { size: 0.5, feather: 0.5 });
    env.reset('Reset vignette', { vignette: null });
  });
  return () => {
    const { vignette } = env.grade();
    if (vignette) Object.assign(held, { size: vignette.size, feather: vignette.feather });
    updates.forEach((update) => update());
    reset.disabled = !env.anyHas((grade) => grade.vignette);
  };
}

// --- Colour families ----------------------------------------------------------------------------------------

const HSL_TITLES = {
  h: 'Turns this colour toward its neighbour.',
  s: 'Makes this colour stronger or weaker.',
  l: 'Makes this colour lighter or darker.',
};
let family = HSL_BANDS[0].key; // stays while the page runs

export const hslSection = (env, host) =>
  paintedSection(host, env.title('HSL'), (body) => hslRows(env, body), {
    folded: !env.anyHas((grade) => grade.hsl),
  });

function hslRows(env, body) {
  const dots = el('<div class="col-dots" role="radiogroup" aria-label="Colour"></div>');
  const name = el('<b class="col-family"></b>');
  const fields = el('<div class="sec-body"></div>');
  body.append(dots, name, fields);
  for (const { key, color } of HSL_BANDS) {
    const dot = el('<button class="col-dot" type="button" role="radio"></button>');
    dot.dataset.key = key;
    dot.style.setProperty('--dot', color);
    dots.append(dot);
  }
  let updates = [];
  const band = () => HSL_BANDS.find(({ key }) => key === family);

  function build() {
    const { key, label } = band();
    fields.replaceChildren();
    updates = HSL_FIELDS.map((field) =>
      slider(env, fields, {
        label: field.label,
        title: HSL_TITLES[field.key] + RESET,
        name: `Change ${label.toLowerCase()} ${field.label.toLowerCase()}`,
        key: `hsl ${key} ${field.key}`,
        read: (grade) => grade.hsl?.[key]?.[field.key] ?? 0,
        patch: (v) => ({ hsl: { [key]: { [field.key]: v } } }),
      }),
    );
  }
  function choose(key) {
    family = key;
    build();
    update();
    dots.querySelector('[aria-checked="true"]').focus({ preventScroll: true });
  }
  dots.addEventListener('click', ({ target }) => target.dataset.key && choose(target.dataset.key));
  dots.addEventListener('keydown', (event) => {
    const way = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key];
    if (!way) return;
    event.preventDefault();
    event.stopPropagation();
    const at = HSL_BANDS.indexOf(band()) + way + HSL_BANDS.length;
    choose(HSL_BANDS[at % HSL_BANDS.length].key);
  });
  const reset = resetButton(body, 'Reset HSL', 'Puts every colour back to 0.', () =>
    env.reset('Reset HSL', { hsl: null }),
  );

  function update() {
    const { hsl } = env.grade();
    for (const dot of dots.children) {
      const { key, label } = HSL_BANDS.find((one) => one.key === dot.dataset.key);
      const changed = !!hsl?.[key];
      dot.classList.toggle('changed', changed);
      dot.title = changed ? `${label} (changed)` : label;
      dot.setAttribute('aria-label', dot.title);
      dot.setAttribute('aria-checked', String(key === family));
      dot.tabIndex = key === family ? 0 : -1;
    }
    putText(name, band().label);
    updates.forEach((one) => one());
    reset.disabled = !env.anyHas((grade) => grade.hsl);
  }
  build();
  return update;
}
