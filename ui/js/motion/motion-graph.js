// The curve of an ease, pulled into shape by its two handles, by numbers, or taken from a list.
import { easeBezier, easePoints } from '../../stage/motion.js';
import { copyText } from '../clipboard.js';
import { $$, el } from '../dom.js';
import { startDrag } from '../drag.js';
import { reducedMotion } from '../keyframes/ease-try.js';
import { toast } from '../ui.js';
import {
  BEZIER_CHIPS,
  GRAPH,
  NUDGE,
  NUDGE_FINE,
  bezierOfSpec,
  clampBezier,
  formatCss,
  graphMap,
  graphPath,
  graphRange,
  handleFromPixels,
  isCustomSpec,
  moveHandle,
  nudgeHandle,
  parseBezier,
  sameBezier,
  specFromBezier,
} from './bezier-model.js';

const DIFFERENT = 'Different in each. Pick an easing to set them all.';
const NAMES = ['x1', 'y1', 'x2', 'y2'];
const FINE = 0.2; // of the pointer's way, with Shift held
const PASTE_WAIT = 500; // ms
const PAUSE = 500; // ms between two runs of the dot
const ARROWS = { ArrowLeft: [-1, 0], ArrowRight: [1, 0], ArrowUp: [0, 1], ArrowDown: [0, -1] };

let held = null; // the copied curve, for as long as the page runs

const { w, h, left, right, bottom } = GRAPH;
const FLOOR = h - bottom;
const pointsOf = (spec) => easePoints(spec, 48).map(({ x, y }) => [x, y]);

/**
 * Answers {el, set(), destroy()}; `set()` shows what `getSpec()` says now: the name of an ease, {bezier}, or
 * null when several items differ. `onChange(spec, phase)` tells a drag as "start", "move" and "end", and
 * everything else as "step". `getDur()` is how long the movement takes, in seconds.
 */
