// Makes the built-in library: sounds and backgrounds, computed with fixed seeds.
//
//   node make.mjs <target folder>
//
// The same script always makes the same library. Names are lib-<group>-<two digits>, counted from 01.
import { spawn } from 'node:child_process';
import { mkdir, writeFile } from 'node:fs/promises';
import path from 'node:path';

const RATE = 48000;
const target = process.argv[2];
if (!target) {
  console.error('Usage: node make.mjs <target folder>');
  process.exit(2);
}

function ffmpeg(args, input) {
  return new Promise((resolve, reject) => {
    const child = spawn('ffmpeg', ['-v', 'error', '-y', '-threads', '2', ...args], {
      stdio: ['pipe', 'inherit', 'inherit'],
    });
    child.on('error', reject);
    child.on('exit', (code) => (code ? reject(new Error(`ffmpeg ended with ${code}`)) : resolve()));
    child.stdin.on('error', () => {});
    child.stdin.end(input);
  });
}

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

// ---- sounds ---------------------------------------------------------------------------------

const sine = (phase) => Math.sin(2 * Math.PI * phase);
const decay = (t, length) => Math.exp((-6 * t) / length);
const attack = (t, length) => Math.min(1, t / length);

/** A band of noise whose centre moves; `centre` answers Hz for a time. */
function band(random, centre, width) {
  let low = 0;
  let mid = 0;
  return (t) => {
    const f = 2 * Math.sin(Math.PI * Math.min(0.24, centre(t) / RATE));
    const high = random() * 2 - 1 - low - width * mid;
    mid += f * high;
    low += f * mid;
    return mid;
  };
}

/** A tone whose pitch moves: the phase is summed up, so there are no clicks. */
function glide(pitch, shape = sine) {
  let phase = 0;
  return (t) => shape((phase += pitch(t) / RATE));
}

const GROUPS = {
  whoosh: {
    description: 'Air that passes by',
    sounds: [0.35, 0.5, 0.7, 0.9, 1.3].map((length, i) => (random) => {
      const peak = 0.35 + 0.12 * i;
      const air = band(
        random,
        (t) => 300 + 3800 * Math.exp(-(((t / length - peak) / 0.25) ** 2)),
        0.5,
      );
      return { length, at: (t) => air(t) * Math.sin((Math.PI * t) / length) ** 2 };
    }),
  },
  pop: {
    description: 'A short, round pop',
    sounds: [420, 560, 720, 900].map((pitch) => () => {
      const length = 0.16;
      const tone = glide((t) => pitch * (1 + 1.4 * t * 8));
      return { length, at: (t) => tone(t) * attack(t, 0.003) * decay(t, length) };
    }),
  },
  click: {
    description: 'A dry click',
    sounds: [1800, 2600, 3600].map((pitch) => (random) => {
      const length = 0.06;
      const noise = band(random, () => pitch, 0.25);
      return { length, at: (t) => noise(t) * decay(t, 0.03) };
    }),
  },
  impact: {
    description: 'A deep hit',
    sounds: [0.9, 1.2, 1.6, 2.2].map((length, i) => (random) => {
      const body = glide((t) => (90 - 8 * i) * (0.45 + 0.9 * Math.exp(-t * 22)));
      const dust = band(random, (t) => 900 * Math.exp(-t * 5) + 120, 0.9);
      return {
        length,
        at: (t) =>
          attack(t, 0.002) * (body(t) * decay(t, length) + 0.5 * dust(t) * decay(t, length / 3)),
      };
    }),
  },
  riser: {
    description: 'Rises towards a cut',
    sounds: [1.5, 2.5, 4].map((length) => (random) => {
      const air = band(random, (t) => 200 + 6000 * (t / length) ** 2, 0.35);
      const tone = glide(
        (t) => 110 * 2 ** ((3 * t) / length),
        (p) => sine(p) + 0.4 * sine(2 * p),
      );
      return { length, at: (t) => (t / length) ** 2 * (air(t) + 0.25 * tone(t)) };
    }),
  },
  chime: {
    description: 'A clear little bell',
    sounds: [
      [880, 1320],
      [784, 1175, 1568],
      [1047, 1319, 1568],
    ].map((notes) => () => {
      const length = 1.6;
      return {
        length,
        at: (t) =>
          notes.reduce((sum, note, i) => {
            const own = t - i * 0.09;
            if (own < 0) return sum;
            const bell = sine(note * own) + 0.35 * sine(note * 2.76 * own) * Math.exp(-own * 9);
            return sum + bell * attack(own, 0.002) * Math.exp(-own * 3.2);
          }, 0),
      };
    }),
  },
  typing: {
    description: 'Keys of a keyboard',
    sounds: [0.8, 1.5, 3].map((length) => (random) => {
      const keys = [];
      for (let t = 0.02; t < length - 0.08; t += 0.07 + 0.09 * random())
        keys.push([t, 0.6 + 0.4 * random()]);
      const noise = band(random, () => 2300, 0.4);
      return {
        length,
        at: (t) => {
          const n = noise(t);
          return keys.reduce((sum, [from, force]) => {
            const own = t - from;
            return own < 0 || own > 0.08 ? sum : sum + n * force * Math.exp(-own * 120);
          }, 0);
        },
      };
    }),
  },
  glitch: {
    description: 'A digital stutter',
    sounds: [0.4, 0.7, 1.1].map((length) => (random) => {
      const steps = Array.from({ length: 64 }, () => [200 + 3000 * random() ** 2, random() < 0.7]);
      const tone = glide(
        (t) => steps[Math.floor(t * 38) % 64][0],
        (p) => (p % 1 < 0.5 ? 1 : -1),
      );
      return {
        length,
        at: (t) =>
          (steps[Math.floor(t * 38) % 64][1] ? 0.5 * tone(t) : 0) * attack(length - t, 0.05),
      };
    }),
  },
};

