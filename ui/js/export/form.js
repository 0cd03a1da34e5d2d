// The form of the export dialog: draws the choices and tells what was chosen.
import { ic } from '../../icons/icons.js';
import { $, el } from '../dom.js';
import { clock, count, prettyPath, secs } from '../format.js';
import { lengthFor } from '../render-range.js';
import { sizeText } from '../sequences.js';
import { putPlayerPicture } from '../preview/picture.js';
import { paintThumbs } from '../thumbs.js';
import { frameText, outputOptions, pictureSize } from './facts.js';

export const QUALITIES = [
  { id: 'draft', label: 'Draft', hint: 'Fast, smaller file' },
  { id: 'standard', label: 'Standard', hint: 'Good for most videos' },
  { id: 'high', label: 'High', hint: 'Best picture, bigger file' },
];
export const RESOLUTIONS = [
  { id: '720p', label: '720p' },
  { id: '1080p', label: '1080p' },
  { id: '4k', label: '4K' },
];
export const FORMATS = [
  { id: 'mp4', label: 'Video (MP4)' },
  { id: 'mp3', label: 'Sound only (MP3)' },
];
export const SOUND_QUALITIES = [
  { id: 'best', label: 'Best', rate: '320 kbps', hint: 'Biggest file, cleanest sound' },
  { id: 'good', label: 'Good', rate: '192 kbps', hint: 'Good for most uses' },
  { id: 'small', label: 'Small', rate: '128 kbps', hint: 'Smallest file' },
];

const labelOf = (list, id) => list.find((entry) => entry.id === id);
export const lengthText = (t) => (t < 60 ? secs(t) : clock(t));

/** The line beside the buttons: 12 s · 1080p · Standard quality */
export function summaryOf(state, length) {
  const start = lengthText(length);
  if (state.format === 'mp3') {
    const { label, rate } = labelOf(SOUND_QUALITIES, state.soundQuality);
    return `${start} · MP3 · ${label} quality (${rate})`;
  }
  const { label } = labelOf(QUALITIES, state.quality);
  return `${start} · ${labelOf(RESOLUTIONS, state.resolution).label} · ${label} quality`;
}

export function field(label, ...content) {
  const row = el(
    '<div class="ex-field"><span class="ex-label"></span><div class="ex-value"></div></div>',
  );
  row.firstChild.textContent = label;
  row.lastChild.append(...content);
  return row;
}

/** Buttons of which one is chosen; `choose(id)` follows. */
export function choice(label, options, value, choose) {
  const box = el('<div class="seg" role="radiogroup"></div>');
  box.setAttribute('aria-label', label);
  const ids = options.map(({ id }) => id);
  for (const { id, label: text, rate } of options) {
    const button = el('<button type="button" role="radio"></button>');
    button.textContent = rate ? `${text} (${rate})` : text;
    button.setAttribute('aria-checked', String(id === value));
    button.tabIndex = id === value ? 0 : -1;
    button.addEventListener('click', () => choose(id));
    box.append(button);
  }
  box.addEventListener('keydown', (event) => {
    const way = { ArrowLeft: -1, ArrowUp: -1, ArrowRight: 1, ArrowDown: 1 }[event.key];
    if (!way) return;
    event.preventDefault();
    choose(ids[(ids.indexOf(value) + way + ids.length) % ids.length]);
  });
  return box;
}

const text = (cls, value) => {
  const node = el(`<span class="${cls}"></span>`);
  node.textContent = value;
  return node;
};

function nameField(state, on, typed) {
  const box = el(`
    <label class="ex-name"><input class="input" type="text" aria-label="File name" spellcheck="false" autocomplete="off" /><span class="muted"></span></label>`);
  const input = $('input', box);
  input.value = state.name;
  $('span', box).textContent = `.${state.format}`;
  input.addEventListener('input', () => {
    on.name(input.value);
    typed();
  });
  input.addEventListener('blur', () => (input.value = on.nameDone()));
  return box;
}

function summary(facts, length) {
  const list = el('<dl class="ex-facts"></dl>');
  const captions = facts.captions ? count(facts.captions, 'line') : 'None';
  for (const [name, value] of [
    ['Length', lengthText(length)],
    ['Frame', frameText(facts.canvas)],
    ['Clips', String(facts.project.clips.length)],
    ['Captions', captions],
    ['Audio', facts.sound],
  ]) {
    const term = el('<dt></dt>');
    term.textContent = name;
    const answer = el('<dd></dd>');
    answer.textContent = value;
    list.append(term, answer);
  }
  return list;
}

