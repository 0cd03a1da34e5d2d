// The ground of a piece as a graph of ffmpeg: its layers, one over the other.
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { cornersCover, evenCover, passingCover } from './cover.js';
import { inPixels, shownOf, TO_FILM } from './footage.js';
import { sendAll } from './stream.js';

const made = new Map();

/** A file that tells how much the `corners` of a layer cover. */
function cornersFile(corners, layer, film, folder) {
  const { seen } = inPixels(layer, film);
  const key = JSON.stringify([corners, layer.window, seen]);
  if (!made.has(key)) {
    const file = join(folder, `corners-${made.size}.yuv`);
    writeFileSync(file, cornersCover(film, corners, layer.window, seen));
    made.set(key, file);
  }
  return made.get(key);
}

/**
 * The graph of the ground of a piece, which ends in [ground], with its inputs: {inputs, graph, feeds}. `feeds` write
 * what ffmpeg reads from the pipes 3 and on; the `folder` is for files that it needs besides.
 */
export function groundOfPiece({ frames, layers, covers, flash }, film, folder) {
  const { fps, width, height } = film;
  const size = `${width}x${height}`;
  const inputs = [];
  const feeds = [];
  const graph = [];
  let count = 0;
  const input = (args) => {
    inputs.push(...args);
    count += 1;
    return `[${count - 1}:v]`;
  };
  const add = (from, filters) => {
    const name = `[g${graph.length}]`;
    graph.push(`${from}${filters}${name}`);
    return name;
  };
  const colour = (name) =>
    add(
      '',
      `color=${name}:s=${size}:r=${fps},trim=end_frame=1,format=gbrp,scale=${TO_FILM},format=yuv420p`,
    );
  const raw = [
    '-f',
    'rawvideo',
    '-pix_fmt',
    'yuv420p',
    '-video_size',
    size,
    '-framerate',
    fps,
    '-i',
  ];
  const fed = (planesAt) => {
    feeds.push((stream) => sendAll(stream, frames, planesAt));
    return input([...raw, `pipe:${2 + feeds.length}`]);
  };
  /** Lays one picture over another as far as a third tells. */
  const merge = (below, above, cover) => add(below + above + cover, 'maskedmerge');

  const shown = layers.map((layer) => {
    const own = shownOf(layer, film);
    if (!own) return null;
    const picture = add(input(own.input), own.filters.join(','));
    const round = (below, corners) =>
      merge(
        below,
        colour(corners.light ? 'white' : 'black'),
        input([...raw, cornersFile(corners, layer, film, folder)]),
      );
    return layer.corners.reduce(round, picture);
  });
  let ground = shown[0] ?? add('', `color=black:s=${size}:r=${fps},format=yuv420p`);
  if (shown[1]) {
    const { seen } = inPixels(layers[1], film);
    const cover = fed((i) => passingCover(film, covers[i], seen));
    ground = merge(ground, shown[1], cover);
  }
  if (flash) {
    const cover = fed((i) => evenCover(film, flash.opacity[i]));
    ground = merge(ground, colour(flash.color.replace('#', '0x')), cover);
  }
  graph.push(`${ground}null[ground]`);
  return { inputs: inputs.map(String), graph: graph.join(';'), feeds, count };
}
