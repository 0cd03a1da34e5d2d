// Captions: real text, measured in the page, sized to fit, and lit word by word.
import { builtinFont, fontFamilyName } from '../model/fonts.js';
import { captionGeometry, captionLineSizes, lineFontRole } from '../model/captions-layout.js';
import { captionSettings } from '../model/captions-settings.js';
import { captionStyleOf } from '../model/captions-styles.js';
import { captionGroups, captionShowTimes } from '../model/captions.js';
import { isWithin, ON_FRAME } from '../model/frames.js';
import { clamp } from '../model/numbers.js';
import { boxesOf, inReadingOrder, textDirection, wholeBoxesOf } from '../motion.js';
import { captionEase, captionState, flickerAt, REST } from './caption-motion.js';
import { clockOf, putStyle } from './clock.js';
import { attr, esc, num } from './markup.js';

const ROLE_FONTS = { sans: '"OVR Sans", sans-serif', serif: '"OVR Serif", serif' };
const SLIDE = 0.14; // seconds in which a growing line finds its new middle

/** The channels of a colour of 3 or 6 hex digits; anything else is white. */
function channels(color) {
  const digits = /^#?([0-9a-f]{3}|[0-9a-f]{6})$/i.exec(String(color ?? ''))?.[1] ?? 'ffffff';
  const wide = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  return [0, 2, 4].map((i) => parseInt(wide.slice(i, i + 2), 16));
}

const rgb = (color) => `rgb(${channels(color).join(', ')})`;

/** Black or white: what reads on a colour. */
function inkOn(color) {
  const [r, g, b] = channels(color);
  return 0.2126 * r + 0.7152 * g + 0.0722 * b > 150 ? '#111111' : '#FFFFFF';
}

const wordMarkup = (text, { key, of }) =>
  `<span class="ovr-w${key ? ' ovr-key' : ''}" data-of="${of}"><span class="ovr-wi">${esc(text)}</span></span>`;

function blockMarkup(group, style) {
  const lines = group.lines.map((words, i) => {
    const role = group.roles[i];
    // Words are boxes, which would otherwise run from left to right.
    const dir = textDirection(words.map(({ text }) => text).join(' '));
    const texts = words.flatMap(({ text }, k) => (k ? [' ', text] : [text]));
    // A word that can be changed by itself stays one box.
    const boxes = (words.some(({ el }) => el) ? wholeBoxesOf : boxesOf)(texts, dir);
    const parts = boxes.map(({ text, of, depth }) => ({
      depth,
      html: () =>
        of % 2 ? ' ' : wordMarkup(text, { key: words[of / 2].id === group.key, of: of / 2 }),
    }));
    const inner = inReadingOrder(parts, dir);
    const line = `<div class="ovr-ln ovr-r-${attr(role)} ovr-f-${lineFontRole(style, role)}"><span class="ovr-lni"${dir === 'rtl' ? ' dir="rtl"' : ''}>${inner}</span></div>`;
    return { role, line };
  });
  const join = (some) => some.map(({ line }) => line).join('');
  const beside = lines.filter(({ role }) => role === 'side');
  if (!beside.length) return `<div class="ovr-cgi">${join(lines)}</div>`;
  const big = lines.filter(({ role }) => role !== 'side');
  return `<div class="ovr-cgi ovr-kside">${join(big)}<div class="ovr-sidecol">${join(beside)}</div></div>`;
}

/** The extra spacing that a person set, on top of what the style's own rules say. */
function applySpacing(lines, settings, sizes) {
  if (settings.lineHeight === 1 && settings.letterSpacing === 0) return;
  const view = lines[0].el.ownerDocument.defaultView;
  const own = lines.map(({ el, words }, i) => ({
    height: parseFloat(view.getComputedStyle(el).lineHeight) / sizes[i] || 1.2,
    spacing: words.map(
      (word) => parseFloat(view.getComputedStyle(word).letterSpacing) / sizes[i] || 0,
    ),
  }));
  lines.forEach(({ el, words }, i) => {
    if (settings.lineHeight !== 1)
      el.style.lineHeight = num(own[i].height * settings.lineHeight, 4);
    if (settings.letterSpacing === 0) return;
    words.forEach((word, k) => {
      word.style.letterSpacing = `${num(own[i].spacing[k] + settings.letterSpacing, 4)}em`;
    });
  });
}

