// Puts the stage's font files beside their fonts.css: node tools/build-fonts.mjs <target folder>
//
// The files come from the @fontsource packages. Instrument Sans becomes plain TrueType, which needs
// `woff2_decompress`. Files that are there and newer than their source are kept.
import { execFileSync } from 'node:child_process';
import { copyFileSync, existsSync, mkdirSync, mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const PACKAGES = fileURLToPath(new URL('../node_modules', import.meta.url));
const SANS = '@fontsource-variable/instrument-sans';

const FILES = {
  'instrument-sans-vf.ttf': [SANS, 'instrument-sans-latin-wght-normal'],
  'instrument-sans-italic-vf.ttf': [SANS, 'instrument-sans-latin-wght-italic'],
  'instrument-sans-ext-vf.woff2': [SANS, 'instrument-sans-latin-ext-wght-normal'],
  'instrument-sans-italic-ext-vf.woff2': [SANS, 'instrument-sans-latin-ext-wght-italic'],
  'oswald-700.woff2': ['@fontsource/oswald', 'oswald-latin-700-normal'],
  'archivo-black-400.woff2': ['@fontsource/archivo-black', 'archivo-black-latin-400-normal'],
  'playfair-display-700.woff2': [
    '@fontsource/playfair-display',
    'playfair-display-latin-700-normal',
  ],
  'playfair-display-400.woff2': [
    '@fontsource/playfair-display',
    'playfair-display-latin-400-normal',
  ],
  'league-gothic-400.woff2': ['@fontsource/league-gothic', 'league-gothic-latin-400-normal'],
};

const isFresh = (target, source) =>
  existsSync(target) && statSync(target).mtimeMs >= statSync(source).mtimeMs;

/** woff2_decompress writes beside the file that it reads. */
function decompress(source, target) {
  const folder = mkdtempSync(join(tmpdir(), 'ovr-font-'));
  try {
    copyFileSync(source, join(folder, 'font.woff2'));
    execFileSync('woff2_decompress', [join(folder, 'font.woff2')]);
    copyFileSync(join(folder, 'font.ttf'), target);
  } finally {
    rmSync(folder, { recursive: true, force: true });
  }
}

const folder = process.argv[2];
if (!folder) throw new Error('Say where to write: node tools/build-fonts.mjs <target folder>');
mkdirSync(folder, { recursive: true });
for (const [name, [from, file]] of Object.entries(FILES)) {
  const source = join(PACKAGES, from, 'files', `${file}.woff2`);
  const target = join(folder, name);
  if (!isFresh(target, source)) (name.endsWith('.ttf') ? decompress : copyFileSync)(source, target);
  const license = join(folder, `LICENSE-${from.split('/')[1]}.txt`);
  if (!existsSync(license)) copyFileSync(join(PACKAGES, from, 'LICENSE'), license);
}
