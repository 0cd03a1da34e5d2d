// The rows of the component card, by the type of their setting.
import { el, putText, putWords } from '../dom.js';
import { wideCurve } from '../number-rules.js';
import { switchRow } from '../panel-kit.js';
import { toast } from '../ui.js';
import { isSame } from './card-rules.js';
import { choosePicture } from './comp-ops.js';
import { WORDS } from './words.js';

const LINES_MAX = 4;
const WIDE = 1000; // steps of a slider, of which a pixel would be many
const ALPHA = 7; // where the two digits of a colour's opacity begin
const SHORT = { timeout: 2500 };
const NO_PAUSE = { within: Infinity }; // what is typed in one go is one step, however slowly

let typed = 0;

/**
 * Functions (place, row) that build a row and answer how it shows its value: update(row). `rowNow(row)`
 * is the row as it is now, `write(row, value, opts)` changes the picked components.
 */
export function rowMakers({ S, rows, ids, rowNow, write }) {
  const valueOf = (row) => () => {
    const now = rowNow(row);
    return now && !now.mixed ? now.value : null;
  };
  /** What all rows of the inspector take. */
  const common = (row) => ({
    label: row.label,
    usual: row.default,
    current: valueOf(row),
    write: (value, live) => write(row, value, { live: !!live }),
    reset: () => write(row, null, { word: 'Reset' }),
  });

  function text(place, row) {
    const long = row.lines > 1;
    const field = el(`<label class="field"><span></span></label>`);
    const input = document.createElement(long ? 'textarea' : 'input');
    Object.assign(input, { className: 'input', spellcheck: false, autocomplete: 'off' });
    if (long) input.rows = Math.min(LINES_MAX, row.lines);
    if (Number.isFinite(row.maxChars)) input.maxLength = row.maxChars;
    field.firstElementChild.textContent = row.label;
    field.append(input);
    place.append(field);

    let before = null; // what was there when somebody began to type
    let known = null; // its value after the last change
    let types = false; // whether a letter makes the change
    const put = () => {
      types = true;
      write(row, input.value.toWellFormed(), { key: `cmp typed ${typed}`, ...NO_PAUSE });
      types = false;
      known = valueOf(row)() ?? '';
    };
    input.addEventListener('focus', () => {
      typed += 1;
      before = rowNow(row);
    });
    input.addEventListener('input', put);
    input.addEventListener('keydown', (event) => {
      if (event.isComposing) return;
      if (event.key === 'Escape') {
        event.preventDefault();
        event.stopPropagation();
        takeBack();
        input.blur();
      } else if (event.key === 'Enter' && (!long || event.metaKey || event.ctrlKey)) {
        event.preventDefault();
        input.blur();
      }
    });
    const typedHere = () => S.lastUndoLabel === `Change ${row.label.toLowerCase()}`;
    function takeBack() {
      const now = rowNow(row);
      const same = now && before && now.mixed === before.mixed && isSame(now.value, before.value);
      if (!same && typedHere()) S.undo();
    }
    function show({ value, mixed }) {
      input.placeholder = mixed ? WORDS.mixed : '';
      const shown = mixed ? '' : value;
      // What is being typed stays as it stands there, until others change the text.
      const isNew = !mixed && shown !== known && !types;
      known = shown;
      if (isNew || document.activeElement !== input) putWords(input, shown);
    }
    // What was stored can be shorter than what was typed.
    input.addEventListener('blur', () => {
      const now = rowNow(row);
      if (!now) return;
      const lines = input.value.split('\n').filter((line) => line.trim()).length;
      if (long && !now.mixed && lines > row.lines) toast(WORDS.keptLines(row.lines), SHORT);
      show(now);
    });
    return show;
  }

  function color(place, row) {
    const solid = (value) => value?.slice(0, ALPHA) ?? null;
    const alpha = () => (rowNow(row)?.value ?? '').slice(ALPHA);
    return rows.color(place, {
      ...common(row),
      usual: solid(row.default),
      current: () => solid(valueOf(row)()),
      mixed: WORDS.mixed,
      write: (value) => write(row, solid(value) + alpha()),
    });
  }

  function number(place, row) {
    const { min, max, step } = row;
    const isWide = (max - min) / step > WIDE;
    const arrow = isWide && step < 0.01 ? 1 : step; // people count in ones, also where cents are possible
    return rows.number(place, {
      ...common(row),
      min,
      max,
      step,
      arrow,
      trim: isWide,
      curve: isWide ? wideCurve(min, max, arrow) : undefined,
      unit: row.unit,
      dec: row.dec,
      tip: WORDS.sliderTip(`${Number(row.default.toFixed(row.dec))}${row.unit}`),
    });
  }

  /** A list of options {key, value, label}. */
  function list(place, row) {
    const keyOf = (value) => row.options.find((one) => isSame(one.value, value))?.key ?? null;
    return rows.select(place, {
      ...common(row),
      options: row.options.map(({ key, label }) => [key, label]),
      mixed: WORDS.mixed,
      usual: keyOf(row.default),
      current: () => keyOf(valueOf(row)()),
      write: (key) => write(row, row.options.find((one) => one.key === key).value),
    });
  }

  const toggle = (place, row) =>
    switchRow(place, {
      label: row.label,
      get: () => valueOf(row)() ?? 'mixed',
      on: (value) => write(row, value),
    }).paint;

  function picture(place, row) {
    const box = el(`
      <div class="comp-picture"><span></span><b></b>
        <button class="btn sm" type="button"></button></div>`);
    const [label, file, button] = box.children;
    label.textContent = row.label;
    button.textContent = WORDS.choose;
    button.title = WORDS.chooseTip;
    button.ariaLabel = WORDS.chooseFor(row.label);
    button.addEventListener('click', async () => {
      button.disabled = true;
      await choosePicture(S, ids, row);
      button.disabled = false;
    });
    place.append(box);
    return (now) => {
      putText(file, now.mixed ? WORDS.mixed : now.file);
      file.title = now.file;
    };
  }

  return {
    text,
    color,
    number,
    time: number,
    timing: number,
    choice: list,
    font: list,
    toggle,
    picture,
  };
}
