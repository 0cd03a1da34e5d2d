// The editor's player: draws a project with the stage and plays it in real time.
import { clockOf } from '../draw/clock.js';
import { ensureFontFaces, fontList, loadStageFonts, stageFontsReady } from '../draw/fonts.js';
import { maskSwapper } from '../draw/mask-swapper.js';
import { stageSounds } from '../draw/nests.js';
import { buildScene } from '../draw/scene.js';
import { itemSource, previewAssetUrl, sourceAsset } from '../draw/sources.js';
import { drawn, stageMarkup } from '../draw/tree.js';
import { valueAt } from '../keyframes.js';
import { captionTicks } from '../model/captions.js';
import { onFrame } from '../model/frames.js';
import { itemSoundOn, ticksAudible } from '../model/layers.js';
import { clamp } from '../model/numbers.js';
import { mainKey } from '../sound/plan.js';
import { numbersFor } from './follow.js';
import { createLayers, createSounds, createTicks } from './layers.js';
import { lookDebug } from './look-report.js';
import { createMainPicture } from './main-picture.js';
import { createDeck, setSource } from './media.js';
import { retouch } from './retouch.js';
import { mainTrackOf } from './track.js';
import { drawSafeArea, placeCanvas, wakeLayers } from './view.js';

const AT_END = 0.01; // seconds before the end from which Play starts at the beginning
const STILL = 1; // seconds without a step of the sound clock after which it is given up
const SETTLE = 12; // frames for which a paused picture may still change after a seek

const noClock = { owns: () => false, undecided: () => false };

// Those inside a component are moved by it, and must begin anew with it.
const PICTURES = 'img[src]:not([data-ci] img)';

/**
 * A player in `host`. `urls` are {media(id, variant), sfx(name), comp(key, path), font(ref)};
 * `audioEngine` is the sound engine's module, `ghosts` is `createGhosts`, and `colourPass` starts the
 * colour work on the canvas and answers what ends it; each may be missing.
 */
