// A project with a little of everything, for whoever compares two ways of drawing it.
import { execFileSync } from 'node:child_process';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { normalizeProject } from '../../ui/stage/model.js';

/**
 * The moments to compare, frames of a film of 12 a second: still pictures, motion, the middle of a
 * push, a card over a new clip, a blurred clip beside its transitions, a clip with a look, the very
 * first frame after a cut, and a push that is on its way out of a sequence.
 */
export const MIXED_TIMES = [0.5, 1.25, 2, 3, 3.5, 4.5, 5.5, 5.917, 7.083];

const spoken = 'this is how the most important thing becomes consistent'.split(' ');

/** The project without its media files: texts, captions and a rotated shape. */
export const mixedTexts = () =>
  normalizeProject({
    id: 'p-mixed',
    name: 'Mixed',
    canvas: { width: 640, height: 360, fps: 30 },
    titles: [
      {
        id: 't1',
        text: 'Hello world',
        style: 'hook',
        track: 'T1',
        start: 0.3,
        duration: 3.2,

        y: 0.2,
        keys: {
          scale: [
            { t: 0, v: 0.7, ease: 'ease-out' },
            { t: 2, v: 1.1 },
          ],
        },
      },
    ],
    shapes: [
      {
        id: 's1',
        kind: 'rounded',
        track: 'V2',
        start: 0,
        duration: 4,
        fill: '#E5484D',
        w: 0.2,
        h: 0.25,
        x: -0.3,
        y: 0.1,
        rotation: 25,
      },
    ],
    captions: {
      words: spoken.map((text, i) => ({
        id: `w${i}`,
        free: true,
        text,
        start: 0.3 + 0.38 * i,
        end: 0.65 + 0.38 * i,
      })),
    },
  });

/** The whole project, with its media made in `folder`. */
export function mixedProject(folder) {
  const make = (name, source, seconds) => {
    const path = join(folder, name);
    const length = seconds ? ['-t', String(seconds), '-pix_fmt', 'yuv420p'] : ['-frames:v', '1'];
    if (!existsSync(path))
      execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, ...length, path]);
    return path;
  };
  const video = (id, source) => ({
    id,
    kind: 'video',
    name: id,
    path: make(`${id}.mp4`, `${source}=s=640x360:r=30,scroll=h=0.01`, 8),
    duration: 8,
    width: 640,
    height: 360,
    fps: 30,
    hasVideo: true,
    hasAudio: false,
  });
  const picture = { id: 'p', kind: 'image', name: 'p', path: make('p.png', 'smptebars=s=480x360') };
  return normalizeProject({
    ...mixedTexts(),
    media: [video('a', 'testsrc2'), video('b', 'testsrc'), { ...picture, width: 480, height: 360 }],
    // prettier-ignore
    clips: [
      { id: 'c1', media: 'a', in: 1, out: 3 },
      { id: 'c2', media: 'b', in: 3, out: 5, transition: { type: 'push', duration: 0.8, dir: 'left' } },
      { id: 'c3', media: 'a', in: 2, out: 3, blur: 0.5, transition: { type: 'push', duration: 0.4, dir: 'up' } },
      { id: 'c4', media: 'b', in: 1, out: 1.917, vlook: { id: 'duotone' }, transition: { type: 'blur', duration: 0.4 } },
      { id: 'c5', media: 'a', in: 4, out: 4.5 },
      { id: 'c6', nest: 'n', in: 0, out: 0.583 },
      { id: 'c7', media: 'b', in: 2, out: 2.583, transition: { type: 'push', duration: 0.5 } },
    ],
    nests: { n: { duration: 1, clips: [{ id: 'n1', media: 'a', in: 6, out: 7 }] } },
    overlays: [
      {
        id: 'o1',
        media: 'p',
        track: 'V3',
        start: 0.2,
        duration: 3.5,
        x: 0.28,
        y: 0.05,
        scale: 0.45,
        blur: 0.4,
        mask: { shape: 'ellipse', feather: 0.05 },
      },
    ],
    tracks: [
      { id: 'T1', kind: 'text' },
      { id: 'C', kind: 'captions' },
      { id: 'V3', kind: 'video' },
      { id: 'V2', kind: 'video' },
      { id: 'V1', kind: 'video', main: true },
      { id: 'A1', kind: 'audio', main: true },
    ],
  });
}
