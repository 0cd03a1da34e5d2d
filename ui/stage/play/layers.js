// What plays beside the main clips: videos on other layers, sounds whose file the sound engine can
// not play itself, and the ticks of captions.
import { itemSource, lastPlace, pastEnd, sourceAsset } from '../draw/sources.js';
import { valueAt, VOLUME_MAX } from '../keyframes.js';
import { isWithin, passed } from '../model/frames.js';
import { findMedia } from '../model/items.js';
import { itemSoundOn } from '../model/layers.js';
import { clamp } from '../model/numbers.js';
import { fadeGain, overlayKey, soundKey, tickKey } from '../sound/plan.js';
import { PREROLL } from './follow.js';
import { fileOf, isSeeking, placeOf, seekTo, setSource } from './media.js';

const LOAD = 3; // seconds before its time that an element gets its file
const KEEP = 0.5; // and after its time that it keeps it
const WAITING = 3; // most elements that have their file before their time
const TICKS = 3; // elements that take turns

const within = (t, item, before = 0, after = 0) =>
  isWithin(t, item.start - before, item.start + item.duration + after);

const levelAt = (item, local) => clamp(valueAt(item, 'volume', local) || 0, 0, VOLUME_MAX);

/** Brings an element to `want`, or follows it there while it plays. */
function keep(el, { want, speed, playing, hard, clocked, held, off, deck }) {
  if (!playing) {
    deck.stop(el);
    if (hard || Math.abs(placeOf(el) - want) > 0.02) seekTo(el, want);
    return;
  }
  if (pastEnd(el, want)) {
    deck.stop(el);
    if (hard) seekTo(el, want);
    return;
  }
  if (clocked && !hard) {
    deck.follow(el, want, speed);
    return;
  }
  const far = !deck.isWarming(el) && !isSeeking(el) && Math.abs(el.currentTime - want) > off;
  if (hard || far) seekTo(el, want);
  deck.run(el, held ? 0 : speed);
}

/**
 * The videos of the other layers. Browsers open only a few connections to one server, and a waiting
 * video holds one, so a video has its file only around its time.
 */
export function createLayers(P, overlays, { asset, deck, owns, undecided }) {
  const all = overlays
    .filter(({ media }) => media?.nodeName === 'VIDEO')
    .map(({ item, media: el }) => {
      const src = itemSource(item, P);
      return {
        item,
        el,
        from: src.start,
        speed: src.speed,
        fps: findMedia(P, item.media)?.fps,
        heard: item.nkey ? true : itemSoundOn(P, item),
        url: el.dataset.src,
        picture: sourceAsset(asset, item, src, 'picture'), // the same without sound
        alpha: !!el.dataset.alpha,
      };
    })
    .sort((a, b) => a.item.start - b.item.start);
  const loaded = new Set(all.filter(({ el }) => el.hasAttribute('src')));

  return {
    sync(t, how) {
      for (const layer of loaded)
        if (!within(t, layer.item, LOAD + 1, KEEP + (layer.item.held?.after ?? 0))) {
          deck.stop(layer.el);
          setSource(layer.el, '', layer.alpha);
          layer.el.hidden = true;
          loaded.delete(layer);
        }
      let waiting = 0;
      for (const layer of all) {
        const { item, el, from, speed, fps, heard } = layer;
        const { before = 0, after = 0 } = item.held ?? {};
        if (!within(t, item, LOAD, KEEP + after)) continue;
        const plays = within(t, item);
        const shown = plays || within(t, item, before, after);
        const waits = !plays && t < item.start;
        if (waits) waiting += 1;
        const key = overlayKey(item);
        const sounds = heard && !owns(key) && !undecided(key);
        const url = sounds ? layer.url : layer.picture;
        if (!loaded.has(layer) && !shown && (!waits || waiting > WAITING)) continue;
        if (!loaded.has(layer) || (fileOf(el) !== url && (sounds || !how.playing))) {
          setSource(el, url, layer.alpha);
          loaded.add(layer);
        }
        if (el.hidden === shown) el.hidden = !shown;
        if (!plays) {
          // A transition holds the first or the last picture on screen.
          const place = waits ? from : lastPlace({ start: from, speed }, item.duration, fps);
          const needed = (waits || shown) && !deck.isWarming(el);
          if (needed && Math.abs(placeOf(el) - place) > 0.02) seekTo(el, place);
          deck.set(el, 0);
          if (how.playing && waits) deck.hold(el);
          else deck.stop(el);
          continue;
        }
        const local = Math.min(passed(t, item.start, P.canvas.fps), item.duration);
        deck.set(el, heard && !owns(key) ? levelAt(item, local) : 0);
        keep(el, { ...how, want: from + local * speed, speed, off: 0.3, deck });
      }
    },

    /** Ends; answers the elements that still have their file, which go on when it is `playing`. */
    release(playing) {
      const elements = [...loaded].map(({ el }) => el);
      for (const el of playing ? [] : elements) {
        deck.stop(el);
        el.hidden = true;
      }
      return elements;
    },
  };
}