/** Computes a sound and brings its peak to -3 dB. */
function samples({ length, at }) {
  const wave = Float64Array.from({ length: Math.round(length * RATE) }, (_, i) => at(i / RATE));
  const peak = wave.reduce((most, x) => Math.max(most, Math.abs(x)), 1e-9);
  const bytes = Buffer.alloc(wave.length * 2);
  wave.forEach((x, i) => bytes.writeInt16LE(Math.round((x / peak) * 0.7 * 32767), i * 2));
  return bytes;
}

function sounds() {
  return Object.entries(GROUPS).flatMap(([group, { description, sounds }], g) =>
    sounds.map((make, i) => {
      const name = `lib-${group}-${String(i + 1).padStart(2, '0')}`;
      const sound = make(seeded(1000 * (g + 1) + i));
      const file = `sounds/${name}.mp3`;
      return {
        entry: {
          name,
          file,
          label: `${group[0].toUpperCase()}${group.slice(1)} ${i + 1}`,
          duration: Math.round(sound.length * 1000) / 1000,
          description,
        },
        make: () =>
          ffmpeg(
            [
              '-f',
              's16le',
              '-ar',
              RATE,
              '-ac',
              1,
              '-i',
              'pipe:0',
              '-ac',
              2,
              '-b:a',
              '160k',
              '-bitexact',
              path.join(target, file),
            ].map(String),
            samples(sound),
          ),
      };
    }),
  );
}

// ---- backgrounds ----------------------------------------------------------------------------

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

function backgrounds() {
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

// ---- all together ---------------------------------------------------------------------------

await mkdir(path.join(target, 'sounds'), { recursive: true });
await mkdir(path.join(target, 'backgrounds'), { recursive: true });
const parts = { sfx: sounds(), backgrounds: backgrounds() };
const waiting = Object.values(parts).flat();
await Promise.all(
  Array.from({ length: 4 }, async () => {
    while (waiting.length) await waiting.pop().make();
  }),
);
const listed = Object.fromEntries(
  Object.entries(parts).map(([name, list]) => [name, list.map(({ entry }) => entry)]),
);
await writeFile(path.join(target, 'library.json'), `${JSON.stringify(listed, null, 2)}\n`);
