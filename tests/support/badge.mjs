// A component with a word and a picture, and pictures of one colour to put into it.
import { execFileSync } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import path from 'node:path';

export const badge = (more = {}) => ({
  json: {
    contract: 1,
    name: 'Badge',
    frame: { width: 1920, height: 1080 },
    size: { w: 600, h: 300 },
    length: 3,
    timing: { in: 0.5, out: 0.5 },
    controls: [
      { id: 'word', type: 'text', label: 'Word', part: 'word', default: 'Hello' },
      { id: 'logo', type: 'picture', label: 'Logo', part: 'logo', default: 'assets/logo.png' },
    ],
    ...more,
  },
  html: '<div class="b"><img data-part="logo"><span data-part="word"></span></div>',
  css: `.b img { position: absolute; inset: 0; width: 100%; height: 100% }
.b span { position: absolute; left: 20px; top: 20px; color: #fff; font-size: 80px }`,
  motion: { steps: [] },
});

/** Makes `folder/colour/photo.png` and answers its path. */
export function photo(folder, colour, size = '600x300') {
  const file = path.join(folder, colour, 'photo.png');
  mkdirSync(path.dirname(file), { recursive: true });
  const source = `color=${colour}:s=${size}`;
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', source, '-frames:v', '1', file]);
  return file;
}