/** The sounds that the engine leaves to elements, made when their time comes. */
export function createSounds(P, sounds, { doc, park, asset, deck, owns, undecided }) {
  const playing = new Map(); // item id -> element
  const drop = (id) => {
    const el = playing.get(id);
    if (!el) return;
    deck.stop(el);
    setSource(el, '');
    el.remove();
    playing.delete(id);
  };
  const make = (item, src) => {
    const el = doc.createElement('audio');
    el.preload = 'auto';
    setSource(el, item.kind === 'sfx' ? asset('sfx', item.sfx) : sourceAsset(asset, item, src));
    park.append(el);
    playing.set(item.id, el);
    return el;
  };

  return {
    sync(t, how) {
      for (const item of sounds) {
        const known = playing.get(item.id);
        if (!known && !within(t, item, LOAD)) continue;
        const key = soundKey(item);
        if (owns(key) || !within(t, item, LOAD, 1)) {
          drop(item.id);
          continue;
        }
        if (!itemSoundOn(P, item) || undecided(key)) continue;
        const src = item.kind === 'sfx' ? { start: item.in || 0, speed: 1 } : itemSource(item, P);
        const el = known ?? make(item, src);
        const local = clamp(t - item.start, 0, item.duration);
        const want = src.start + local * src.speed;
        const shown = within(t, item);
        const isOff = Math.abs(placeOf(el) - src.start) > 0.02;
        deck.set(el, shown ? levelAt(item, local) * fadeGain(item, local) : 0);
        if (shown) {
          keep(el, { ...how, clocked: false, want, speed: src.speed, off: 0.25, deck });
        } else if (how.playing && !how.hard && within(t, item, PREROLL.audioLead, -item.duration)) {
          // It starts unheard, so that it moves when its time comes.
          if (isOff && el.paused) seekTo(el, src.start);
          deck.run(el, src.speed);
        } else if (how.playing && t < item.start) {
          if (isOff && !deck.isWarming(el)) seekTo(el, src.start);
          deck.hold(el);
        } else {
          deck.stop(el);
          if (t < item.start && isOff) seekTo(el, src.start);
        }
      }
    },
    destroy: () => [...playing.keys()].forEach(drop),
  };
}

/** The ticks of captions, as far as the sound engine does not play them. */
export function createTicks(ticks, { doc, park, asset, engine, owns }) {
  let pool = [];
  let turn = 0;
  const make = () => {
    const el = doc.createElement('audio');
    el.preload = 'auto';
    el.src = asset('sfx', ticks[0].sfx);
    park.append(el);
    return el;
  };
  return {
    /** Plays what lies between two moments that the playhead went through. */
    pass(before, t) {
      for (const tick of ticks) {
        if (tick.start <= before || tick.start > t || t - tick.start >= 0.15) continue;
        if (owns(tickKey(tick))) continue;
        if (!pool.length) pool = Array.from({ length: TICKS }, make);
        const el = pool[(turn = (turn + 1) % TICKS)];
        const level = tick.volume ?? 1;
        if (!engine?.elementLevel(el, level)) el.volume = clamp(level, 0, 1);
        el.muted = false;
        el.currentTime = 0;
        el.play().catch(() => {});
      }
    },
    destroy() {
      for (const el of pool) {
        setSource(el, '');
        el.remove();
      }
      pool = [];
    },
  };
}
