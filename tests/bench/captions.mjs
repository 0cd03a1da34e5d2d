// The words of an hour beside those of a minute in the Captions tab, and the gallery of styles beside
// one of its cards. node tests/bench/captions.mjs; needs the built program.
import { startApp } from '../app/harness.mjs';
import { openBrowser, openPage } from '../support/browser.mjs';

const MOST = 2; // times as long as with few words
const GALLERY_MOST = 3; // times as long as with one card
const FRAME_MOST = 50; // ms
const say = (text, ok) => {
  console.log(ok ? text : `${text}  TOO SLOW`);
  if (!ok) process.exitCode = 1;
};

const app = await startApp();
const browser = await openBrowser();
try {
  const { id } = await app.api('project.create', { name: 'Words' });
  const page = await openPage(browser, `${app.url}#/p/${id}`, { width: 1440, height: 900 });
  await page.waitForSelector('.tl-inner');

  const show = (count) =>
    page.evaluate((n) => {
      const S = window.__S;
      S.guard = async () => false;
      const words = Array.from({ length: n }, (_, i) => ({
        id: `w${i}`,
        media: 'm',
        text: `word${i % 97}`,
        off: false,
        start: i * 0.36,
        end: i * 0.36 + 0.3,
      }));
      const media = { id: 'm', name: 'Talk', kind: 'video', duration: 3600, width: 1080 };
      const project = JSON.parse(JSON.stringify(S.root));
      S.replaceFromDisk({
        ...project,
        media: [{ ...media, height: 1920, hasAudio: true, hasVideo: true }],
        clips: [{ id: 'c', media: 'm', in: 0, out: 3600 }],
        captions: { ...project.captions, words },
      });
    }, count);

  /** The middle of many, in ms; `steps` run in the page. */
  const measure = (what) =>
    page.evaluate(async (name) => {
      const S = window.__S;
      const area = document.querySelector('.ccard textarea');
      const steps = {
        step: (i) => S.seek(10 + (i % 20) * 0.4),
        letter(i) {
          area.value = `a text${'x'.repeat(i % 20)}`;
          area.dispatchEvent(new Event('input', { bubbles: true }));
        },
      };
      const taken = [];
      for (let i = 0; i < 30; i++) {
        await new Promise(requestAnimationFrame);
        const began = performance.now();
        steps[name](i);
        // What waits for the next frame, style and layout are part of the step.
        await new Promise(requestAnimationFrame);
        void document.querySelector('.trs-list').offsetHeight;
        await new Promise((done) => {
          const { port1, port2 } = new MessageChannel();
          port1.onmessage = done;
          port2.postMessage(0);
        });
        taken.push(performance.now() - began);
      }
      taken.sort((a, b) => a - b);
      return taken[taken.length >> 1];
    }, what);

  /** The longest frame of a few seconds of film, as the player tells its time. */
  const longest = () =>
    page.evaluate(async () => {
      let last = await new Promise(requestAnimationFrame);
      let most = 0;
      for (let i = 0; i < 90; i++) {
        window.__S.stageTime(20 + i / 30);
        const now = await new Promise(requestAnimationFrame);
        most = Math.max(most, now - last);
        last = now;
      }
      return most;
    });

  const times = {};
  const frames = [];
  for (const count of [200, 10_000]) {
    await show(count);
    await page.getByRole('tab', { name: 'Captions' }).last().click();
    await page.getByRole('tab', { name: 'Transcript' }).click();
    await page.locator('.trs .w').nth(30).click();
    await page.waitForTimeout(500);
    for (const what of ['step', 'letter']) (times[what] ??= []).push(await measure(what));
    frames.push(await longest());
  }
  const NAMES = { step: 'a step of the playhead', letter: 'a letter typed into a caption' };
  for (const [what, [short, long]] of Object.entries(times))
    say(
      `${NAMES[what]}: ${short.toFixed(1)} ms with 200 words, ${long.toFixed(1)} ms with 10,000`,
      long <= short * MOST,
    );

  const [few, many] = frames;
  say(
    `longest frame while the film goes on: ${few.toFixed(0)} ms with 200 words, ${many.toFixed(0)} ms with 10,000`,
    // Where everything is painted by the processor, frames are long without any words, too.
    many <= Math.max(FRAME_MOST, few * 1.2),
  );

  /** Opens Style until all cards in view are drawn: {ms, cards}. With `one` there is only one. */
  const openStyle = (one) =>
    page.evaluate(async (only) => {
      const css = document.createElement('style');
      if (only) css.textContent = '.cap-card:not(:first-child) { display: none }';
      document.head.append(css);
      const tab = (name) =>
        [...document.querySelectorAll('.caps-tabs .chip')].find(
          (chip) => chip.textContent === name,
        );
      const drawn = () => document.querySelectorAll('.caps .cap-pic > *').length;
      const frame = () => new Promise(requestAnimationFrame);
      const taken = [];
      let cards = 0;
      for (let i = 0; i < 12; i++) {
        tab('Transcript').click();
        for (let k = 0; k < 5; k++) await frame();
        const began = performance.now();
        tab('Style').click();
        while (!drawn()) await frame();
        await frame();
        taken.push(performance.now() - began);
        cards = drawn();
      }
      css.remove();
      return { ms: taken.sort((a, b) => a - b)[taken.length >> 1], cards };
    }, one);
  await openStyle(false);
  const [one, all] = [await openStyle(true), await openStyle(false)];
  say(
    `opening Style: ${one.ms.toFixed(0)} ms with ${one.cards} card, ${all.ms.toFixed(0)} ms with the ${all.cards} in view`,
    all.ms <= one.ms * GALLERY_MOST,
  );
} finally {
  await browser.close();
  await app.stop();
}
