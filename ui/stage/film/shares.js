// The pieces of a film in shares that are saved side by side, each as a file of its own.
import { readersOfPieces } from './readers.js';

const LONGEST = 600; // frames of a share
const PIXELS = 16e6; // of all videos that one share reads: each keeps some pictures in memory,
const LIST = 500; // and for each of its seconds a list that takes as much as so many pixels

/** So many frames of a piece from its frame `first` on. */
function partOf(piece, first, frames, fps) {
  const own = (values) => values?.slice(first, first + frames);
  const { layers, covers, flash } = piece;
  return {
    ...piece,
    frames,
    layers: layers?.map((layer) => ({
      ...layer,
      at: layer.at + (first / fps) * layer.speed,
      poses: own(layer.poses),
    })),
    covers: own(covers),
    flash: flash && { ...flash, opacity: own(flash.opacity) },
  };
}

/** What some pieces, one after the other, show from one of their frames to another. */
function between(pieces, from, to, fps) {
  let start = 0;
  return pieces.flatMap((piece) => {
    const [first, last] = [from - start, to - start].map((n) =>
      Math.min(Math.max(n, 0), piece.frames),
    );
    start += piece.frames;
    return last > first ? [partOf(piece, first, last - first, fps)] : [];
  });
}

/** How much the videos take that some pieces read, in pixels. */
const needOf = (pieces, fps) =>
  readersOfPieces(pieces, fps).reduce((sum, [{ layer }]) => {
    const { width, height, end } = layer.footage;
    return sum + width * height + LIST * Math.min(end, 3600);
  }, 0);

/** Pieces in groups that do not read too many videos at once. */
function grouped(pieces, fps) {
  const groups = [];
  for (const piece of pieces) {
    const more = [...(groups.at(-1) ?? []), piece];
    if (groups.length && needOf(more, fps) <= PIXELS) groups[groups.length - 1] = more;
    else groups.push([piece]);
  }
  return groups;
}

const lengthOf = (pieces) => pieces.reduce((sum, { frames }) => sum + frames, 0);

/** Groups of pieces that follow each other from a frame on, as shares. */
function inShares(groups, from) {
  return groups.map((pieces) => {
    const share = { from, frames: lengthOf(pieces), pieces, drawn: !!pieces[0].drawn };
    from += share.frames;
    return share;
  });
}

/**
 * The shares of a film, one after the other: {from, frames, pieces, drawn}. `savers` save equal ones side by side;
 * what the stage draws is apart. Each layer of a piece has its `footage`.
 */
export function sharesOf({ pieces, from: begin, to, fps }, savers) {
  const rounds = Math.ceil((to - begin) / savers / LONGEST);
  const longest = Math.ceil((to - begin) / savers / rounds);
  const stretches = [];
  for (const piece of pieces) {
    const last = stretches.at(-1);
    if (last && !last[0].drawn && !piece.drawn) last.push(piece);
    else stretches.push([piece]);
  }
  const groups = stretches.flatMap((stretch) => {
    const length = lengthOf(stretch);
    const count = Math.ceil(length / longest);
    const at = (k) => Math.floor((k * length) / count);
    const equal = Array.from({ length: count }, (_, k) => between(stretch, at(k), at(k + 1), fps));
    return equal.flatMap((some) => grouped(some, fps));
  });
  return inShares(groups, begin);
}

/** The same share as smaller ones in which each layer reads its file by itself; null when nothing would change. */
export function sharesApart({ from, pieces, drawn }, fps) {
  if (drawn || readersOfPieces(pieces, fps).every((parts) => parts.length === 1)) return null;
  const alone = pieces.map((piece) => ({
    ...piece,
    layers: piece.layers.map((layer) => ({ ...layer, isAlone: true })),
  }));
  return inShares(grouped(alone, fps), from);
}
