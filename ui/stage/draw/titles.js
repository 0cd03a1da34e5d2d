// Text items: their font, effects, bars and the motion of their letters, words and lines.
import { cleanTextFx, safeColor } from '../model/clean-members.js';
import { titleFontOf, titleHasFont } from '../model/fonts.js';
import { titleSize } from '../model/title-box.js';
import {
  boxesOf,
  graphemes,
  inReadingOrder,
  isNeutral,
  JOINED_SCRIPT,
  motionOf,
  motionStateAt,
  presetById,
  scrambleGlyph,
  stateCss,
  textDirection,
  unitStates,
} from '../motion.js';
import { putStyle } from './clock.js';
import { applyItemCss, itemCss, itemStyle, keyItem } from './css.js';
import { attr, esc, num } from './markup.js';
import { ghostFilter } from './motion-box.js';
import { textBox } from './text-box.js';
import { addBars } from './title-bars.js';
import { FAKE_BOLD_EM, FAKE_SLANT_DEG, ring, styleShadow, textFxShadow } from './title-fx.js';

/** The unit that a side of Motion moves one by one; "" when it moves the whole text. */
function unitOfSide(side, joined) {
  const preset = presetById(side?.id);
  if (!preset?.text) return '';
  const unit = side.stagger?.unit ?? preset.stagger.unit;
  return unit === 'letter' && joined ? 'word' : unit;
}

/**
 * Which units a title's Motion moves: {letter, word, line, joined, inline}. `joined` is a script
 * whose letters must stay together, `inline` that letters only fade or change their glyph.
 */
export function titleUnitKinds(mo, text) {
  const kinds = {
    letter: false,
    word: false,
    line: false,
    joined: JOINED_SCRIPT.test(text),
    inline: true,
  };
  for (const side of [mo.in, mo.out]) {
    const unit = unitOfSide(side, kinds.joined);
    if (!unit) continue;
    kinds[unit] = true;
    if (unit === 'letter' && !presetById(side.id).inline) kinds.inline = false;
  }
  return kinds;
}

const SLANT = `display:inline-block;transform:skewX(-${FAKE_SLANT_DEG}deg);transform-origin:0 calc(50% + 0.33em);`;

function textMarkup(t, kinds, font) {
  const classes = kinds.inline ? 'ovr-mu ovr-mu--i' : 'ovr-mu';
  const letter = ({ text, depth }) => ({
    depth,
    html: () => `<span class="${classes}">${esc(text)}</span>`,
  });
  const word = (text, dir, of) => {
    let inner = kinds.letter
      ? inReadingOrder(boxesOf(graphemes(text), dir).map(letter), dir)
      : esc(text);
    if (font?.fakeItalic) inner = `<span style="${SLANT}">${inner}</span>`;
    return `<span class="ovr-tw" data-of="${of}">${inner}</span>`;
  };
  return t.text
    .split(/\r\n?|\n/)
    .map((line) => {
      const dir = textDirection(line);
      const texts = line.trim().match(/\s+|\S+/g) ?? [];
      const parts = boxesOf(texts, dir).map(({ text, of, depth }) => ({
        depth,
        html: (around) => (/\s/.test(text) ? ' ' : word(text, around, of)),
      }));
      const rtl = dir === 'rtl' ? ' dir="rtl"' : '';
      return `<div class="ovr-tl"${rtl}><span class="ovr-tlb">${inReadingOrder(parts, dir) || '\u00a0'}</span></div>`;
    })
    .join('');
}

/** The CSS of a chosen font: {block, line} for the text block and its line boxes. */
function titleFontCss(t, font) {
  if (!titleHasFont(t)) return { block: {}, line: {} };
  const spacing = font.letterSpacing + (font.fakeBold ? FAKE_BOLD_EM : 0);
  const line = {
    'font-family': font.css,
    'font-weight': num(font.cssWeight, 0),
    'font-style': font.cssItalic ? 'italic' : 'normal',
    'font-synthesis': 'none',
    'letter-spacing': `${num(spacing, 4)}em`,
  };
  const block = { ...line, 'line-height': num(font.lineHeight, 4), 'text-align': font.align };
  if (t.style === 'lower-third' && font.align !== 'left') {
    const right = font.align === 'right';
    const place = right
      ? { left: 'auto', right: '6%' }
      : { left: '10%', right: '10%', width: 'fit-content', margin: '0 auto' };
    Object.assign(block, place);
  }
  return { block, line };
}

