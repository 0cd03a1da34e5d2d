// Look files (.cube): 3D colour tables that other programs read and write too. The program's own
// reader keeps the same rules and sentences.
import { gradeFunction } from './draw/colour-grade.js';
import { clamp, clampNum } from './model/numbers.js';

export const LUT_SIZE_MIN = 2;
export const LUT_SIZE_MAX = 65;

const NUMBER = /^[+-]?(?:\d+\.?\d*|\.\d+)(?:[eE][+-]?\d+)?$/;
const KEYWORD = /^[A-Z_][A-Z0-9_]*$/;

function fail(sentence) {
  throw new Error(sentence);
}

function numbersOf(parts, count, line) {
  const values = parts.map((part) => (NUMBER.test(part) ? Number(part) : NaN));
  if (values.length !== count || !values.every(Number.isFinite))
    fail(`This look file has a line that is not valid (line ${line}).`);
  return values;
}

const SETTINGS = {
  TITLE(lut, text, line) {
    const title = /^TITLE\s+"([^"]*)"$/.exec(text);
    if (!title) fail(`This look file has a title that is not valid (line ${line}).`);
    [, lut.title] = title;
  },
  LUT_3D_SIZE(lut, text, line) {
    const parts = text.split(/\s+/).slice(1);
    const size = parts.length === 1 && NUMBER.test(parts[0]) ? Number(parts[0]) : NaN;
    if (!Number.isInteger(size) || size < LUT_SIZE_MIN || size > LUT_SIZE_MAX)
      fail(`This look file's table size must be ${LUT_SIZE_MIN} to ${LUT_SIZE_MAX}.`);
    lut.size = size;
  },
  LUT_1D_SIZE(lut) {
    lut.flat = true;
  },
  DOMAIN_MIN(lut, text, line) {
    lut.domainMin = numbersOf(text.split(/\s+/).slice(1), 3, line);
  },
  DOMAIN_MAX(lut, text, line) {
    lut.domainMax = numbersOf(text.split(/\s+/).slice(1), 3, line);
  },
};

function* steps(text) {
  const lut = { title: '', size: 0, domainMin: [0, 0, 0], domainMax: [1, 1, 1], flat: false };
  const data = [];
  const lines = text.split(/\r\n|\r|\n/);
  for (let i = 0; i < lines.length; i += 1) {
    if (i % 8192 === 8191) yield;
    const line = lines[i].replace(/^\uFEFF+/, '').trim();
    if (!line || line[0] === '#') continue;
    const parts = line.split(/\s+/);
    if (!KEYWORD.test(parts[0])) {
      const [r, g, b] = numbersOf(parts, 3, i + 1);
      data.push(r, g, b);
      continue;
    }
    if (data.length) fail(`This look file has a setting after its table (line ${i + 1}).`);
    if (!Object.hasOwn(SETTINGS, parts[0]))
      fail(`This look file has a line Ovrel does not understand (line ${i + 1}).`);
    SETTINGS[parts[0]](lut, line, i + 1);
  }
  const { flat, size, ...out } = lut;
  if (!size) fail('This look file is not a 3D table.');
  if (flat) fail('This look file has a 1D table as well; only plain 3D tables are supported.');
  if (out.domainMin.some((low, c) => low >= out.domainMax[c]))
    fail("This look file's range (DOMAIN_MIN / DOMAIN_MAX) is not valid.");
  if (data.length !== size ** 3 * 3)
    fail(`This look file should have ${size ** 3} colours but has ${Math.floor(data.length / 3)}.`);
  return { ...out, size, data: Float32Array.from(data) };
}

/**
 * Reads a look file: {title, size, domainMin, domainMax, data}, red changing fastest. Throws an
 * Error with a sentence for the person.
 */
export function parseCube(text) {
  const reading = steps(text);
  let step = reading.next();
  while (!step.done) step = reading.next();
  return step.value;
}

