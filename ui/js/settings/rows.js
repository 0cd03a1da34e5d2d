// What the pages of the settings window are made of.
import { el, esc } from '../dom.js';

export const headHtml = (title, lead) =>
  `<h3>${esc(title)}</h3><p class="set-lead">${esc(lead)}</p>`;

let count = 0;

/** A row with a label, a hint and the given control; the label names the control. */
export function row(page, { label, hint = '' }, control) {
  const id = `set-${++count}`;
  const line = el(`
    <div class="set-row">
      <div><b id="${id}">${esc(label)}</b>${hint ? `<small>${esc(hint)}</small>` : ''}</div>
      <div class="set-ctl"></div>
    </div>`);
  if (control) {
    line.lastElementChild.append(control);
    const named = control.matches('input, select, [role=switch]')
      ? control
      : control.querySelector('input');
    named?.setAttribute('aria-labelledby', id);
  }
  page.append(line);
  return line;
}

/** A list of [value, label]; `pick` gets the chosen value. */
export function select(options, value, pick) {
  const list = el('<select class="select"></select>');
  for (const [id, label] of options) list.add(new Option(label, id, false, id === value));
  list.addEventListener('change', () => pick(options[list.selectedIndex][0]));
  return list;
}

/** A slider with its value beside it. */
export function slider({ min, max, step, value, unit = '' }, pick) {
  const box = el(`
    <div class="set-ctl" style="width:100%">
      <input class="rng" type="range" min="${min}" max="${max}" step="${step}" />
      <output class="set-val"></output>
    </div>`);
  const range = box.querySelector('input');
  const paint = () => {
    range.style.setProperty('--p', `${((range.value - min) / (max - min)) * 100}%`);
    box.querySelector('output').textContent = `${range.value}${unit}`;
  };
  range.value = value;
  range.addEventListener('input', () => {
    paint();
    pick(Number(range.value));
  });
  paint();
  return box;
}

/** A button with a text. */
export function button(label, run, cls = '') {
  const made = el(`<button class="btn ${cls}" type="button"></button>`);
  made.textContent = label;
  made.addEventListener('click', run);
  return made;
}

export function toggle(on, flip) {
  const made = el(
    `<button class="switch" type="button" role="switch" aria-checked="${!!on}"></button>`,
  );
  made.addEventListener('click', () => flip(made.getAttribute('aria-checked') !== 'true'));
  return made;
}
