// What of a film ffmpeg can lay down by itself: footage that the stage would show as it is. There the
// stage draws only what lies over it, and the stretches between whole.
import { captionGroups } from '../model/captions.js';
import { captionSettings } from '../model/captions-settings.js';
import { firstFrame, ON_FRAME, onFrame } from '../model/frames.js';
import { findMedia, itemsOf, LAYER_TYPES } from '../model/items.js';
import { layersOf, visible } from '../model/layers.js';
import { layout } from '../model/time.js';
import { gradeCorners } from '../draw/colour-grade.js';
import { piecesByClip } from '../draw/transition.js';
import { passings } from './passing.js';
import { plainPlace } from './plain.js';

const NEAR = 12; // frames: drawing fewer takes no longer than to part a film there
const NEXT = 1e-4; // seconds: by how much times may be rounded apart

const isBlended = (item) => !!item.blend && item.blend !== 'normal';

/** Every kind of item that lies on other layers than the main one. */
const LAID = LAYER_TYPES.filter((type) => type !== 'sound');

/** What of it lies below the corners and the lights of the whole film. */
const UNDER_LIGHT = LAID.filter((type) => type !== 'title');

const shownIn = (P, types) =>
  types
    .flatMap((type) => itemsOf(P, type))
    .filter((item) => !item.disabled && visible(P, item.track));

/** Why no frame can be drawn apart from what lies over it; "" when some can. */
function allNeed(P) {
  if (!layersOf(P).some((track) => track.kind === 'video' && track.main && !track.hidden))
    return 'a hidden main layer';
  return P.look?.grade?.vignette && shownIn(P, UNDER_LIGHT).length ? 'dark corners' : '';
}

/** Those of some clips that fill the frame. */
function fullOf({ canvas: { width: W, height: H } }, clips) {
  const fills = ({ x, y, w, h }) => x <= 0 && y <= 0 && x + w >= W && y + h >= H;
  return clips.filter(({ window }) => window && fills(window));
}

/** When the main layer leaves a part of the frame open, as [{start, end}]. */
function openTimes(P, clips) {
  const full = fullOf(P, clips);
  const ends = [0, ...full.map(({ end }) => end)];
  return ends.map((start, i) => ({ start, end: full[i]?.start ?? Infinity }));
}

/**
 * When the stage is needed for the whole picture, as [{start, end, why}]. `clips` are the main ones that
 * are seen, with their `plainPlace`, and `passes` the transitions between them.
 */
function wholeTimes(P, clips, passes) {
  const isMoving = (item) => item.nest || findMedia(P, item.media)?.kind === 'video';
  const during = (why, items) =>
    items.map(({ start, duration }) => ({ start, end: start + duration, why }));
  const video = layersOf(P).filter(({ kind }) => kind === 'video');
  const rows = video.slice(video.findIndex(({ main }) => main) + 1).map(({ id }) => id);
  const isBelow = (item) => rows.includes(item.track);
  const laid = shownIn(P, LAID);
  const over = laid.filter((item) => !isBelow(item));
  const below = during('an item below the main layer', laid.filter(isBelow));
  const seen = openTimes(P, clips).flatMap(({ start, end }) =>
    below.map((one) => ({
      ...one,
      start: Math.max(start, one.start),
      end: Math.min(end, one.end),
    })),
  );
  const plain = new Set(clips.flatMap(({ index, why }) => (why ? [] : index)));
  const lower = shownIn(
    P,
    LAID.filter((type) => type !== 'title'),
  );
  const isUnder = ({ start, end }) =>
    P.look?.shade > 0 ||
    lower.some((item) => item.start < end && item.start + item.duration > start);
  const full = new Set(fullOf(P, clips).map(({ index }) => index));
  const isStreaked = (one) => one.out?.streak || one.in?.streak;
  const isSeenBelow = ({ start, end }) => below.some((one) => one.start < end && one.end > start);
  const strange = passes.filter(
    ({ i, moments, ...time }) =>
      !(moments && plain.has(i - 1) && plain.has(i)) ||
      // A streak leaves the edges of a smaller picture sharp.
      (moments.some(isStreaked) && !(full.has(i - 1) && full.has(i))) ||
      // The edges of a moved picture show what lies below it.
      (moments.some((one) => one.out || one.in) && isSeenBelow(time)) ||
      // Such a light lies over other layers, too.
      (moments.some(({ flash }) => flash) && isUnder(time)),
  );
  return [
    ...clips,
    ...strange.map(({ start, end }) => ({ start, end, why: 'a transition' })),
    ...during('an adjustment layer', shownIn(P, ['adjust'])),
    ...during('a blend mode', over.filter(isBlended)),
    ...during('a video on another layer', over.filter(isMoving)),
    ...seen.filter(({ start, end }) => end - start > ON_FRAME),
  ].filter(({ why }) => why);
}

