// A page that was handed over is changed element by element. The words of its titles and captions are
// elements of their own, and the scene follows what they and the footage say.
import { captionSettings } from '../model/captions-settings.js';
import { captionGroups } from '../model/captions.js';
import { ON_FRAME } from '../model/frames.js';
import { homeCaptionTrack, layersOf, visible } from '../model/layers.js';
import { unitOf } from './css.js';
import { attr, esc, num } from './markup.js';
import { hasText, titleSize } from './titles.js';

const titleId = (i) => `title-${i + 1}`;
const wordId = (group, i) => `caption-${group + 1}-${i + 1}`;

const wordMarkup = (id, text, style = '') =>
  `<span class="ovr-word" id="${id}"${style && ` style="${attr(style)}"`}><span class="ovr-t">${esc(text)}</span></span>`;

const timeMarkup = (id, { text, start, end }, lane) =>
  `<div class="ovr-block clip" id="b-${id}" data-for="${id}" data-start="${num(start, 3)}" data-duration="${num(end - start, 3)}" data-track-index="${lane}" data-timeline-label="${attr(text)}"></div>`;

/** The words of a project's titles and captions, on tracks from `lane` on. */
export function handedWords(P, lane) {
  const tracks = [];
  const home = homeCaptionTrack(P)?.id;
  const groups = captionSettings(P).enabled ? captionGroups(P) : [];
  for (const { id, kind } of layersOf(P).filter((track) => visible(P, track.id))) {
    const own = { name: kind === 'text' ? 'Text' : 'Captions', words: '', times: [] };
    if (kind === 'text')
      P.titles.forEach((t, i) => {
        if (t.track !== id || !hasText(t)) return;
        const style = `font-size: ${titleSize(t, unitOf(P))}px; color: ${t.color ?? '#FFFFFF'}`;
        own.words += `<div data-ovr-group="title">${wordMarkup(titleId(i), t.text, style)}</div>\n`;
        own.times.push([titleId(i), { ...t, end: t.start + t.duration }]);
      });
    else if (kind === 'captions')
      groups.forEach((group, k) => {
        if ((group.track ?? home) !== id) return;
        const all = group.words.map((word, i) => {
          own.times.push([wordId(k, i), word]);
          return wordMarkup(wordId(k, i), word.text);
        });
        own.words += `<div id="caption-${k + 1}" data-ovr-group="caption">${all.join(' ')}</div>\n`;
      });
    if (own.times.length) tracks.push(own);
  }
  const written = tracks.map(({ name, words, times }, n) => {
    const inOrder = times.sort(([, a], [, b]) => a.start - b.start);
    const blocks = inOrder.map(([id, time], i) => {
      // What is said at the same time would lie over each other on the track.
      const next = inOrder[i + 1]?.[1].start ?? Infinity;
      const end = next > time.start ? Math.min(time.end, next) : time.end;
      return timeMarkup(id, { ...time, end }, lane + n);
    });
    const label = `<div class="ovr-label clip" id="track-${n + 1}" data-start="0" data-duration="0.05" data-track-index="${lane + n}" data-timeline-label="${name}"></div>`;
    return `${words}${label}\n${blocks.join('\n')}\n`;
  });
  return `\n<div class="ovr-handed" hidden>\n${written.join('')}</div>\n`;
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

/** A title as its word has it. */
function titleNow(t, word, time, view) {
  const letters = LETTERS.map((name) => [name, word.style.getPropertyValue(name)]);
  return {
    ...t,
    ...otherTime(time, t),
    text: word.querySelector('.ovr-t').textContent,
    color: hex(view.getComputedStyle(word).color),
    handed: {
      word,
      size: parseFloat(word.style.fontSize) || null,
      letters: Object.fromEntries(letters.filter(([, value]) => value)),
    },
  };
}

/** A caption as its words have it; null when none has a text any more. */
function captionNow(group, k, wordOf, timeOf) {
  const words = new Map();
  let moved = false;
  group.words.forEach((word, i) => {
    const el = wordOf(wordId(k, i));
    const text = el?.querySelector('.ovr-t').textContent.trim();
    if (!text) return;
    const { start, duration } = timeOf(wordId(k, i), word);
    moved ||= !near(start, word.start);
    words.set(word.id, { ...word, text, el, start, end: start + duration });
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
 * scene takes from them: {clips: times of main clips by their ids, groups: the captions, duration}.
 */
export function followPage(root, P) {
  const doc = root.ownerDocument;
  const times = new Map();
  for (const el of root.querySelectorAll('.ovr-block')) times.set(el.dataset.for, el);
  P.overlays = P.overlays.map((item) => {
    const time = otherTime(doc.getElementById(`o-${item.id}`), item);
    return time ? { ...item, ...time } : item;
  });
  P.titles = P.titles.map((t, i) => {
    const word = doc.getElementById(titleId(i));
    return word ? titleNow(t, word, times.get(titleId(i)), doc.defaultView) : t;
  });
  const timeOf = (id, word) => {
    const own = span(word);
    const now = otherTime(times.get(id), own);
    // The end may only have been cut for the track.
    return now && !(near(now.start, own.start) && now.duration < own.duration) ? now : own;
  };
  const groups = captionSettings(P).enabled ? captionGroups(P) : [];
  return {
    clips: (seg) => otherTime(doc.getElementById(`v-${seg.clip.id}`), span(seg)),
    groups: groups.flatMap(
      (group, k) => captionNow(group, k, (id) => doc.getElementById(id), timeOf) ?? [],
    ),
    duration: parseFloat(root.dataset.duration) || 0,
  };
}
