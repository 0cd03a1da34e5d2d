// The list of reference videos beside reading their files, and the fit of a grade beside looking at clips.
//   node tests/bench/references.mjs
import { execFileSync } from 'node:child_process';
import { cpSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { ffmpeg } from '../support/footage.mjs';
import { inTurns, tell } from '../support/measure.mjs';

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-bench-'));
const video = path.join(folder, 'video.mp4');
ffmpeg('-f', 'lavfi', '-i', 'testsrc2=s=1280x720:d=20', video);
const app = await startApp();
try {
  const { id: projectId } = await app.api('project.create', { name: 'Film' });
  const ask = (method, body) => app.api(`reference.${method}`, { projectId, ...body });
  const [{ id }] = (await ask('add', { paths: [video] })).references;
  await app.job(await ask('prepare', { id, path: video }));
  await app.job(await ask('analyse', { items: [{ id, note: 'Cuts' }] }));

  const all = path.join(app.projects, projectId, 'references');
  const ids = [id, ...Array.from({ length: 7 }, (_, i) => `r-copy${i}`)];
  for (const copy of ids.slice(1))
    cpSync(path.join(all, id), path.join(all, copy), { recursive: true });
  const files = ids.flatMap((one) =>
    ['ref.json', 'sheet.json', 'frames.json'].map((name) => path.join(all, one, name)),
  );
  const [list, cat] = await inTurns(
    21,
    () => ask('list'),
    () => execFileSync('cat', files),
  );
  tell('the list of eight videos, against cat', list / cat, 5);

  const imported = await app.api('media.import', { projectId, paths: [video] });
  const mediaIds = (await app.job(imported)).result.media.map((media) => media.id);
  let fits = 0;
  const start = performance.now();
  await app.job(await ask('matchLook', { ids: [id], mediaIds }), {
    every: 2,
    onProgress({ message }) {
      if (message.startsWith('Matching')) fits ||= performance.now();
    },
  });
  const end = performance.now();
  tell(
    'fitting a grade, against looking at the clips',
    fits ? (end - fits) / (fits - start) : 0,
    1,
  );
} finally {
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
}
