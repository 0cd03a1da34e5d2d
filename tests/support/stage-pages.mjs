// Stage pages in a browser: draws single moments of a project, and compares pictures.
import { execFileSync } from 'node:child_process';
import { cpSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { extname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { compose } from '../../ui/stage/compose.mjs';
import { normalizeProject } from '../../ui/stage/model.js';
import { openBrowser, openPage, serveFolder } from './browser.mjs';

const ROOT = fileURLToPath(new URL('../..', import.meta.url));

/** Writes the film's page of a project, with the stage's modules beside it in lib/stage. */
function writePage(project, folder) {
  const file = `${folder}.json`;
  writeFileSync(file, JSON.stringify(project));
  compose(file, folder, { engine: ROOT, range: 'all' });
  execFileSync(process.execPath, [join(ROOT, 'tools/build-fonts.mjs'), join(folder, 'lib/fonts')]);
  cpSync(join(ROOT, 'ui/stage'), join(folder, 'lib/stage'), { recursive: true });
}

const BLANK = [{ id: 'blank', kind: 'rect', track: 'V2', start: 0, duration: 1 }];

/** Writes an empty page and the project's files; answers their names by media id. */
function writeEmptyPage({ canvas, media }, folder) {
  writePage({ canvas, shapes: BLANK }, folder);
  const names = media.map(({ id, path }) => [id, `assets/${id}${extname(path)}`]);
  media.forEach(({ path }, i) => symlinkSync(path, join(folder, names[i][1])));
  return Object.fromEntries(names);
}

/** Draws a project in an open page as the editor's preview does. */
const showPreview = (page, project, files) =>
  page.evaluate(
    async ([shown, names]) => {
      const { stageMarkup } = await import('./lib/stage/draw/tree.js');
      const { mountRender } = await import('./lib/stage/draw/render.js');
      const { maskSwapper } = await import('./lib/stage/draw/mask-swapper.js');
      const root = document.getElementById('root');
      root.innerHTML = stageMarkup(shown, { mode: 'preview', asset: (type, id) => names[id] });
      root.ovrMasks = maskSwapper(window);
      await mountRender(shown).then(() => {}); // a scene is no answer that a page can send
    },
    [project, files],
  );

/** A browser that draws projects: {open(project, mode), close()}. */
export async function stageBrowser() {
  const folder = mkdtempSync(join(tmpdir(), 'ovr-stage-'));
  const browser = await openBrowser();
  const server = await serveFolder(folder);
  let count = 0;
  return {
    folder,
    /** A page of a project: `at(t)` goes there and answers the picture (PNG). */
    async open(stored, mode = 'render') {
      const project = normalizeProject(stored);
      const name = `p${(count += 1)}`;
      const preview = mode === 'preview';
      const files = (preview ? writeEmptyPage : writePage)(project, join(folder, name));
      const page = await openPage(browser, `${server.url}${name}/`, project.canvas);
      // A timeline itself is a promise of its end, which never comes.
      await page.waitForFunction(() => !!window.__timelines.main);
      if (preview) await showPreview(page, project, files);
      return {
        page,
        async at(t) {
          await page.evaluate(async (time) => {
            // The renderer shows timed media for their time, each at its place in its file.
            for (const el of document.querySelectorAll('img.clip, video.clip')) {
              const { start, duration, mediaStart, playbackRate = 1 } = el.dataset;
              const local = time - start;
              const shown = local >= -1e-5 && local < duration - 1e-5;
              el.style.visibility = shown ? '' : 'hidden';
              if (!shown || el.nodeName === 'IMG') continue;
              const seeked = new Promise((done) => {
                el.addEventListener('seeked', done, { once: true });
              });
              el.currentTime = Number(mediaStart) + local * playbackRate;
              await seeked;
            }
            window.__timelines.main.totalTime(time);
          }, t);
          return page.screenshot();
        },
      };
    },
    async close() {
      await browser.close();
      server.close();
      rmSync(folder, { recursive: true, force: true });
    },
  };
}

/** The colours [r, g, b] of a picture (PNG) that is scaled to w × h pixels. */
export function pixels(picture, w, h) {
  const to = ['-vf', `scale=${w}:${h}:flags=area`, '-f', 'rawvideo', '-pix_fmt', 'rgb24', '-'];
  const bytes = execFileSync('ffmpeg', ['-v', 'error', '-i', '-', ...to], { input: picture });
  return Array.from({ length: w * h }, (_, i) => [...bytes.subarray(3 * i, 3 * i + 3)]);
}

/**
 * How alike two pictures (PNG) are: 1 is the same. Frames of a film are compared `as` "yuv444p": in
 * plain colours, red, green and blue make much of steps that nobody sees.
 */
export function ssim(a, b, as = 'gbrp') {
  const folder = mkdtempSync(join(tmpdir(), 'ovr-ssim-'));
  try {
    const files = [a, b].map((picture, i) => {
      const file = join(folder, `${i}.png`);
      writeFileSync(file, picture);
      return file;
    });
    const inputs = files.flatMap((file) => ['-i', file]);
    const filter = `[0]format=${as}[a];[1]format=${as}[b];[a][b]ssim=stats_file=-`;
    const args = ['-hide_banner', ...inputs, '-lavfi', filter, '-f', 'null', '-'];
    const text = execFileSync('ffmpeg', args, {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
    });
    return Number(/All:([\d.]+)/.exec(text)[1]);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}
