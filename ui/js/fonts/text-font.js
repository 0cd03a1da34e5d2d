// The font rows of texts: family, weight, styles, alignment and spacing.
import { ic } from '../../icons/icons.js';
import { fontWeightName } from '../../stage/model/fonts.js';
import { el, putText } from '../dom.js';
import { changeItems } from '../inspector/groups.js';
import { rowFrame } from '../items/item-rows.js';
import { capsOf } from '../keys.js';
import { section } from '../panel-kit.js';
import { getSetting, setSetting } from '../settings.js';
import { M } from '../stage-api.js';
import { declareFace, loadFonts } from './font-list.js';
import { holds, openFontPopover } from './font-popover.js';
import {
  FONT_STYLES,
  fontChoices,
  fontHints,
  fontValue,
  nextRecent,
  same,
  toggleFontStyle,
} from './text-font-model.js';

const RECENT = 'textFontsRecent';
const SAMPLE_WEIGHT = 400;
const UNREADABLE = /symbol|dingbat|wingding|webding|emoji|braille|ornament|lastresort/i;

const ALIGNS = [
  ['left', 'Left', 'Align left', 'align-left'],
  ['center', 'Centre', 'Align to the centre', 'align-center'],
  ['right', 'Right', 'Align right', 'align-right'],
];

/** Draws a name in a family: an own one as the stage does, an installed one in its plainest face. */
function drawFamily(element, choice) {
  if (choice.builtin) {
    const { css, cssWeight } = M.titleFontOf({ font: fontValue(choice) });
    Object.assign(element.style, { fontFamily: css, fontWeight: cssWeight });
    return;
  }
  if (UNREADABLE.test(choice.family)) return;
  const far = ({ weight }) => Math.abs(weight - SAMPLE_WEIGHT);
  const [face] = [...choice.faces].sort((a, b) => a.italic - b.italic || far(a) - far(b));
  const name = declareFace({ ...face, family: choice.family });
  Object.assign(element.style, { fontFamily: `"${name}", sans-serif`, fontWeight: face.weight });
}

/** The inspector's card of the picked texts. */
export const mountTextFont = (place, env) =>
  void section(place, 'Font', { rows: (host) => fontRows(host, env) });

