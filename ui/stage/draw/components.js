// Where the component engine joins the stage. Until it does, a component shows a plain notice in
// its place, which also stops an export, so that nobody takes a film without it for finished.
import { COMP_TEXT } from '../components/basics.js';
import { hasMotion } from '../motion.js';
import { itemCss, itemStyle, keyItem } from './css.js';
import { inMotion } from './items.js';
import { attr, html, num } from './markup.js';
import { moveItem } from './motion-box.js';

const NOT_YET = 'Components are not available yet in this version of Ovrel.';

/** The sentence of a component that can not be drawn, or "". */
export const compProblem = (P, item) => (P.compDefs?.[item.def] ? NOT_YET : COMP_TEXT.missing);

const boxOf = (P) => ({ w: 0.5 * P.canvas.width, h: 0.12 * P.canvas.height });

/** The style sheets of the components drawn, as finished markup; "" without components. */
export function componentSheets(P) {
  const drawn = [P, ...Object.values(P.nests ?? {})].some((one) =>
    one.comps?.some((c) => !c.disabled),
  );
  if (!drawn) return '';
  return `<style data-ovrc="page">.ovr-cmp{position:absolute;display:none;transform-origin:50% 50%;pointer-events:none}.ovr-cbad{position:absolute;inset:0;display:flex;align-items:center;justify-content:center;box-sizing:border-box;padding:12px;background:rgba(128,128,128,0.85);border:2px dashed rgba(255,255,255,0.7);color:#fff;font:600 28px/1.25 "OVR Sans",sans-serif;text-align:center}</style>`;
}

/** A component item's box; `name` is the attribute that finds it again. */
export function componentBox(ctx, P, item, name) {
  const { w, h } = boxOf(P);
  const place = `left:${num((P.canvas.width - w) / 2)}px;top:${num((P.canvas.height - h) / 2)}px;width:${num(w)}px;height:${num(h)}px;`;
  const style = place + itemStyle(itemCss(P, item, 0, { box: { w, h } }));
  const bad = html`<div class="ovr-cbad"><span>${compProblem(P, item)}</span></div>`;
  return inMotion(
    item,
    `<div class="ovr-cmp ovr-cmp--bad" ${name} data-cid="${attr(item.id)}" style="${attr(style)}">${bad}</div>`,
  );
}

/** Hangs a component item on the clock. */
export function animateComponent(clock, tl, P, item, el) {
  const box = boxOf(P);
  const end = item.start + item.duration;
  clock.during(item.start, end, { show: (on) => (el.style.display = on ? 'block' : '') });
  keyItem(clock, P, item, el, { box, length: item.duration });
  if (hasMotion(item)) moveItem(clock, P, item, el.parentNode, box);
}

/** The fonts that the components of a project need: {refs, faces}. */
export const componentFonts = (P) => ({ refs: [], faces: [] });
