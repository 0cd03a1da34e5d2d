// The player of the workspace: the composition as its film will look, between the tools of the view.
import { api } from '../api.js';
import { $, clamp, el, textEl } from '../dom.js';
import { timecode } from '../format.js';
import { createFullView, fullViewButton } from '../preview/fullview.js';
import { isPreviewMuted, setPreviewMuted } from '../preview/mute.js';
import {
  VIEW_TOOLS,
  paintFullButton,
  paintMuteButton,
  paintPlayButton,
  toolButton,
} from '../preview/player-tools.js';
import { viewClicks } from '../preview/preview-menus.js';
import {
  guidesButton,
  paintRatio,
  paintSafeButton,
  ratioSpan,
  safeButton,
} from '../preview/pv-opts.js';
import { createView } from '../preview/view.js';
import { getSetting, setSetting } from '../settings.js';
import { openMenu } from '../ui.js';
import { createDecks } from './decks.js';
import { createFrameClient } from './frame-client.js';
import { frameMap } from './frame-map.js';
import { createZezedCanvas } from './zezed-canvas.js';
import { createPreviewWatch, previewStep } from './zezed-preview.js';

// What the buttons and texts of an app leave free, as shares of the picture.
const REELS = { left: 135 / 1080, right: 945 / 1080, top: 420 / 1920, bottom: 1500 / 1920 };
const RESUME = 200; // ms between two tries to play on
const TRIES = 30;
const ASK = { again: 1000, failed: 3000 }; // ms until the prepared copies are asked for again

const SHAPE = `
  <div class="pv-main">
    <div class="pv-tools">${VIEW_TOOLS}</div>
    <div class="pv-frame">
      <div id="pv-area" class="pv-area">
        <div class="pv-host"></div>
        <div class="zz-safe" hidden></div>
        <div id="tw-over" class="zz-over" tabindex="0" aria-label="Picture" hidden></div>
        <div id="pv-guides" class="pv-guides"></div>
        <div id="pv-wait" class="pv-empty"><span>Loading the video…</span></div>
        <div id="pv-err" class="pv-err" role="alert" hidden><b>The video could not be shown.</b><span data-why></span><span>You can still change it with the list and the timeline.</span></div>
        <div class="zz-note" role="status" hidden></div>
      </div>
    </div>
  </div>
  <div class="pv-times"><b id="pv-cur"></b><span id="pv-dur" class="muted"></span></div>
  <div class="pv-bar">
    ${toolButton('pv-start', 'chevron-first', 'Back to the start (Home)')}
    ${toolButton('pv-fb', 'step-back', 'Back one frame (Left)')}
    <button class="ib" type="button" id="pv-play" disabled></button>
    ${toolButton('pv-ff', 'step-forward', 'Forward one frame (Right)')}
    <button class="ib" type="button" id="pv-mute"></button>
  </div>
  <div class="pv-opts"><span id="pv-read" class="pv-read muted"></span></div>`;

const HEX = (v) => Math.round(v).toString(16).padStart(2, '0');
const hexOf = (css) => {
  const [r, g, b] = (/^rgba?\(([^)]+)\)/.exec(css)?.[1] ?? '').split(/[\s,/]+/).map(Number);
  return [r, g, b].every(Number.isFinite)
    ? `#${[r, g, b].map(HEX).join('')}`.toUpperCase()
    : '#FFFFFF';
};

/**
 * The player panel in `root`. `ctx` has `toast` and `undo()`.
 *
 * Answers, for the workspace and its panels:
 * - `play()`, `pause()`, `toggle()`, `seek(t)`, `step(frames)`, `playing`, `toggleFull()`;
 * - `frame`: the client of the page that is seen (frame-client.js), always the same object;
 * - `frameMap()`: where the picture lies on the screen now (frame-map.js), or null;
 * - `view`: zoom, hand and guides; `geom()` {k, left, top, w, h} of the picture in the area;
 * - `computed(id)`: the look that the page draws, as the fields of an item's `style`; `info(id)`. Both
 *   are promises, null when there is nothing to tell;
 * - `focusCanvas()`, `pickState()`, `destroy()`.
 */
