// The element tree of a project: everything that can come on screen, bottom to top.
import { captionTicks } from '../model/captions.js';
import { normalizeProject } from '../model/clean.js';
import { drawnProject } from '../model/drawn.js';
import { layersOf, soundsOn, ticksAudible } from '../model/layers.js';
import { layout } from '../model/time.js';
import { adjustBelow, colourDefs, projectVignette } from './colour.js';
import { componentSheets } from './components.js';
import { clipBox } from './items.js';
import { entriesOf, entryMarkup, nestMarkup } from './layer-items.js';
import { attr, num } from './markup.js';
import { clipEntries, stageSounds } from './nests.js';
import { soundRuns } from './sound-runs.js';
import { itemSource, loudest, soundAttrs, sourceAsset } from './sources.js';
import { isItemNear, isNear, playsIn } from './times.js';
import { heldAround, piecesByClip, transitionLayers } from './transition.js';

/** The lanes of the film: one per layer that plays files, then one for each nested picture. */
function lanesOf(P, rows) {
  const lanes = new Map();
  const main = rows.find((track) => track.kind === 'video' && track.main);
  for (const track of rows) if (track.kind === 'video') lanes.set(track.id, lanes.size);
  for (const track of layersOf(P))
    if (track.kind === 'audio' && !track.main) lanes.set(track.id, lanes.size);
  let next = lanes.size;
  return {
    ticks: next++,
    laneOf: (id) => lanes.get(id ?? main?.id) ?? 0,
    newLane: () => next++,
  };
}

function soundTag(ctx, item) {
  const { P } = ctx;
  const effect = item.kind === 'sfx' && { start: item.in || 0, speed: 1 };
  const src = item.source || effect || itemSource(item, P);
  const url = item.kind === 'sfx' ? ctx.asset('sfx', item.sfx) : sourceAsset(ctx.asset, item, src);
  const lane =
    item.nested || item.source ? ctx.newLane() : item.track ? ctx.laneOf(item.track) : ctx.ticks;
  const rate = src.speed === 1 ? '' : ` data-playback-rate="${num(src.speed, 4)}"`;
  return `<audio id="a-${attr(item.id)}" class="clip" src="${attr(url)}" data-start="${num(item.start, 3)}" data-duration="${num(item.duration, 3)}" data-media-start="${num(src.start, 3)}"${soundAttrs(item, loudest(item, 1), item)}${rate} data-track-index="${lane}"></audio>`;
}

const ready = new WeakSet(); // what `drawn` answered

/**
 * The project as the stage draws it. What it answered is taken as it is, so that one project is
 * cleaned once for all that is made of it; `clean` says that it was cleaned a moment ago.
 */
export function drawn(project, { clean = false } = {}) {
  if (ready.has(project)) return project;
  const made = drawnProject(clean ? project : normalizeProject(project, { lend: true }));
  ready.add(made);
  return made;
}

/**
 * The markup of a project. `mode` is "render" for the film's page, whose media the renderer plays,
 * or "preview"; `asset(type, id, use)` gives the address of a file. `parts` leaves out of a film's
 * page what plays only outside of them, a list of {in, out}. `only` is "sound", which leaves out the
 * pictures of footage, "picture", which leaves out all sound, or "over", which also leaves out the main
 * layer and what lies below it.
 * The map `footage` gets {file, at, speed} of each video by its id. `slowed({file, at, speed, length})` may answer {file, at} of a copy
 * that has its speed already, where the renderer would choose other pictures.
 */
export function stageMarkup(project, options) {
  const { mode = 'preview', parts, only } = options;
  const P = drawn(project);
  const film = mode === 'render';
  const L = layout(P);
  const rows = [...layersOf(P)].reverse();
  const heard = soundsOn(P);
  const pieces = piecesByClip(P, L);
  const plays = playsIn(parts, P.canvas.fps);
  const runs = film ? soundRuns(P, L) : [];
  const inRun = (i) => runs.some(({ first, last }) => i >= first && i <= last);
  const ctx = { ...options, P, L, film, heard, pieces, plays, inRun, ...lanesOf(P, rows) };
  let level = 0;
  const z = () => `z-index:${(level += 1)};`;

  const defs = colourDefs(P);
  let picture = '';
  for (const track of rows.filter((row) => row.kind === 'video')) {
    const id = attr(track.id);
    const items = track.hidden
      ? []
      : P.adjust.filter((item) => item.track === track.id && !item.disabled);
    if (items.length) {
      const near = items.filter(isItemNear(P));
      picture = adjustBelow(P, near, picture, { name: ['data-ovr-adj', track.id], z });
    }
    if (track.main && only === 'over') picture = '';
    else if (track.main) {
      const hidden = track.hidden ? 'opacity:0;' : '';
      const nestOf = (seg) => (outer) =>
        nestMarkup(ctx, clipEntries(P, seg, heldAround(P, L, seg.index)), outer);
      const clips = L.clips
        .filter(({ start, end }) => isNear(P, start, end))
        .map((seg) => clipBox(ctx, seg, nestOf(seg)))
        .join('');
      picture += `<div class="ovr-layer ovr-main" data-ovr-track="${id}" style="${z()}${hidden}">${clips}${transitionLayers(P, L, film)}</div>`;
    } else {
      const own = track.hidden
        ? ''
        : entriesOf(P, track.id)
            .map((entry) => entryMarkup(ctx, P, entry))
            .join('');
      picture += `<div class="ovr-layer ovr-overlays" data-ovr-track="${id}" style="${z()}">${own}</div>`;
    }
  }

  let text = defs + componentSheets(ctx) + picture + (only === 'over' ? '' : projectVignette(P, z));
  const shade = P.look?.shade;
  if (shade > 0)
    text += `<div class="ovr-layer ovr-shade" style="${z()}opacity:${num(shade, 3)};"></div>`;
  if (only !== 'over') text += `<div class="ovr-layer ovr-flash" style="${z()}"></div>`;
  for (const track of rows) {
    const name = { captions: 'ovr-captions', text: 'ovr-titles' }[track.kind];
    if (name)
      text += `<div class="ovr-layer ${name}" data-ovr-track="${attr(track.id)}" style="${z()}"></div>`;
  }
  if (!film || only === 'over' || only === 'picture') return text;
  const sounds = stageSounds(P).filter((item) => heard(item) && loudest(item, 1) > 0);
  if (ticksAudible(P)) sounds.push(...captionTicks(P));
  sounds.push(...runs.map(({ item }) => item));
  return (
    text +
    sounds
      .filter(({ start, duration }) => plays(start, start + duration))
      .map((item) => soundTag(ctx, item))
      .join('')
  );
}
