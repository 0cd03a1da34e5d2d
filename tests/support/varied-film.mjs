// Films of both ways compared: varied projects from a seed, their footage, and how alike two films are.
import { spawnSync } from 'node:child_process';
import path from 'node:path';
import { builtinDef } from '../../ui/stage/components/ready-made.js';
import { ffmpeg, probe } from './footage.mjs';
import { randomFrom } from './random-edits.mjs';

const SECONDS = 16;
const HD = ['-colorspace', 'bt709', '-color_primaries', 'bt709', '-color_trc', 'bt709'];
const VP9 = ['-c:v', 'libvpx-vp9', '-cpu-used', '8', '-deadline', 'realtime', '-b:v', '2M'];
const HALF = "format=yuva420p,geq=lum='lum(X,Y)':cb='cb(X,Y)':cr='cr(X,Y)':a='255*gt(X,W/2)'";

/** Footage of many kinds: [name, size, rate, filters of its picture, how it is saved]. */
const FOOTAGE = [
  ['wide.mp4', '640x360', 25, 'null', []],
  ['slow.mp4', '480x270', 60, 'scale=out_color_matrix=bt709', HD],
  ['old.mp4', '480x360', 24, 'hue=h=60', []],
  ['high.mov', '270x480', 30, 'hue=h=120', []],
  ['web.webm', '640x360', 30, 'hue=h=180', VP9],
  ['clear.webm', '320x320', 25, HALF, [...VP9, '-auto-alt-ref', '0']],
];

/** Makes the files of a varied project in `folder`; answers their paths. */
export function makeFootage(folder) {
  const files = FOOTAGE.map(([name, size, rate, filter, how], i) => {
    const tone = `aevalsrc=0.2*sin((${600 + 200 * i}+60*t)*t):s=${i % 2 ? 44100 : 48000}`;
    const inputs = ['-f', 'lavfi', '-i', `testsrc2=s=${size}:r=${rate}`, '-f', 'lavfi', '-i', tone];
    const pixels = filter === HALF ? 'yuva420p' : 'yuv420p';
    const picture = ['-vf', filter, '-pix_fmt', pixels];
    const file = path.join(folder, name);
    ffmpeg(...inputs, '-t', String(SECONDS), ...picture, ...how, file);
    return file;
  });
  const [picture, song] = ['picture.png', 'song.m4a'].map((name) => path.join(folder, name));
  ffmpeg('-f', 'lavfi', '-i', 'smptebars=s=320x240', '-frames:v', '1', picture);
  ffmpeg('-f', 'lavfi', '-i', 'aevalsrc=0.2*sin(900*t)|0.2*sin(1300*t):d=20', song);
  return [...files, picture, song];
}

// prettier-ignore
const SIZES = [
  { width: 320, height: 180, fps: 25 },
  { width: 180, height: 320, fps: 30 },
  { width: 426, height: 240, fps: 24 },
];
const LOOKS = ['sepia', 'vivid', 'deep-blue', 'bright'];
const TRANSITIONS = [
  { type: 'wipe' },
  { type: 'wipe', dir: 'right' },
  { type: 'wipe', dir: 'up-left' },
  { type: 'wipe', dir: 'down', softness: 0.4 },
  { type: 'wipe', dir: 'down-right', softness: 0.2 },
  { type: 'dip' },
  { type: 'dip', colour: '#2F6BFF' },
  { type: 'push' },
  { type: 'push', dir: 'up', blur: 0.5 },
  { type: 'slide', dir: 'right' },
  { type: 'whip', streak: true },
  { type: 'zoom' },
  { type: 'spin', amount: 1.5 },
  { type: 'blur' },
  { type: 'flash' },
  { type: 'film-burn' },
];

/** The layers of a varied project, top to bottom; V1 is the main one. */
const TRACKS = [
  { id: 'T1', kind: 'text' },
  { id: 'C', kind: 'captions' },
  { id: 'V3', kind: 'video' },
  { id: 'V2', kind: 'video' },
  { id: 'V1', kind: 'video', main: true },
  { id: 'V0', kind: 'video' },
  { id: 'A1', kind: 'audio', main: true },
  { id: 'A2', kind: 'audio' },
];