/** Some times as frames within a film, joined where they nearly touch: [{from, to, why}]. */
function stretchesOf(times, film, fps) {
  const found = times
    .map(({ start, end, why }) => ({
      from: Math.max(film.from, firstFrame(start, fps) - 1),
      to: Math.min(film.to, firstFrame(end, fps) + 1),
      why,
    }))
    .filter(({ from, to }) => to > from)
    .sort((a, b) => a.from - b.from);
  const joined = [];
  for (const one of found) {
    const last = joined.at(-1);
    if (last && one.from - last.to < NEAR) last.to = Math.max(last.to, one.to);
    else joined.push({ ...one });
  }
  return joined;
}

// What the whole project has that is in its clips' colours, files and places.
const IN_CLIPS = ['fit', 'filter', 'grade', 'lut'];

/** When anything at all may lie over the main clips, as [{start, end}]. */
function overTimes(P) {
  const isAlways =
    Object.entries(P.look ?? {}).some(([name, value]) => value && !IN_CLIPS.includes(name)) ||
    (captionSettings(P).enabled && captionGroups(P).length > 0);
  if (isAlways) return [{ start: 0, end: Infinity }];
  const items = LAID.flatMap((type) => itemsOf(P, type));
  return items.map(({ start, duration }) => ({ start, end: start + duration }));
}

/**
 * What is seen of each main clip, and when, also beyond its own time: [{from, to (frames), file, at (second of the file at
 * that frame), speed, …place}]. `footage` and `fps` are those of `groundOf`.
 */
function runsOf(P, L, clips, { footage, fps }) {
  const ghosts = piecesByClip(P, L);
  return clips.flatMap(({ clip, index, start, end, picture, window, colour }) => {
    const own = { id: `v-${clip.id}`, start, end };
    const held = ghosts[index].map((piece, k) => ({
      ...piece,
      id: `v-${clip.id}-g${k}`,
      end: piece.start + piece.duration,
    }));
    return [own, ...held].flatMap(({ id, still, ...time }) => {
      const source = footage.get(id); // none outside of the exported part
      if (!source) return [];
      const start = onFrame(time.start, P.canvas.fps);
      const [from, to] = [firstFrame(start, fps), firstFrame(time.end, fps)];
      const speed = still ? 0 : source.speed;
      const at = source.at + (from / fps - start) * speed;
      return [{ from, to, index, file: source.file, at, speed, picture, window, colour }];
    });
  });
}

/** A function that finds what of a list is seen in a frame, the earlier clip first. It is asked for one frame after the other. */
function followed(list) {
  const coming = [...list].sort((a, b) => b.from - a.from);
  let seen = [];
  return (frame) => {
    while (coming.at(-1)?.from <= frame) seen.push(coming.pop());
    seen = seen.filter(({ to }) => to > frame).sort((a, b) => a.index - b.index);
    return seen;
  };
}

/** Whether a piece only goes on with what the one before it shows. */
function goesOn(last, next, fps) {
  if (last.drawn || next.drawn) return last.drawn === next.drawn;
  const isNext = (one, i) => {
    const other = last.layers[i];
    const at = other.at + (last.frames / fps) * other.speed;
    return one.clip === other.clip && one.speed === other.speed && Math.abs(one.at - at) < NEXT;
  };
  return (
    last.layers.length === next.layers.length &&
    ![...last.layers, ...next.layers].some(({ poses }) => poses) &&
    !last.covers === !next.covers &&
    !last.flash === !next.flash &&
    next.layers.every(isNext)
  );
}

/** The same pieces in as few as possible. */
function joined(pieces, fps) {
  const all = [];
  for (const piece of pieces) {
    const last = all.at(-1);
    if (!last || !goesOn(last, piece, fps)) {
      all.push(piece);
      continue;
    }
    last.frames += piece.frames;
    last.covers?.push(...piece.covers);
    last.flash?.opacity.push(...piece.flash.opacity);
  }
  return all;
}

