// A page that was handed over is changed element by element. The words of its titles and captions are
// elements of their own, and the scene follows what they and the footage say.
import { captionSettings } from '../model/captions-settings.js';
import { captionGroups } from '../model/captions.js';
import { ON_FRAME } from '../model/frames.js';
import { homeCaptionTrack, layersOf, visible } from '../model/layers.js';
import { titleSize } from '../model/title-box.js';
import { unitOf } from './css.js';
import { attr, esc, num } from './markup.js';
import { hasText } from './titles.js';

const titleId = (i) => `title-${i + 1}`;
const wordId = (group, i) => `caption-${group + 1}-${i + 1}`;

const wordMarkup = ({ id, text, style }) =>
  `<span class="ovr-word" id="${id}"${style ? ` style="${attr(style)}"` : ''}><span class="ovr-t">${esc(text)}</span></span>`;

const timeMarkup = ({ id, text, start, end }, lane) =>
  `<div class="ovr-block clip" id="b-${id}" data-for="${id}" data-start="${num(start, 3)}" data-duration="${num(end - start, 3)}" data-track-index="${lane}" data-timeline-label="${attr(text)}"></div>`;

/** What is said at the same time would lie over each other on a track: each ends before the next. */
function oneByOne(words) {
  const inOrder = words.toSorted((a, b) => a.start - b.start);
  return inOrder.map((word, i) => {
    const next = inOrder[i + 1]?.start ?? Infinity;
    return next > word.start ? { ...word, end: Math.min(word.end, next) } : word;
  });
}

const captionsOf = (P) => (captionSettings(P).enabled ? captionGroups(P) : []);

/** The words of a project by their layers: [{name, groups: [{id, kind, words}], times}]. */
function handedLayers(P) {
  const home = homeCaptionTrack(P)?.id;
  const titles = P.titles.map((t, i) => {
    const style = `font-size: ${titleSize(t, unitOf(P))}px; color: ${t.color ?? '#FFFFFF'}`;
    const word = { id: titleId(i), text: t.text, style, start: t.start, end: t.start + t.duration };
    return { track: t.track, kind: 'title', words: hasText(t) ? [word] : [] };
  });
  const captions = captionsOf(P).map((group, k) => ({
    id: `caption-${k + 1}`,
    track: group.track ?? home,
    kind: 'caption',
    words: group.words.map(({ text, start, end }, i) => ({ id: wordId(k, i), text, start, end })),
  }));
  return layersOf(P)
    .filter((track) => visible(P, track.id))
    .map(({ id, kind }) => {
      const all = { text: titles, captions }[kind] ?? [];
      const groups = all.filter(({ track, words }) => track === id && words.length);
      const times = oneByOne(groups.flatMap(({ words }) => words));
      return { name: kind === 'text' ? 'Text' : 'Captions', groups, times };
    })
    .filter(({ groups }) => groups.length);
}

/** The words of a project's titles and captions, on tracks from `lane` on. */
export function handedWords(P, lane) {
  const written = handedLayers(P).map(({ name, groups, times }, n) => {
    const words = groups.map(({ id, kind, words: own }) => {
      const named = id ? ` id="${id}"` : '';
      return `<div${named} data-ovr-group="${kind}">${own.map(wordMarkup).join(' ')}</div>`;
    });
    const label = `<div class="ovr-label clip" id="track-${n + 1}" data-start="0" data-duration="0.05" data-track-index="${lane + n}" data-timeline-label="${name}"></div>`;
    return [...words, label, ...times.map((word) => timeMarkup(word, lane + n))].join('\n');
  });
  return `\n<div class="ovr-handed" hidden>\n${written.join('\n')}\n</div>\n`;
}

const span = ({ start, end }) => ({ start, duration: end - start });
const near = (a, b) => Math.abs(a - b) <= 2 * ON_FRAME;

/** {start, duration} of a timed element, when it is not the time that the scene has for it. */
function otherTime(el, { start, duration }) {
  const now = { start: parseFloat(el?.dataset.start), duration: parseFloat(el?.dataset.duration) };
  if (!Number.isFinite(now.start) || !(now.duration > 0)) return null;
  return near(now.start, start) && near(now.duration, duration) ? null : now;
}

const hex = (color) =>
  /^#/.test(color)
    ? color
    : `#${(color.match(/[\d.]+/g) ?? [255, 255, 255])
        .slice(0, 3)
        .map((v) => Math.round(v).toString(16).padStart(2, '0'))
        .join('')}`;

const LETTERS = ['font-family', 'font-weight', 'font-style', 'text-transform'];

/** A title as its word has it; `time` is another one than before, if any. */
function titleNow(t, word, time, view) {
  const letters = LETTERS.map((name) => [name, word.style.getPropertyValue(name)]);
  return {
    ...t,
    ...time,
    text: word.querySelector('.ovr-t').textContent,
    color: hex(view.getComputedStyle(word).color),
    handed: {
      word,
      size: parseFloat(word.style.fontSize) || null,
      letters: Object.fromEntries(letters.filter(([, value]) => value)),
    },
  };
}

/** A caption as its words have it; null when none has a text any more. `timeOf(id)` is a new time. */
function captionNow(group, k, wordOf, timeOf) {
  const words = new Map();
  let moved = false;
  group.words.forEach((word, i) => {
    const el = wordOf(wordId(k, i));
    const text = el?.querySelector('.ovr-t').textContent.trim();
    if (!text) return;
    const time = timeOf(wordId(k, i));
    moved ||= !!time;
    const now = time && { start: time.start, end: time.start + time.duration };
    words.set(word.id, { ...word, text, el, ...now });
  });
  if (!words.size) return null;
  const kept = group.lines
    .map((line, i) => ({
      role: group.roles[i],
      line: line.flatMap(({ id }) => words.get(id) ?? []),
    }))
    .filter(({ line }) => line.length);
  const all = [...words.values()];
  const tail = Math.max(0, group.end - group.words.at(-1).end);
  return {
    ...group,
    words: all,
    lines: kept.map(({ line }) => line),
    roles: kept.map(({ role }) => role),
    ...(moved && {
      start: Math.min(...all.map(({ start }) => start)),
      end: Math.max(...all.map(({ end }) => end)) + tail,
    }),
  };
}

/**
 * Gives the drawn project P what the elements of its handed-over page say, and answers what else the
 * scene takes from them: {clips(seg): another time of a main clip, groups: the captions, duration}.
 */
export function followPage(root, P) {
  const doc = root.ownerDocument;
  const blocks = new Map();
  for (const el of root.querySelectorAll('.ovr-block')) blocks.set(el.dataset.for, el);
  const words = new Map(handedLayers(P).flatMap(({ times }) => times.map((one) => [one.id, one])));
  const timeOf = (id) => words.has(id) && otherTime(blocks.get(id), span(words.get(id)));
  const groups = captionsOf(P).flatMap(
    (group, k) => captionNow(group, k, (id) => doc.getElementById(id), timeOf) ?? [],
  );
  P.overlays = P.overlays.map((item) => {
    const time = otherTime(doc.getElementById(`o-${item.id}`), item);
    return time ? { ...item, ...time } : item;
  });
  P.titles = P.titles.map((t, i) => {
    const word = doc.getElementById(titleId(i));
    return word ? titleNow(t, word, timeOf(titleId(i)), doc.defaultView) : t;
  });
  return {
    clips: (seg) => otherTime(doc.getElementById(`v-${seg.clip.id}`), span(seg)),
    groups,
    duration: parseFloat(root.dataset.duration) || 0,
  };
}
