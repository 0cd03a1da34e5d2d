// Components on the stage: their boxes, style sheets and fonts, and their motion on the clock.
import { COMP_TEXT } from '../components/basics.js';
import { renderComponent } from '../components/drawing.js';
import { drawLive, liveInject, liveRestTime, liveRooms, liveSlots } from '../components/live.js';
import { prefixesOf } from '../components/names.js';
import { motionPlan } from '../components/plan.js';
import { playMotion } from '../components/play.js';
import { compBox } from '../components/state.js';
import { controlValues } from '../components/values.js';
import { valueAt, hasKeys } from '../keyframes.js';
import { compState, compValueOpts } from '../model/comp-values.js';
import { fontFamilyName } from '../model/fonts.js';
import { hasMotion } from '../motion.js';
import { blurSigma } from './colour-blur.js';
import { putStyle } from './clock.js';
import { isBlurred, itemCss, itemStyle, keyItem } from './css.js';
import { inMotion, inSpill, spillAttr } from './items.js';
import { attr, html, num } from './markup.js';
import { moveItem } from './motion-box.js';

/** The sentence of a component that can not be drawn, or "". */
export function compProblem(P, item) {
  const state = compState(P, item.def);
  if (state.ok) return '';
  if (state.problem === COMP_TEXT.missing) return COMP_TEXT.missing;
  return `${state.name}: ${COMP_TEXT.problem}. ${state.problem}`.trim();
}

const boxOf = (P, item) => compBox(compState(P, item.def), P.canvas.width, P.canvas.height);

/** The name of one drawn copy. With the odd id of a foreign file it could be that of a part of the page. */
function instanceOf({ id, nkey }) {
  const own = /^m[a-z0-9]+$/.test(id) ? id : `m-${id}`;
  return nkey ? `${own}-${nkey}` : own;
}

/** A copy inside a sequence keeps the item's own time for its motion. */
const timeOf = (item) => ({
  start: item.cstart ?? item.start,
  duration: item.cdur ?? item.duration,
});

/** What every drawing of an item takes: {def, values, opts, live}. */
function drawingOf(P, item) {
  const state = compState(P, item.def);
  const box = boxOf(P, item);
  const valueOpts = { ...compValueOpts(P), fontFamily: fontFamilyName };
  const opts = { ...valueOpts, key: item.def, inst: instanceOf(item), seed: item.id };
  Object.assign(opts, timeOf(item), { timing: item.timing });
  if (state.fill) Object.assign(opts, { width: box.dw, height: box.dh });
  const live = { ...opts, W: box.dw, H: box.dh, valueOpts };
  return { state, def: state.def, values: item.values, box, opts, live };
}

/** The motion plan of a component item, or null when it can not be drawn. */
export function compMotion(P, item) {
  const { def, values, opts } = drawingOf(P, item);
  return def ? motionPlan(def, values, opts) : null;
}

const PAGE_RULES =
  '.ovr-cmp{position:absolute;display:none;transform-origin:50% 50%;pointer-events:none}' +
  '.ovr-cmp *{pointer-events:none!important}' +
  '.ovr-cclip{position:absolute;inset:0;overflow:hidden}' +
  '.ovr-cin{position:absolute;left:0;top:0;transform-origin:0 0}' +
  '[data-ci]{position:relative;overflow:hidden;container-type:size}' +
  '.ovr-cbad{position:absolute;inset:0;display:flex;align-items:center;justify-content:center;' +
  'box-sizing:border-box;padding:12px;background:rgba(128,128,128,0.85);border:2px dashed ' +
  'rgba(255,255,255,0.7);color:#fff;font:600 28px/1.25 "OVR Sans",sans-serif;text-align:center}';

const styleElement = (name, css) =>
  `<style data-ovrc="${attr(name)}">${css.replaceAll('<', '\\3c ')}</style>`;

/** The style sheets of the components drawn with `ctx`, as finished markup; "" without any. */
export const componentSheets = (ctx) =>
  ctx.sheets
    ? styleElement('page', PAGE_RULES) +
      [...ctx.sheets].map(([name, css]) => styleElement(name, css)).join('')
    : '';

