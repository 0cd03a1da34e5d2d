// What one step of a pull on the picture or of a colour slider costs in a project of 900 items, and
// whether the picture rests afterwards. node tests/bench/hands.mjs; needs the built program.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';

const STEP_MOST = 16; // ms
const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-hands-'));
const picture = path.join(folder, 'a.png');
const source = ['-f', 'lavfi', '-i', 'testsrc2=s=640x360', '-frames:v', '1'];
execFileSync('ffmpeg', ['-v', 'error', ...source, picture]);
const [app, browser] = await Promise.all([startApp(), openBrowser()]);
const say = (text, ok = true) => {
  console.log(ok ? text : `${text}  TOO SLOW`);
  if (!ok) process.exitCode = 1;
};

try {
  const { id } = await app.api('project.create', { name: 'Hands' });
  await app.job(await app.api('media.import', { projectId: id, paths: [picture], add: true }));
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
  await page.evaluate(() => {
    const S = window.__S;
    const [{ id: media }] = S.root.media;
    const many = (make) => Array.from({ length: 300 }, (_, i) => make(i));
    S.replaceFromDisk({
      ...JSON.parse(JSON.stringify(S.root)),
      clips: many((i) => ({ id: `c${i}`, media, in: 0, out: 2, grade: { contrast: 0.1 } })),
      titles: many((i) => ({ id: `t${i}`, text: `Text ${i}`, start: 2 * i, duration: 2 })),
      shapes: many((i) => ({
        id: `s${i}`,
        kind: 'rect',
        start: 2 * i,
        duration: 2,
        w: 0.3,
        h: 0.3,
      })),
    });
    S.seek(1);
  });
  await page.waitForTimeout(1500);

  const times = await page.evaluate(() => {
    const S = window.__S;
    const stage = document.querySelector('.ovr-host').__ovrStage;
    const middle = (work) => {
      const all = Array.from({ length: 25 }, (_, i) => {
        const from = performance.now();
        work(i / 25);
        return performance.now() - from;
      });
      return all.sort((a, b) => a - b)[12];
    };
    const step = (change) => (v) => {
      S.edit('Bench', (project) => change(project, v), { live: true });
      if (!stage.retouch(S.project)) throw new Error('The picture was not brought up to date.');
    };
    S.begin('Bench');
    const place = middle(step(({ shapes }, v) => (shapes[0].x = v + 0.01)));
    const colour = middle(step(({ clips }, v) => (clips[0].grade = { contrast: v + 0.02 })));
    S.abort();
    return { place, colour, whole: middle(() => stage.load(S.project)) };
  });
  for (const [what, ms] of [
    ['a step of a pull', times.place],
    ['a step of a colour slider', times.colour],
  ])
    say(`${what}: ${ms.toFixed(1)} ms`, ms < STEP_MOST);
  say(`building the picture anew: ${times.whole.toFixed(1)} ms`);

  await page.evaluate(() => {
    const { root } = window.__S;
    const clips = root.clips.slice(0, 3);
    window.__S.replaceFromDisk({ ...JSON.parse(JSON.stringify(root)), clips });
  });
  await page.waitForTimeout(4000);
  const draws = await page.evaluate(async () => {
    let count = 0;
    const gl = WebGL2RenderingContext.prototype;
    const { drawArrays } = gl;
    gl.drawArrays = function (...args) {
      count += 1;
      return drawArrays.apply(this, args);
    };
    await new Promise((done) => setTimeout(done, 1000));
    return count;
  });
  say(`drawings of the colour work in a second of rest: ${draws}`, draws === 0);
} finally {
  await browser.close();
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
}