export function createStage({ host, gsap, urls, audioEngine, ghosts, colourPass, lastDraw }) {
  const doc = host.ownerDocument;
  const win = doc.defaultView;
  const lib = gsap ?? win.gsap;
  const asset = (type, id) => previewAssetUrl(urls, type, id);
  const listeners = new Map(['time', 'state', 'ended', 'view'].map((name) => [name, new Set()]));

  host.classList.add('ovr-host');
  const canvas = doc.createElement('div');
  canvas.className = 'ovr-canvas';
  canvas.ovrMasks = maskSwapper(win);
  const park = doc.createElement('div');
  park.className = 'ovr-park';
  host.append(canvas, park);

  const engine =
    audioEngine?.createAudioEngine({ win, urls, onChange: () => soundFilesChanged() }) ?? null;
  const { owns, undecided } = engine ?? noClock;
  const numbers = numbersFor(win);
  const deck = createDeck(engine, numbers.follow);

  let P = null;
  let given = null; // the project as it was handed over last
  let track = null;
  let scene = null;
  let layers = null;
  let sounds = null;
  let ticks = null;
  let pool = null;

  let time = 0;
  let playing = false;
  let sounding = 'off'; // the sound clock: "off", "starting" or "on"
  let plays = 0; // counts starts and stops: what an older one promised is void
  let frame = 0;
  let before = 0;
  let cutTimer = 0;
  let still = { at: -1, for: 0 };
  let settling = 0;

  let view = { zoom: null, x: 0, y: 0 };
  let placed = null;
  let safeArea;
  let fontsTried = '';
  let destroyed = false;

  const main = createMainPicture({
    ...{ doc, park, asset, deck, numbers },
    levelOf: ({ clip, start }, t) =>
      owns(mainKey(clip)) || !itemSoundOn(P, clip) ? 0 : valueAt(clip, 'volume', t - start),
  });

  function emit(name, value) {
    for (const fn of [...listeners.get(name)]) {
      try {
        fn(value);
      } catch (error) {
        console.error(error);
      }
    }
  }

  // ---- the picture at a moment ------------------------------------------------------------------

  function draw() {
    pool?.sync(time, playing);
    if (time > 0) scene.tl.time(Math.min(time, scene.tl.duration()), true);
    // A new timeline stands at 0 already and would not draw it.
    else scene.tl.render(0, true, true);
    emit('time', time);
  }

  /** Brings everything that plays to the playhead. */
  function sync(hard) {
    const how = { playing, hard, clocked: sounding === 'on', held: sounding === 'starting' };
    main.sync(time, how);
    layers.sync(time, how);
    sounds.sync(time, how);
  }

  /** Pictures of paused videos come late; what is painted from them is painted again then. */
  function settle() {
    if (playing || !scene || !canvas.querySelector('canvas.ovr-trp')) return;
    const again = settling > 0;
    settling = SETTLE;
    const step = () => {
      if (destroyed || playing || !settling) return;
      settling -= 1;
      clockOf(scene.tl).tick(scene.tl.time());
      win.requestAnimationFrame(step);
    };
    if (!again) win.requestAnimationFrame(step);
  }
  for (const name of ['seeked', 'loadeddata']) canvas.addEventListener(name, settle, true);

  // ---- playing ------------------------------------------------------------------------------------

  function stopLoops() {
    plays += 1;
    win.cancelAnimationFrame(frame);
    win.clearTimeout(cutTimer);
    frame = 0;
  }

  /** From now on the elements play their own sound, and the playhead runs without the sound clock. */
  function ownSound() {
    engine?.stop();
    engine?.disown();
    sounding = 'off';
    sync(true);
  }

  function startSound() {
    still = { at: -1, for: 0 };
    if (!engine?.usable) {
      sounding = 'off';
      return;
    }
    const mine = plays;
    engine.commit();
    sounding = 'starting';
    engine.start(time).then((runs) => {
      if (mine !== plays || !playing) return;
      if (runs) sounding = 'on';
      else ownSound();
    });
  }

  /** The sound clock's second: null while it starts, undefined without one. */
  function soundTime(passed) {
    // Videos need a moment to move, so they are let go a little before the first sound.
    if (sounding === 'starting' || (sounding === 'on' && engine.startsIn > numbers.preroll.latency))
      return null;
    if (sounding === 'off') return undefined;
    const at = engine.clockTime();
    still = at === still.at ? { at, for: still.for + passed } : { at, for: 0 };
    // The loudspeakers went away: the film goes on without that clock.
    if (still.for > STILL) {
      ownSound();
      return undefined;
    }
    return at;
  }

  function finish() {
    time = track.length;
    playing = false;
    stopLoops();
    engine?.stop();
    sounding = 'off';
    sync(false);
    draw();
    emit('state', { playing });
    emit('ended');
  }

  function step(now) {
    const passed = clamp((now - before) / 1000, 0, 1);
    before = now;
    const last = time;
    const decision = main.step(time, { sound: soundTime(passed), passed });
    if (decision.do === 'end') {
      finish();
      return;
    }
    time = decision.time;
    const how = { playing, hard: false, clocked: sounding === 'on' };
    if (decision.do !== 'hold' || decision.catchUp !== undefined) {
      layers.sync(time, how);
      sounds.sync(time, how);
      if (time > last) ticks.pass(last, time);
    }
    draw();
    engine?.pump();
    if (sounding === 'off') cutInTime();
  }

  /** Without the sound clock a cut may come between two frames. */
  function cutInTime() {
    win.clearTimeout(cutTimer);
    const seg = track.segs[track.videoAt(time)];
    const remain = seg ? seg.end - time : Infinity;
    if (remain < 0.05 && remain > 0.004)
      cutTimer = win.setTimeout(() => playing && step(win.performance.now()), 1000 * remain);
  }

  function loop(now) {
    frame = win.requestAnimationFrame(loop);
    step(now);
  }

  function soundFilesChanged() {
    if (playing || !scene) return;
    engine.commit();
    main.setLevel(time);
    sync(false);
    engine.prefetch(time);
  }

  // ---- the view -----------------------------------------------------------------------------------

  function place() {
    const size = { width: host.clientWidth, height: host.clientHeight };
    if (!P || !size.width || !size.height) return;
    const now = placeCanvas(view, P.canvas, size);
    canvas.style.transform = `translate(${now.left}px, ${now.top}px) scale(${now.zoom})`;
    const changed = !placed || Object.keys(now).some((k) => Math.abs(now[k] - placed[k]) > 1e-6);
    placed = now;
    if (changed) emit('view', now);
  }
  const observer = win.ResizeObserver ? new win.ResizeObserver(place) : null;
  observer?.observe(host);
  if (!observer) win.addEventListener('resize', place);

  /** A window that was covered may have lost its layers. */
  function shownAgain() {
    if (doc.visibilityState === 'hidden' || !scene) return;
    place();
    wakeLayers(canvas);
    if (!playing) player.seek(time);
    win.setTimeout(() => !destroyed && wakeLayers(canvas), 250);
  }
  doc.addEventListener('visibilitychange', shownAgain);
  win.addEventListener('pageshow', shownAgain);

  // ---- a project ----------------------------------------------------------------------------------

  /**
   * Puts the markup on the canvas. Videos have no file yet: they get it around their time. What `shown`
   * holds of the scene before is used again, so that nothing flashes after an edit.
   */
  function write(project, shown) {
    const template = doc.createElement('template');
    template.innerHTML = stageMarkup(project, { mode: 'preview', asset });
    for (const video of template.content.querySelectorAll('video[src]')) {
      video.dataset.src = video.getAttribute('src');
      video.removeAttribute('src');
    }
    canvas.replaceChildren(template.content);
    const known = new Map();
    for (const el of shown) {
      const url = el.dataset.src ?? el.src;
      known.set(url, [...(known.get(url) ?? []), el]);
    }
    for (const fresh of canvas.querySelectorAll(`video[data-src], ${PICTURES}`)) {
      const el = known.get(fresh.dataset.src ?? fresh.src)?.shift();
      if (el) fresh.replaceWith(el);
    }
    for (const el of shown) if (el.nodeName === 'VIDEO' && !el.isConnected) setSource(el, '');
  }

  function loadFonts(project) {
    ensureFontFaces(doc, P, urls.font);
    const fonts = fontList(P).join('\n');
    if (fonts === fontsTried || stageFontsReady(doc, P)) return;
    fontsTried = fonts;
    loadStageFonts(doc, P).then(() => {
      if (!destroyed && given === project) player.load(project);
    });
  }

  /** Takes the scene apart; answers the pictures and videos that it has shown. */
  function clear() {
    main.park();
    pool?.set([]);
    const shown = [...(layers?.release() ?? []), ...canvas.querySelectorAll(PICTURES)];
    sounds?.destroy();
    ticks?.destroy();
    deck.forget();
    scene?.tl.kill();
    return shown;
  }

  const endColour = colourPass?.(canvas);
  host.__ovrStage = null;

  const player = {
    load(project) {
      const goOn = playing;
      if (playing) player.pause();
      const shown = clear();
      given = project;
      P = drawn(project);
      track = mainTrackOf(P);
      const { width, height } = P.canvas;
      Object.assign(canvas.style, { width: `${width}px`, height: `${height}px` });
      write(P, shown);
      loadFonts(project);
      scene = buildScene(canvas, P, lib);

      const boxes = [];
      for (const clip of scene.clips) boxes[clip.seg.index] = clip.host;
      main.load(track, boxes);
      const sourceOf = ({ i }) => itemSource(track.segs[i].clip, P);
      pool ??= ghosts?.({
        ...{ doc, park },
        srcOf: (piece) => sourceAsset(asset, track.segs[piece.i].clip, sourceOf(piece)),
        alphaOf: (piece) => !!sourceOf(piece).cut,
        hostOf: (piece) => hostOf(piece.i),
      });
      hostOf = (i) => boxes[i];
      pool?.set(scene.ghosts);

      const heard = stageSounds(P);
      const ticking = ticksAudible(P) ? captionTicks(P) : [];
      const shared = { doc, park, asset, deck, engine, owns, undecided };
      layers = createLayers(P, scene.overlays, shared);
      sounds = createSounds(P, heard, shared);
      ticks = createTicks(ticking, shared);
      engine?.setPlan(
        audioEngine.planSegments(P, {
          overlays: scene.overlays.map(({ item }) => item),
          sounds: heard,
          ticks: ticking,
        }),
      );

      drawSafeArea(canvas, safeArea === undefined ? P.safeArea : safeArea);
      place();
      host.__ovrStage = player;
      player.seek(Math.min(time, track.length));
      if (goOn) player.play();
      return player;
    },

    /** Shows changed places, sizes and colours at once; false when only `load` can show the change. */
    retouch: (project) => !!scene && retouch(scene, canvas, project, time),

    play() {
      if (playing || !scene || !(track.length > 0)) return player;
      if (time >= track.length - AT_END) player.seek(0);
      playing = true;
      stopLoops();
      startSound();
      sync(true);
      emit('state', { playing });
      before = win.performance.now();
      frame = win.requestAnimationFrame(loop);
      return player;
    },

    pause() {
      if (!playing) return player;
      playing = false;
      stopLoops();
      engine?.stop();
      sounding = 'off';
      // What an element played itself may belong to the engine again.
      engine?.commit();
      player.seek(time);
      emit('state', { playing });
      return player;
    },

    seek(t) {
      if (!scene) return player;
      time = clamp(onFrame(Number(t) || 0, P.canvas.fps), 0, track.length);
      if (playing) {
        stopLoops();
        startSound();
        before = win.performance.now();
        frame = win.requestAnimationFrame(loop);
      }
      sync(true);
      draw();
      if (!playing) engine?.prefetch(time);
      return player;
    },

    setView(v) {
      view = { zoom: v?.zoom ?? null, x: v?.x, y: v?.y };
      place();
      return player;
    },

    setSafeArea(mode) {
      safeArea = mode;
      if (P) drawSafeArea(canvas, mode === undefined ? P.safeArea : mode);
      return player;
    },

    on(event, fn) {
      listeners.get(event)?.add(fn);
      return player;
    },
    off(event, fn) {
      listeners.get(event)?.delete(fn);
      return player;
    },

    setMuted(on) {
      engine?.setMuted(on);
      if (on) for (const el of host.querySelectorAll('video, audio')) el.muted = true;
      return player;
    },

    refreshSound() {
      engine?.refresh();
      return player;
    },

    destroy() {
      if (destroyed) return;
      playing = false;
      stopLoops();
      destroyed = true;
      for (const el of clear()) if (el.nodeName === 'VIDEO') setSource(el, '');
      engine?.destroy();
      pool?.destroy();
      main.destroy();
      endColour?.();
      observer?.disconnect();
      win.removeEventListener('resize', place);
      doc.removeEventListener('visibilitychange', shownAgain);
      win.removeEventListener('pageshow', shownAgain);
      for (const set of listeners.values()) set.clear();
      canvas.remove();
      park.remove();
      host.classList.remove('ovr-host');
      delete host.__ovrStage;
      if (win.__ovrLookDebug === report) delete win.__ovrLookDebug;
      scene = null;
    },

    get time() {
      return time;
    },
    get duration() {
      return track?.length ?? 0;
    },
    get playing() {
      return playing;
    },
    get canvas() {
      return canvas;
    },
    get view() {
      return placed;
    },
    get audio() {
      return engine;
    },
    get audioClock() {
      return sounding === 'on';
    },
    get video() {
      return main.el;
    },
  };
  let hostOf = () => null;
  const report = () => lookDebug(canvas, lastDraw);
  win.__ovrLookDebug = report;
  return player;
}
