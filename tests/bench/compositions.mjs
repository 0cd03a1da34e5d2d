// How quickly a composition is opened, follows a change and can be scrubbed:
// node tests/bench/compositions.mjs
import { execFileSync } from 'node:child_process';
import { copyFileSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { openBrowser } from '../support/browser.mjs';
import { inTurns, median, seconds, tell } from '../support/measure.mjs';

const app = await startApp();
const browser = await openBrowser();

function video(file, ...more) {
  const picture =
    "color=red:s=320x180:r=30:d=6,format=rgba,geq=r=255:g=N:b=0:a='if(lt(X,160),255,0)'";
  const codec = ['-c:v', 'libvpx-vp9', '-pix_fmt', 'yuva420p', '-auto-alt-ref', '0'];
  const quick = ['-deadline', 'realtime', '-cpu-used', '8'];
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-f',
    'lavfi',
    '-i',
    picture,
    ...codec,
    ...quick,
    ...more,
    file,
  ]);
}

/** A new composition with `html` among its elements. */
async function compose(html = '') {
  const entry = await app.api('hf.new', { name: 'Bench' });
  const file = path.join(entry.path, 'index.html');
  writeFileSync(file, readFileSync(file, 'utf8').replace('<div id="b-w-hello"', `${html}$&`));
  return entry;
}

async function openPage(id) {
  const page = await browser.newPage({ viewport: { width: 1440, height: 900 } });
  await page.goto(`${app.url}#/c/${id}`);
  await page.locator('#pv-play:enabled').waitFor();
  await page.waitForTimeout(500);
  return page;
}

try {
  const film = path.join(app.home, 'film.webm');
  video(film, '-g', '300');

  // A change, against the time that the player alone takes for the same page.
  {
    const { id } = await compose();
    const page = await openPage(id);
    const alone = () =>
      page.evaluate(async () => {
        const player = document.createElement('hyperframes-player');
        player.style.cssText = 'position:fixed;left:0;top:0;width:270px;height:480px';
        player.setAttribute('muted', '');
        const painted = new Promise((done) => player.addEventListener('painted', done));
        player.setAttribute('src', `${__ovrZezedPlayer.comp.page}?alone=${Math.random()}`);
        document.body.append(player);
        await painted;
        player.remove();
      });
    const changed = (i) =>
      page.evaluate(async (fontSize) => {
        const { comp } = __ovrZezedPlayer;
        // The new picture lies over the old one, which goes a little later.
        const shown = () => [...document.querySelectorAll('.zz-deck:not(.next)')].at(-1);
        const old = shown();
        await comp.edit([{ target: 'w-hello', set: { fontSize } }], 'Size');
        while (shown() === old) await new Promise(requestAnimationFrame);
      }, 100 + i);
    await changed(-1);
    const [own, player] = await inTurns(7, changed, alone);
    tell('from a change to its picture, against the player alone', own / player, 1.5);
    await page.close();
  }

  // Scrubbing over two videos: the last place is on show soon after the pointer rests.
  {
    const tag = (name, top) =>
      `<video id="${name}" class="clip" src="assets/${name}.webm" data-start="0" data-duration="5" data-track-index="3" style="position:absolute;top:${top}px"></video>`;
    const { id, path: folder } = await compose(tag('a', 0) + tag('b', 300));
    for (const name of ['a', 'b']) copyFileSync(film, path.join(folder, `assets/${name}.webm`));
    const page = await openPage(id);
    const [one, last] = await page.evaluate(async () => {
      const { comp, settled } = __ovrZezedPlayer;
      const time = async (work) => {
        const start = performance.now();
        await work();
        return performance.now() - start;
      };
      const go = (t) => comp.emit('seek', t);
      const singles = [];
      const rests = [];
      for (let i = 0; i < 9; i += 1) {
        singles.push(await time(() => (go(1 + ((i * 1.7) % 3)), settled())));
        for (let k = 0; k < 20; k += 1) {
          go(0.5 + ((i + k * 0.2) % 4));
          await new Promise(requestAnimationFrame);
        }
        rests.push(await time(settled));
      }
      const middle = (list) => list.sort((a, b) => a - b)[4];
      return [middle(singles), middle(rests)];
    });
    tell('from the pointer at rest to the last place, in seeks', last / one, 1.5);
    await page.close();
  }

  // Opening again asks no program about files that stay as they are.
  {
    const { id, path: folder } = await compose();
    mkdirSync(path.join(folder, 'scenes'));
    const names = Array.from({ length: 40 }, (_, i) => `v${i}.webm`);
    for (const name of names) copyFileSync(film, path.join(folder, 'assets', name));
    const text = names.map((name) => `<video src="assets/${name}"></video>`).join('\n');
    for (let i = 0; i < 79; i += 1)
      writeFileSync(
        path.join(folder, 'scenes', `s${i}.html`),
        text + '<p>words</p>'.repeat(20_000),
      );
    const open = () => app.api('hf.open', { id });
    const first = await seconds(open);
    for (const job of await app.api('jobs.running')) await app.api('jobs.cancel', { id: job.id });
    const again = [];
    for (let i = 0; i < 5; i += 1) again.push(await seconds(open));
    tell('opening again, against the first time', median(again) / first, 0.1);
  }
} finally {
  await browser.close();
  await app.stop();
}
