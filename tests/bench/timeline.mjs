// What a pointer move costs while an item is dragged, and what a zoom step of the timeline costs.
// node tests/bench/timeline.mjs [plan | zoom]; the zoom needs the built program.
import { dragSet, places, planMove, previewPlan } from '../../ui/js/tl-plan.js';
import { largeProject, time } from './large-project.mjs';

const PLAN_MOST = 8; // ms
const ZOOM_MOST = 2; // times
const say = (text, ok) => {
  console.log(ok ? text : `${text}  TOO SLOW`);
  if (!ok) process.exitCode = 1;
};

async function plans() {
  const P = largeProject(5000);
  P.clips = P.clips.slice(0, 200);
  const links = new Set(P.clips.map((clip) => clip.link));
  P.audio = P.audio.filter((sound) => links.has(sound.link));
  P.titles = P.titles.slice(0, 300 - P.audio.length);
  const copy = time(() => structuredClone(P), 40);
  const all = places(P);
  console.log(`${all.size} items, 5,000 words; one copy of the project ${copy.toFixed(1)} ms`);
  for (const [what, type, id, trackId, t] of [
    ['a text', 'title', 't100', 'T1', 600],
    ['a main clip', 'clip', 'c100', 'V1', 400],
    ['a main clip to another layer', 'clip', 'c100', 'V2', 400],
  ]) {
    const set = dragSet(P, [], { type, id }, all);
    let n = 0;
    const taken = time(() => {
      n = (n + 1) % 50;
      const dt = n / 5;
      const plan = planMove(P, set, { dt, tp: t + dt, trackId, all });
      previewPlan(P, set.ids, plan, { dt, all });
    }, 60);
    say(`moving ${what}: ${taken.toFixed(1)} ms`, taken < PLAN_MOST && taken <= copy);
  }
}

const items = (count) => {
  const lists = { titles: [], overlays: [] };
  for (let i = 0; i < count; i++) {
    const title = i % 2;
    const place = { start: (i >> 1) * 2, duration: 1.5 };
    if (title) lists.titles.push({ id: `t${i}`, text: `Text ${i}`, track: 'T1', ...place });
    else lists.overlays.push({ id: `o${i}`, media: 'none', track: 'V2', ...place });
  }
  return lists;
};

async function zooms() {
  const { openBrowser, openPage } = await import('../support/browser.mjs');
  const { startApp } = await import('../app/harness.mjs');
  const app = await startApp();
  const browser = await openBrowser();
  try {
    const { id } = await app.api('project.create', { name: 'Zoom' });
    const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
    await page.waitForSelector('.tl-inner');
    const step = async (count, wide) => {
      await page.evaluate((lists) => {
        const S = window.__S;
        S.guard = async () => false;
        S.replaceFromDisk({ ...JSON.parse(JSON.stringify(S.root)), ...lists });
      }, items(count));
      await page.waitForTimeout(300);
      return page.evaluate(async (fit) => {
        const scroller = document.querySelector('.tl-scroll');
        const inner = document.querySelector('.tl-inner');
        const press = [...document.querySelectorAll('.tl-bar .btn')].find(
          (b) => b.textContent === 'Fit',
        );
        if (fit) press.click();
        const wheel = (deltaY) =>
          scroller.dispatchEvent(
            new WheelEvent('wheel', { deltaY, ctrlKey: true, clientX: 700, cancelable: true }),
          );
        const frame = () => new Promise(requestAnimationFrame);
        const taken = [];
        for (let i = 0; i < 60; i++) {
          await frame();
          const began = performance.now();
          wheel(i % 2 ? 20 : -20);
          // Style and layout are part of the step.
          void inner.offsetWidth;
          taken.push(performance.now() - began);
        }
        taken.sort((a, b) => a - b);
        return taken[taken.length >> 1];
      }, wide);
    };
    for (const wide of [false, true]) {
      const [few, many] = [await step(20, wide), await step(2000, wide)];
      const where = wide ? 'with everything on show' : 'at a usual scale';
      const text = `a zoom step ${where}: ${few.toFixed(2)} ms with 20 items, ${many.toFixed(2)} ms with 2,000`;
      // Below a millisecond the difference is the clock's.
      say(text, many <= Math.max(1, few * ZOOM_MOST));
    }
  } finally {
    await browser.close();
    await app.stop();
  }
}

const only = process.argv[2];
if (only !== 'zoom') await plans();
if (only !== 'plan') await zooms();
