// The media element of the Source panel: plays one file, and keeps `source.time` where it is.
import { freshen } from '../../stage/play/deck.js';
import { keepHeard, setSource } from '../../stage/play/media.js';
import { clampTime } from './media-range.js';
import { source } from './source-player.js';

// A time that is cut to whole microseconds must not fall back into the frame before.
const INTO_FRAME = 0.0004;

/**
 * `on`: time() at each new place, playing() when it starts or stops, and failed(on) when the file can not
 * be played, and when it can. Answers {here, playing, use(element, length), show(t), play(), pause(),
 * mute(), release()}; `here` tells whether there is an element.
 */
export function createSourceElement(on) {
  let player = null;
  let length = 0;
  let frame = 0;
  let waits = null; // the element whose seek is under way while a newer place is wanted

  const playing = () => !!player && !player.paused && !player.ended;

  function follow() {
    if (!player) return;
    if (player.readyState > 0) source.time = player.currentTime;
    on.time();
    if (playing()) frame = requestAnimationFrame(follow);
  }

  function release() {
    cancelAnimationFrame(frame);
    if (!player) return;
    player.pause();
    setSource(player, '');
    player = null;
  }

  function use(mine, seconds) {
    player = mine;
    length = seconds;
    player.muted = source.muted;
    keepHeard(player, () => source.muted);
    player.addEventListener('error', () => mine === player && on.failed(true));
    player.addEventListener('loadeddata', () => on.failed(false));
    for (const name of ['play', 'pause', 'ended'])
      player.addEventListener(name, () => {
        if (mine !== player) return;
        on.playing();
        cancelAnimationFrame(frame);
        follow();
      });
    if (source.time > 0) player.currentTime = source.time;
  }

  /** One seek at a time, and then the newest. */
  function show(t) {
    if (!player) return;
    source.time = clampTime(t, length);
    on.time();
    if (player.seeking) {
      waits ??= player;
      player.addEventListener('seeked', later, { once: true });
    } else player.currentTime = source.time + INTO_FRAME;
  }
  function later() {
    if (waits && waits === player && Math.abs(player.currentTime - source.time) > 0.001)
      player.currentTime = source.time + INTO_FRAME;
    waits = null;
  }

  function play() {
    if (!player) return;
    if (source.time >= length - 0.05) show(0);
    freshen(player);
    player.play().catch((error) => {
      if (error.name !== 'AbortError') on.failed(true);
    });
  }

  return {
    get here() {
      return !!player;
    },
    get playing() {
      return playing();
    },
    use,
    show,
    play,
    pause: () => player?.pause(),
    mute: () => (player.muted = source.muted),
    release,
  };
}