export function createZezedPlayer(comp, root, ctx = {}) {
  const box = el('<div class="pv pv-editing zz-player"></div>');
  box.innerHTML = SHAPE;
  const find = (id) => $(`#pv-${id}`, box);
  $('.pv-opts', box).append(guidesButton(), safeButton(), ratioSpan());
  $('.pv-tools', box).append(fullViewButton());
  root.append(box);
  const area = find('area');
  const over = $('#tw-over', box);

  const state = { fit: true, zoom: null, x: 0, y: 0 };
  let ready = false;
  let wish = null; // whether to play when the page that loads takes over
  let frames = 0; // the animation frame that follows the playhead
  let resuming = 0;

  const text = (t) => timecode(t, comp.fps);

  // ---- what is shown --------------------------------------------------------------------------------

  const wantsToPlay = () => comp.playing || wish === true || resuming > 0;
  function paintTime() {
    find('cur').textContent = text(comp.time);
    find('dur').textContent = text(comp.duration);
    full.paint();
  }
  function paintPlay() {
    paintPlayButton(find('play'), wantsToPlay());
    full.paint();
  }
  function paintError(why) {
    find('err').hidden = why === null;
    find('wait').hidden = true;
    $('[data-why]', find('err')).textContent = why ?? '';
  }
  const safeMode = () => getSetting('zezed.safe', 'off');
  function paintSafe(g = view.geom()) {
    const on = safeMode() === 'reels';
    const guide = $('.zz-safe', box);
    guide.hidden = !on;
    Object.assign(guide.style, {
      left: `${g.left + REELS.left * g.w}px`,
      top: `${g.top + REELS.top * g.h}px`,
      width: `${(REELS.right - REELS.left) * g.w}px`,
      height: `${(REELS.bottom - REELS.top) * g.h}px`,
    });
    paintSafeButton(find('safeb'), { value: on ? 'Reels' : 'Off', on }, safeMode());
  }

  // ---- the view ---------------------------------------------------------------------------------------

  function place(player, g = view.geom()) {
    Object.assign(player.style, {
      left: `${g.left}px`,
      top: `${g.top}px`,
      width: `${g.w}px`,
      height: `${g.h}px`,
    });
  }
  const view = createView(
    comp,
    { frame: $('.pv-frame', box), area, guides: find('guides') },
    state,
    {
      onChange(g) {
        find('zoom').textContent = `${Math.round(g.k * 100)}%`;
        find('fit').setAttribute('aria-pressed', String(!!state.fit));
        decks?.each((player) => place(player, g));
        paintSafe(g);
        hands?.schedule();
      },
      onSpaceTap: () => player.toggle(),
      readout: (words) => (find('read').textContent = words),
      onHand: (on) => find('hand').setAttribute('aria-pressed', String(on)),
    },
  );
  const full = createFullView({
    root: box,
    view,
    state,
    hooks: {
      playing: wantsToPlay,
      play: () => player.toggle(),
      time: () => text(comp.time),
      length: () => text(comp.duration),
    },
  });
  box.addEventListener('pv-full', ({ detail: on }) => paintFullButton(find('full'), on));

  // ---- the page -----------------------------------------------------------------------------------------

  let decks = null;
  let hands = null;
  const seen = () => decks?.now?.el;
  const frame = createFrameClient(() => {
    const page = seen()?.iframeElement?.contentWindow;
    return page ? { window: page, origin: new URL(comp.page).origin } : null;
  });

  function applyMute() {
    const muted = isPreviewMuted();
    if (seen()) seen().muted = muted;
    frame.volume(muted || !comp.playing ? 0 : 1);
  }

  /** While it plays the playhead follows the picture; at rest nothing runs. */
  function follow() {
    cancelAnimationFrame(frames);
    if (!comp.playing) return;
    frames = requestAnimationFrame(follow);
    setTime(seen().currentTime);
  }
  function setTime(t) {
    const time = clamp(t, 0, comp.duration);
    if (time === comp.time) return;
    comp.time = time;
    comp.emit('time', time);
  }
  function playState(on) {
    if (on) endResume();
    if (on === comp.playing) return;
    comp.playing = on;
    if (!on) {
      frame.volume(0);
      setTime(seen().currentTime);
    }
    follow();
    paintPlay();
    comp.emit('play', on);
  }

  function startPlaying() {
    if (!isPreviewMuted()) frame.volume(1);
    seen().play();
  }
  function halt() {
    // Silence first: a pause lets out what is on its way to the loudspeaker.
    frame.volume(0);
    seen()?.pause();
  }
  /** A page that has just loaded may not be able to play at once. */
  function resume() {
    let left = TRIES;
    const attempt = () => {
      if (comp.playing || !left--) return endResume();
      startPlaying();
    };
    endResume();
    resuming = setInterval(attempt, RESUME);
    attempt();
  }
  function endResume() {
    clearInterval(resuming);
    resuming = 0;
  }

  // One place at a time: the next one is the newest when the last is drawn.
  let wanted = null;
  let seeking = false;
  let sought = null; // resolves when the latest place is drawn
  async function seekOn() {
    seeking = true;
    while (wanted !== null && ready) {
      const t = wanted;
      wanted = null;
      const goesOn = comp.playing;
      seen().seek(t);
      if (goesOn && seen().paused) startPlaying();
      await frame.settled();
    }
    seeking = false;
  }

  const player = {
    view,
    frame,
    geom: view.geom,
    toggleFull: full.toggle,
    get playing() {
      return wantsToPlay();
    },
    play() {
      if (!ready) return;
      if (decks.loading) wish = true;
      else {
        if (comp.time >= comp.duration - 0.5 / comp.fps) player.seek(0);
        startPlaying();
      }
      paintPlay();
    },
    pause() {
      endResume();
      if (wish !== null) wish = false;
      if (comp.playing) halt();
      paintPlay();
    },
    toggle: () => (wantsToPlay() ? player.pause() : player.play()),
    seek(t) {
      wanted = clamp(t, 0, comp.duration);
      setTime(wanted);
      if (!seeking) sought = seekOn();
    },
    step(count) {
      player.pause();
      player.seek((Math.round(comp.time * comp.fps) + count) / comp.fps);
    },
    frameMap() {
      const page = seen()?.iframeElement;
      const layout = page && { w: page.offsetWidth, h: page.offsetHeight };
      return frameMap(
        page?.getBoundingClientRect(),
        layout,
        area.getBoundingClientRect(),
        view.geom(),
      );
    },
    async computed(id) {
      const look = await frame.computed(id);
      if (!look) return null;
      const family = /^\s*(?:"([^"]*)"|'([^']*)'|([^,]*))/.exec(look.fontFamily) ?? [];
      return {
        fontSize: parseFloat(look.fontSize) || 0,
        color: hexOf(look.color),
        weight: Number(look.fontWeight) || 400,
        italic: look.fontStyle !== 'normal' && look.fontStyle !== '',
        uppercase: look.textTransform === 'uppercase',
        fontFamily: (family[1] ?? family[2] ?? family[3] ?? '').trim(),
        opacity: Number(look.opacity) || 0,
        scale: 1,
      };
    },
    info: (id) => frame.info(id),
    focusCanvas: () => over.focus({ preventScroll: true }),
    pickState: () => hands?.state() ?? null,
    destroy() {
      ends.forEach((end) => end());
      endResume();
      cancelAnimationFrame(frames);
      clearTimeout(asking);
      hands?.destroy();
      full.destroy();
      view.destroy();
      decks?.destroy();
      frame.destroy();
      comp.playing = false;
      if (window.__ovrZezedPlayer === hooks) delete window.__ovrZezedPlayer;
      box.remove();
    },
  };

  const hooks = {
    comp,
    reload: () => decks?.reload(),
    waiting: () => !!decks?.loading,
    players: () => decks?.count ?? 0,
    settled: () => sought,
    pickState: player.pickState,
  };
  window.__ovrZezedPlayer = hooks;

  function reload() {
    if (!decks?.now) return;
    wish ??= wantsToPlay();
    endResume();
    if (comp.playing) halt();
    decks.reloadSoon();
  }

  async function boot() {
    try {
      if (!comp.page) throw new Error('The player for this kind of video did not start.');
      decks = createDecks(comp, $('.pv-host', box), {
        place,
        play: playState,
        failed: paintError,
        swapped(loaded) {
          const plays = wish === true;
          wish = null;
          comp.playing = false;
          ready ||= loaded;
          if (ready) paintError(null);
          over.hidden = find('play').disabled = !ready;
          applyMute();
          // Somebody may have gone on while it loaded.
          if (ready && Math.abs(comp.time - seen().currentTime) > 0.01) player.seek(comp.time);
          if (ready && plays) resume();
          paintPlay();
          hands?.afterReload();
          comp.emit('page'); // the inspector asks it what things look like
        },
      });
      await decks.start();
    } catch (error) {
      paintError(error.message);
    }
  }

  // ---- see-through videos that are being prepared ---------------------------------------------------------

  const watch = createPreviewWatch(comp.preview);
  let asking = 0;
  let hiddenNote = '';
  function showPreview(now) {
    const { note, reload: fresh, again } = previewStep(watch, now);
    const line = $('.zz-note', box);
    line.hidden = !note || note.text === hiddenNote;
    line.className = `zz-note ${note?.kind ?? ''}`;
    line.replaceChildren(textEl('span', note?.text ?? ''));
    if (note?.kind === 'err') {
      const close = el(toolButton('', 'x', 'Hide this note', 14));
      close.addEventListener('click', () => {
        hiddenNote = note.text;
        line.hidden = true;
      });
      line.append(close);
    }
    if (fresh) reload();
    clearTimeout(asking);
    if (again) asking = setTimeout(askPreview, ASK.again);
  }
  async function askPreview() {
    try {
      showPreview(await api('hf.previewStatus', { id: comp.id }));
    } catch {
      asking = setTimeout(askPreview, ASK.failed);
    }
  }

  // ---- buttons and events -----------------------------------------------------------------------------------

  function toggleMute() {
    setPreviewMuted(!isPreviewMuted(), { setMuted: applyMute });
    paintMuteButton(find('mute'), isPreviewMuted());
  }
  function openSafe() {
    const choose = (mode) => () => {
      setSetting('zezed.safe', mode);
      paintSafe();
    };
    const row = (label, mode) => ({ label, checked: safeMode() === mode, run: choose(mode) });
    openMenu(find('safeb'), [row('Off', 'off'), row('Reels', 'reels')], { above: true });
  }
  const CLICKS = {
    start: () => player.seek(0),
    fb: () => player.step(-1),
    ff: () => player.step(1),
    play: player.toggle,
    mute: toggleMute,
    ...viewClicks(find, view, full, true),
    safeb: openSafe,
  };
  for (const [id, run] of Object.entries(CLICKS)) find(id).addEventListener('click', () => run());

  const ends = [
    comp.on('seek', player.seek),
    comp.on('time', paintTime),
    comp.on('length', () => {
      paintTime();
      if (comp.time > comp.duration) player.seek(comp.duration);
    }),
    // A page that is loading may miss what this one shows already.
    comp.on('dirty', ({ quiet }) => (quiet && !decks?.loading) || reload()),
    comp.on('preview', showPreview),
    comp.on('items', ({ reload: anew }) => {
      if (!anew) return;
      paintRatio(find('ratio'), comp.canvas);
      paintTime();
      view.apply();
    }),
  ];

  hands = createZezedCanvas({
    comp,
    over,
    area,
    frame,
    frameMap: player.frameMap,
    playing: () => player.playing,
    pause: player.pause,
    ready: () => ready,
    loading: () => !!decks?.loading,
    handMode: () => view.hand,
    toast: ctx.toast,
    undo: ctx.undo,
  });
  paintRatio(find('ratio'), comp.canvas);
  paintTime();
  paintPlay();
  paintMuteButton(find('mute'), isPreviewMuted());
  view.apply();
  showPreview(comp.preview);
  boot();
  return player;
}