function fontRows(host, env) {
  const { S, refs, rows, fields } = env;
  const change = (label, fn, opts) => changeItems(env, label, fn, opts);
  const texts = () => refs.map(({ id }) => S.itemOf('title', id)).filter(Boolean);
  const first = () => texts()[0] ?? {};
  /** What all picked texts agree on, or null. */
  const shared = (read) => {
    const [value, ...others] = texts().map(read);
    return others.every((other) => other === value) ? (value ?? null) : null;
  };
  let choices = null;
  const paintAll = () => fields.forEach((paint) => paint());
  const learn = () =>
    loadFonts().then((list) => {
      choices = list && fontChoices(list, M);
      paintAll();
    });

  /** A row with a button that takes the given members away again. */
  function row(label, members, body) {
    const isSet = (t) => members.some((name) => t[name] !== undefined && t[name] !== null);
    const frame = rowFrame(host, {
      label,
      usual: false,
      current: () => texts().some(isSet),
      reset: () =>
        change(`Reset ${label.toLowerCase()}`, (t) => members.forEach((name) => delete t[name])),
    });
    const line = el('<div class="font-row"><span></span></div>');
    line.firstElementChild.textContent = label;
    line.append(body);
    frame.body.append(line);
    fields.push(frame.update);
    return frame.el;
  }

  // --- Family ------------------------------------------------------------------------------------

  const family = el('<button class="btn font-now" type="button" aria-haspopup="listbox"></button>');
  row('Font', ['font'], family);
  fields.push(() => {
    const set = M.titleFontOf(first());
    const name = shared((t) => M.titleFontOf(t).family);
    putText(family, name ?? '–');
    family.setAttribute('aria-label', `Font: ${family.textContent}`);
    if (set.ref) declareFace(set.ref);
    Object.assign(family.style, { fontFamily: set.css, fontWeight: set.cssWeight });
  });
  family.addEventListener('click', () => {
    let list; // undefined while it loads
    const now = shared((t) => M.titleFontOf(t).family);
    const rowOf = (choice) => ({
      label: choice.family,
      value: choice,
      chosen: same(choice.family, now),
      draw: (element) => drawFamily(element, choice),
    });
    const popover = openFontPopover(family, {
      width: 300,
      height: 380,
      label: 'Font',
      note: () => (list === null ? 'The fonts of this computer are not available right now.' : ''),
      groups(words) {
        if (list === undefined) return null;
        const { own, installed } = fontChoices(list, M);
        const all = [...own, ...installed];
        const kept = getSetting(RECENT, []);
        const recent = (words.length || !Array.isArray(kept) ? [] : kept)
          .map((name) => all.find((choice) => same(choice.family, name)))
          .filter(Boolean);
        const fits = (choice) => holds(choice.family, words);
        return [
          ...(recent.length
            ? [{ title: 'Recently used', recent: true, rows: recent.map(rowOf) }]
            : []),
          { title: 'In the app', rows: own.filter(fits).map(rowOf) },
          { title: 'On this computer', rows: installed.filter(fits).map(rowOf) },
        ];
      },
      pick(choice) {
        setSetting(RECENT, nextRecent(getSetting(RECENT, []), choice.family));
        change('Change font', (t) => (t.font = fontValue(choice)));
      },
    });
    loadFonts().then((loaded) => {
      list = loaded;
      popover.paint();
    });
  });

  // --- Weight and styles ---------------------------------------------------------------------------

  const weight = el('<select class="select" aria-label="Weight"></select>');
  const weightRow = row('Weight', ['weight'], weight);
  fields.push(() => {
    const now = shared((t) => t.weight ?? M.titleFontOf(t).weight);
    const real = M.titleFontOf(first()).weights;
    const list = [...new Set([...real, ...(now ? [now] : [])])].sort((a, b) => a - b);
    weightRow.hidden = list.length < 2;
    if (weight.dataset.list !== String(list)) {
      weight.dataset.list = String(list);
      weight.replaceChildren(...list.map((value) => new Option(fontWeightName(value), value)));
    }
    weight.value = now ?? '';
  });
  weight.addEventListener('change', () =>
    change('Change weight', (t) => (t.weight = Number(weight.value))),
  );

  const styles = el('<div class="font-styles" role="group" aria-label="Font style"></div>');
  row('Font style', ['weight', 'italic', 'underline', 'strike'], styles);
  for (const { key, letter, tag, label, keys } of FONT_STYLES) {
    const button = el(`<button class="ib" type="button"><${tag}>${letter}</${tag}></button>`);
    button.setAttribute('aria-label', label);
    button.addEventListener('click', () =>
      toggleFontStyle(
        S,
        refs.map(({ id }) => id),
        key,
        M,
      ),
    );
    fields.push(() => {
      const sets = texts().map((t) => M.titleFontOf(t));
      const always =
        sets.length > 0 &&
        ((key === 'bold' && sets.every((set) => set.onlyBold)) ||
          (key === 'italic' && sets.every((set) => set.onlyItalic)));
      button.disabled = always;
      button.title = always ? `This font is always ${key}` : `${label} (${capsOf(keys).join('+')})`;
      button.setAttribute('aria-pressed', String(sets.length > 0 && sets.every((set) => set[key])));
    });
    styles.append(button);
  }

  const hint = el('<p class="font-hint" role="status"></p>');
  host.append(hint);
  fields.push(() => {
    const sentences = new Set(texts().flatMap((t) => fontHints(t, choices, M)));
    putText(hint, [...sentences].join(' '));
    hint.hidden = !sentences.size;
  });

  // --- Alignment and spacing -------------------------------------------------------------------------

  const aligns = el('<div class="font-styles" role="group" aria-label="Align"></div>');
  row('Align', ['align'], aligns);
  for (const [align, title, aria, icon] of ALIGNS) {
    const button = el(
      `<button class="ib" type="button" title="${title}" aria-label="${aria}">${ic(icon, 16)}</button>`,
    );
    button.addEventListener('click', () => {
      if (shared((t) => M.titleFontOf(t).align) !== align)
        change('Change alignment', (t) => (t.align = align));
    });
    fields.push(() =>
      button.setAttribute('aria-pressed', String(shared((t) => M.titleFontOf(t).align) === align)),
    );
    aligns.append(button);
  }
  const spacing = (key, usual, o) =>
    fields.push(
      rows.number(host, {
        ...o,
        usual,
        mul: 100,
        unit: '%',
        current: () => shared((t) => t[key] ?? usual),
        write: (value, live) =>
          change(
            `Change ${o.label.toLowerCase()}`,
            (t) => {
              if (value === usual) delete t[key];
              else t[key] = value;
            },
            { live: !!live, key: `insp:${refs[0].id}:${key}` },
          ),
      }),
    );
  spacing('letterSpacing', 0, {
    label: 'Letter spacing',
    min: -0.1,
    max: 0.5,
    step: 0.01,
    title: 'Space between the letters, a share of the text size. 0 is what the style says.',
  });
  spacing('lineHeight', 1, {
    label: 'Line spacing',
    min: 0.6,
    max: 2,
    step: 0.05,
    title: 'Space between the lines. 100% is what the style says.',
  });

  if (texts().some((t) => t.font?.faces)) learn();
  paintAll();
}
