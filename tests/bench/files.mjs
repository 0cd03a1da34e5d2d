// The Project panel with 2,000 files, the look for missing files, and bringing a sequence in.
// node tests/bench/files.mjs [bin | copy [seconds]]; needs the built program. 49 seconds are 5 GB.
import { execFileSync } from 'node:child_process';
import { mkdirSync, rmSync, statSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';

const OPEN_MOST = 12; // times the opening with 200 files
const STATUS_MOST = 3; // times `stat` on the same files
const COPY_MOST = 1.3; // times `cp`
const AGAIN_MOST = 0.05; // of the first time
const [what, seconds = '10'] = process.argv.slice(2);
const say = (text, ok) => {
  console.log(ok ? text : `${text}  TOO SLOW`);
  if (!ok) process.exitCode = 1;
};
const middle = (list) => list.toSorted((a, b) => a - b)[Math.floor(list.length / 2)];
async function times(n, work) {
  const list = [];
  for (let i = 0; i < n; i++) {
    const start = performance.now();
    await work();
    list.push(performance.now() - start);
  }
  return middle(list);
}

async function projectWith(app, count) {
  const folder = path.join(app.home, `files-${count}`);
  mkdirSync(folder);
  const media = Array.from({ length: count }, (_, i) => {
    const file = path.join(folder, `${i}.mp4`);
    writeFileSync(file, 'x');
    return { id: `m${i}`, name: `${i}.mp4`, kind: 'video', path: file, duration: 5, size: 1 };
  });
  const project = await app.api('project.create', { name: 'Bin' });
  await app.api('project.save', { project: { ...project, media } });
  return { id: project.id, files: media.map((one) => one.path) };
}

async function bin(app) {
  const browser = await openBrowser();
  const opening = [];
  for (const count of [200, 2000]) {
    const { id, files } = await projectWith(app, count);
    const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1500, height: 950 });
    await page.locator('.bc').first().waitFor();
    const open = () =>
      page.evaluate(async () => {
        const tab = (name) => document.querySelector(`.tab[data-tab="${name}"]`);
        tab('audio').click();
        await new Promise((done) => setTimeout(done, 100));
        const start = performance.now();
        tab('project').click();
        document.body.getBoundingClientRect();
        return performance.now() - start;
      });
    const taken = [];
    for (let i = 0; i < 7; i++) taken.push(await open());
    opening.push(middle(taken));

    await page.evaluate(() => {
      window.seen = new Set();
      const note = (list) => list.forEach((m) => window.seen.add(m.attributeName ?? m.type));
      const all = { subtree: true, childList: true, attributes: true, characterData: true };
      new MutationObserver(note).observe(document.querySelector('.pj-cards'), all);
    });
    await page.locator('.bc').nth(3).click();
    await page.evaluate(() => window.__S.edit('Edit', (p) => (p.look.shade = 0.2)));
    await page.waitForTimeout(300);
    const seen = await page.evaluate(() => [...window.seen].join(' '));
    say(`${count} files: picking and editing change only: ${seen}`, seen === 'class');

    const status = await times(20, () => app.api('media.status', { projectId: id }));
    const stat = await times(20, () => execFileSync('stat', ['-c', '%s', ...files]));
    say(
      `${count} files: media.status ${status.toFixed(1)} ms, stat ${stat.toFixed(1)} ms`,
      status < stat * STATUS_MOST,
    );
    await page.close();
  }
  const [few, many] = opening;
  say(`opening: ${few.toFixed(0)} ms, ${many.toFixed(0)} ms`, many < few * OPEN_MOST);
  await browser.close();
}

async function copy(app) {
  const make = async (name) => (await app.api('project.create', { name })).id;
  const [source, target] = [await make('From'), await make('To')];
  const file = path.join(app.projects, source, 'media/big.mov');
  mkdirSync(path.dirname(file));
  const input = `testsrc2=s=1920x1080:r=25:d=${seconds}`;
  const raw = ['-c:v', 'rawvideo', '-pix_fmt', 'uyvy422', file];
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', input, ...raw]);
  const args = { projectId: source, paths: [file], add: true };
  await app.job(await app.api('media.import', args));
  const project = await app.api('project.open', { id: source });
  project.clips = [{ id: 'c', media: project.media[0].id, in: 0, out: 2 }];
  await app.api('project.save', { project });

  execFileSync('sync');
  const plain = path.join(app.home, 'copy.mov');
  const cp = await times(1, () => execFileSync('cp', [file, plain]));
  rmSync(plain);
  execFileSync('sync');
  let payload;
  const bring = () =>
    times(1, async () => {
      const job = await app.api('sequence.import', { projectId: target, from: source });
      payload = (await app.job(job, { every: 10 })).result.payload;
    });
  const first = await bring();
  await app.api('sequence.add', { projectId: target, payload });
  const again = await bring();
  const size = (statSync(file).size / 1e9).toFixed(1);
  say(`${size} GB: ${first.toFixed(0)} ms, cp ${cp.toFixed(0)} ms`, first < cp * COPY_MOST);
  say(`the second time: ${again.toFixed(0)} ms`, again < first * AGAIN_MOST);
}

const app = await startApp();
try {
  if (what !== 'copy') await bin(app);
  if (what !== 'bin') await copy(app);
} finally {
  await app.stop();
}