export function createEaseGraph({ getSpec, onChange, getDur }) {
  const root = el(`
    <div class="eg">
      <p class="col-hint" hidden>${DIFFERENT}</p>
      <svg viewBox="0 0 ${w} ${h}" aria-label="How the speed changes">
        <g class="eg-axes"><path/><text x="${left - 6}" text-anchor="end">0</text><text x="${left - 6}" text-anchor="end">1</text>
          <text x="${w - right}" y="${h - 6}" text-anchor="end">time →</text>
          <text transform="translate(10 ${FLOOR}) rotate(-90)">progress →</text></g>
        <path class="eg-stems"/><path class="eg-line"/>
        <circle class="eg-dot" r="4" cy="${FLOOR + 8}" hidden></circle>
        ${[1, 2].map((n) => `<g class="eg-handle" tabindex="0" role="button" aria-label="Handle ${n}: use the arrow keys to move it" data-n="${n}"><circle r="11"/><circle r="4.5"/></g>`).join('')}
      </svg>
      <div class="eg-own">
        <div class="eg-numbers">${NAMES.map((name) => `<label><span>${name}</span><input class="input" type="text" inputmode="decimal" aria-label="${name}" /></label>`).join('')}</div>
        <div class="eg-chips">${BEZIER_CHIPS.map(({ id, label }) => `<button class="chip" type="button" data-id="${id}">${label}</button>`).join('')}</div>
        <div class="eg-chips"><button class="btn sm ghost" type="button" data-do="copy">Copy</button><button class="btn sm ghost" type="button" data-do="paste">Paste</button></div>
      </div>
    </div>`);
  const svg = root.querySelector('svg');
  const part = (name) => root.querySelector(`.eg-${name}`);
  const [axes, stems, line, dot, own] = ['axes', 'stems', 'line', 'dot', 'own'].map(part);
  const handles = $$('.eg-handle', root);
  const fields = $$('input', root);
  let map = graphMap(graphRange([]));
  let dragging = false;

  const curve = () => bezierOfSpec(getSpec(), easeBezier);

  function drawCurve(spec, bezier) {
    line.setAttribute('d', graphPath(pointsOf(spec), map));
    stems.toggleAttribute('hidden', !bezier);
    for (const [i, handle] of handles.entries()) {
      handle.toggleAttribute('hidden', !bezier);
      if (!bezier) continue;
      const [x, y] = [map.x(bezier[2 * i]), map.y(bezier[2 * i + 1])];
      handle.setAttribute('transform', `translate(${x} ${y})`);
    }
    if (!bezier) return;
    const [x1, y1, x2, y2] = bezier;
    const at = (x, y) => `${map.x(x)} ${map.y(y)}`;
    stems.setAttribute('d', `M${at(0, 0)}L${at(x1, y1)}M${at(1, 1)}L${at(x2, y2)}`);
  }

  function set() {
    const spec = getSpec();
    const mixed = spec === null;
    root.firstElementChild.hidden = !mixed;
    svg.toggleAttribute('hidden', mixed);
    own.hidden = mixed || !isCustomSpec(spec);
    if (mixed) return;
    const bezier = curve();
    if (!dragging) {
      map = graphMap(graphRange(pointsOf(spec), bezier ? [bezier[1], bezier[3]] : []));
      const [zero, one] = [map.y(0), map.y(1)];
      axes.firstElementChild.setAttribute(
        'd',
        `M${left} ${zero}H${w - right}M${left} ${one}H${w - right}M${left} ${GRAPH.top}V${FLOOR}`,
      );
      axes.children[1].setAttribute('y', zero + 3);
      axes.children[2].setAttribute('y', one + 3);
    }
    svg.classList.toggle('faint', !isCustomSpec(spec));
    drawCurve(spec, bezier);
    for (const [i, field] of fields.entries())
      if (bezier && field !== document.activeElement) field.value = bezier[i];
    for (const chip of $$('.chip', own)) {
      const { bezier: ready } = BEZIER_CHIPS.find(({ id }) => id === chip.dataset.id);
      chip.setAttribute('aria-pressed', String(!!bezier && sameBezier(bezier, ready)));
    }
  }

  const put = (bezier, phase = 'step') => {
    onChange(specFromBezier(bezier), phase);
    set();
  };

  // --- Handles ------------------------------------------------------------------------------------------

  function press(event) {
    const handle = event.target.closest('.eg-handle');
    if (!handle || event.button !== 0) return;
    event.preventDefault();
    event.stopPropagation();
    handle.focus({ preventScroll: true });
    const which = Number(handle.dataset.n);
    const before = getSpec();
    const from = curve();
    const scale = w / svg.getBoundingClientRect().width;
    const [x0, y0] = [map.x(from[2 * which - 2]), map.y(from[2 * which - 1])];
    let now = from;
    dragging = true;
    put(from, 'start');
    startDrag(
      event,
      {
        move({ dx, dy, event: { shiftKey } }) {
          const by = scale * (shiftKey ? FINE : 1);
          now = moveHandle(from, which, ...handleFromPixels(map, x0 + dx * by, y0 + dy * by));
          put(now, 'move');
        },
        cancel: () => onChange(before, 'move'),
        finish() {
          dragging = false;
          onChange(getSpec(), 'end');
          set();
        },
      },
      { threshold: 1, cursor: 'grabbing' },
    );
  }
  function key(event) {
    const handle = event.target.closest('.eg-handle');
    const way = ARROWS[event.key];
    if (!handle || !way || event.ctrlKey || event.metaKey || event.altKey) return;
    event.preventDefault();
    event.stopPropagation();
    put(nudgeHandle(curve(), Number(handle.dataset.n), ...way, event.shiftKey));
  }
  svg.addEventListener('pointerdown', press);
  svg.addEventListener('keydown', key);

  // --- Numbers, ready curves, copies ----------------------------------------------------------------------

  for (const [i, field] of fields.entries()) {
    const take = () => {
      const text = field.value.trim().replace(',', '.').replace('−', '-');
      const next = curve();
      if (text && Number.isFinite(Number(text))) next[i] = Number(text);
      const clean = clampBezier(next);
      if (!sameBezier(clean, curve())) put(clean);
      field.value = clean[i];
    };
    field.addEventListener('blur', take);
    field.addEventListener('keydown', (event) => {
      const way = { ArrowUp: 1, ArrowDown: -1 }[event.key];
      if (event.key === 'Enter') take();
      else if (event.key === 'Escape') {
        field.value = curve()[i];
        field.blur();
      } else if (way) {
        const next = curve();
        next[i] += way * (event.shiftKey ? NUDGE_FINE : NUDGE);
        put(next);
        field.value = curve()[i];
      } else return;
      event.preventDefault();
      event.stopPropagation();
    });
  }

  async function paste() {
    const late = new Promise((done) => setTimeout(done, PASTE_WAIT, ''));
    const read = navigator.clipboard?.readText?.().catch(() => '');
    const bezier = parseBezier(await Promise.race([read ?? '', late])) ?? held;
    if (!root.isConnected) return;
    if (bezier) put(bezier);
    else toast('Nothing to paste. Copy a curve first.');
  }
  own.addEventListener('click', ({ target }) => {
    const { id, do: action } = target.closest('button')?.dataset ?? {};
    if (id) put(BEZIER_CHIPS.find((chip) => chip.id === id).bezier);
    else if (action === 'paste') paste();
    else if (action === 'copy') {
      held = curve();
      copyText(formatCss(held));
      toast('Curve copied.', { timeout: 2200 });
    }
  });

  // --- The dot that moves as the ease does ------------------------------------------------------------------

  let frame = 0;
  function run() {
    const length = Math.min(1600, Math.max(500, (getDur?.() || 0.8) * 1000));
    let began = performance.now();
    const step = (now) => {
      const passed = now - began;
      if (passed > length + PAUSE) began = now;
      const points = pointsOf(getSpec() ?? 'linear');
      const at = Math.min(1, Math.max(0, passed / length)) * (points.length - 1);
      const [a, b] = [points[Math.floor(at)], points[Math.ceil(at)]];
      dot.setAttribute('cx', map.x(a[1] + (b[1] - a[1]) * (at % 1)));
      frame = requestAnimationFrame(step);
    };
    dot.removeAttribute('hidden');
    frame = requestAnimationFrame(step);
  }
  function rest() {
    cancelAnimationFrame(frame);
    frame = 0;
    dot.setAttribute('hidden', '');
  }
  svg.addEventListener('pointerenter', () => frame || reducedMotion() || run());
  svg.addEventListener('pointerleave', rest);

  set();
  return {
    el: root,
    set,
    destroy() {
      rest();
      root.remove();
    },
  };
}