/** The shadow list of a title: a made-up bold first, then its effects and its style's shadow. */
function titleShadow(t, font, color, fs) {
  let fx = cleanTextFx(t.fx);
  if (!font.fakeBold) return { fx, shadow: textFxShadow(fx, t.style, fs) };
  if (fx?.outline)
    fx = { ...fx, outline: { ...fx.outline, width: fx.outline.width + FAKE_BOLD_EM } };
  const rest = textFxShadow(fx, t.style, fs) || styleShadow(t.style);
  const shadow = [...ring(FAKE_BOLD_EM, color, fs), ...(rest ? [rest] : [])].join(', ');
  return { fx, shadow };
}

/** Makes a text smaller until its longest word lies within its row; answers its font size in px. */
function fitRows(el, rows, fs) {
  const wide = rows
    .map((row) => [row.clientWidth, row.firstChild.offsetWidth + 1])
    .filter(([room, width]) => room > 0 && width > room + 2);
  if (!wide.length) return fs;
  const fitting = Math.floor(10 * fs * Math.min(...wide.map(([room, width]) => room / width))) / 10;
  el.style.fontSize = `${num(fitting)}px`;
  return fitting;
}

/** Sets the text of a title that comes on screen; answers what draws it at `local` seconds. */
function titleDrawer(P, t, el, { U, fs: wanted, color }) {
  const block = el.firstChild;
  const motion = motionOf(t);
  const kinds = titleUnitKinds(motion, t.text);
  const font = titleFontOf(t);
  block.innerHTML = textMarkup(t, kinds, titleHasFont(t) ? font : null);
  const css = titleFontCss(t, font);
  const own = t.handed?.letters;
  putStyle(block, { ...css.block, ...own });
  const boxes = [...block.querySelectorAll('.ovr-tlb')].map((box) => {
    putStyle(box, { ...css.line, ...own });
    return { el: box, words: [...box.querySelectorAll('.ovr-tw')] };
  });
  const fs = fitRows(el, [...block.children], wanted);
  const { fx, shadow } = titleShadow(t, titleHasFont(t) ? font : {}, color, fs);
  putStyle(block, { 'text-shadow': shadow });
  const bars =
    font.underline || font.strike ? addBars(boxes, { font, fx, fs, color, style: t.style }) : null;

  // The elements of each unit: a word that is read in two directions can have several.
  const wordsOf = ({ words }) => {
    const own = new Map(words.map((el) => [el.dataset.of, []]));
    for (const el of words) own.get(el.dataset.of).push(el);
    return [...own.values()];
  };
  const units = {
    letter: [...block.querySelectorAll('.ovr-mu')].map((el) => [el]),
    word: boxes.flatMap(wordsOf),
    line: boxes.map((box) => [box.el]),
  };
  const letters = units.letter.map(([el]) => el.textContent);
  const { width: frameW, height: frameH } = P.canvas;
  const ctx = { em: fs, frameW, frameH, blurScale: U / 1080 };
  const setUnit = (elements, state, i, kind) => {
    const look = state ? stateCss(state, ctx) : { transform: '', opacity: '', filter: '' };
    for (const el of elements)
      putStyle(el, { transform: look.transform, opacity: look.opacity, filter: look.filter });
    if (kind !== 'letter') return;
    const [unit] = elements;
    unit.classList.toggle('ovr-mu--caret', !!state?.caret);
    const glyph = Number.isInteger(state?.scramble) ? scrambleGlyph(i, state.scramble) : letters[i];
    if (unit.textContent !== glyph) unit.textContent = glyph;
  };

  // Wipes and irises run over the text itself, with room for its effects, not over the whole block.
  const textBox = () => {
    const room = 0.4 * fs;
    const left = Math.min(...boxes.map((box) => box.el.offsetLeft)) - room;
    const right = Math.max(...boxes.map(({ el: box }) => box.offsetLeft + box.offsetWidth)) + room;
    const { offsetWidth: W, offsetHeight: H } = block;
    return { x: left, y: -room, w: right - left, h: H + 2 * room, W, H };
  };

  let moving = '';
  let ghosts = null;
  let box = null;
  return (local) => {
    const now = motionStateAt(t, t.start + local, { motion, text: true });
    const look = isNeutral(now.state)
      ? { transform: '', opacity: '', clipPath: '', filter: '' }
      : stateCss(now.state, now.state.clip ? { ...ctx, box: (box ??= textBox()) } : ctx);
    let { filter } = look;
    if (now.state.ghosts) {
      ghosts ??= ghostFilter(block);
      const width = Math.max(...boxes.map((box) => box.el.offsetWidth));
      filter = `${ghosts(now.state.ghosts, width)} ${filter}`.trim();
    }
    putStyle(block, {
      transform: `translate(0px, -50%) ${look.transform}`.trim(),
      opacity: look.opacity,
      'clip-path': look.clipPath,
      filter,
    });

    const kind = now.units ? unitOfSide(now.units.spec, kinds.joined) : '';
    if (moving && moving !== kind)
      units[moving].forEach((unit, i) => setUnit(unit, null, i, moving));
    moving = kind;
    let shown = [];
    if (kind) {
      const { spec, side, raw, dur } = now.units;
      const states = unitStates(spec, side, raw, units[kind].length, dur);
      states.forEach((state, i) => setUnit(units[kind][i], state, i, kind));
      if (bars && kind !== 'line')
        shown = states.flatMap((state, i) =>
          units[kind][i].map((el) => {
            const dx = state.x * el.offsetWidth + state.ex * fs + state.fx * frameW;
            const dy = state.y * el.offsetHeight + state.ey * fs + state.fy * frameH;
            return { el, alpha: Math.min(1, Math.max(0, state.opacity)), dx, dy };
          }),
        );
    }
    bars?.(shown);
  };
}

