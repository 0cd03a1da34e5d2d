// The second picture of transitions that show both clips at once, played by a few silent videos.
import { pastEnd } from './draw/sources.js';
import { isWithin, ON_FRAME } from './model/frames.js';
import { setRate } from './play/deck.js';
import { isSeeking, justSought, placeOf, seekTo, setSource } from './play/media.js';

const POOL = 4; // most videos at the same time
const LEAD = 1.5; // seconds before its piece that a video is loaded

/**
 * Plays the pieces of a scene. `srcOf(piece)` and `alphaOf(piece)` tell about the piece's file and
 * `hostOf(piece)` answers the element that shows it; `park` holds videos that wait.
 */
export function createGhosts({ doc, park, srcOf, alphaOf, hostOf }) {
  let pieces = [];
  const slots = []; // {el, src, piece}

  const newSlot = () => {
    const el = doc.createElement('video');
    Object.assign(el, { muted: true, playsInline: true, preload: 'auto' });
    el.setAttribute('playsinline', '');
    el.dataset.ghost = '';
    park.append(el);
    const slot = { el, src: '', piece: null };
    slots.push(slot);
    return slot;
  };

  function hide({ el }) {
    el.pause();
    if (el.parentNode !== park) park.append(el);
  }

  function rest(slot) {
    slot.piece = null;
    hide(slot);
  }

  function slotFor(piece) {
    const src = srcOf(piece);
    const free = slots.filter((slot) => !slot.piece);
    const slot =
      slots.find((one) => one.piece === piece) ??
      free.find((one) => one.src === src) ??
      free[0] ??
      (slots.length < POOL ? newSlot() : null);
    if (!slot) return null;
    if (slot.src !== src) {
      setSource(slot.el, src, alphaOf(piece));
      slot.src = src;
    }
    slot.piece = piece;
    return slot;
  }

  function place(slot, piece, t, playing) {
    const { el } = slot;
    const last = el.duration > 0 ? el.duration - 0.02 : Infinity;
    if (t < piece.start - ON_FRAME) {
      hide(slot); // a jump back may have left it on the picture
      const first = Math.min(piece.at, last);
      if (Math.abs(placeOf(el) - first) > 0.02) seekTo(el, first);
      return;
    }
    const host = hostOf(piece);
    if (host && el.parentNode !== host) host.prepend(el);
    const want = piece.still ? piece.at : piece.at + (t - piece.start) * piece.rate;
    if (playing && !piece.still && !pastEnd(el, want)) {
      setRate(el, piece.rate);
      const off = Math.abs(placeOf(el) - want);
      // A slow computer would do nothing but seek.
      const far = off > 0.12 && !isSeeking(el) && !justSought(el);
      if (el.paused ? off > 0.02 : far) seekTo(el, want);
      if (el.paused) el.play().catch(() => {});
      return;
    }
    el.pause();
    if (Math.abs(placeOf(el) - Math.min(want, last)) > 0.005) seekTo(el, Math.min(want, last));
  }

  return {
    set(list) {
      slots.forEach(rest);
      pieces = list.filter((piece) => !piece.image);
    },

    sync(t, playing) {
      if (!pieces.length) return;
      const near = pieces
        .filter(({ start, duration }) => isWithin(t, start - LEAD, start + duration))
        .slice(0, POOL);
      for (const slot of slots) if (slot.piece && !near.includes(slot.piece)) rest(slot);
      for (const piece of near) {
        const slot = slotFor(piece);
        if (slot) place(slot, piece, t, playing);
      }
    },

    destroy() {
      for (const { el } of slots) {
        setSource(el, '');
        el.remove();
      }
      slots.length = 0;
      pieces = [];
    },
  };
}
