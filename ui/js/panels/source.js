// The Source panel: a small player for one file of the project, to mark a part and put it into the film.
import { ic } from '../../icons/icons.js';
import { mediaJson, mediaUrl } from '../api.js';
import { $, el, esc } from '../dom.js';
import { startDrag } from '../drag.js';
import { timecode } from '../format.js';
import { addMusic, addOverlay, insertAt } from '../ops.js';
import { mediaDrag } from '../project-panel/media-drag.js';
import {
  clampTime,
  dragEnd,
  effective,
  lengthOf,
  rangeLength,
  setIn,
  setOut,
  shortTime,
} from '../source/media-range.js';
import { WORDS as PLAN, planInsert, planOnTop } from '../source/source-plan.js';
import { WORDS, currentMedia, rangeOf, setRange, source } from '../source/source-player.js';
import { canTake, ghostLabel, hasSound, takeFor, takeTitle } from '../source/source-take.js';
import { columns, polygon, stageHeight } from '../source/source-view.js';
import { toast } from '../ui.js';
import { freshen, keepHeard, setSource } from '../../stage/play/media.js';

export {
  initSource,
  openInSource,
  handleKey,
  currentMedia,
  rangeOf,
  setRange,
} from '../source/source-player.js';

const COLUMNS = 480;
const WAVE_HEIGHT = 40;
// A time that is cut to whole microseconds must not fall back into the frame before.
const INTO_FRAME = 0.0004;
const KIND = { video: 'Video', image: 'Picture', audio: 'Sound' };

const tool = (id, icon, title) =>
  `<button class="ib" type="button" data-do="${id}" title="${title}" aria-label="${title}">${ic(icon, 16)}</button>`;
const take = (media, id, icon, label) => `
  <div class="src-take ${canTake(media, id).ok ? '' : 'off'}" data-take="${id}" title="${esc(takeTitle(media, id))}">
    ${ic(icon, 15)}<span>${label}</span></div>`;

function playerHtml(media, url) {
  if (media.kind === 'image') return `<img src="${esc(url)}" alt="" draggable="false" />`;
  if (media.kind === 'audio')
    return `${ic('music', 30)}<audio src="${esc(url)}" preload="auto"></audio>`;
  return `<video src="${esc(url)}" preload="auto" playsinline></video>`;
}

function pageOf(S, media) {
  const still = media.kind === 'image';
  const facts = [
    KIND[media.kind],
    media.width && media.height && media.kind !== 'audio' ? `${media.width} × ${media.height}` : '',
    still ? '' : `${(media.duration || 0).toFixed(1)} s`,
  ];
  return `
    <div class="src-head"><b class="ellipsis" title="${esc(media.name)}">${esc(media.name)}</b>
      <span class="muted ellipsis">${esc(facts.filter(Boolean).join(' · '))}</span></div>
    <div class="src-pic ${esc(media.kind)}" data-take="" title="${esc(WORDS.dragTip)}">
      ${playerHtml(media, mediaUrl(S.id, media.id, 'proxy'))}
      <p class="src-fail" role="alert" hidden>${esc(WORDS.notReady)}</p></div>
    ${
      still
        ? `<p class="src-note muted">${esc(WORDS.pictureNote)}</p>`
        : `<div class="src-scrub ${esc(media.kind)}" title="${esc(WORDS.markTip)}">
            <svg viewBox="0 0 ${COLUMNS - 1} ${WAVE_HEIGHT}" preserveAspectRatio="none" aria-hidden="true"><polygon></polygon></svg>
            <div class="src-band"><i data-end="in"></i><i data-end="out"></i></div>
            <div class="src-head-line"></div></div>
          <div class="src-times"><b></b><span class="muted">Length ${esc(shortTime(media.duration))}</span></div>
          <div class="src-bar">${tool('back', 'step-back', 'Back one frame (Left)')}
            <button class="ib src-play" type="button" data-do="toggle"></button>
            ${tool('forward', 'step-forward', 'Forward one frame (Right)')}
            <button class="ib" type="button" data-do="mute"></button>
          </div>
          <div class="src-marked"><span class="src-range" aria-live="polite"></span>
            <button class="btn sm ghost" type="button" data-do="clear" title="${esc(WORDS.clearTip)}">Clear</button></div>`
    }
    <div class="src-put">
      <button class="btn primary" type="button" data-do="insert" ${media.kind === 'audio' ? `disabled title="${esc(PLAN.soundInsert)}"` : ''}>Insert<kbd class="kbd">,</kbd></button>
      <button class="btn" type="button" data-do="onTop">Put on top<kbd class="kbd">.</kbd></button>
    </div>
    <div class="src-takes" role="group" aria-label="Drag to the timeline">
      ${take(media, 'video', 'movie', 'Video only')}${take(media, 'audio', 'wave-square', 'Sound only')}</div>`;
}