/**
 * Fills a group's element and sizes its lines. Answers {cgi, lines: [{el, lni, role, fs, width,
 * edges}], words: [{el, inner, word, line}]}, edges being each word's left and right in its line. A word that
 * is read in two directions can have several elements.
 */
function setGroup(scene, group, gEl) {
  const { settings, style, geo, layer, width: frame } = scene;
  gEl.innerHTML = blockMarkup(group, style);
  const cgi = gEl.firstChild;
  // The column beside a big word may stand behind lines that come after it in the caption.
  const order = [...group.roles.keys()].sort(
    (a, b) => (group.roles[a] === 'side') - (group.roles[b] === 'side'),
  );
  const lines = [];
  [...gEl.querySelectorAll('.ovr-ln')].forEach((el, k) => {
    const i = order[k];
    lines[i] = {
      el,
      lni: el.firstChild,
      role: group.roles[i],
      words: [...el.querySelectorAll('.ovr-w')],
    };
    // A word that can be changed by itself stands in its place.
    for (const word of lines[i].words) {
      const own = group.lines[i][word.dataset.of].el;
      if (own) word.firstChild.replaceChildren(own);
    }
  });
  const first = lines.map(({ role }) => geo.base * (geo.roles[role] ?? 1));
  lines.forEach(({ el }, i) => (el.style.fontSize = `${num(first[i], 3)}px`));
  applySpacing(lines, settings, first);
  // The preview zooms the whole stage.
  const zoom = layer.getBoundingClientRect().width / frame || 1;
  for (const line of lines) {
    const box = line.lni.getBoundingClientRect();
    line.width = box.width / zoom;
    line.edges = [];
    for (const word of line.words) {
      const { left, right } = word.getBoundingClientRect();
      const [from, to] = line.edges[word.dataset.of] ?? [Infinity, -Infinity];
      line.edges[word.dataset.of] = [
        Math.min(from, (left - box.left) / zoom),
        Math.max(to, (right - box.left) / zoom),
      ];
    }
  }
  const ems = lines.map(({ role, width }, i) => ({ role, em: width / first[i] }));
  const sizes = captionLineSizes(ems, geo, group.roles.includes('side'));
  const { ceil } = geo.look;
  lines.forEach((line, i) => {
    const most = ceil && geo.refs[line.role] ? ceil * geo.refs[line.role] : Infinity;
    line.fs = Math.min(sizes[i], most);
    const k = line.fs / first[i];
    line.width *= k;
    line.edges = line.edges.map((edge) => edge.map((x) => x * k));
    line.el.style.fontSize = `${num(line.fs, 3)}px`;
  });
  const words = lines.flatMap(({ words: own }, i) =>
    own.map((el) => ({ el, inner: el.firstChild, word: group.lines[i][el.dataset.of], line: i })),
  );
  return { cgi, lines, words };
}

/** How a line that grows word by word stays in the middle: [time, x] for each of its words. */
function slidesOf(line, words, times) {
  let left = Infinity;
  let right = -Infinity;
  return words.map((word, i) => {
    left = Math.min(left, line.edges[i][0]);
    right = Math.max(right, line.edges[i][1]);
    return [times.get(word.id), (line.width - (right - left)) / 2 - left];
  });
}

/** When each word is spoken: from when it lights up to when the next one does. */
function spokenTimes(group, words, times) {
  const inOrder = [...words].sort((a, b) => a.word.start - b.word.start);
  return inOrder.map((entry, i) => {
    const next = inOrder.slice(i + 1).find(({ word }) => word !== entry.word)?.word.start;
    const on = Math.max(entry.word.start, times.get(entry.word.id) ?? group.start);
    return { ...entry, on, off: next < group.end ? next : group.end };
  });
}

