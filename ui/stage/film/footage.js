// How ffmpeg lays a piece of footage down as the stage would show it.
import { num } from '../draw/markup.js';
import { streamOf } from './ffmpeg.js';

// Large videos that do not tell their colours have those of HD, but for these, as browsers read them.
const SMALL_COLOURS = ['vp9', 'av1'];
const MATRICES = ['bt709', 'smpte170m', 'bt470bg', 'fcc'];

/** The colours and shape of a file's picture; `why` when ffmpeg could not repeat them. */
export async function readFootage(file) {
  const entries =
    'stream=codec_name,width,height,pix_fmt,color_space,color_range,color_transfer,nb_frames,' +
    'sample_aspect_ratio:stream_side_data=rotation';
  const stream = await streamOf(file, 'v', entries);
  const { codec_name: codec, width, height, pix_fmt: pixels = '', color_space: told } = stream;
  const usual = height >= 720 && !SMALL_COLOURS.includes(codec) ? 'bt709' : 'smpte170m';
  const matrix = told && told !== 'unknown' ? told : usual;
  const full = stream.color_range === 'pc' || pixels.startsWith('yuvj');
  const isHdr = ['smpte2084', 'arib-std-b67'].includes(stream.color_transfer);
  const shape = stream.sample_aspect_ratio ?? '1:1';
  const why =
    (isHdr && 'HDR') ||
    (!MATRICES.includes(matrix) && 'unusual colours') ||
    (!/^yuvj?4\d\dp/.test(pixels) && 'unusual pixels') ||
    (!['1:1', '0:1', 'N/A'].includes(shape) && 'pixels that are not square');
  const plain = pixels === 'yuv420p' && !full && matrix === 'bt709';
  const turned = (stream.side_data_list ?? []).some(({ rotation = 0 }) => rotation % 180);
  const size = turned ? { width: height, height: width } : { width, height };
  return { ...size, matrix, full, plain, why, frames: Number(stream.nb_frames) };
}

/** Brings a picture to its place in the frame, to the pixel: therefore with all of its colours. */
function placing({ picture, window }, { width: W, height: H }, colours) {
  const [w, h] = [Math.round(picture.w), Math.round(picture.h)];
  const [x, y] = [Math.round(picture.x), Math.round(picture.y)];
  const left = Math.max(0, Math.round(window.x));
  const top = Math.max(0, Math.round(window.y));
  const right = Math.min(W, Math.round(window.x + window.w));
  const bottom = Math.min(H, Math.round(window.y + window.h));
  const size = `${right - left}:${bottom - top}`;
  const cut = size === `${w}:${h}` ? [] : [`crop=${size}:${left - x}:${top - y}:exact=1`];
  const pad = size === `${W}:${H}` ? [] : [`pad=${W}:${H}:${left}:${top}:black`];
  const scale = `scale=${w}:${h}:${colours}flags=area+accurate_rnd`;
  if (!cut.length && !pad.length) return [scale, 'format=yuv420p'];
  return [scale, 'format=yuv444p', ...cut, ...pad, 'scale=flags=area', 'format=yuv420p'];
}

/** The input and the filters of what is on screen from the second `at` of a file on. */
export function shownFrom({ file, at, speed }, fps) {
  const pace = speed === 1 ? '' : `/${num(speed, 4)}`;
  // The times of a file and of a film are rounded: a frame may come this late and still be on time.
  const late = 20; // µs
  return {
    // The frame on screen began before its second: it is found by its time, not by the seek.
    input: ['-noaccurate_seek', '-ss', num(at, 6), '-i', file],
    filters: [
      'settb=1/1000000',
      `setpts=(PTS-${late})${pace}`,
      `fps=${fps}:start_time=0:round=up`,
      'tpad=stop_mode=clone:stop=-1', // a file may end before its clip
    ],
  };
}

/** The input and the filters of one piece, whose `footage` was read before. */
export function groundOfPiece(piece, film) {
  const { fps, width, height } = film;
  if (!piece.file) {
    const source = `color=black:s=${width}x${height}:r=${fps},format=yuv420p`;
    return { input: ['-f', 'lavfi', '-i', source], filters: [] };
  }
  const { matrix, full, plain, width: w, height: h } = piece.footage;
  const { picture } = piece;
  const fills = (box) => box.width === width && box.height === height;
  const inPlace = picture.x === 0 && picture.y === 0;
  const isWhole =
    plain &&
    fills({ width: w, height: h }) &&
    inPlace &&
    fills({ width: picture.w, height: picture.h });
  const from = `in_color_matrix=${matrix}:in_range=${full ? 'pc' : 'tv'}`;
  const colours = `${from}:out_color_matrix=bt709:out_range=tv:`;
  const { input, filters } = shownFrom(piece, fps);
  return { input, filters: [...filters, ...(isWhole ? [] : placing(piece, film, colours))] };
}
