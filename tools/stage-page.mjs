// Writes a page that draws a project: node tools/stage-page.mjs <project.json> <folder>
//
// Any browser shows the page over HTTP, at the time that `__timelines.main.totalTime(t)` sets;
// videos and sounds are shown and heard only by the renderer.
import { cpSync, mkdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { execFileSync } from 'node:child_process';
import { dirname, extname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import { attr, num } from '../ui/stage/draw/markup.js';
import { cutTime } from '../ui/stage/draw/times.js';
import { drawn, stageMarkup } from '../ui/stage/draw/tree.js';
import { layout } from '../ui/stage/model/time.js';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');

/** Writes the page folder of a project; `mode` as for `stageMarkup`. */
export function writeStagePage(project, folder, { mode = 'render', base = '.' } = {}) {
  const assets = join(folder, 'assets');
  rmSync(assets, { recursive: true, force: true });
  mkdirSync(assets, { recursive: true });
  const linked = new Map();
  const asset = (type, id) => {
    const media = type === 'media' && project.media.find((one) => one.id === id);
    if (!media) throw new Error(`This page shows plain media files only, not ${type} ${id}.`);
    if (!linked.has(id)) {
      const name = `${linked.size}${extname(media.path)}`;
      symlinkSync(resolve(base, media.path), join(assets, name));
      linked.set(id, `assets/${name}`);
    }
    return linked.get(id);
  };
  const markup = stageMarkup(project, { mode, asset });
  const P = drawn(project);
  const { width, height, fps } = P.canvas;
  const lib = join(folder, 'lib');
  cpSync(join(ROOT, 'ui/stage'), join(lib, 'stage'), { recursive: true });
  execFileSync(process.execPath, [join(ROOT, 'tools/build-fonts.mjs'), join(lib, 'stage/fonts')]);
  cpSync(join(ROOT, 'node_modules/gsap/dist/gsap.min.js'), join(lib, 'gsap.min.js'));
  const json = JSON.stringify(project).replace(/</g, '\\u003c');
  writeFileSync(
    join(folder, 'index.html'),
    `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="UTF-8">
<link rel="icon" href="data:,">
<meta name="viewport" content="width=${num(width)}, height=${num(height)}">
<title>${attr(project.name)}</title>
<script src="lib/gsap.min.js"></script>
<link rel="stylesheet" href="lib/stage/fonts/fonts.css">
<link rel="stylesheet" href="lib/stage/stage.css">
<style>html, body { margin: 0; background: #000; } #root { width: ${num(width)}px; height: ${num(height)}px; }</style>
</head>
<body>
<div id="root" class="ovr-canvas" data-composition-id="main" data-start="0" data-duration="${num(cutTime(layout(P).duration, fps, true), 6)}" data-width="${num(width)}" data-height="${num(height)}" data-fps="${num(fps)}">${markup}</div>
<script>window.__timelines = {}; window.__hfTimelinesBuilding = true;</script>
<script type="module">
import { mountRender } from './lib/stage/draw/render.js';
${mode === 'preview' ? "import { maskSwapper } from './lib/stage/draw/mask-swapper.js';\ndocument.getElementById('root').ovrMasks = maskSwapper(window);\n" : ''}mountRender(${json});
</script>
</body>
</html>
`,
  );
  writeFileSync(
    join(folder, 'hyperframes.json'),
    `${JSON.stringify({ paths: { blocks: 'compositions', components: 'compositions/components', assets: 'assets' }, media: { autoProxy: true } }, null, 2)}\n`,
  );
}

if (process.argv[1] === fileURLToPath(import.meta.url)) {
  const [file, folder] = process.argv.slice(2);
  if (!folder) throw new Error('Usage: node tools/stage-page.mjs <project.json> <folder>');
  writeStagePage(JSON.parse(readFileSync(file, 'utf8')), folder, { base: dirname(file) });
}