/** Prepares a group that comes on screen: answers what draws it at a time of the timeline. */
function groupDrawer(scene, group, gEl) {
  const { settings, style, clock, highlight, ink } = scene;
  const set = setGroup(scene, group, gEl);
  const { lines, words, cgi } = set;
  const { in: come, out: go } = settings.motion;
  const speed = settings.speed || 1;
  const times = captionShowTimes(group, come, speed);
  const span = Math.max(0.05, group.end - group.start);
  const [inName, outName] = captionEase(come.ease);
  const ease = {
    in: clock.ease(inName),
    out: clock.ease(outName),
    slide: clock.ease('power2.out'),
  };
  const grow = clock.ease('power2.out');
  const inTime = Math.max(0.01, come.duration / speed);
  const { base } = scene.geo;

  const comers =
    come.by === 'word'
      ? words.map(({ el, word, line }) => ({
          el,
          at: times.words.get(word.id),
          fs: lines[line].fs,
        }))
      : come.by === 'line'
        ? lines.map(({ el, fs }, i) => ({ el, at: times.lines[i], fs }))
        : [{ el: cgi, at: group.start, fs: base }];

  const slides =
    come.by === 'word' && !scene.left && !group.roles.includes('side')
      ? lines.flatMap((line, i) => {
          const own = group.lines[i];
          return own.length > 1 && line.role !== 'zig'
            ? [{ lni: line.lni, steps: slidesOf(line, own, times.words) }]
            : [];
        })
      : [];

  const spoken = spokenTimes(group, words, times.words);
  const marks = style.sung ? 'sung' : settings.active;
  const flickers = style.keyFlicker ? words.filter(({ word }) => word.id === group.key) : [];

  const leaves = (go.type !== 'none' || go.fade || go.fx.length > 0) && span > 0.3;
  const outTime = leaves ? Math.min(go.duration / speed, 0.35 * span) : 0;
  const distance = { in: come.distance, out: go.distance ?? come.distance };

  function markWord({ inner, word, on, off, line }, t) {
    const lit = isWithin(t, on, Math.max(off, on + 0.01));
    if (marks === 'sung') {
      const q = clamp((t - on) / clamp(word.end - word.start, 0.04, 0.12), 0, 1);
      putStyle(inner, { color: scene.sung(q) });
    } else if (marks === 'color') putStyle(inner, { color: lit ? highlight : '' });
    else if (marks === 'box')
      putStyle(inner, { 'background-color': lit ? highlight : '', color: lit ? ink : '' });
    else if (marks === 'underline') {
      const thick = Math.max(3, Math.round(0.09 * lines[line].fs));
      putStyle(inner, { 'box-shadow': lit ? `inset 0 -${thick}px 0 ${highlight}` : '' });
    } else if (marks === 'grow') {
      const up = grow(clamp((t - on) / 0.1, 0, 1));
      const down = grow(clamp((t - Math.max(off, on + 0.1)) / 0.1, 0, 1));
      const scale = 1 + 0.1 * (up - down);
      putStyle(inner, { transform: scale === 1 ? '' : `scale(${num(scale, 4)})` });
    }
  }

  return {
    ...set,
    draw(local) {
      const t = group.start + local;
      for (const { el, at, fs } of comers) {
        const f = clamp((t - at) / inTime, 0, 1);
        const css =
          f < 1
            ? captionState(come, { fs, q: ease.in(f), f, distance: distance.in, highlight })
            : REST;
        putStyle(el, { ...css, visibility: t < at - ON_FRAME ? 'hidden' : '' });
      }
      if (outTime) {
        const f = clamp((t - (group.end - outTime)) / outTime, 0, 1);
        if (f > 0)
          putStyle(
            cgi,
            captionState(go, {
              fs: base,
              q: 1 - ease.out(f),
              f,
              out: true,
              distance: distance.out,
              highlight,
            }),
          );
        else if (come.by !== 'block') putStyle(cgi, REST);
      }
      for (const { lni, steps } of slides) {
        let i = 0;
        while (i + 1 < steps.length && t >= steps[i + 1][0] - ON_FRAME) i += 1;
        const from = steps[Math.max(0, i - 1)][1];
        const q = i ? ease.slide(clamp((t - steps[i][0]) / (SLIDE / speed), 0, 1)) : 1;
        putStyle(lni, { transform: `translate(${num(from + (steps[i][1] - from) * q)}px, 0px)` });
      }
      if (marks !== 'none') for (const entry of spoken) markWord(entry, t);
      for (const { inner, word } of flickers) {
        const from =
          (times.words.get(word.id) ?? group.start) + Math.max(0.05, come.duration / speed);
        putStyle(inner, { opacity: t < from ? '' : num(flickerAt((t - from) / 0.5), 3) });
      }
    },
  };
}

