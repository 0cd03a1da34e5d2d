// Makes every size of the logo from img/logo.svg: node tools/build-logo.mjs <img folder>
import { spawnSync } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const SIZES = { 'logo-64.png': 64, 'logo-128.png': 128, 'logo-mark-384.png': 384 };

const target = process.argv[2];
if (!target) throw new Error('Say where to write: node tools/build-logo.mjs <img folder>');
mkdirSync(target, { recursive: true });
const drawing = readFileSync(
  join(dirname(fileURLToPath(import.meta.url)), '..', 'ui', 'img', 'logo.svg'),
  'utf8',
);
for (const [name, size] of Object.entries(SIZES)) {
  // ffmpeg draws an SVG in the size that it names itself.
  const input = drawing.replace('<svg ', `<svg width="${size}" height="${size}" `);
  const source = ['-f', 'svg_pipe', '-frame_size', String(input.length), '-i', '-'];
  const output = ['-frames:v', '1', '-update', '1', join(target, name)];
  const { status } = spawnSync('ffmpeg', ['-v', 'error', '-y', ...source, ...output], {
    input,
    stdio: ['pipe', 'inherit', 'inherit'],
  });
  if (status !== 0) process.exit(1);
}