/** What only the stage can draw of a clip. */
const STRANGE = [
  { effect: { type: 'slow-zoom-in' } },
  { rotation: 12 },
  { opacity: 0.6 },
  { blur: 0.3 },
  { filter: { id: 'noir', strength: 1 } },
  { crop: { l: 0.1, t: 0.2, r: 0, b: 0 } },
  { keys: { scale: [{ t: 0, v: 1 }, { t: 1, v: 1.3 }] } }, // prettier-ignore
  { nest: 'n', media: undefined },
];

/** Picks from a seed: the same seed picks the same. */
function picker(seed) {
  const random = randomFrom(seed);
  const between = (a, b) => Math.round(1000 * (a + (b - a) * random())) / 1000;
  return {
    of: (list) => list[Math.floor(random() * list.length)],
    between,
    /** `make()` in so many of all cases, else nothing. */
    maybe: (share, make) => (random() < share ? make() : {}),
    some: (most, make) =>
      Array.from({ length: Math.floor((most + 1) * random()) }, (_, i) => make(i)),
    place: () => ({
      x: between(-0.4, 0.4),
      y: between(-0.4, 0.4),
      scale: between(0.2, 1),
    }),
  };
}

/** Main clips, in a long film some of each kind: plain ones and one that only the stage can draw. */
function variedClips({ of, between, maybe, place }, videos, isLong) {
  const strange = isLong ? of([0, 2, 5]) : -1;
  return Array.from({ length: isLong ? 6 : of([1, 2, 3]) }, (_, i) => {
    const speed = of([1, 1, 1, 0.5, 2, 1.37]);
    const length = isLong && i % 2 ? between(7, 8) : between(0.2, 2);
    const from = between(0, SECONDS - length * speed);
    return {
      id: `c${i}`,
      media: of(videos).id,
      in: from,
      out: from + length * speed,
      speed,
      ...maybe(0.2, () => ({ gap: between(0.05, 0.6) })),
      ...maybe(0.3, () => ({ ...place(), scale: between(0.3, 1.8) })),
      ...maybe(0.3, () => ({ fit: 'fill' })),
      ...maybe(0.3, () => ({ filter: { id: of(LOOKS), strength: between(0.3, 1) } })),
      ...maybe(0.1, () => ({ disabled: true })),
      ...maybe(0.2, () => ({ volume: between(0, 1.2) })),
      ...maybe(i ? 0.5 : 0, () => ({
        transition: { ...of(TRANSITIONS), duration: between(0.3, 1.5) },
      })),
      ...(i === strange && of(STRANGE)),
    };
  });
}

/**
 * A project with footage above and below one another, texts, parts that only the stage can draw and
 * others that ffmpeg can lay down. The same seed makes the same; `media` are those of `makeFootage`.
 */
