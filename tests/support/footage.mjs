// Small media files made by ffmpeg, and what is seen and heard in a file.
import { execFileSync } from 'node:child_process';
import { ON_FRAME } from '../../ui/stage/model/frames.js';

export const ffmpeg = (...args) =>
  execFileSync('ffmpeg', ['-v', 'error', '-nostdin', '-y', ...args], { maxBuffer: 1 << 30 });

/** What ffprobe tells of the first video stream (or of `stream`), as numbers and words by name. */
export function probe(file, entries, { stream = 'v:0' } = {}) {
  const args = ['-v', 'error', '-select_streams', stream];
  const ask = ['-show_entries', entries, '-of', 'default=nw=1', file];
  const text = execFileSync('ffprobe', [...args, ...ask], { encoding: 'utf8' });
  const rows = text.split('\n').filter(Boolean);
  return Object.fromEntries(
    rows.map((row) => {
      const [key, value] = row.split(/=(.*)/s);
      return [key, Number.isNaN(Number(value)) ? value : Number(value)];
    }),
  );
}

/** The colour [r, g, b, a] of one point, from 0 to 1 across and down, `at` seconds into a file. */
export function colourAt(file, { x = 0.5, y = 0.5, at = 0, decoder = [] } = {}) {
  const crop = `crop=1:1:floor(iw*${x}):floor(ih*${y}):exact=1`;
  const seek = at ? ['-ss', String(at)] : [];
  const out = ['-frames:v', '1', '-f', 'rawvideo', '-pix_fmt', 'rgba', '-'];
  const form = /\.(png|jpe?g)$/.test(file) ? ['-f', 'image2', '-pattern_type', 'none'] : [];
  return [
    ...ffmpeg(...seek, ...decoder, ...form, '-i', file, '-vf', `format=rgba,${crop}`, ...out),
  ];
}

/** Whether two colours differ by at most `most` in each channel that `want` names. */
export const isColour = (got, want, most = 12) =>
  want.every((value, i) => Math.abs(value - got[i]) <= most);

/** The average grey of each frame, from 0 to 255; `how` are options of the input. */
export const greys = (file, how = []) => {
  const out = ['-f', 'rawvideo', '-pix_fmt', 'gray', '-'];
  const filter = ['-vf', 'scale=1:1:flags=area', '-fps_mode', 'passthrough'];
  return [...ffmpeg(...how, '-i', file, ...filter, ...out)];
};

/** The loudest sample of each tenth of a second, from 0 to 1, after an ffmpeg `filter`. */
export function loudness(file, filter = 'anull') {
  const out = ['-map', '0:a:0', '-ac', '1', '-ar', '8000', '-f', 's16le', '-'];
  const bytes = ffmpeg('-i', file, '-af', `${filter},aresample=async=1:first_pts=0`, ...out);
  const tenths = [];
  for (let i = 0; i + 1 < bytes.length; i += 2) {
    const tenth = Math.floor(i / 1600);
    tenths[tenth] = Math.max(tenths[tenth] ?? 0, Math.abs(bytes.readInt16LE(i)) / 32768);
  }
  return tenths;
}

/** An ffmpeg source of grey pictures that carry their number, up to 255, in eight stripes. */
export const numbered = (seconds, fps = 25) =>
  `color=gray:s=320x180:r=${fps}:d=${seconds},format=yuv420p,` +
  "geq=lum='if(mod(floor(N/pow(2,floor(X/40))),2),220,30)':cb=128:cr=128";

/** The numbers that the frames of a video carry, in their order. */
export function numbersIn(file, how = []) {
  const out = ['-map', '0:v:0', '-f', 'rawvideo', '-pix_fmt', 'gray', '-fps_mode', 'passthrough'];
  const filter = ['-vf', 'scale=8:1:flags=area,settb=1/1000000,setpts=N'];
  const stripes = ffmpeg(...how, '-i', file, ...filter, ...out, '-');
  return Array.from({ length: stripes.length / 8 }, (_, frame) =>
    stripes.subarray(8 * frame, 8 * frame + 8).reduce((n, v, i) => n + (v > 125 ? 1 << i : 0), 0),
  );
}

/** The number that a player shows at each of `times`. */
export function numbersShown(file, times) {
  const show = ['-show_entries', 'frame=pts_time', '-of', 'csv=p=0', file];
  const args = ['-v', 'error', '-select_streams', 'v:0', ...show];
  const starts = execFileSync('ffprobe', args, { encoding: 'utf8' })
    .split('\n')
    .filter(Boolean)
    .map((line) => Number.parseFloat(line));
  const numbers = numbersIn(file);
  return times.map(
    (time) =>
      numbers[
        Math.max(
          0,
          starts.findLastIndex((t) => t <= time + ON_FRAME),
        )
      ],
  );
}

/** The checksum of an Ogg page. */
function oggSum(page) {
  let sum = 0;
  for (const byte of page) {
    sum ^= byte << 24;
    for (let bit = 0; bit < 8; bit += 1) sum = (sum << 1) ^ (sum < 0 ? 0x04c11db7 : 0);
  }
  return sum >>> 0;
}

/** An Ogg film with `count` empty packets in its sound after the first page that is heard. */
export function withEmptyPackets(ogg, count) {
  const pages = [];
  const numbers = new Map(); // of the next page, by stream
  const add = (page) => {
    const stream = page.readUInt32LE(14);
    page.writeUInt32LE(numbers.get(stream) ?? 0, 18);
    numbers.set(stream, (numbers.get(stream) ?? 0) + 1);
    page.writeUInt32LE(0, 22);
    page.writeUInt32LE(oggSum(page), 22);
    pages.push(page);
  };
  let sound;
  let left = count;
  for (let at = 0; at < ogg.length;) {
    const segments = ogg[at + 26];
    const head = at + 27 + segments;
    const end = head + ogg.subarray(at + 27, head).reduce((sum, size) => sum + size, 0);
    const page = Buffer.from(ogg.subarray(at, end));
    add(page);
    if (page.includes('vorbis', 28) && page[5] === 2) sound = page.readUInt32LE(14);
    const isHeard = page.readUInt32LE(14) === sound && page.readBigInt64LE(6) > 0n;
    for (; isHeard && left > 0; left -= 255) {
      const empty = Buffer.concat([page.subarray(0, 27), Buffer.alloc(255)]);
      empty[5] = 0;
      empty[26] = 255;
      add(empty);
    }
    at = end;
  }
  return Buffer.concat(pages);
}