/** What ffmpeg lays down in some `frames` from `frame` on: these `runs`, in the transition `pass` if there is one. */
function laidPiece(runs, pass, { frame, frames, fps }) {
  const moments = pass?.moments.slice(frame - pass.from, frame - pass.from + frames) ?? [];
  const layers = runs.map(({ from, index, file, at, speed, picture, window, colour }) => {
    const poses = moments.map((moment) => moment[index === pass.i ? 'in' : 'out']);
    return {
      clip: index,
      file,
      at: at + ((frame - from) / fps) * speed,
      speed,
      picture,
      window,
      colour: colour.id,
      corners: colour.corners,
      ...(poses.some(Boolean) ? { poses } : {}),
    };
  });
  const piece = { frames, layers };
  if (layers.length > 1) piece.covers = moments.map(({ cover }) => cover);
  const color = moments.find(({ flash }) => flash)?.flash.color;
  if (color) piece.flash = { color, opacity: moments.map(({ flash }) => flash?.opacity ?? 0) };
  return piece;
}

/** The pieces of a film, as `groundOf` tells them: what is seen changes only where one of these lists says so. */
function piecesOf({ from, to, fps }, { whole, runs, passes }) {
  const edges = [...whole, ...runs, ...passes].flatMap((one) => [one.from, one.to]);
  const inside = edges.filter((frame) => frame > from && frame < to);
  const steps = [...new Set([from, ...inside, to])].sort((a, b) => a - b);
  const [drawnIn, shownAt, passingAt] = [whole, runs, passes].map(followed);
  const pieces = steps.slice(1).map((until, i) => {
    const frame = steps[i];
    const frames = until - frame;
    if (drawnIn(frame).length) return { frames, drawn: true };
    return laidPiece(shownAt(frame), passingAt(frame)[0], { frame, frames, fps });
  });
  return joined(pieces, fps);
}

/**
 * The ground of a drawn project as a film {from, to (frames), fps}. `footage` gives {file, at, speed} of a main
 * clip by the id of its tag. Answers
 * - pieces: one after the other; those of the stage are {frames, drawn}, the others as below
 * - over: when anything may lie over the ground, as [{from, to}] in frames
 * - corners: those of the whole film, if it has any
 * - colours: what each colour of a layer does, by its id
 * - drawn: when the stage draws whole pictures, as [{in, out}]
 * - why: the reason when it draws all of them
 *
 * A piece that ffmpeg lays down has, from the bottom to the top,
 * - frames: how many
 * - layers: what is seen of one main clip, or of two in a transition, as {file, at (its second), speed (0 for one
 *   picture), picture, window, colour, corners, poses (how it is moved in each frame, if it is)}
 * - covers: how much of the lower layer the upper one covers in each frame, where there are two
 * - flash: a light over all of it, {color, opacity (in each frame)}, where there is one
 */
export function groundOf(P, footage, film) {
  const { from, to, fps } = film;
  const L = layout(P);
  const clips = L.clips
    .filter(({ clip }) => !clip.disabled)
    .map((seg) => ({ ...seg, ...plainPlace(P, seg.clip) }));
  const passes = passings(P, L, fps);
  const whole = stretchesOf(wholeTimes(P, clips, passes), film, fps);
  const isAll = whole[0]?.from === from && whole[0].to === to;
  const why = allNeed(P) || (isAll ? whole[0].why : '');
  if (why) {
    const drawn = [{ in: from / fps, out: to / fps }];
    return { pieces: [{ frames: to - from, drawn: true }], over: [], colours: [], drawn, why };
  }

  const plain = clips.filter((clip) => !clip.why);
  const runs = runsOf(P, L, plain, { footage, fps });
  const coloured = plain.filter(({ colour }) => colour.id);
  return {
    pieces: piecesOf(film, { whole, runs, passes }),
    over: stretchesOf(overTimes(P), film, fps),
    corners: gradeCorners(P.look?.grade),
    colours: new Map(coloured.map(({ colour }) => [colour.id, colour.change])),
    drawn: whole.map((one) => ({ in: one.from / fps, out: one.to / fps })),
  };
}
