// The moving cards of the components gallery, drawn with the real stage.
import { isPlain } from '../model/numbers.js';
import { compState } from '../model/comp-values.js';
import { compBox, restOf } from '../components/state.js';
import { startClock } from './clock.js';
import { animateComponent, componentBox, componentSheets } from './components.js';
import { num } from './markup.js';

const FILLS = 0.92; // how much of a card a component takes
const PAUSE = 0.6; // seconds between two runs

// A card must never share names with the player's own copy of the same component, nor with another
// card: their style sheets and ids live in one document.
let cards = 0;

/**
 * A definition as a card shows it: {html, item, Q, length, box, k, ok}; `Q` is a project that holds
 * nothing else. Options: {width, height, values, timing, assetUrl(path)}.
 */
export function componentSampleMarkup(def, options = {}) {
  cards += 1;
  const key = `k-lib${cards}`;
  const frame = def?.frame ?? {};
  const canvas = { width: frame.width || 1080, height: frame.height || 1920, fps: 30 };
  const length = Math.max(0.2, Number(def?.length) || 2);
  const item = {
    id: `card${cards}`,
    def: key,
    track: 'V2',
    start: 0,
    duration: length,
    x: 0,
    y: 0,
    scale: 1,
    rotation: 0,
    opacity: 1,
    values: isPlain(options.values) ? options.values : {},
    timing: options.timing,
  };
  const Q = { canvas, compDefs: { [key]: def }, comps: [item], media: [] };
  const { assetUrl = () => '' } = options;
  const asset = (type, id) => (type === 'comp' ? assetUrl(id.slice(id.indexOf('/') + 1)) : '');
  const ctx = { asset };
  const markup = componentBox(ctx, Q, item, 'data-c="0"');
  const state = compState(Q, key);
  const { w, h } = compBox(state, canvas.width, canvas.height);
  const [width, height] = [options.width ?? 160, options.height ?? 120];
  const k = FILLS * Math.min(width / w, height / h);
  const place =
    `position:absolute;left:${num((width - k * canvas.width) / 2)}px;top:${num((height - k * canvas.height) / 2)}px;` +
    `width:${num(canvas.width)}px;height:${num(canvas.height)}px;` +
    `transform-origin:0 0;transform:scale(${num(k, 6)});background:none;`;
  const html = `${componentSheets(ctx)}<div class="ovr-canvas" style="${place}">${markup}</div>`;
  return { html, item, Q, length, box: { w, h }, k, ok: state.ok };
}

/**
 * A card that shows a component again and again; `sampleDestroy` stops it. Options as above, and
 * {document, gsap}.
 */
export function componentSample(def, options = {}) {
  const doc = options.document ?? document;
  const gsap = options.gsap ?? doc.defaultView.gsap;
  const width = Math.max(20, options.width ?? 160);
  const height = Math.max(20, options.height ?? 120);
  const { html, item, Q, length } = componentSampleMarkup(def, { ...options, width, height });
  const card = doc.createElement('div');
  card.className = 'ovr-loop ovr-csample';
  card.style.cssText = `width:${num(width)}px;height:${num(height)}px;`;
  card.innerHTML = html;
  const tl = gsap.timeline({ repeat: -1 });
  const clock = startClock(tl, gsap);
  animateComponent(clock, tl, Q, item, card.querySelector('.ovr-cmp'));
  clock.run(length + PAUSE);
  card.__ovrLoop = { tl, rest: restOf(length) };
  return card;
}