/** The element that carries a style's classes, colours, fonts and place. */
function wrapperMarkup(scene, H) {
  const { settings, left, geo } = scene;
  const classes = ['ovr-cap', `ovr-cap--${settings.style}`, `ovr-act-${settings.active}`];
  if (settings.uppercase) classes.push('ovr-up');
  if (left) classes.push('ovr-left');
  const { css, weight } = builtinFont(scene.style.font, scene.style.weight);
  let style = `top:${num(clamp(settings.y, 0, 1) * H)}px;font-size:${num(geo.base, 3)}px;`;
  style += `font-family:${css};font-weight:${weight};`;
  style += `--cap-color:${rgb(settings.color)};--cap-hl:${scene.highlight};--cap-on-hl:${scene.ink};`;
  for (const role of ['sans', 'serif']) {
    const font = settings.fonts[role];
    if (!font) continue;
    classes.push(`ovr-u-${role}`);
    style += `--ovr-${role}:"${fontFamilyName(font)}", ${ROLE_FONTS[role]};--ovr-${role}-w:${num(font.weight, 0)};--ovr-${role}-st:normal;`;
  }
  return `<div class="${attr(classes.join(' '))}" style="${attr(style)}">`;
}

/**
 * Draws captions into `layer` and hangs them on the timeline's clock. A caption's text is set and
 * measured when it first comes on screen, so a long project costs nothing. `U` is the unit of
 * sizes, `opts.groups` replaces the project's own captions. Answers {settings, groups: [{g, gEl,
 * set()}]}, or null when captions are off.
 */
export function buildCaptions(P, layer, tl, doc, U, opts = {}) {
  layer.textContent = '';
  layer.style.mixBlendMode = '';
  const settings = captionSettings(P);
  if (!settings.enabled) return null;
  const { width, height } = P.canvas;
  const style = captionStyleOf(settings.style);
  const geo = captionGeometry(style, { settings, width, height, unit: U });
  const [r, g, b] = channels(settings.color);
  const lit = channels(settings.highlight);
  const clock = clockOf(tl);
  const scene = {
    settings,
    style,
    geo,
    layer,
    width,
    clock,
    left: geo.look.align === 'left',
    highlight: rgb(settings.highlight),
    ink: inkOn(settings.highlight),
    sung: (q) =>
      `rgba(${[r, g, b].map((c, i) => num(c + (lit[i] - c) * q, 0)).join(', ')}, ${num(0.5 + 0.5 * q, 3)})`,
  };
  if (settings.style === 'invert') layer.style.mixBlendMode = 'difference';
  const groups = opts.groups ?? captionGroups(P);
  const shells = groups.map((group) => {
    const dx = ((group.x ?? settings.x) - 0.5) * width;
    const dy = (clamp(group.y ?? settings.y, 0, 1) - clamp(settings.y, 0, 1)) * height;
    let place = Math.abs(dy) > 0.01 ? `top:${num(dy)}px;` : '';
    if (Math.abs(dx) > 0.01) place += `transform:translate(${num(dx)}px, -50%);`;
    const id = attr(group.id);
    return `<div class="ovr-cg ovr-m-${attr(group.mode)}" data-g="${id}" data-caption="${id}" data-first="${attr(group.first)}" style="${place}"></div>`;
  });
  layer.innerHTML = `${wrapperMarkup(scene, height)}${shells.join('')}</div>`;
  const elements = layer.firstChild.children;
  const built = groups.map((group, i) => {
    const gEl = elements[i];
    let drawer = null;
    const set = () => (drawer ??= groupDrawer(scene, group, gEl));
    clock.during(group.start, group.end, {
      show: (on) => (gEl.style.display = on ? 'block' : ''),
      draw: (local) => set().draw(local),
    });
    return { g: group, gEl, set };
  });
  return { settings, groups: built };
}
