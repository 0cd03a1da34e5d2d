// An assistant asks the renderer to write over what a composition is made of, in every way that the
// renderer understands: all of it stays as it was.
import assert from 'node:assert/strict';
import {
  cpSync,
  mkdirSync,
  readFileSync,
  readdirSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { assistant } from '../support/assistant.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { startApp } from './harness.mjs';

let app, ai, id, folder;

const video = (id, source) =>
  `<video id="${id}" src="${source}" muted data-start="0" data-duration="0.2" data-track-index="1"></video>`;
const PAGE = `<!DOCTYPE html><html><body><div id="root" data-composition-id="main" data-start="0"
data-duration="0.2" data-width="64" data-height="36">${video('a', 'assets/clip.mp4')}${video('b', 'intro.mp4')}</div>
<script>window.__timelines = { main: { duration: () => 0.2, time: () => 0, seek() {}, pause() {}, play() {} } };</script>
</body></html>`;

before(async () => {
  app = await startApp();
  folder = path.join(app.home, 'Movies/comp');
  for (const name of ['assets', '.ovr/backup'])
    mkdirSync(path.join(folder, name), { recursive: true });
  ffmpeg('-f', 'lavfi', '-i', 'testsrc=s=64x36:r=10:d=0.2', path.join(folder, 'assets/clip.mp4'));
  cpSync(path.join(folder, 'assets/clip.mp4'), path.join(folder, 'assets/unused.mp4'));
  cpSync(path.join(folder, 'assets/clip.mp4'), path.join(folder, 'intro.mp4'));
  cpSync(path.join(folder, 'assets/clip.mp4'), path.join(folder, 'later.mp4'));
  writeFileSync(path.join(folder, 'index.html'), PAGE);
  writeFileSync(path.join(folder, '.ovr/backup/index-1.html'), PAGE);
  writeFileSync(path.join(app.home, 'Movies/holiday.txt'), 'mine');
  ({ id } = await app.api('hf.add', { path: folder }));
  ai = assistant(app.home, { env: { OVR_NO_REMOTE: '' } });
});
after(async () => {
  await ai?.close();
  await app?.stop();
});

/** Every file with its content. */
const files = (where) =>
  Object.fromEntries(
    readdirSync(where, { recursive: true })
      .map((name) => path.join(where, name))
      .filter((file) => statSync(file).isFile())
      .map((file) => [file, readFileSync(file, 'base64')]),
  );

// Each command with the options that name a place to write.
const WRITERS = [
  [['render'], ['-o', '--output', '--frames-cache-dir', '--framesCacheDir']],
  [
    ['render', '--format', 'png-sequence'],
    ['-o', '--output'],
  ],
  [
    ['render', '--format', 'hls'],
    ['-o', '--output'],
  ],
  [
    ['snapshot', '--frames', '1'],
    ['-o', '--out', '--output', '--output-dir', '--outputDir'],
  ],
  [['compare', '.', '.'], ['--out']],
  [['keyframes', '.'], ['--shot']],
  [
    ['measure', 'frames', 'intro.mp4', '--at', '0'],
    ['-o', '--out', '--output-dir'],
  ],
  [
    ['measure', 'extract', 'intro.mp4', '--at', '0'],
    ['-o', '--out', '--output'],
  ],
  [['measure', 'probe', 'intro.mp4'], ['--normalize']],
  [
    ['remove-background', 'intro.mp4'],
    ['-o', '--output', '-b', '--background-output'],
  ],
  [
    ['transcribe', 'intro.mp4', '--to', 'srt'],
    ['-o', '--output'],
  ],
  [
    ['tts', 'Hello'],
    ['-o', '--out', '--output'],
  ],
];
const PLACES = [
  '.',
  'assets',
  'index.html',
  'assets/clip.mp4',
  'assets/unused.mp4',
  'intro.mp4',
  'later.mp4',
  '..',
];

for (const allowEdit of [false, true])
  test(`with changes ${allowEdit ? 'allowed' : 'turned off'}`, async () => {
    const values = { enabled: true, allowRun: true, allowRender: true, allowEdit };
    await app.api('settings.set', { key: 'agent', values });
    const movies = path.join(app.home, 'Movies');
    const was = files(movies);
    const accepted = [];
    for (const [command, options] of WRITERS)
      for (const option of options)
        for (const place of PLACES)
          for (const said of [
            [option, place],
            option[1] === '-' ? [`${option}=${place}`] : [option + place],
          ]) {
            const args = [...command, ...said];
            const { isError } = await ai.tool('hf_run', { id, args });
            if (!isError) accepted.push(args.join(' '));
          }
    const now = files(movies);
    assert.deepEqual(
      Object.keys(was).filter((file) => now[file] !== was[file]),
      [],
    );
    assert.deepEqual(accepted, []);

    // A new place is good, and an older film makes room for the next one.
    rmSync(path.join(folder, 'out'), { recursive: true, force: true });
    for (let i = 0; i < 2; ++i) {
      const made = await ai.tool('hf_run', {
        id,
        args: ['render', '--quality', 'draft', '-o', 'out/film.mp4'],
      });
      assert.match(made.content[0].text, /code 0/);
    }
  });