/** Whether a text item shows anything. */
export const hasText = (t) => !t.disabled && t.duration > 0 && /\S/.test(t.text ?? '');

const UNSEEN = 'linear-gradient(transparent, transparent)';

/**
 * Draws the text items of P into `layer` and hangs them on the clock. `U` is the unit of sizes, `swapper`
 * the preview's for masks. A text is set when it first comes on screen.
 */
export function buildTitles(P, layer, clock, U, swapper) {
  const titles = P.titles.filter(hasText);
  const sizeOf = (t) => t.handed?.size ?? titleSize(t, U);
  layer.innerHTML = titles
    .map((t) => {
      const css = itemCss(P, t, 0, { title: true });
      if (t.mask) css.mask = UNSEEN; // until the text is set, and the picture of its mask there
      const color = safeColor(t.color, '#FFFFFF');
      const style = `${itemStyle(css)}font-size:${sizeOf(t)}px;--t-color:${color};`;
      return `<div class="ovr-title ovr-title--${attr(t.style)}" data-title="${attr(t.id)}" style="${attr(style)}"><div class="ovr-ti"></div></div>`;
    })
    .join('');
  const elements = [...layer.children];
  titles.forEach((t, i) => {
    const el = elements[i];
    if (t.handed) {
      // Its own word holds it, and can be picked, moved and typed anew.
      t.handed.word.querySelector('.ovr-t').replaceChildren(el);
      layer.append(t.handed.word);
    }
    const set = { U, fs: sizeOf(t), color: safeColor(t.color, '#FFFFFF') };
    const opts = { title: true, text: {} };
    let draw = null;
    const begin = (local) => {
      draw = titleDrawer(P, t, el, set);
      if (!t.mask) return;
      Object.assign(opts.text, textBox(el));
      applyItemCss(el, itemCss(P, t, local, opts), swapper?.set);
    };
    clock.during(t.start, t.start + t.duration, {
      show: (on) => (el.style.display = on ? 'block' : ''),
      draw(local) {
        if (!draw) begin(local);
        draw(local);
      },
    });
    keyItem(clock, P, t, el, { ...opts, length: t.duration, swapper: t.mask && swapper });
  });
}
