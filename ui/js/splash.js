// Draws the splash; one clock drives the bar, the status line and the animation.
import {
  animTime,
  BUBBLES,
  DEFAULT_MS,
  doneAt,
  holdTime,
  percent,
  progress,
  RING,
  scene,
  statusAt,
} from './splash-time.js';

const query = new URLSearchParams(location.search);
const asked = Number(query.get('ms'));
const ms = asked >= 500 && asked <= 20000 ? asked : DEFAULT_MS;
const reduce = matchMedia('(prefers-reduced-motion: reduce)').matches;
const byId = (id) => document.getElementById(id);

// A fixed moment, for looking at one frame: ?t=<ms>, and ?ready=<ms> for the editor.
const fixed = query.has('t') ? Number(query.get('t')) : null;
const started = performance.now();

function readyAt() {
  if (query.has('ready')) return Number(query.get('ready'));
  const at = window.__splashReadyAt;
  return at === undefined ? null : Math.max(0, at - started);
}

const stage = document.querySelector('.sp-stage');
for (let i = 0; i < RING; i++) addShape('sp-ring', `ring${i}`);
BUBBLES.forEach(([, size], i) => {
  const bubble = addShape('sp-bubble', `bubble${i}`);
  bubble.style.width = bubble.style.height = `${size}px`;
});

function addShape(className, key) {
  const shape = document.createElement('i');
  shape.className = className;
  shape.dataset.k = key;
  stage.append(shape);
  return shape;
}

const elements = [...document.querySelectorAll('[data-k]')].map((e) => [e, e.dataset.k]);

function drawScene(t) {
  const looks = scene(animTime(t, ms), { reduce, holdMs: holdTime(t, ms) });
  for (const [element, key] of elements) {
    const { opacity, x = 0, y = 0, scale = 1, scaleX = scale, scaleY = scale, wipe } = looks[key];
    element.style.opacity = opacity;
    if (wipe === undefined) {
      element.style.transform = `translate(-50%, -50%) translate(${x}px, ${y}px) scale(${scaleX}, ${scaleY})`;
    } else {
      element.style.clipPath = `inset(0 ${100 * (1 - wipe)}% 0 0)`;
    }
  }
}

const fill = byId('sp-fill');
const glow = byId('sp-glow');
const bar = document.querySelector('[role=progressbar]');
let shownPercent = -1;
let shownStatus = '';
let told = false;

function draw(now) {
  const t = fixed ?? now - started;
  const ready = readyAt();
  const p = progress(t, ms, ready);
  const place = `translateX(${(p - 1) * 100}%)`;
  fill.style.transform = place;
  glow.style.transform = place;
  glow.style.opacity = Math.min(0.7, 4 * p);
  if (percent(p) !== shownPercent) {
    shownPercent = percent(p);
    byId('sp-pct').textContent = `${shownPercent}%`;
    bar.setAttribute('aria-valuenow', shownPercent);
  }
  if (statusAt(t, ms) !== shownStatus) {
    shownStatus = statusAt(t, ms);
    byId('sp-status').textContent = shownStatus;
  }
  drawScene(t);
  const end = doneAt(ms, ready);
  if (!told && p >= 1 && end !== null && t >= end) {
    told = true;
    window.ipc?.postMessage(JSON.stringify({ splash: 'done' }));
  }
  if (fixed === null) requestAnimationFrame(draw);
}

async function showVersion() {
  let version = query.get('v');
  if (!version) {
    const answer = await fetch('api/app.status', { method: 'POST', body: '{}' });
    const { ok, data } = await answer.json();
    if (!ok) return;
    version = data.version;
  }
  byId('sp-ver').textContent = `Version ${version}`;
}

showVersion().catch(() => {});
requestAnimationFrame(draw);
