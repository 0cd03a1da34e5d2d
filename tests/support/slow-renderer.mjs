// An export that never ends by itself.
import {
  copyFileSync,
  existsSync,
  mkdirSync,
  readFileSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import path from 'node:path';
import { program } from '../app/harness.mjs';
import { plantProject, until } from './home.mjs';

const captured = (pct) => `@hf-progress ${JSON.stringify({ code: 'capture', pct })}`;

/** A copy of the program whose renderer reports some progress, or `lines`, notes its process id, and waits. */
export function withSlowRenderer(home, lines = [10, 30, 20].map(captured)) {
  const app = path.join(home, 'app');
  const engine = path.join(app, 'Resources/engine/node_modules');
  const place = (file, text) => {
    mkdirSync(path.dirname(path.join(engine, file)), { recursive: true });
    writeFileSync(path.join(engine, file), text);
  };
  mkdirSync(path.join(app, 'bin'), { recursive: true });
  copyFileSync(program, path.join(app, 'bin/ovrel'));
  place('hyperframes/package.json', '{"version":"0.9.84"}');
  place('gsap/dist/gsap.min.js', '');
  place(
    'hyperframes/bin/hyperframes.mjs',
    `import { writeFileSync } from 'node:fs';
    for (const line of ${JSON.stringify(lines)}) console.log(line);
    writeFileSync(${JSON.stringify(path.join(home, 'renderer'))}, String(process.pid));
    setInterval(() => {}, 1000);`,
  );
  symlinkSync(
    path.join(path.dirname(program), '../Resources/bin'),
    path.join(app, 'Resources/bin'),
  );
  return path.join(app, 'bin/ovrel');
}

/** A project that needs no file to be exported. */
export function plantTitles(home, id) {
  const title = { id: 't1', text: 'Hello', start: 0, duration: 2, style: 'hook', anim: 'rise' };
  // Under it the renderer draws every frame.
  const adjust = [{ id: 'a1', start: 0, duration: 2, blur: 0.1 }];
  return plantProject(home, id, { titles: [title], adjust });
}

/** Waits until the renderer runs; answers its process id. */
export async function rendererIn(home) {
  const note = path.join(home, 'renderer');
  await until(() => existsSync(note) && readFileSync(note, 'utf8'), 'the renderer runs');
  return Number(readFileSync(note, 'utf8'));
}