/** The drawn copy inside its box; throws what the caller's asset function throws. */
function bodyOf(ctx, P, item) {
  const { state, def, values, box, opts, live } = drawingOf(P, item);
  const assetUrl = (path) => ctx.asset('comp', `${state.fileKey}/${path}`);
  const mediaUrl = (id) => ctx.asset('media', id);
  const rooms = liveRooms(def, values, live.valueOpts);
  const drawn = renderComponent(def, values, { ...opts, rooms, assetUrl, mediaUrl });
  const name = drawn.perInstance ? `${item.def} ${opts.inst}` : item.def;
  ctx.sheets.set(name, drawn.css);
  const rest = liveRestTime(def, opts.duration, opts.timing);
  const markup = liveInject(drawn.markup, liveSlots(def, values, { ...live, lt: rest }));
  const sigma = blurAt(P, item, 0);
  const clip = sigma > 0 ? ` style="filter:blur(${num(sigma, 3)}px);"` : '';
  const size = `width:${num(box.dw, 4)}px;height:${num(box.dh, 4)}px;transform:scale(${num(box.k, 6)});`;
  return `<div class="ovr-cclip"${clip}><div class="ovr-cin" style="${size}">${markup}</div></div>`;
}

const blurAt = (P, item, local) =>
  blurSigma(valueAt(item, 'blur', local), P.canvas.width, P.canvas.height);

/** A component item's box; `name` is the attribute that finds it again. */
export function componentBox(ctx, P, item, name) {
  ctx.sheets ??= new Map();
  const { w, h } = boxOf(P, item);
  let problem = compProblem(P, item);
  let body = '';
  let lost = null;
  if (!problem)
    try {
      const asset = (...args) => {
        try {
          return ctx.asset(...args);
        } catch (error) {
          lost = error;
          throw error;
        }
      };
      const own = { asset, sheets: ctx.sheets };
      body = bodyOf(own, P, item);
    } catch (error) {
      // A film without one of its files must not be made; anything else shows in the picture.
      if (lost) throw lost;
      problem = `${compState(P, item.def).name}: ${COMP_TEXT.problem}.`;
      console.error(error);
    }
  const css = itemCss(P, item, 0, { box: { w, h } });
  const place = `left:${num((P.canvas.width - w) / 2)}px;top:${num((P.canvas.height - h) / 2)}px;width:${num(w)}px;height:${num(h)}px;`;
  if (problem) body = String(html`<div class="ovr-cbad"><span>${problem}</span></div>`);
  return inMotion(
    item,
    `<div class="ovr-cmp${problem ? ' ovr-cmp--bad' : ''}" ${name} data-cid="${attr(item.id)}" data-ckey="${attr(item.def)}" style="${attr(place + itemStyle(css))}"${spillAttr(css)}>${inSpill(css, body)}</div>`,
  );
}

/** Hangs a component item on the clock. */
export function animateComponent(clock, tl, P, item, el) {
  const box = boxOf(P, item);
  const end = item.start + item.duration;
  clock.during(item.start, end, { show: (on) => (el.style.display = on ? 'block' : '') });
  keyItem(clock, P, item, el, { box, length: item.duration });
  if (hasMotion(item)) moveItem(clock, P, item, el.parentNode, box);
  const clip = el.querySelector('.ovr-cclip');
  if (!clip) return;
  if (isBlurred(item) && hasKeys(item, 'blur'))
    clock.during(item.start, end, {
      draw: (local) => {
        const sigma = blurAt(P, item, local);
        putStyle(clip, { filter: sigma > 0 ? `blur(${num(sigma, 3)}px)` : '' });
      },
    });
  const { def, values, opts, live } = drawingOf(P, item);
  const holder = clock.gsap.timeline({ paused: true });
  tl.add(holder, 0);
  // Prepared when it first comes on screen: until then it costs an edit nothing.
  let play = null;
  const draw = (local) => {
    if (!clip.isConnected) return; // a card that is not in the page yet has no look to start from
    play ??= [
      drawLive(def, values, live, clip),
      playMotion(clock.gsap, holder, clip, motionPlan(def, values, opts)),
    ];
    const t = item.start + local;
    play[0]?.(t - opts.start);
    play[1](t);
  };
  clock.during(item.start, end, { draw });
}

/** The fonts that the components of a project need: {refs: installed ones, faces: their own}. */
export function componentFonts(P) {
  const refs = new Map();
  const faces = new Set();
  for (const holder of [P, ...Object.values(P.nests ?? {})])
    for (const item of holder?.comps ?? []) {
      const { def } = item.disabled ? {} : compState(P, item.def);
      if (!def) continue;
      const named = prefixesOf(item.def).family;
      for (const { family } of def.fonts) faces.add(`1em "${named(family)}"`);
      const all = controlValues(def, item.values, compValueOpts(P));
      for (const { id, type } of def.controls) {
        if (type !== 'font') continue;
        const font = all[id];
        if (!font.builtin && !font.bundled) refs.set(fontFamilyName(font), font);
      }
    }
  return { refs: [...refs.values()], faces: [...faces] };
}
