// What the film of a composition costs beyond the renderer: node tests/bench/composition-film.mjs
import { execFileSync } from 'node:child_process';
import path from 'node:path';
import { program, startApp } from '../app/harness.mjs';
import { commands } from '../app/processes.mjs';
import { inTurns, tell } from '../support/measure.mjs';

const resources = path.join(path.dirname(program), '../Resources');
const app = await startApp();
try {
  const { id, path: folder } = await app.api('hf.new', { name: 'Speed' });
  let given = '';
  const film = async () => {
    const job = await app.api('hf.render', { id, options: {} });
    const onProgress = () => (given ||= commands(`${folder} -o`).at(-1) ?? '');
    const record = await app.job(job, { every: 20, onProgress });
    if (record.state !== 'done') throw new Error(record.message);
  };
  await film();
  // The same options, as the program gave them, but for the place of the film.
  const options = given
    .trim()
    .split(' --')
    .slice(1)
    .map((one) => `--${one}`.split(' '));
  const out = path.join(app.home, 'alone.mp4');
  const env = {
    ...process.env,
    HOME: app.home,
    HYPERFRAMES_BROWSER_PATH: '/usr/bin/chromium-headless-shell',
    HYPERFRAMES_NO_TELEMETRY: '1',
  };
  const alone = () => {
    const script = path.join(resources, 'engine/node_modules/hyperframes/bin/hyperframes.mjs');
    const args = [script, 'render', folder, '-o', out, ...options.flat()];
    execFileSync(path.join(resources, 'bin/node'), args, { stdio: 'ignore', env });
  };
  const [ours, bare] = await inTurns(5, film, alone);
  console.log(`${options.flat().join(' ')}: ${ours.toFixed(1)} s, by itself ${bare.toFixed(1)} s`);
  tell('a film against the renderer alone', ours / bare, 1.1);
} finally {
  await app.stop();
}
