// The longest frame of everyday edits, in a short film and in a long one: node tests/bench/edits.mjs
// Needs the built program. What counts is the processor time of the page's thread, in the middle one of
// several rounds, as it varies with what else the machine has to do. The first round is told apart: the
// browser then prepares code that it never ran. "profile" tells of that round what the longest tasks did;
// numbers name the films that are measured.
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { normalizeProject } from '../../ui/stage/model/clean.js';
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';

const CLIP = 2; // s
const ROUNDS = 6;
const FILMS = [
  { items: 50, words: 250, most: 16 },
  { items: 3000, words: 15000, most: 50 },
];
const profiled = process.argv.includes('profile');
const wanted = process.argv.slice(2).map(Number).filter(Boolean);
const films = FILMS.filter(({ items }) => !wanted.length || wanted.includes(items));
const BEGIN = 'the edit begins';
const categories = ['toplevel', 'blink.user_timing', 'disabled-by-default-devtools.timeline'];
if (profiled) categories.push('devtools.timeline', 'disabled-by-default-v8.cpu_profiler');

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

/** The tasks of the page's thread from the edit on, the longest first: {ms, from, to} as in the trace. */
function tasksOf({ traceEvents }) {
  const threads = new Set();
  for (const event of traceEvents)
    if (event.name === 'thread_name' && event.args.name === 'CrRendererMain')
      threads.add(`${event.pid} ${event.tid}`);
  const begin = traceEvents.find(({ name }) => name === BEGIN).ts;
  return traceEvents
    .filter(({ name, pid, tid }) => /RunTask$/.test(name) && threads.has(`${pid} ${tid}`))
    .filter(({ ts }) => ts > begin)
    .map(({ ts, dur, tdur, pid, tid }) => ({
      ms: (tdur ?? dur ?? 0) / 1000,
      from: ts,
      to: ts + (dur ?? 0),
      thread: `${pid} ${tid}`,
    }))
    .sort((a, b) => b.ms - a.ms);
}

/** Without the inner names of tasks that have several. */
const outer = (tasks) =>
  tasks.filter(
    ({ from, to }, i) => !tasks.slice(0, i).some((one) => one.from <= from && to <= one.to),
  );

/** What a task did: the browser's own steps and the functions that took most, as lines. */
function insideOf({ traceEvents }, { from, to, thread }) {
  const whole = new Map();
  const add = (map, name, ms) => map.set(name, (map.get(name) ?? 0) + ms);
  const steps = new Map();
  for (const { name, ts, dur, tdur = dur, pid, tid } of traceEvents)
    if (dur && ts >= from && ts + dur <= to && `${pid} ${tid}` === thread && !/Task/.test(name))
      add(steps, name, tdur / 1000);

  const nameOf = ({ functionName, url = '', lineNumber }) =>
    `${functionName || '(anonymous)'} ${url.split('/').slice(-2).join('/')}:${lineNumber + 1}`;
  for (const start of traceEvents.filter(({ name }) => name === 'Profile')) {
    if (start.pid !== Number(thread.split(' ')[0])) continue;
    const nodes = new Map();
    let now = start.args.data.startTime;
    for (const { name, id, pid, args } of traceEvents) {
      if (name !== 'ProfileChunk' || id !== start.id || pid !== start.pid) continue;
      const { cpuProfile = {}, timeDeltas = [] } = args.data;
      for (const node of cpuProfile.nodes ?? []) nodes.set(node.id, node);
      (cpuProfile.samples ?? []).forEach((sample, i) => {
        now += timeDeltas[i];
        if (now < from || now > to) return;
        const seen = new Set();
        for (let at = nodes.get(sample); at; at = nodes.get(at.parent)) {
          const one = nameOf(at.callFrame);
          if (!seen.has(one)) add(whole, one, timeDeltas[i] / 1000);
          seen.add(one);
        }
      });
    }
  }
  const lines = (map, count) =>
    [...map]
      .sort((a, b) => b[1] - a[1])
      .slice(0, count)
      .filter(([, ms]) => ms >= 0.3)
      .map(([name, ms]) => `${ms.toFixed(1).padStart(8)}  ${name}`);
  return [...lines(steps, 14), '      --', ...lines(whole, 45)];
}

const folder = mkdtempSync(path.join(tmpdir(), 'ovrel-edits-'));
const video = path.join(folder, 'talk.mp4');
const length = Math.max(...films.map(({ items }) => (items / 3) * CLIP));
execFileSync('ffmpeg', [
  ...['-v', 'error', '-f', 'lavfi', '-i', `testsrc2=s=64x36:r=1:d=${length}`],
  ...['-f', 'lavfi', '-i', `sine=r=8000:d=${length}`, '-preset', 'ultrafast', '-g', '1', video],
]);
const [app, browser] = await Promise.all([startApp(), openBrowser()]);

/** The longest tasks of every edit of a film, by rounds: {what: [ms, …]}. */
async function measure({ items, words }) {
  const { id } = await app.api('project.create', { name: `Film of ${items}` });
  await app.job(await app.api('media.import', { projectId: id, paths: [video], add: true }));
  const project = app.stored(id);
  const parts = film(items, words, project.media[0].id);
  // As the editor leaves it.
  await app.api('project.save', { project: normalizeProject({ ...project, ...parts }) });
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForFunction(() => document.querySelector('.ovr-host')?.__ovrStage);
  const middle = Math.floor(items / 6) * CLIP;
  await page.evaluate((t) => window.__S.seek(t + 0.7), middle);
  await page.waitForTimeout(4000);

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
  const longest = Object.fromEntries(Object.keys(edits).map((what) => [what, []]));
  async function time(what, edit) {
    const before = await state();
    await browser.startTracing(page, { categories });
    await page.evaluate((name) => performance.mark(name), BEGIN);
    await edit();
    if ((await state()) === before) throw new Error(`Nothing happened: ${what}`);
    await page.waitForTimeout(1200); // saving and the player come a little later
    const trace = JSON.parse(await browser.stopTracing());
    const tasks = tasksOf(trace);
    longest[what].push(Math.round(tasks[0]?.ms ?? 0));
    if (profiled) console.log(`${items} items, ${what}`);
    if (profiled)
      for (const task of outer(tasks).slice(0, 3))
        console.log([`  -- ${task.ms.toFixed(1)} ms`, ...insideOf(trace, task)].join('\n'));
  }
  for (let round = 0; round < (profiled ? 1 : ROUNDS); round++) {
    for (const [what, edit] of Object.entries(edits)) await time(what, edit);
    // The next round begins with the same film.
    await page.evaluate(() => {
      while (window.__S.undo());
      window.__S.select(null);
    });
    await page.waitForTimeout(1500);
  }
  if (page.errors.length) console.log(page.errors.slice(0, 5));
  await page.close();
  return longest;
}

try {
  for (const size of films)
    for (const [what, [first, ...later]] of Object.entries(await measure(size))) {
      const ms = later.sort((a, b) => a - b)[later.length >> 1] ?? first;
      const slow = ms > size.most ? `  TOO SLOW (${size.most})` : '';
      console.log(
        `${size.items} items, ${what}: ${ms} ms of ${later.join(', ')}; first ${first}${slow}`,
      );
      if (slow) process.exitCode = 1;
    }
} finally {
  await browser.close();
  await app.stop();
  rmSync(folder, { recursive: true, force: true });
}
