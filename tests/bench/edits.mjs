// The longest frame of everyday edits, in a short film and in a long one: node tests/bench/edits.mjs
// Needs the built program. What counts is the processor time of the page's thread, which other programs
// on the machine do not change much. "profile" also names the functions that take it.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';

const CLIP = 2; // s
const FILMS = [
  { items: 50, words: 250, most: 16 },
  { items: 3000, words: 15000, most: 50 },
];
const profiled = process.argv.includes('profile');

/** A film of `items` items, a third of them main clips, with captions from beginning to end. */
function film(items, words, media) {
  const clips = Math.round(items / 3);
  const length = clips * CLIP;
  const row = (count, make) =>
    Array.from({ length: count }, (_, i) => {
      const start = (i * length) / count;
      return { start, duration: (0.8 * length) / count, ...make(i) };
    });
  const share = (part) => Math.round(items * part);
  const text = 'so this is how we made the film, and it took us about 5 days. Then we cut it';
  const said = text.split(' ');
  const step = length / words;
  return {
    clips: Array.from({ length: clips }, (_, i) => ({
      id: `c${i}`,
      media,
      in: i * CLIP,
      out: (i + 1) * CLIP,
    })),
    overlays: row(share(0.1), (i) => ({ id: `o${i}`, media, in: i, track: 'V2', scale: 0.3 })),
    shapes: row(share(0.1), (i) => ({ id: `s${i}`, kind: 'rect', track: 'V3', w: 0.2, h: 0.1 })),
    titles: row(share(0.3), (i) => ({ id: `t${i}`, text: `Text ${i}`, track: 'T1', y: 0.3 })),
    audio: row(items - clips - 2 * share(0.1) - share(0.3), (i) => ({
      id: `a${i}`,
      media,
      in: i,
      track: 'A2',
    })),
    captions: {
      words: Array.from({ length: words }, (_, i) => ({
        id: `w${i}`,
        media,
        text: said[i % said.length],
        start: i * step,
        end: (i + 0.9) * step,
      })),
    },
  };
}

/** The processor time of the longest task of the page's thread, in milliseconds. */
function longest(trace) {
  const { traceEvents } = JSON.parse(trace);
  const threads = new Map();
  for (const event of traceEvents)
    if (event.name === 'thread_name' && event.args.name === 'CrRendererMain')
      threads.set(`${event.pid} ${event.tid}`, true);
  const tasks = traceEvents.filter(
    ({ name, pid, tid }) => /RunTask$/.test(name) && threads.has(`${pid} ${tid}`),
  );
  return Math.max(0, ...tasks.map((task) => task.tdur ?? task.dur ?? 0)) / 1000;
}

/** The functions of a profile that take most, with what they call: [name, ms]. */
function heaviest({ nodes, samples, timeDeltas }) {
  const byId = new Map(nodes.map((node) => [node.id, node]));
  const parent = new Map(nodes.flatMap(({ id, children = [] }) => children.map((c) => [c, id])));
  const self = new Map();
  samples.forEach((id, i) => self.set(id, (self.get(id) ?? 0) + timeDeltas[i] / 1000));
  const [whole, own] = [new Map(), new Map()];
  const nameOf = ({ callFrame: { functionName, url, lineNumber } }) =>
    `${functionName || '(anonymous)'} ${url.split('/').slice(-2).join('/')}:${lineNumber + 1}`;
  for (const [id, ms] of self) {
    const seen = new Set();
    own.set(nameOf(byId.get(id)), (own.get(nameOf(byId.get(id))) ?? 0) + ms);
    for (let at = id; at; at = parent.get(at)) {
      const name = nameOf(byId.get(at));
      if (!seen.has(name)) whole.set(name, (whole.get(name) ?? 0) + ms);
      seen.add(name);
    }
  }
  const top = (map, count) => [...map].sort((a, b) => b[1] - a[1]).slice(0, count);
  return { whole: top(whole, 60), own: top(own, 16) };
}

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-edits-'));
const video = path.join(folder, 'talk.mp4');
const length = Math.max(...FILMS.map(({ items }) => (items / 3) * CLIP));
execFileSync('ffmpeg', [
  ...['-v', 'error', '-f', 'lavfi', '-i', `testsrc2=s=64x36:r=1:d=${length}`],
  ...['-f', 'lavfi', '-i', `sine=r=8000:d=${length}`, '-preset', 'ultrafast', '-g', '1', video],
]);
const [app, browser] = await Promise.all([startApp(), openBrowser()]);

