// Makes films of varied projects in both ways, and tells how alike they are:
//
//   node tests/app/films-alike.mjs 1-50 [folder for films that differ]
//   node tests/app/films-alike.mjs 3,8,11
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { compareFilms, makeFootage, variedProject } from '../support/varied-film.mjs';
import { startApp } from './harness.mjs';

const [asked = '1-10', kept] = process.argv.slice(2);
const seeds = asked.split(',').flatMap((part) => {
  const [first, last = first] = part.split('-').map(Number);
  return Array.from({ length: last - first + 1 }, (_, i) => first + i);
});
const app = await startApp();
const log = () => readFileSync(path.join(app.home, 'Library/Logs/Ovrel.log'), 'utf8');

/** Exports a film; answers its file, how many seconds it took, and why every frame was drawn, if so. */
async function exported(name, project, { isWhole = false } = {}) {
  const { id } = await app.api('project.create', { name });
  const stored = await app.api('project.open', { id });
  const captions = { ...stored.captions, ...project.captions };
  await app.api('project.save', { id, project: { ...stored, ...project, captions } });
  const before = log().length;
  const file = path.join(app.home, `${name}.mp4`);
  const began = performance.now();
  const options = { outPath: file };
  const { job } = await app.api('render.start', { projectId: id, options });
  const why = () => /draws every frame[:,] ?(.*)/.exec(log().slice(before))?.[1];
  // A film that had to be quick has nothing to be compared with.
  const onProgress = () => !isWhole && why() && app.api('jobs.cancel', { id: job });
  const record = await app.job(job, { every: 300, onProgress });
  if (record.state !== 'done' && (isWhole || !why())) throw new Error(`${name}: ${record.message}`);
  return { file, why: why(), took: ((performance.now() - began) / 1000).toFixed(1) };
}

const BESIDE = {
  id: 'beside',
  kind: 'rect',
  track: 'V4',
  start: 0,
  duration: 0.1,
  x: 2,
  w: 0.1,
  h: 0.1,
};

/** The project with a shape and dark corners that lie outside of its frame, but need the renderer. */
const drawnWhole = (project) => ({
  ...project,
  tracks: [{ id: 'V4', kind: 'video' }, ...project.tracks],
  shapes: [...project.shapes, BESIDE],
  look: { grade: { vignette: { amount: 0.1, size: 0, feather: 0 } } },
});

try {
  const { id: store } = await app.api('project.create', { name: 'Footage' });
  const ask = { projectId: store, paths: makeFootage(app.home), add: true };
  const { result, message } = await app.job(await app.api('media.import', ask));
  if (!result) throw new Error(message);
  const { media } = app.stored(store);

  for (const seed of seeds) {
    const project = variedProject(seed, media);
    const quick = await exported(`${seed}-quick`, project);
    if (quick.why) {
      console.log(`${seed}: ${quick.why}`);
      continue;
    }
    const whole = await exported(`${seed}-whole`, drawnWhole(project), { isWhole: true });
    const found = compareFilms(quick.file, whole.file);
    const isSame = found.form && found.off <= 40 && found.apart < -45;
    const times = `${quick.took} s, ${whole.why ? 'whole' : 'in part'} ${whole.took} s`;
    console.log(`${seed}: ${isSame ? 'alike' : 'DIFFERENT'} (${times}) ${JSON.stringify(found)}`);
    if (isSame || !kept) continue;
    mkdirSync(kept, { recursive: true });
    for (const { file } of [quick, whole]) copyFileSync(file, path.join(kept, path.basename(file)));
    writeFileSync(path.join(kept, `${seed}.json`), JSON.stringify(project, null, 1));
  }
} finally {
  await app.stop();
}