export function variedProject(seed, media) {
  const pick = picker(seed);
  const { of, between, maybe, some, place } = pick;
  const videos = media.filter(({ kind }) => kind === 'video');
  const clear = videos.find(({ name }) => name.startsWith('clear'));
  const opaque = videos.filter((one) => one !== clear);
  const [picture, song] = ['image', 'audio'].map((kind) => media.find((one) => one.kind === kind));

  const isLong = of([true, false]); // else it is too short to be drawn in two ways
  const clips = variedClips(pick, of([0, 0, 0, 0, 1]) ? videos : opaque, isLong);
  const lengths = clips.map((clip) => (clip.gap ?? 0) + (clip.out - clip.in) / clip.speed);
  const end = lengths.reduce((sum, length) => sum + length, 0);
  const time = () => {
    const start = between(0, 0.9 * end);
    return { start, duration: between(0.2, Math.max(0.4, end - start)) };
  };
  const taken = new Set(); // one item a layer, or they would have to make room for one another
  const isAlone = ({ track }) => !taken.has(track) && taken.add(track);
  const layer = () => of(isLong ? ['V0', 'V2', 'V3'] : ['V2', 'V3']);
  return {
    canvas: of(SIZES),
    media,
    clips,
    tracks: TRACKS,
    titles: some(1, () => ({
      id: 't',
      track: 'T1',
      text: 'Small steps',
      style: of(['hook', 'banner']),
      y: between(0.1, 0.8),
      ...time(),
    })),
    shapes: some(2, (i) => ({
      id: `s${i}`,
      kind: of(['ellipse', 'rounded', 'rect']),
      track: layer(),
      fill: '#E5484D',
      w: between(0.1, 1),
      h: between(0.1, 1),
      ...time(),
      ...maybe(0.5, place),
      ...maybe(0.2, () => ({ opacity: 0.5 })),
    })).filter(isAlone),
    overlays: some(2, (i) => ({
      id: `o${i}`,
      media: (isLong && of([true, false]) ? of(videos) : picture).id,
      track: layer(),
      in: 0,
      ...time(),
      ...place(),
    })).filter(isAlone),
    comps: some(1, () => ({
      id: 'm',
      def: 'k-ctimer',
      track: 'V3',
      values: {},
      ...time(),
      ...place(),
    })).filter(isAlone),
    compDefs: { 'k-ctimer': builtinDef('k-ctimer') },
    nests: { n: { duration: 3, clips: [{ id: 'n1', media: videos[0].id, in: 6, out: 9 }] } },
    audio: some(1, () => ({
      id: 'a',
      media: song.id,
      track: 'A2',
      in: between(0, 2),
      volume: 0.7,
      ...time(),
      ...maybe(0.5, () => ({ fadeIn: 0.2, fadeOut: 0.3 })),
    })),
    captions: {
      words: some(6, (i) => ({
        id: `w${i}`,
        free: true,
        text: `word${i}`,
        start: 0.3 * i,
        end: 0.3 * i + 0.28,
      })),
    },
  };
}

const GRID = [32, 18];

/** The colours of each frame on a grid, as numbers from 0 to 255. */
const colours = (film) =>
  ffmpeg(
    '-i',
    film,
    '-vf',
    `scale=${GRID.join(':')}:flags=area,format=rgb24`,
    '-f',
    'rawvideo',
    '-',
  );

/** Where two films differ most: {off, of 255, frame, x, y}. */
function mostOff(quick, whole) {
  const [own, other] = [quick, whole].map(colours);
  const size = 3 * GRID[0] * GRID[1];
  let worst = { off: 0 };
  for (let i = 0; i < own.length; i += 3) {
    const off = Math.max(...[0, 1, 2].map((c) => Math.abs(own[i + c] - other[i + c])));
    const at = (i % size) / 3;
    if (off > worst.off)
      worst = { off, frame: Math.floor(i / size), x: at % GRID[0], y: Math.floor(at / GRID[0]) };
  }
  return worst;
}

/** How loud the sound of two films is after a filter, in dB. */
export function loudnessOf(quick, whole, filter) {
  const how = [
    '-filter_complex',
    `${filter},astats=measure_perchannel=none`,
    '-vn',
    '-f',
    'null',
    '-',
  ];
  const args = ['-hide_banner', '-i', quick, '-i', whole, ...how];
  const { stderr } = spawnSync('ffmpeg', args, { encoding: 'utf8' });
  return Number(/RMS level dB: (\S+)/.exec(stderr)?.[1].replace('inf', 'Infinity') ?? -Infinity);
}

/**
 * How alike two films are: {form (whether size, rate, length and colours are told alike), off, frame, x, y
 * (their largest difference of 255, and where), apart (how loud the difference of their sounds is, in dB)}.
 */
export function compareFilms(quick, whole) {
  const entries = 'stream=width,height,r_frame_rate,color_space,color_range,nb_frames';
  const [one, other] = [quick, whole].map((film) => JSON.stringify(probe(film, entries)));
  const difference = '[1:a]aeval=-val(0)|-val(1)[b];[0:a][b]amix=normalize=0';
  return {
    form: one === other,
    ...mostOff(quick, whole),
    apart: loudnessOf(quick, whole, difference),
  };
}