/** Answers {el, load, pause, toggle, step, mark, insert, onTop, playing, still, destroy}. */
export function sourcePanel(S, ctx) {
  const root = el('<div class="src" tabindex="-1"></div>');
  let media = null;
  let player = null;
  let frame = 0;
  const find = (selector) => $(selector, root);
  const fps = () => (media?.fps > 0 ? media.fps : 30);
  const length = () => lengthOf(media);
  const now = () => source.time;
  const playing = () => !!player && !player.paused && !player.ended;

  // --- What is shown ------------------------------------------------------------------------------------------

  function paintTime() {
    if (!player) return;
    const share = length() ? clampTime(now(), length()) / length() : 0;
    find('.src-head-line').style.left = `${share * 100}%`;
    find('.src-times b').textContent = timecode(now(), fps());
  }

  function paintRange() {
    if (!player) return;
    const range = rangeOf(media.id);
    const part = effective(media, range);
    const band = find('.src-band');
    band.classList.toggle('whole', !range);
    band.style.left = `${(part.in / length()) * 100}%`;
    band.style.width = `${((part.out - part.in) / length()) * 100}%`;
    find('.src-range').textContent = range
      ? `Marked ${shortTime(range.in)} to ${shortTime(range.out)} (${rangeLength(range).toFixed(2)} s)`
      : WORDS.whole;
    find('[data-do="clear"]').hidden = !range;
  }

  function paintPlay() {
    if (!player) return;
    const [play, mute] = [find('.src-play'), find('[data-do="mute"]')];
    const names = [
      playing() ? 'Pause (Space)' : 'Play (Space)',
      source.muted ? 'Sound on' : 'Sound off',
    ];
    play.innerHTML = ic(playing() ? 'player-pause' : 'player-play', 17);
    mute.innerHTML = ic(source.muted ? 'volume-off' : 'volume', 16);
    [play, mute].forEach((button, i) => {
      button.title = names[i];
      button.setAttribute('aria-label', names[i]);
    });
  }

  function paintSize() {
    const box = media && find('.src-pic');
    if (!box) return;
    const facts = { boxW: box.clientWidth, panelH: root.clientHeight, kind: media.kind };
    box.style.height = `${stageHeight({ ...facts, w: media.width, h: media.height })}px`;
  }

  async function paintWave(file) {
    const scrub = find('.src-scrub');
    if (!scrub || !hasSound(file)) return;
    scrub.classList.add('waiting');
    const cols = columns(await mediaJson(S.id, file.id, 'wave'), length(), COLUMNS);
    scrub.classList.remove('waiting');
    if (cols) $('polygon', scrub).setAttribute('points', polygon(cols, WAVE_HEIGHT));
  }

  function release() {
    cancelAnimationFrame(frame);
    if (!player) return;
    player.pause();
    setSource(player, '');
    player = null;
  }

  function follow() {
    if (!player) return;
    if (player.readyState > 0) source.time = player.currentTime;
    paintTime();
    if (playing()) frame = requestAnimationFrame(follow);
  }

  function load() {
    const next = currentMedia();
    release();
    media = next;
    root.innerHTML = media
      ? pageOf(S, media)
      : `<div class="src-empty">${ic('video-plus', 26)}<p>${esc(WORDS.empty)}</p></div>`;
    player = media ? find('video, audio') : null;
    paintSize();
    if (!player) return;
    const mine = player;
    const fail = () => mine === player && (find('.src-fail').hidden = false);
    player.muted = source.muted;
    keepHeard(player, () => source.muted);
    player.addEventListener('error', fail);
    player.addEventListener('loadeddata', () => (find('.src-fail').hidden = true));
    for (const name of ['play', 'pause', 'ended'])
      player.addEventListener(name, () => {
        if (mine !== player) return;
        paintPlay();
        cancelAnimationFrame(frame);
        follow();
      });
    if (source.time > 0) player.currentTime = source.time;
    paintTime();
    paintRange();
    paintPlay();
    paintWave(media);
  }

  // --- Playing ------------------------------------------------------------------------------------------------------

  // One seek at a time, and then the newest.
  let wanted = null;
  function show(t) {
    if (!player) return;
    source.time = clampTime(t, length());
    paintTime();
    if (player.seeking) {
      wanted ??= player;
      return player.addEventListener('seeked', later, { once: true });
    }
    player.currentTime = source.time + INTO_FRAME;
  }
  function later() {
    if (wanted && wanted === player && Math.abs(player.currentTime - source.time) > 0.001)
      player.currentTime = source.time + INTO_FRAME;
    wanted = null;
  }

  const pause = () => player?.pause();
  function play() {
    if (!player) return;
    ctx.pause?.();
    if (now() >= length() - 0.05) show(0);
    freshen(player);
    player.play().catch((error) => {
      if (error.name !== 'AbortError') find('.src-fail').hidden = false;
    });
  }
  const toggle = () => (playing() ? pause() : play());
  function step(dir, second) {
    pause();
    show(now() + dir * (second ? 1 : 1 / fps()));
  }

  // --- Marking --------------------------------------------------------------------------------------------------------

  const mark = (which) => {
    if (!player) return;
    const set = which === 'in' ? setIn : setOut;
    setRange(media.id, set(rangeOf(media.id), now(), length(), 1 / fps()));
    paintRange();
  };

  function scrub(event) {
    const track = event.target.closest('.src-scrub');
    if (!track || event.button !== 0) return;
    event.preventDefault();
    const box = track.getBoundingClientRect();
    const timeAt = (x) => clampTime(((x - box.left) / box.width) * length(), length());
    const which = event.target.dataset.end;
    const was = playing();
    const before = rangeOf(media.id);
    pause();
    const move = ({ x }) => {
      if (which) {
        const next = dragEnd(rangeOf(media.id), which, timeAt(x), length(), 1 / fps());
        setRange(media.id, next, { persist: false });
        paintRange();
      }
      show(timeAt(x));
    };
    if (!which) move({ x: event.clientX });
    startDrag(
      event,
      {
        move,
        cancel() {
          if (which) setRange(media.id, before);
          paintRange();
        },
        drop() {
          if (which) setRange(media.id, rangeOf(media.id));
        },
        finish: () => was && play(),
      },
      { threshold: which ? 1 : 0, cursor: which ? 'ew-resize' : '' },
    );
  }

  // --- Into the film ------------------------------------------------------------------------------------------------------

  function insert() {
    const plan = planInsert(S.project, media, media && rangeOf(media.id), S.time);
    if (!plan.ok) return void toast(plan.why);
    const r = insertAt(S, plan.what, plan.trackId, plan.at, { label: 'Insert' });
    if (r) S.emit('reveal', r.ids);
  }

  function onTop() {
    const plan = planOnTop(S.project, media, media && rangeOf(media.id), S.time);
    if (!plan.ok) return void toast(plan.why);
    const add = plan.sound ? addMusic : addOverlay;
    const { track, newLayer, range } = plan;
    const made = add(S, media, plan.at, { track, newLayer, range, sound: true });
    if (!made) return;
    if (plan.taken) toast(PLAN.taken);
    S.emit('reveal', [made.id]);
  }

  const ACTIONS = {
    toggle,
    insert,
    onTop,
    back: () => step(-1),
    forward: () => step(1),
    mute() {
      source.muted = !source.muted;
      player.muted = source.muted;
      paintPlay();
    },
    clear() {
      setRange(media.id, null);
      paintRange();
    },
  };

  root.addEventListener('click', ({ target }) => {
    const action = target.closest('[data-do]')?.dataset.do;
    if (action) ACTIONS[action]();
    else if (target.closest('.src-pic')) toggle();
  });
  root.addEventListener('pointerdown', scrub);

  const endDrag = mediaDrag(root, (target) => {
    const from = target.closest('[data-take]');
    if (!from || !media) return null;
    const wish = from.dataset.take;
    if (wish && !canTake(media, wish).ok) return null;
    const range = media.kind === 'image' ? null : rangeOf(media.id);
    const ghost = el('<div class="src-ghost"></div>');
    ghost.textContent = ghostLabel(media, wish, rangeLength(range));
    return { el: from, ghost, media: media.id, range, take: takeFor(media, wish) };
  });
  const sizes = new ResizeObserver(paintSize);
  sizes.observe(root);

  const panel = {
    el: root,
    load,
    pause,
    toggle,
    step,
    mark,
    insert,
    onTop,
    playing,
    still: () => media?.kind === 'image',
    destroy() {
      sizes.disconnect();
      endDrag();
      release();
      if (source.panel === panel) source.panel = null;
    },
  };
  source.panel = panel;
  load();
  return panel;
}
