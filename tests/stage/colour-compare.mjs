// Preview equals export: shows one picture with every colour filter, grade and look, once as the
// film's page draws it and once as the preview does, and compares the two.
//
//   node tests/stage/colour-compare.mjs [folder for the pictures] [pattern of names]
import { createServer } from 'node:http';
import { mkdirSync, writeFileSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { dirname, extname, join, normalize } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { FILTERS } from '../../ui/stage/filters.js';
import { LOOKS, vfxDefaults } from '../../ui/stage/vfx.js';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '../..');
const MEAN = 2; // of 255
const BLOCK = 6; // the mean of any 8 × 8 pixels
const SIZE = { width: 480, height: 640 };

const clip = (name, fields) => ({ name, clip: fields });
const GRADES = {
  light: { exposure: 0.4, contrast: 0.3, highlights: -0.5, shadows: 0.4 },
  colour: { temperature: 0.5, tint: -0.3, saturation: 0.4, vibrance: -0.6 },
  tints: {
    shadowsTint: { color: '#3a63c8', amount: 0.7 },
    highlightsTint: { color: '#ffd9a0', amount: 0.6 },
    vignette: { amount: -0.7, size: 0.5, feather: 0.5 },
  },
  families: {
    vibrance: 0.5,
    hsl: { red: { h: 0.6 }, green: { s: -0.8 }, aqua: { l: 0.3 }, blue: { h: -0.5, s: 0.4 } },
  },
  curves: {
    curves: {
      all: [
        [0, 0.05],
        [0.3, 0.2],
        [0.7, 0.85],
        [1, 1],
      ],
      b: [
        [0, 0.1],
        [1, 0.9],
      ],
    },
  },
};
const CASES = [
  ...FILTERS.map(({ id }) => clip(`filter ${id}`, { filter: { id, strength: 1 } })),
  ...Object.entries(GRADES).map(([name, grade]) => clip(`grade ${name}`, { grade })),
  ...LOOKS.map(({ id }) => clip(`look ${id}`, { vlook: vfxDefaults(id) })),
  // Single dots are not seen there.
  ...LOOKS.map(({ id }) => ({
    ...clip(`small ${id}`, { vlook: vfxDefaults(id) }),
    seen: 0.4,
    most: 4,
  })),
  clip('look with weave', { vlook: { id: 'duotone' }, vover: { id: 'film-edge', weave: 1 } }),
  clip('blur', { blur: 0.4 }),
  // The browser blurs with boxes, which shows where a bright edge fades out within a few pixels.
  {
    ...clip('soft edge', { blur: 0.4, blurEdge: 0.5, blurEdgeDir: 'out', scale: 0.6 }),
    block: 16,
  },
  clip('all at once', {
    filter: { id: 'dreamy', strength: 0.6 },
    grade: GRADES.light,
    vlook: { id: 'halftone', mix: 0.5 },
    blur: 0.1,
  }),
  {
    name: 'adjustment layer',
    clip: { filter: { id: 'warm', strength: 1 } },
    adjust: { filter: { id: 'teal-orange' }, grade: GRADES.families, strength: 0.7 },
  },
  {
    name: 'adjustment layer over plain things',
    clip: {},
    shape: { kind: 'ellipse', w: 0.5, h: 0.3, fill: '#D07030' },
    adjust: { filter: { id: 'sepia' }, blur: 0.2, vlook: { id: 'duotone', strength: 0.4 } },
  },
];

const TYPES = { '.js': 'text/javascript', '.css': 'text/css', '.svg': 'image/svg+xml' };
const PAGE = `<!DOCTYPE html><meta charset="utf-8"><link rel="icon" href="data:,">
<link rel="stylesheet" href="/ui/stage/stage.css">
<style>body{margin:0;background:#000}#stage{transform-origin:0 0;width:${SIZE.width}px;height:${SIZE.height}px}</style>
<script src="/node_modules/gsap/dist/gsap.min.js"></script><div id="stage" class="ovr-canvas"></div>`;

const server = createServer(async ({ url }, answer) => {
  const path = normalize(decodeURIComponent(url));
  try {
    const body = path === '/' ? PAGE : await readFile(join(ROOT, path));
    answer.writeHead(200, { 'content-type': TYPES[extname(path)] ?? 'text/html' }).end(body);
  } catch {
    answer.writeHead(404).end();
  }
});
await new Promise((ready) => server.listen(0, '127.0.0.1', ready));

const browser = await chromium.launch({
  executablePath: process.env.CHROMIUM || '/usr/bin/chromium',
  args: process.getuid() === 0 ? ['--no-sandbox'] : [],
});

/** Runs in the page: a picture with all hues, brightnesses, edges and fine lines. */
function colourful({ width, height }) {
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const g = canvas.getContext('2d');
  for (let x = 0; x < width; x += 1) {
    const down = g.createLinearGradient(0, 0, 0, height);
    const hue = (360 * x) / width;
    [8, 50, 92].forEach((l, i) => down.addColorStop(i / 2, `hsl(${hue} ${90 - 30 * i}% ${l}%)`));
    g.fillStyle = down;
    g.fillRect(x, 0, 1, height);
  }
  const across = g.createLinearGradient(0, 0, width, 0);
  across.addColorStop(0, '#000');
  across.addColorStop(1, '#fff');
  g.fillStyle = across;
  g.fillRect(0, height * 0.45, width, height * 0.1);
  ['#c68642', '#ffffff', '#101010', '#d02030', '#2060d0'].forEach((colour, i) => {
    g.fillStyle = colour;
    g.beginPath();
    g.arc(width * (0.12 + 0.19 * i), height * 0.25, width * 0.07, 0, 7);
    g.fill();
  });
  g.fillStyle = '#fff';
  g.font = 'bold 40px sans-serif';
  g.fillText('Colour', width * 0.3, height * 0.75);
  return canvas.toDataURL('image/png');
}