/**
 * Draws the form anew. `state` is what was chosen, `facts` what the project says, `on` has a function
 * for everything that can be done: set(fields), name(text), nameDone(), change(), download().
 */
export function exportForm(projectId, state, facts, on) {
  const root = el(
    '<div class="ex-form"><div class="ex-left"></div><div class="ex-right"></div></div>',
  );
  const [left, right] = root.children;
  const length = lengthFor(facts.choice, state.pick, facts.length);

  const { width, height } = facts.canvas;
  const frame = el(`<div class="ex-frame"><div class="ex-pic">${ic('film', 26)}</div></div>`);
  const pic = frame.firstElementChild;
  pic.style.aspectRatio = `${width} / ${height}`;
  if (width > height) pic.style.width = '100%';
  else pic.style.height = '220px';
  // Measured once it stands in the page.
  setTimeout(() => {
    if (state.sequence === facts.open && putPlayerPicture(pic)) return;
    if (!facts.thumb) return;
    const thumb = el('<i></i>');
    thumb.dataset.thumb = facts.thumb;
    pic.append(thumb);
    paintThumbs(frame, projectId);
  });
  left.append(frame, summary(facts, length));

  if (facts.choice.has) {
    const parts = [
      { id: 'marked', label: facts.choice.marked },
      { id: 'all', label: facts.choice.all },
    ].map(({ id, label }) => {
      const row = el(
        '<label class="check"><input type="radio" name="ex-part" /><span></span></label>',
      );
      row.lastChild.textContent = label;
      row.firstChild.setAttribute('aria-label', label);
      row.firstChild.checked = state.pick === id;
      row.firstChild.addEventListener('change', () => on.set({ pick: id }));
      return row;
    });
    right.append(field('Which part', ...parts));
  }
  if (facts.rows.length > 1) {
    const select = el('<select class="select" aria-label="Sequence"></select>');
    for (const row of facts.rows) {
      const size = sizeText(row.width, row.height);
      const name = row.main ? 'Main' : row.name;
      const open = row.id === facts.open ? ', open now' : '';
      select.add(new Option(`${name} (${size}${open})`, row.id, false, row.id === state.sequence));
    }
    select.addEventListener('change', () => on.set({ sequence: select.value }));
    right.append(field('Sequence', select));
  }
  const place = text('ex-place selectable', 'Project exports folder (inside Movies/Ovrel)');
  const showPlace = () => {
    if (!state.path) return;
    place.title = outputOptions(state).outPath;
    place.textContent = prettyPath(place.title);
  };
  showPlace();
  const pick = (key) => (id) => on.set({ [key]: id });
  right.append(
    field('Export as', choice('Export as', FORMATS, state.format, pick('format'))),
    field('File name', nameField(state, on, showPlace)),
  );
  if (state.format === 'mp3') {
    const { soundQuality } = state;
    right.append(
      field(
        'Sound quality',
        choice('Sound quality', SOUND_QUALITIES, soundQuality, pick('soundQuality')),
        text('ex-hint', labelOf(SOUND_QUALITIES, soundQuality).hint),
      ),
    );
  } else {
    const size = pictureSize(facts.canvas, state.resolution);
    right.append(
      field(
        'Quality',
        choice('Quality', QUALITIES, state.quality, pick('quality')),
        text('ex-hint', labelOf(QUALITIES, state.quality).hint),
      ),
      field(
        'Resolution',
        choice('Resolution', RESOLUTIONS, state.resolution, pick('resolution')),
        text('ex-hint', `Picture size: ${size.width} × ${size.height}`),
      ),
    );
  }
  const change = el('<button class="btn sm ghost" type="button">Change</button>');
  change.addEventListener('click', on.change);
  const row = el('<div class="ex-save"></div>');
  row.append(place, change);
  right.append(field('Save to', row));

  if (facts.download) {
    const button = el(
      `<button class="btn tint" type="button">${ic('download', 16)}<span></span></button>`,
    );
    $('span', button).textContent = state.downloading ? 'Downloading…' : facts.download;
    button.disabled = state.downloading;
    button.addEventListener('click', on.download);
    right.append(button);
  }
  for (const [kind, message] of [
    ['warn', facts.note],
    ['err', state.error],
  ]) {
    if (!message) continue;
    const banner = el(
      `<div class="banner ${kind}" ${kind === 'err' ? 'role="alert"' : ''}>${ic('alert-triangle', 16)}<span class="selectable"></span></div>`,
    );
    $('span', banner).textContent = message;
    right.append(banner);
  }
  return root;
}
