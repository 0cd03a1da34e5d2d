// The Source panel: a small player for one file of the project, to mark a part and put it into the film.
// What its parts do stands in ../source/.
import { ic } from '../../icons/icons.js';
import { mediaJson, mediaUrl } from '../api.js';
import { $, el } from '../dom.js';
import { timecode } from '../format.js';
import { mediaDrag } from '../project-panel/media-drag.js';
import {
  clampTime,
  effective,
  lengthOf,
  rangeLength,
  setIn,
  setOut,
  shortTime,
} from '../source/media-range.js';
import { createSourceElement } from '../source/source-element.js';
import { pressMarks } from '../source/source-marks.js';
import { emptyPage, pageOf } from '../source/source-page.js';
import { WORDS, currentMedia, rangeOf, setRange, source } from '../source/source-player.js';
import { insertSource, putSourceOnTop } from '../source/source-put.js';
import { canTake, ghostLabel, hasSound, takeFor } from '../source/source-take.js';
import { COLUMNS, WAVE_HEIGHT, columns, polygon, stageHeight } from '../source/source-view.js';

export {
  initSource,
  openInSource,
  handleKey,
  currentMedia,
  rangeOf,
  setRange,
} from '../source/source-player.js';

/** Answers {el, load, pause, toggle, step, mark, insert, onTop, playing, still, destroy}. */
export function sourcePanel(S, ctx) {
  const root = el('<div class="src" tabindex="-1"></div>');
  let media = null;
  const find = (selector) => $(selector, root);
  const fps = () => (media?.fps > 0 ? media.fps : 30);
  const length = () => lengthOf(media);

  const element = createSourceElement({
    time: paintTime,
    playing: paintPlay,
    failed: (on) => (find('.src-fail').hidden = !on),
  });

  // --- What is shown ------------------------------------------------------------------------------------------

  function paintTime() {
    if (!element.here) return;
    const share = length() ? clampTime(source.time, length()) / length() : 0;
    find('.src-head-line').style.left = `${share * 100}%`;
    find('.src-times b').textContent = timecode(source.time, fps());
  }

  function paintRange() {
    if (!element.here) return;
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
    if (!element.here) return;
    const paint = (button, icon, size, name) => {
      button.innerHTML = ic(icon, size);
      button.title = name;
      button.setAttribute('aria-label', name);
    };
    const { playing } = element;
    const { muted } = source;
    const title = playing ? 'Pause (Space)' : 'Play (Space)';
    paint(find('.src-play'), playing ? 'player-pause' : 'player-play', 17, title);
    const sound = muted ? 'Sound on' : 'Sound off';
    paint(find('[data-do="mute"]'), muted ? 'volume-off' : 'volume', 16, sound);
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

  function load() {
    const next = currentMedia();
    element.release();
    media = next;
    root.innerHTML = media ? pageOf(media, mediaUrl(S.id, media.id, 'proxy')) : emptyPage();
    const player = media && find('video, audio');
    paintSize();
    if (!player) return;
    element.use(player, length());
    paintTime();
    paintRange();
    paintPlay();
    paintWave(media);
  }

  // --- What the person does ----------------------------------------------------------------------------------

  function play() {
    if (!element.here) return;
    ctx.pause?.();
    element.play();
  }
  const toggle = () => (element.playing ? element.pause() : play());
  function step(dir, second) {
    element.pause();
    element.show(source.time + dir * (second ? 1 : 1 / fps()));
  }
  function mark(which) {
    if (!element.here) return;
    const set = which === 'in' ? setIn : setOut;
    setRange(media.id, set(rangeOf(media.id), source.time, length(), 1 / fps()));
    paintRange();
  }
  const insert = () => insertSource(S, media);
  const onTop = () => putSourceOnTop(S, media);

  const ACTIONS = {
    toggle,
    insert,
    onTop,
    back: () => step(-1),
    forward: () => step(1),
    mute() {
      source.muted = !source.muted;
      element.mute();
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
  root.addEventListener('pointerdown', (event) => {
    const track = event.target.closest('.src-scrub');
    if (!track || event.button !== 0) return;
    const file = { media, length: length(), fps: fps() };
    pressMarks(event, track, { ...file, element, play, paintRange });
  });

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
    pause: element.pause,
    toggle,
    step,
    mark,
    insert,
    onTop,
    playing: () => element.playing,
    still: () => media?.kind === 'image',
    destroy() {
      sizes.disconnect();
      endDrag();
      element.release();
      if (source.panel === panel) source.panel = null;
    },
  };
  source.panel = panel;
  load();
  return panel;
}
