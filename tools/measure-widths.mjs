// Measures the letter widths that captions are laid out with and writes them to
// ui/stage/model/text-width-tables.js. Run it again when a version of a font changes:
//
//   node tools/measure-widths.mjs
//
// It needs a Chromium: CHROMIUM=<path>, or the one of the system.
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';

const root = fileURLToPath(new URL('..', import.meta.url));
const target = `${root}ui/stage/model/text-width-tables.js`;

// Advance widths of space, M and n that the caption layout was tuned with.
const FACES = {
  sans4: {
    package: '@fontsource-variable/instrument-sans',
    file: 'instrument-sans-latin-wght-normal',
    weight: 400,
    known: [200, 906, 599],
  },
  sans7: {
    package: '@fontsource-variable/instrument-sans',
    file: 'instrument-sans-latin-wght-normal',
    weight: 700,
    known: [190, 894, 619],
  },
  serif: {
    package: '@fontsource/playfair-display',
    file: 'playfair-display-latin-400-normal',
    weight: 400,
    known: [249, 871, 597],
  },
  league: {
    package: '@fontsource/league-gothic',
    file: 'league-gothic-latin-400-normal',
    weight: 400,
    known: [154, 484, 309],
  },
  oswald: {
    package: '@fontsource/oswald',
    file: 'oswald-latin-700-normal',
    weight: 700,
    known: [256, 704, 507],
  },
  archivo: {
    package: '@fontsource/archivo-black',
    file: 'archivo-black-latin-400-normal',
    weight: 400,
    known: [333, 944, 667],
  },
};

const executablePath = [
  process.env.CHROMIUM,
  '/usr/bin/chromium',
  '/usr/bin/chromium-headless-shell',
].find((path) => path && existsSync(path));
if (!executablePath) throw new Error('No Chromium found. Name one with CHROMIUM=<path>.');

const browser = await chromium.launch({
  executablePath,
  args: process.getuid?.() === 0 ? ['--no-sandbox'] : [],
});
const tables = {};
try {
  const page = await browser.newPage();
  for (const [face, { package: from, file, weight }] of Object.entries(FACES)) {
    const data = readFileSync(`${root}node_modules/${from}/files/${file}.woff2`).toString('base64');
    tables[face] = await page.evaluate(
      async ({ face, weight, data }) => {
        const font = new FontFace(face, `url(data:font/woff2;base64,${data})`, {
          weight: '100 900',
        });
        document.fonts.add(await font.load());
        const context = document.createElement('canvas').getContext('2d');
        context.font = `${weight} 1000px "${face}"`;
        context.fontKerning = 'none';
        return Array.from({ length: 95 }, (_, i) =>
          Math.round(context.measureText(String.fromCharCode(32 + i)).width),
        );
      },
      { face, weight, data },
    );
  }
} finally {
  await browser.close();
}

for (const [face, { known }] of Object.entries(FACES)) {
  const now = [' ', 'M', 'n'].map((letter) => tables[face][letter.charCodeAt(0) - 32]);
  const same = now.every((width, i) => width === known[i]);
  console.log(
    `${face}: space ${now[0]}, M ${now[1]}, n ${now[2]}${same ? '' : ` (was ${known.join(', ')}: another version of the font)`}`,
  );
}

writeFileSync(
  target,
  `// Written by tools/measure-widths.mjs: the width of each character from space to ~ in 1/1000 em.
// prettier-ignore
export const WIDTHS = {
${Object.entries(tables)
  .map(([face, widths]) => `  ${face}: [${widths.join(', ')}],`)
  .join('\n')}
};
`,
);
