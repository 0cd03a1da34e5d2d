// The marks of the cuts on the main video layer: a small + on a plain cut, and a transition as long as it
// runs, whose ends can be pulled.
import { cleanTransition, transitionSummary } from '../../stage/transitions.js';
import { ic } from '../../icons/icons.js';
import { durText } from '../format.js';
import { esc } from '../dom.js';
import { dragEdit } from '../timeline/live.js';
import { dragTrim } from '../timeline/trim.js';
import { durFromEdge, durRange, markerZones, zoneAt } from './transition-model.js';
import { cutAt, openLibrary, openSettings, selectCut } from './transition-ops.js';
import { changeCut } from './transition-sound.js';
import { dirIcon } from './transition-ui.js';

const PLAIN = 'Add a transition here';

/** The markup inside the mark of a cut, and its tooltip: {html, title}. */
export function markerHtml({ tr, def }) {
  if (!tr) return { html: ic('plus', 11), title: PLAIN };
  const icon = tr.dir ? dirIcon(tr.dir, 12) : ic('switch', 12);
  return {
    html: `<i class="tc-end l"></i><span class="tc-icon">${icon}</span><b>${esc(def.label)}</b><i class="tc-end r"></i>`,
    title: `Transition: ${transitionSummary(tr)}. Drag an end to change its length.`,
  };
}

const painted = new WeakMap(); // mark to what it shows; most edits only shift it

/** Draws the mark of a cut; its place and width come from css/transitions.css. */
export function paintMark(node, cut) {
  const { tr, at, span, lenA, lenB } = cut;
  const share = (seconds) => `${seconds / 10}%`; // of a time layer of 1,000 seconds
  node.style.left = share(at);
  const vars = { m: Math.min(lenA, lenB), a: span.pre, b: span.post };
  for (const [name, v] of Object.entries(vars)) node.style.setProperty(`--${name}`, share(v));
  node.classList.toggle('plain', !tr);
  const { html, title } = markerHtml(cut);
  if (painted.get(node) === title + html) return;
  painted.set(node, title + html);
  node.innerHTML = html;
  node.title = title;
  node.setAttribute('aria-label', title);
}

/** A click on a plain cut asks for a transition; a drag from there pulls the edge of the clip on that side. */
function pressPlain(tl, press, { clip, prev, at }) {
  const { S, ctx, view } = tl;
  const before = view.timeAt(press.clientX) < at;
  const edge = { type: 'clip', id: (before ? prev : clip).id };
  const click = () => {
    selectCut(S, ctx, clip.id);
    if (S.isSelected('transition', clip.id)) openLibrary(ctx);
  };
  dragTrim(tl, press, edge, before ? 'end' : 'start', { click, threshold: 5 });
}

/** What a press on a mark does; `again` tells that it is the second of a double press. */
export function pressMark(tl, press, id, again) {
  const { S, ctx, view } = tl;
  const cut = cutAt(S, id);
  if (!cut) return;
  if (!cut.tr) {
    pressPlain(tl, press, cut);
    return;
  }
  const { pre, post } = cut.span;
  const picked = S.isSelected('transition', id);
  const zones = markerZones({ ...cut, pps: view.pps, pre, post, picked });
  const side = zoneAt(zones, view.timeAt(press.clientX) * view.pps);
  if (side === 'l' || side === 'r') {
    selectCut(S, ctx, id, { seek: false });
    if (S.isSelected('transition', id)) dragLength(tl, press, cut, side);
    return;
  }
  selectCut(S, ctx, id);
  if (again)
    setTimeout(openSettings, 0, ctx); // the press itself still takes the keys to the timeline
  else ctx.showPanel('controls', true);
}

function dragLength(tl, press, cut, side) {
  const { S, lines } = tl;
  const { id } = cut.clip;
  const { max } = durRange(cut);
  dragEdit(
    tl,
    press,
    {
      label: 'Change transition length',
      lists: ['clips', 'audio', 'tracks'],
      move(live, { t, ...pointer }) {
        const duration = durFromEdge(cut, side, t, S.fps);
        live.step((project) => {
          const clip = project.clips.find((one) => one.id === id);
          const next = cleanTransition({ ...clip.transition, duration });
          changeCut(project, clip, () => (clip.transition = next), 'keep');
        });
        const longest = duration > max - 1 / S.fps ? ' (longest here)' : '';
        lines.tip(durText(duration, S.fps) + longest, pointer);
      },
    },
    { threshold: 2, cursor: 'ew-resize', still: true },
  );
}
