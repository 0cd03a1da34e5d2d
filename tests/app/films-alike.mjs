// Makes films of varied projects in both ways, and tells how alike they are:
//
//   node tests/app/films-alike.mjs [first seed] [last seed] [folder for films that differ]
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { compareFilms, makeFootage, variedProject } from '../support/varied-film.mjs';
import { program, startApp } from './harness.mjs';

const [first = 1, last = first] = process.argv.slice(2, 4).map(Number);
const kept = process.argv[4];
const resources = path.join(path.dirname(program), '../Resources');
const renderer = 'engine/node_modules/hyperframes/bin/hyperframes.mjs';

const app = await startApp();
const log = () => readFileSync(path.join(app.home, 'Library/Logs/Ovrel.log'), 'utf8');

/** Lets the renderer draw every frame of the page that a film was made from. */
function drawWhole(folder, out) {
  const args = ['render', folder, '-o', out, '--format', 'mp4', '--sdr', '--workers', '2'];
  const script = [path.join(resources, renderer), ...args, '--quality', 'standard'];
  const env = {
    ...process.env,
    HOME: app.home,
    HYPERFRAMES_NO_TELEMETRY: '1',
    HYPERFRAMES_BROWSER_PATH: '/usr/bin/chromium-headless-shell',
  };
  execFileSync(path.join(resources, 'bin/node'), script, { stdio: 'ignore', env });
  return out;
}

try {
  const { id: store } = await app.api('project.create', { name: 'Footage' });
  const ask = { projectId: store, paths: makeFootage(app.home), add: true };
  const { result, message } = await app.job(await app.api('media.import', ask));
  if (!result) throw new Error(message);
  const { media } = app.stored(store);

  for (let seed = first; seed <= last; seed += 1) {
    const { id } = await app.api('project.create', { name: `Seed ${seed}` });
    const stored = await app.api('project.open', { id });
    const project = { ...stored, ...variedProject(seed, media) };
    project.captions = { ...stored.captions, ...project.captions };
    await app.api('project.save', { id, project });
    const before = log().length;
    const quick = path.join(app.home, `${seed}.mp4`);
    const start = { projectId: id, options: { outPath: quick } };
    const began = performance.now();
    const { job } = await app.api('render.start', start);
    const why = () => /draws every frame[:,] ?(.*)/.exec(log().slice(before))?.[1];
    const onProgress = () => why() && app.api('jobs.cancel', { id: job }); // there is nothing to compare
    const record = await app.job(job, { every: 300, onProgress });
    const took = ((performance.now() - began) / 1000).toFixed(1);
    if (record.state !== 'done' || why()) {
      console.log(`${seed}: ${why() ?? record.message}`);
      continue;
    }
    // The renderer may be a frame off in footage of another rate or speed.
    const rateOf = (clip) => media.find((one) => one.id === clip.media)?.fps * clip.speed;
    const isExact = project.clips.every((clip) => rateOf(clip) === project.canvas.fps);
    const whole = drawWhole(path.join(app.projects, id, 'build'), path.join(app.home, 'whole.mp4'));
    const found = compareFilms(quick, whole, isExact ? 0 : 2);
    const { form, off, apart } = found;
    const isSame = form && off <= 40 && apart < -45;
    console.log(
      `${seed}: ${isSame ? 'the same' : 'DIFFERENT'} (${took} s) ${JSON.stringify(found)}`,
    );
    if (isSame || !kept) continue;
    mkdirSync(kept, { recursive: true });
    copyFileSync(quick, path.join(kept, `${seed}-quick.mp4`));
    copyFileSync(whole, path.join(kept, `${seed}-whole.mp4`));
    writeFileSync(path.join(kept, `${seed}.json`), JSON.stringify(project, null, 1));
  }
} finally {
  await app.stop();
}
