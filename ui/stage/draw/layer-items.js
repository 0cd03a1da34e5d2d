// What lies on a video layer, in the project and inside its sequences alike: one list of entries
// that is first written as markup and then hung on the clock.
import { clamp } from '../model/numbers.js';
import { hasMotion, motionOf } from '../motion.js';
import { adjustBelow, animateAdjust, animateColour } from './colour.js';
import { putStyle } from './clock.js';
import { animateComponent, componentBox } from './components.js';
import { itemCss, itemStyle, keyItem } from './css.js';
import { inMotion, modeOf, overlayBox, overlayOpts, shapeBox, shapeSize } from './items.js';
import { attr, num } from './markup.js';
import { moveItem } from './motion-box.js';
import { overlayEntries } from './nests.js';
import { isItemNear } from './times.js';

/**
 * The entries of one of the project's own video layers, bottom to top: {type, item, at, entries};
 * `at` is the attribute and value that finds the element again.
 */
export function entriesOf(P, trackId) {
  const near = isItemNear(P);
  const own = (list, type, name) =>
    (list ?? []).flatMap((item, i) =>
      item.track === trackId && !item.disabled && near(item)
        ? [{ type, item, at: [name, String(i)] }]
        : [],
    );
  const footage = own(P.overlays, 'ov', 'data-i').map((entry) => {
    if (!entry.item.nest) return entry;
    return { ...entry, type: 'nest', entries: overlayEntries(P, entry.item, Number(entry.at[1])) };
  });
  return [...footage, ...own(P.shapes, 'shape', 'data-s'), ...own(P.comps, 'comp', 'data-c')];
}

const nameOf = ({ at }) => `${at[0]}="${attr(at[1])}"`;

/** The entries of a sequence with the attribute that finds them. */
const withNames = (entries) =>
  entries.list.map((entry) => ({ ...entry, at: ['data-n', entry.key] }));

const isBlended = (item) => !!item?.blend && item.blend !== 'normal';
const itemsOfEntry = (entry) => entry.items ?? [entry.item];

/** The markup of a sequence in the frame of the item that shows it. */
export function nestMarkup(ctx, entries, outer = 1) {
  if (!entries) return '';
  const { frame, P: Q } = entries;
  const place = frame.same
    ? ''
    : ` style="left:${num(frame.ox)}px;top:${num(frame.oy)}px;width:${num(frame.Wc)}px;height:${num(frame.Hc)}px;right:auto;bottom:auto;transform-origin:0 0;transform:scale(${num(frame.k, 6)});isolation:isolate;"`;
  const list = withNames(entries);
  const blended = list.some((entry) => itemsOfEntry(entry).some(isBlended));
  const write = (some) => some.map((entry) => entryMarkup(ctx, Q, entry, outer * frame.k)).join('');
  let inside = '';
  if (!blended && !entries.adjust.length) inside = write(list);
  else {
    const layers = ['~main', ...entries.layers, ...list.map((entry) => entry.layer)];
    for (const layer of new Set(layers)) {
      const name = `${entries.key}:${layer}`;
      const adjust = entries.adjust.filter((item) => item.track === layer);
      if (adjust.length)
        inside = adjustBelow(Q, adjust, inside, { name: ['data-ovr-nadj', name], z: () => '' });
      const own = list.filter((entry) => entry.layer === layer);
      if (own.some((entry) => itemsOfEntry(entry).some(isBlended)))
        inside += `<div class="ovr-layer ovr-nlayer" data-ovr-nl="${attr(name)}">${write(own)}</div>`;
      else inside += write(own);
    }
  }
  return `<div class="ovr-nest"${place}>${inside}</div>`;
}

/** The markup of one entry. `outer` is how far the boxes around it enlarge it. */
export function entryMarkup(ctx, P, entry, outer = 1) {
  const { type, item } = entry;
  const name = nameOf(entry);
  if (type === 'shape') return shapeBox(P, item, name);
  if (type === 'comp')
    return ctx.plays(item.start, item.start + item.duration)
      ? componentBox(ctx, P, item, name)
      : '';
  if (type === 'title') return `<div class="ovr-layer ovr-ntitles" ${name}></div>`;
  if (type === 'nest') {
    const style = attr(itemStyle(itemCss(P, item, 0)));
    const inside = nestMarkup(ctx, entry.entries, outer);
    return inMotion(
      item,
      `<div class="ovr-ov ovr-ov--full ovr-nestbox" ${name}><div class="ovr-oxf" style="${style}">${inside}</div></div>`,
    );
  }
  const nested = !!item.nkey;
  const lane = nested ? ctx.newLane() : ctx.laneOf(item.track);
  return overlayBox(ctx, P, item, { name, lane, heard: nested || ctx.heard(item), outer });
}

