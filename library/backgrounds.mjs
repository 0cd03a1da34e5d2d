// Backgrounds: gradients, plain colours and short loops, computed with fixed seeds.
import path from 'node:path';
import { ffmpeg } from './ffmpeg.mjs';

/** Numbers from 0 to 1 that look random and are the same at every run. */
function seeded(seed) {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let t = Math.imul(state ^ (state >>> 15), 1 | state);
    t = (t + Math.imul(t ^ (t >>> 7), 61 | t)) ^ t;
    return ((t ^ (t >>> 14)) >>> 0) / 4294967296;
  };
}

const WIDTH = 1920;
const HEIGHT = 1080;

/** A soft mix of colour spots; a little noise keeps wide gradients free of bands. */
function gradient(colours, seed) {
  const random = seeded(seed);
  const spots = colours.map((colour) => ({
    colour,
    x: random(),
    y: random(),
    size: 0.35 + 0.4 * random(),
  }));
  const width = WIDTH / 2;
  const height = HEIGHT / 2;
  const bytes = Buffer.alloc(width * height * 3);
  for (let i = 0, y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      let weight = 0;
      const sum = [0, 0, 0];
      for (const spot of spots) {
        const dx = (x / width - spot.x) * 1.6;
        const dy = y / height - spot.y;
        const w = Math.exp(-(dx * dx + dy * dy) / (spot.size * spot.size)) + 0.02;
        weight += w;
        for (let c = 0; c < 3; c++) sum[c] += w * spot.colour[c];
      }
      const grain = (random() - 0.5) * 3;
      for (let c = 0; c < 3; c++) bytes[i++] = Math.max(0, Math.min(255, sum[c] / weight + grain));
    }
  }
  return { width, height, bytes };
}

const PICTURES = {
  dawn: [
    [255, 180, 140],
    [240, 110, 130],
    [90, 70, 150],
    [40, 40, 90],
  ],
  lagoon: [
    [20, 60, 90],
    [30, 130, 150],
    [130, 220, 210],
    [15, 30, 60],
  ],
  moss: [
    [30, 50, 40],
    [80, 130, 90],
    [200, 220, 150],
    [20, 30, 30],
  ],
  plum: [
    [40, 20, 60],
    [130, 50, 130],
    [240, 130, 170],
    [20, 15, 40],
  ],
  paper: [
    [245, 240, 230],
    [235, 225, 215],
    [250, 248, 244],
    [225, 220, 215],
  ],
  night: [
    [12, 14, 22],
    [28, 34, 56],
    [50, 50, 90],
    [8, 8, 14],
  ],
};
const FIELDS = {
  black: '000000',
  white: 'FFFFFF',
  green: '00B140',
  slate: '2B303B',
  sand: 'E9DFCF',
};
// The moving parts turn a whole number of times, so that the end meets the beginning.
const LOOPS = {
  drift: [
    [20, 24, 48],
    [70, 60, 150],
  ],
  ember: [
    [30, 10, 12],
    [190, 80, 40],
  ],
};
const LOOP_SECONDS = 8;

const title = (name) => name[0].toUpperCase() + name.slice(1);
const size = { width: WIDTH, height: HEIGHT };

/** What is listed, and how each file is made in `target`. */
export function backgrounds(target) {
  const pictures = Object.entries(PICTURES).map(([name, colours], i) => {
    const file = `backgrounds/${name}.jpg`;
    return {
      entry: { name, label: title(name), kind: 'image', category: 'Gradients', file, ...size },
      make: () => {
        const { width, height, bytes } = gradient(colours, 50 + i);
        return ffmpeg(
          [
            '-f',
            'rawvideo',
            '-pix_fmt',
            'rgb24',
            '-s',
            `${width}x${height}`,
            '-i',
            'pipe:0',
            '-vf',
            `scale=${WIDTH}:${HEIGHT}:flags=bicubic`,
            '-q:v',
            '3',
            '-bitexact',
            path.join(target, file),
          ],
          bytes,
        );
      },
    };
  });
  const fields = Object.entries(FIELDS).map(([name, colour]) => {
    const file = `backgrounds/${name}.png`;
    return {
      entry: { name, label: title(name), kind: 'color', category: 'Colours', file, ...size },
      make: () =>
        ffmpeg([
          '-f',
          'lavfi',
          '-i',
          `color=0x${colour}:s=${WIDTH}x${HEIGHT}`,
          '-frames:v',
          '1',
          '-pix_fmt',
          'rgb24',
          '-bitexact',
          path.join(target, file),
        ]),
    };
  });
  const loops = Object.entries(LOOPS).map(([name, [dark, light]]) => {
    const file = `backgrounds/${name}.mp4`;
    const thumb = `backgrounds/${name}-thumb.jpg`;
    const turn = `2*PI*T/${LOOP_SECONDS}`;
    const glow = `exp(-(pow((X/W-0.5-0.28*cos(${turn}))*1.6,2)+pow(Y/H-0.5-0.25*sin(${turn}),2))/0.16)`;
    const channel = (c) => `${dark[c]}+${light[c] - dark[c]}*${glow}`;
    return {
      entry: {
        name,
        label: title(name),
        kind: 'video',
        category: 'Loops',
        file,
        thumb,
        ...size,
        duration: LOOP_SECONDS,
      },
      make: async () => {
        await ffmpeg([
          '-f',
          'lavfi',
          '-i',
          `color=black:s=160x90:r=25:d=${LOOP_SECONDS},format=gbrp,geq=r='${channel(0)}':g='${channel(1)}':b='${channel(2)}'`,
          '-vf',
          `scale=${WIDTH}:${HEIGHT}:flags=bicubic,noise=alls=2:all_seed=7,format=yuv420p`,
          '-c:v',
          'libx264',
          '-preset',
          'veryfast',
          '-crf',
          '24',
          '-g',
          '25',
          '-movflags',
          '+faststart',
          '-bitexact',
          path.join(target, file),
        ]);
        await ffmpeg([
          '-i',
          path.join(target, file),
          '-frames:v',
          '1',
          '-vf',
          'scale=480:-2',
          '-q:v',
          '4',
          '-update',
          '1',
          '-bitexact',
          path.join(target, thumb),
        ]);
      },
    };
  });
  return [...pictures, ...fields, ...loops];
}