/** Runs in the page: draws the project as film or preview, which is `seen` in a smaller player. */
async function show({ project, film, url, seen }) {
  const [{ stageMarkup }, { buildScene }, { maskSwapper }, { startFilterPreview }] =
    await Promise.all([
      import('/ui/stage/draw/tree.js'),
      import('/ui/stage/draw/scene.js'),
      import('/ui/stage/draw/mask-swapper.js'),
      import('/ui/js/preview/colour-pass.js'),
    ]);
  window.stop?.();
  const stage = document.getElementById('stage');
  stage.innerHTML = stageMarkup(project, { mode: film ? 'render' : 'preview', asset: () => url });
  stage.style.transform = film ? '' : `scale(${seen})`;
  stage.ovrMasks = film ? null : maskSwapper(window);
  await Promise.all([...stage.querySelectorAll('img')].map((img) => img.decode()));
  const { tl } = buildScene(stage, project, window.gsap);
  tl.totalTime(0.5);
  window.stop = film ? null : startFilterPreview(stage);
  for (let i = 0; i < 3; i += 1) await new Promise(requestAnimationFrame);
}

/** Runs in the page: how far two screenshots are apart, at the size of the second. */
async function compare([a, b]) {
  const pictures = await Promise.all(
    [a, b].map(async (png) =>
      createImageBitmap(await (await fetch(`data:image/png;base64,${png}`)).blob()),
    ),
  );
  const { width, height } = pictures[1];
  const [one, two] = pictures.map((picture) => {
    const g = new OffscreenCanvas(width, height).getContext('2d');
    g.imageSmoothingQuality = 'high';
    g.drawImage(picture, 0, 0, width, height);
    return g.getImageData(0, 0, width, height);
  });
  let sum = 0;
  let worst = 0;
  let place = '';
  for (let y = 0; y < height; y += 8)
    for (let x = 0; x < width; x += 8)
      for (let c = 0; c < 3; c += 1) {
        let apart = 0;
        for (let i = 0; i < 64; i += 1) {
          const at = ((y + (i >> 3)) * width + x + (i & 7)) * 4 + c;
          apart += one.data[at] - two.data[at];
          sum += Math.abs(one.data[at] - two.data[at]);
        }
        if (Math.abs(apart) / 64 > worst) {
          worst = Math.abs(apart) / 64;
          place = `${x},${y}`;
        }
      }
  return { mean: sum / (width * height * 3), worst, place };
}

const [folder, pattern = ''] = process.argv.slice(2);
const wanted = new RegExp(pattern);
if (folder) mkdirSync(folder, { recursive: true });
let failed = 0;
try {
  const page = await browser.newPage({ viewport: SIZE });
  page.on('pageerror', (error) => console.error(error));
  page.on('console', (message) => message.type() === 'error' && console.error(message.text()));
  await page.goto(`http://127.0.0.1:${server.address().port}/`);
  const url = await page.evaluate(colourful, SIZE);
  for (const {
    name,
    clip: fields,
    adjust,
    shape,
    block = BLOCK,
    seen = 1,
    most = MEAN,
  } of CASES.filter((one) => wanted.test(one.name))) {
    const project = {
      canvas: { ...SIZE, fps: 30 },
      media: [{ id: 'm', kind: 'image', name: 'm.png', ...SIZE }],
      clips: [{ id: 'c', media: 'm', in: 0, out: 2, ...fields }],
      shapes: shape ? [{ id: 's', track: 'V2', start: 0, duration: 2, ...shape }] : [],
      tracks: ['V3', 'V2', 'V1'].map((id) => ({ id, kind: 'video', main: id === 'V1' })),
      adjust: adjust ? [{ id: 'j', track: 'V3', start: 0, duration: 2, ...adjust }] : [],
    };
    const shots = [];
    for (const film of [true, false]) {
      await page.evaluate(show, { project, film, url, seen });
      const [width, height] = [SIZE.width, SIZE.height].map((side) => side * (film ? 1 : seen));
      shots.push(await page.screenshot({ clip: { x: 0, y: 0, width, height } }));
    }
    const { mean, worst, place } = await page.evaluate(
      compare,
      shots.map((png) => png.toString('base64')),
    );
    const good = mean <= most && worst <= block;
    if (!good) failed += 1;
    console.log(
      `${good ? 'ok  ' : 'FAIL'} ${name.padEnd(24)} mean ${mean.toFixed(2)}  worst block ${worst.toFixed(1)} at ${place}`,
    );
    const file = (what) => join(folder, `${name.replaceAll(' ', '-')}-${what}.png`);
    if (folder) shots.forEach((png, i) => writeFileSync(file(i ? 'preview' : 'film'), png));
  }
} finally {
  await browser.close();
  server.close();
}
console.log(failed ? `${failed} of the pictures differ` : 'preview and film look the same');
process.exitCode = failed ? 1 : 0;
