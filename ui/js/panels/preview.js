// The player panel: the picture at the playhead, and the transport.
import { ic } from '../../icons/icons.js';
import { $, el } from '../dom.js';
import { timecode } from '../format.js';

export function createPreview(S, root, ctx, { variant = 'editing' } = {}) {
  const box = el(`
    <div class="pv pv-${variant === 'simple' ? 'simple' : 'editing'}">
      <div id="pv-area" class="pv-area"><p class="pane-note">The picture is not available yet in this version of Ovrel.</p></div>
      <div class="pv-bar">
        <button class="ib" type="button" id="pv-play"></button>
        <span id="pv-cur"></span><span class="muted">/</span><span id="pv-dur" class="muted"></span>
      </div>
    </div>`);
  root.append(box);
  let frame = 0;
  let before = 0;

  function paint() {
    $('#pv-cur', box).textContent = timecode(S.time, S.fps);
    $('#pv-dur', box).textContent = timecode(S.duration, S.fps);
  }
  function paintButton() {
    const button = $('#pv-play', box);
    button.innerHTML = ic(frame ? 'player-pause' : 'player-play', 18);
    button.title = frame ? 'Pause (Space)' : 'Play (Space)';
    S.emit('playstate', !!frame);
  }
  function step(now) {
    const t = S.time + (now - before) / 1000;
    before = now;
    S.stageTime(Math.min(t, S.duration));
    if (t >= S.duration) return api.pause();
    frame = requestAnimationFrame(step);
  }
  const api = {
    play() {
      if (frame || !(S.duration > 0)) return;
      if (S.time >= S.duration - 0.01) S.seek(0);
      before = performance.now();
      frame = requestAnimationFrame(step);
      paintButton();
    },
    pause() {
      cancelAnimationFrame(frame);
      frame = 0;
      paintButton();
    },
    toggle: () => (frame ? api.pause() : api.play()),
    playing: () => !!frame,
    destroy() {
      cancelAnimationFrame(frame);
      ends.forEach((end) => end());
    },
  };
  $('#pv-play', box).addEventListener('click', api.toggle);
  const ends = [S.on('time', paint), S.on('change', paint)];
  paint();
  paintButton();
  return api;
}
