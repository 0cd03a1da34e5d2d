// Nobody can hear 345 sounds at every change, but everybody can look at them:
//
//   node sheet.mjs <built library> <folder for pictures> [<group>]
//
// draws 30 spectrograms in a picture (six in a row, 0 to 12 kHz upwards, as wide as twice the usual length), and prints which
// sounds of a group are hard to tell apart and which are louder or softer than the others.
import { mkdir } from 'node:fs/promises';
import path from 'node:path';
import { soundsOf } from './facts.mjs';
import { ffmpeg } from './ffmpeg.mjs';
import { RATE } from './kit.mjs';
import { loudness } from './measure.mjs';
import { decibel, distance, spectrum } from './spectrum.mjs';

const [library, target, only = ''] = process.argv.slice(2);
const [COLUMNS, WIDTH, HEIGHT, GAP] = [6, 240, 150, 4];

/** From black over red and yellow to white, for 0 to 1. */
const colour = (x) => [3 * x, 3 * x - 1, 3 * x - 2].map((c) => 255 * Math.min(1, Math.max(0, c)));

function draw(sounds) {
  const [w, h] = [COLUMNS * (WIDTH + GAP), Math.ceil(sounds.length / COLUMNS) * (HEIGHT + GAP)];
  const lengths = sounds.map(({ sound }) => sound[0].length / RATE).sort((a, b) => a - b);
  const seconds = 2 * lengths[lengths.length >> 1];
  const picture = Buffer.alloc(w * h * 3, 255);
  sounds.forEach(({ sound }, n) => {
    const long = Math.max(seconds, sound[0].length / RATE);
    const columns = spectrum(sound, { step: long / WIDTH, size: 2048 });
    for (let x = 0; x < WIDTH; x++)
      for (let y = 0; y < HEIGHT; y++) {
        const loud = decibel(columns[x]?.[Math.floor((y / HEIGHT) * 512)] ?? 0);
        const at = (Math.floor(n / COLUMNS) * (HEIGHT + GAP) + HEIGHT - 1 - y) * w;
        picture.set(colour((loud + 75) / 75), 3 * (at + (n % COLUMNS) * (WIDTH + GAP) + x));
      }
  });
  return { picture, size: `${w}x${h}` };
}

const groups = new Map();
for await (const one of soundsOf(library, only)) {
  const group = one.name.split('-')[1];
  groups.set(group, [...(groups.get(group) ?? []), one]);
}
await mkdir(target, { recursive: true });
for (const [group, sounds] of groups) {
  const { picture, size } = draw(sounds);
  const file = path.join(target, `${group}.png`);
  const raw = ['-f', 'rawvideo', '-pix_fmt', 'rgb24', '-s', size, '-i', 'pipe:0', '-update', '1'];
  await ffmpeg([...raw, file], picture);

  const pairs = sounds.flatMap((a, i) =>
    sounds
      .slice(i + 1)
      .map((b) => [distance(a.sound, b.sound), a.name.slice(-2), b.name.slice(-2)]),
  );
  const near = pairs.sort((a, b) => a[0] - b[0]).slice(0, 5);
  const levels = sounds.map(({ name, sound }) => [loudness(sound), name.slice(-2)]);
  levels.sort((a, b) => a[0] - b[0]);
  const list = (rows) =>
    rows.map(([x, ...names]) => `${names.join('/')} ${x.toFixed(1)}`).join(', ');
  console.log(
    `${group}: nearest ${list(near)} dB; softest ${list(levels.slice(0, 3))}, loudest ${list(levels.slice(-3))} dB`,
  );
}