/** Runs slow work in small portions, between which the page can draw. */
async function gently(work) {
  for (;;) {
    const until = performance.now() + 12;
    while (performance.now() < until) {
      const step = work.next();
      if (step.done) return step.value;
    }
    await new Promise((go) => setTimeout(go));
  }
}

export const parseCubeGently = (text) => gently(steps(text));

/** A colour [r, g, b] through a table, straight between its entries. */
export function cubeColor({ size, domainMin, domainMax, data }, rgb) {
  const low = [0, 0, 0];
  const part = [0, 0, 0];
  for (let c = 0; c < 3; c += 1) {
    const at = clamp((rgb[c] - domainMin[c]) / (domainMax[c] - domainMin[c]), 0, 1) * (size - 1);
    low[c] = Math.min(size - 2, Math.floor(at));
    part[c] = at - low[c];
  }
  const out = [0, 0, 0];
  for (let corner = 0; corner < 8; corner += 1) {
    const [r, g, b] = [corner & 1, (corner >> 1) & 1, corner >> 2];
    const weight =
      (r ? part[0] : 1 - part[0]) * (g ? part[1] : 1 - part[1]) * (b ? part[2] : 1 - part[2]);
    const at = (((low[2] + b) * size + low[1] + g) * size + low[0] + r) * 3;
    for (let c = 0; c < 3; c += 1) out[c] += weight * data[at + c];
  }
  return out;
}

const decimals = (v) => {
  const text = v.toFixed(6);
  return text === '-0.000000' ? '0.000000' : text;
};

/** A table brought towards "no change": 1 leaves it as it is, 0 takes it away. */
export function mixCube(table, strength) {
  if (strength >= 1) return table;
  const { size, domainMin, domainMax } = table;
  const data = Float32Array.from(table.data);
  const plain = [0, 1, 2].map((c) =>
    Array.from(
      { length: size },
      (_, i) => domainMin[c] + (i / (size - 1)) * (domainMax[c] - domainMin[c]),
    ),
  );
  let at = 0;
  for (let b = 0; b < size; b += 1)
    for (let g = 0; g < size; g += 1)
      for (let r = 0; r < size; r += 1)
        for (const value of [plain[0][r], plain[1][g], plain[2][b]]) {
          data[at] = value + (data[at] - value) * strength;
          at += 1;
        }
  return { ...table, data };
}

function* cubeText(change, { size = 33, title = 'Ovrel look' } = {}) {
  const n = Math.round(clampNum(size, LUT_SIZE_MIN, LUT_SIZE_MAX, 33));
  const name = [...String(title).replace(/["\r\n]/g, '')].slice(0, 120).join('');
  const lines = [
    `TITLE "${name}"`,
    `LUT_3D_SIZE ${n}`,
    'DOMAIN_MIN 0.0 0.0 0.0',
    'DOMAIN_MAX 1.0 1.0 1.0',
  ];
  for (let b = 0; b < n; b += 1)
    for (let g = 0; g < n; g += 1) {
      for (let r = 0; r < n; r += 1)
        lines.push(
          change([r, g, b].map((v) => v / (n - 1)))
            .map(decimals)
            .join(' '),
        );
      yield;
    }
  return `${lines.join('\n')}\n`;
}

/** A function from colour to colour, [r, g, b] from 0 to 1, as a look file. */
export function colourToCube(change, opts) {
  const writing = cubeText(change, opts);
  let step = writing.next();
  while (!step.done) step = writing.next();
  return step.value;
}

/** A grade that follows a look file, when one is given, as a function from colour to colour. */
function lookOf(grade, lut) {
  const table = typeof lut === 'string' ? parseCube(lut) : lut;
  const graded = gradeFunction(grade);
  return table ? (rgb) => graded(cubeColor(table, rgb)) : graded;
}

/** A grade, after a look file when one is given (a parsed one or its text), as a look file. */
export const gradeToCube = (grade, { lut, ...opts } = {}) => colourToCube(lookOf(grade, lut), opts);

export const gradeToCubeGently = (grade, { lut, ...opts } = {}) =>
  gently(cubeText(lookOf(grade, lut), opts));
