// The card of a caption style, drawn with the real captions.
import { pickKey } from '../model/captions-words.js';
import { captionLines } from '../model/captions-layout.js';
import { captionSettings } from '../model/captions-settings.js';
import { captionStyleOf } from '../model/captions-styles.js';
import { normalizeProject } from '../model/clean.js';
import { buildCaptions } from './captions.js';
import { startClock } from './clock.js';
import { ensureFontFaces, loadStageFonts, stageFontsReady } from './fonts.js';
import { num } from './markup.js';

export const SAMPLE_TEXT = 'the most important is consistent';

const WIDTH = 1080;
const STEP = 0.16; // seconds from word to word

/** The words that a card shows, and the line layout of its one caption. */
function sampleGroup(P, styleId, text) {
  const style = captionStyleOf(styleId);
  let words = text.split(/\s+/).map((word, i) => ({
    id: `s${i}`,
    text: word,
    start: 0.05 + STEP * i,
    end: 0.05 + STEP * i + 0.144,
  }));
  if (style.words) {
    const from = Math.max(
      0,
      Math.min(pickKey(words) - (style.words - 1), words.length - style.words),
    );
    const shift = STEP * from;
    words = words
      .slice(from, from + style.words)
      .map((word) => ({ ...word, start: word.start - shift, end: word.end - shift }));
  }
  const settings = captionSettings(P);
  const mode = settings.mode === 'mixed' ? 'stack' : settings.mode;
  const key = pickKey(words);
  const ctx = { width: 1080, height: 1920, settings };
  const { lines, roles } = captionLines(words, key, mode, style, ctx);
  const end = words.length * STEP + 60;
  return {
    id: 'sample',
    start: 0.05,
    end,
    mode,
    words,
    lines,
    roles,
    key: words[key].id,
    first: words[0].id,
    x: 0.5,
    y: 0.5,
  };
}

/** Draws (or draws again) a card that is in the page. */
function drawCard(card, { gsap, P, group, width, height }) {
  const canvas = card.firstChild;
  const layer = canvas.firstChild;
  const tl = gsap.timeline({ paused: true });
  const clock = startClock(tl, gsap);
  const { settings, groups } = buildCaptions(P, layer, tl, card.ownerDocument, WIDTH, {
    groups: [group],
  });
  clock.run(group.end);
  const { duration } = settings.motion.in;
  const still = group.words.at(-1).start + Math.max(duration / (settings.speed || 1), 0.05) + 0.6;
  tl.time(still);
  const block = groups[0].set().cgi.offsetHeight;
  const k = Math.min(width / WIDTH, (0.9 * height) / (block || 1));
  const x = (width - WIDTH * k) / 2;
  const y = (height - P.canvas.height * k) / 2;
  canvas.style.transform = `translate(${num(x)}px, ${num(y)}px) scale(${num(k, 5)})`;
  return { tl, still };
}

/**
 * A card that shows a caption style at rest. Options: {document, gsap, width, height, text,
 * settings (caption settings), fontUrl}.
 */
export function captionSample(styleId, options = {}) {
  const doc = options.document ?? document;
  const gsap = options.gsap ?? doc.defaultView.gsap;
  const width = Math.max(40, options.width ?? 240);
  const height = Math.max(30, options.height ?? 160);
  const text = (options.text ?? '').trim() || SAMPLE_TEXT;
  const tall = Math.max(200, Math.round((WIDTH * height) / width));
  const P = normalizeProject({
    canvas: { width: WIDTH, height: tall, fps: 30 },
    captions: {
      ...options.settings,
      enabled: true,
      style: styleId,
      y: 0.5,
      size: options.settings?.size ?? 1,
      maxWords: 8,
      words: [],
    },
  });
  ensureFontFaces(doc, P, options.fontUrl);
  const card = doc.createElement('div');
  card.className = 'ovr-sample';
  card.style.cssText = `width:${num(width)}px;height:${num(height)}px;`;
  card.innerHTML = `<div class="ovr-canvas" style="width:${WIDTH}px;height:${tall}px;"><div class="ovr-layer ovr-captions"></div></div>`;

  const plan = { gsap, P, group: sampleGroup(P, styleId, text), width, height };
  const state = { P, dead: false };
  card.__ovrSample = state;
  state.replay = () => {
    state.tl?.kill();
    const holder = card.isConnected ? null : doc.createElement('div');
    if (holder) {
      holder.style.cssText = 'position:absolute;left:-20000px;top:0;visibility:hidden;';
      holder.append(card);
      doc.body.append(holder);
    }
    Object.assign(state, drawCard(card, plan));
    if (holder) {
      card.remove();
      holder.remove();
    }
  };
  state.replay();
  if (!stageFontsReady(doc, P))
    loadStageFonts(doc, P).then(() => {
      if (!state.dead) state.replay();
    });
  return card;
}

/** Plays the entrance of a card's style once; answers that tween. */
export function captionSampleMotion(card) {
  const { tl, still } = card.__ovrSample;
  return tl.tweenFromTo(0, still, { ease: 'none' });
}