// ---- on the clock -----------------------------------------------------------------------------

const ENTRANCES = {
  card: { most: [0.35, 0.22], ease: ['back.out(1.6)', 'power2.in'] },
  top: { most: [0.35, 0.22], ease: ['power3.out', 'power3.in'] },
  full: { most: [0.2, 0.15], ease: ['power1.out', 'power1.in'] },
};

/** How footage comes and goes by itself, on each side that its Motion leaves alone. */
function animateEntrance(clock, P, item, box) {
  const mode = modeOf(item);
  if (item.nkey || item.cut) return;
  const motion = hasMotion(item) ? motionOf(item) : {};
  const { most, ease } = ENTRANCES[mode];
  const length = item.duration;
  const inTime = motion.in ? 0 : Math.min(most[0], 0.35, length / 3);
  const outTime = motion.out ? 0 : Math.min(most[1], 0.22, length / 4);
  const [come, go] = ease.map(clock.ease);
  const H = P.canvas.height;
  const draw = (local) => {
    const left = length - local;
    const entering = local < inTime;
    const leaving = !entering && left < outTime;
    const q = entering
      ? come(clamp(local / inTime, 0, 1))
      : leaving
        ? go(clamp(1 - left / outTime, 0, 1))
        : 0;
    const css = { transform: '', opacity: '' };
    if (mode === 'top') {
      const y = entering ? -100 * (1 - q) : -100 * q;
      if (entering || leaving) css.transform = `translate(0px, ${num(y, 3)}%)`;
    } else if (entering) {
      css.opacity = num(clamp(q, 0, 1), 4);
      if (mode === 'card')
        css.transform = `translate(0px, ${num(0.03 * H * (1 - q))}px) scale(${num(0.86 + 0.14 * q, 4)})`;
    } else if (leaving) {
      css.opacity = num(clamp(1 - q, 0, 1), 4);
      if (mode === 'card') css.transform = `scale(${num(1 - 0.06 * q, 4)})`;
    }
    putStyle(box, css);
  };
  clock.during(item.start, item.start + length, { draw });
}

/** Hangs an entry on the clock. `scene` is what `buildScene` works with. */
export function animateEntry(scene, P, entry) {
  const { clock, tl, film, swapper } = scene;
  const { type, item } = entry;
  const el = scene.find(...entry.at);
  if (!el) return;
  if (type === 'title') {
    scene.titles(P, el, entry.items, clock);
    return;
  }
  if (type === 'comp') {
    animateComponent(clock, tl, P, item, el);
    return;
  }
  const end = item.start + item.duration;
  clock.during(item.start, end, { show: (on) => (el.style.display = on ? 'block' : '') });
  if (type === 'shape') {
    const box = shapeSize(P, item);
    keyItem(clock, P, item, el, { box, length: item.duration, swapper });
    if (hasMotion(item)) moveItem(clock, P, item, el.parentNode, box);
    return;
  }
  const oxf = el.firstChild;
  if (hasMotion(item)) moveItem(clock, P, item, el.parentNode);
  if (type === 'nest') {
    keyItem(clock, P, item, oxf, { length: item.duration, swapper });
    animateNest(scene, entry.entries);
    return;
  }
  keyItem(clock, P, item, oxf, { ...overlayOpts(P, item), length: item.duration, swapper });
  animateColour(clock, P, item, { film, kind: 'o', box: oxf, start: item.start, end });
  animateEntrance(clock, P, item, el);
  scene.overlays.push({ item, box: el, media: oxf.querySelector('video, img') });
}

/** Hangs everything inside a sequence on the clock. */
export function animateNest(scene, entries) {
  if (!entries) return;
  const list = withNames(entries);
  for (const entry of list) animateEntry(scene, entries.P, entry);
  for (const layer of new Set(list.map((entry) => entry.layer))) {
    const el = scene.find('data-ovr-nl', `${entries.key}:${layer}`);
    const own = list.filter((entry) => entry.layer === layer);
    if (el) blendLayer(scene.clock, el, own.flatMap(itemsOfEntry));
  }
  for (const layer of new Set(entries.adjust.map((item) => item.track))) {
    const wrapper = scene.find('data-ovr-nadj', `${entries.key}:${layer}`);
    const items = entries.adjust.filter((item) => item.track === layer);
    if (wrapper) animateAdjust(scene.clock, entries.P, items, { ...scene, wrapper });
  }
}

/** Items on one layer never overlap, so the layer itself takes the blend mode of the one shown. */
export function blendLayer(clock, el, items) {
  for (const item of items.filter(isBlended))
    clock.during(item.start, item.start + item.duration, {
      show: (on) => putStyle(el, { 'mix-blend-mode': on ? item.blend : '' }),
    });
}