async function measure({ items, words, most }) {
  const { id } = await app.api('project.create', { name: `Film of ${items}` });
  await app.job(await app.api('media.import', { projectId: id, paths: [video], add: true }));
  const project = app.stored(id);
  const parts = film(items, words, project.media[0].id);
  await app.api('project.save', { project: { ...project, ...parts } });
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
  const middle = Math.floor(items / 6) * CLIP;
  await page.evaluate((t) => window.__S.seek(t + 0.7), middle);
  await page.waitForTimeout(4000);
  const cdp = await page.context().newCDPSession(page);
  await cdp.send('Profiler.enable');
  await cdp.send('Profiler.setSamplingInterval', { interval: 200 });

  const { mouse, keyboard } = page;
  /** The place of an item of a kind that is well in view. */
  const boxOf = (kind) =>
    page.evaluate((name) => {
      const view = document.querySelector('.tl-scroll').getBoundingClientRect();
      const at = (view.left + view.right) / 2;
      const boxes = [...document.querySelectorAll(`.ti.is-${name}`)].map((el) =>
        el.getBoundingClientRect(),
      );
      const { x, y, width, height } = boxes.find((box) => box.right > at);
      return { x, y, width, height };
    }, kind);
  // Clips are as wide as one has them for cutting.
  for (let i = 0; i < 40 && (await boxOf('clip')).width < 80; i++) await page.keyboard.press('=');
  await page.waitForTimeout(1000);
  const pull = async (x, y, by) => {
    await mouse.move(x, y);
    await mouse.down();
    for (let i = 1; i <= 10; i++) {
      await mouse.move(x + (by * i) / 10, y);
      await page.waitForTimeout(30);
    }
    await mouse.up();
  };

  const edits = {
    'picking a clip': async () => {
      const { x, y, width, height } = await boxOf('clip');
      await mouse.click(x + width / 2, y + height / 2);
    },
    'dragging a text': async () => {
      const { x, y, width, height } = await boxOf('title');
      await pull(x + width / 2, y + height / 2, 30);
    },
    'trimming a clip': async () => {
      const { x, y, width, height } = await boxOf('clip');
      await pull(x + width - 3, y + height / 2, -15);
    },
    splitting: () => keyboard.press('s'),
    undo: () => keyboard.press('Control+z'),
    'typing a text': async () => {
      const { x, y, width, height } = await boxOf('title');
      await mouse.click(x + width / 2, y + height / 2);
      const field = page.locator('.inspector textarea, .controls textarea, textarea').first();
      await field.click();
      for (const letter of 'more') {
        await keyboard.type(letter);
        await page.waitForTimeout(60);
      }
      await field.evaluate((el) => el.blur());
    },
    'deleting a clip': async () => {
      const { x, y, width, height } = await boxOf('clip');
      await mouse.click(x + width / 2, y + height / 2);
      await keyboard.press('Delete');
    },
    'picking everything': () => keyboard.press('Control+a'),
    'moving everything': async () => {
      const { x, y, width, height } = await boxOf('title');
      await pull(x + width / 2, y + height / 2, 30);
    },
  };
  const state = () =>
    page.evaluate(() => JSON.stringify([window.__S.rev, window.__S.selection.length]));
  for (const [what, edit] of Object.entries(edits)) {
    const before = await state();
    if (profiled) await cdp.send('Profiler.start');
    else
      await browser.startTracing(page, {
        categories: ['toplevel', 'disabled-by-default-devtools.timeline'],
      });
    await edit();
    if ((await state()) === before) throw new Error(`Nothing happened: ${what}`);
    await page.waitForTimeout(1200); // saving and the player come a little later
    if (profiled) {
      const { profile } = await cdp.send('Profiler.stop');
      const { whole, own } = heaviest(profile);
      console.log(`\n== ${items} items, ${what}`);
      for (const [name, ms] of whole) console.log(`${ms.toFixed(0).padStart(6)}  ${name}`);
      console.log('   -- by themselves');
      for (const [name, ms] of own) console.log(`${ms.toFixed(0).padStart(6)}  ${name}`);
      continue;
    }
    const ms = longest(await browser.stopTracing());
    const slow = ms > most;
    console.log(
      `${items} items, ${what}: ${ms.toFixed(0)} ms${slow ? `  TOO SLOW (${most})` : ''}`,
    );
    if (slow) process.exitCode = 1;
  }
  if (page.errors.length) console.log(page.errors.slice(0, 5));
  await page.close();
}

try {
  for (const one of FILMS) await measure(one);
} finally {
  await browser.close();
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
}
