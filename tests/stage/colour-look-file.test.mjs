import assert from 'node:assert/strict';
import { test } from 'node:test';
import { gradeColor } from '../../ui/stage/draw/colour-grade.js';
import { cubeColor, gradeToCube, mixCube, parseCube } from '../../ui/stage/look-file.js';

const ROWS = '1 1 1\n0 1 1\n1 0 1\n0 0 1\n1 1 0\n0 1 0\n1 0 0\n0 0 0';
const INVERT = `LUT_3D_SIZE 2\n${ROWS}\n`;
const hex = (rgb) =>
  `#${rgb
    .map((v) =>
      Math.round(v * 255)
        .toString(16)
        .padStart(2, '0'),
    )
    .join('')}`;
const rgb = (text) => [1, 3, 5].map((i) => parseInt(text.slice(i, i + 2), 16) / 255);

test('an inverting table inverts', () => {
  assert.equal(hex(cubeColor(parseCube(INVERT), rgb('#204060'))), '#dfbf9f');
});

test('a look at half strength lies half-way to the picture itself', () => {
  assert.equal(hex(cubeColor(mixCube(parseCube(INVERT), 0.25), rgb('#204060'))), '#506070');
});

test('marks, comments and any line ends are read', () => {
  const lut = parseCube(
    `\uFEFF# made by hand\r\nTITLE "My look"\r\n\r\n${INVERT.replaceAll('\n', '\r')}`,
  );
  assert.deepEqual([lut.title, lut.size, lut.data.length], ['My look', 2, 24]);
});

for (const [text, sentence] of [
  ['LUT_1D_SIZE 4\n0 0 0\n1 1 1', 'This look file is not a 3D table.'],
  ['TITLE "x"\n0 0 0', 'This look file is not a 3D table.'],
  [
    `LUT_1D_SIZE 4\n${INVERT}`,
    'This look file has a 1D table as well; only plain 3D tables are supported.',
  ],
  ['LUT_3D_SIZE 66', "This look file's table size must be 2 to 65."],
  ['LUT_3D_SIZE 2\n0 0 0', 'This look file should have 8 colours but has 1.'],
  [
    'LUT_3D_SIZE 2\nLUT_IN_VIDEO_RANGE',
    'This look file has a line Ovrel does not understand (line 2).',
  ],
  ['LUT_3D_SIZE 2\n0 0 0x1', 'This look file has a line that is not valid (line 2).'],
  ['LUT_3D_SIZE 2\n0 0 1e999', 'This look file has a line that is not valid (line 2).'],
  [`${INVERT}DOMAIN_MIN 0 0 0`, 'This look file has a setting after its table (line 10).'],
  [`DOMAIN_MIN 1 0 0\n${INVERT}`, "This look file's range (DOMAIN_MIN / DOMAIN_MAX) is not valid."],
  [`TITLE My look\n${INVERT}`, 'This look file has a title that is not valid (line 1).'],
])
  test(`refused: ${sentence}`, () => assert.throws(() => parseCube(text), { message: sentence }));

test('without a grade the table changes nothing', () => {
  const text = gradeToCube(null, { size: 2, title: 'a "b"\nc' });
  assert.equal(text.split('\n')[0], 'TITLE "a bc"');
  assert.match(
    text,
    /1\.0 1\.0 1\.0\n0\.000000 0\.000000 0\.000000\n1\.000000 0\.000000 0\.000000\n/,
  );
  assert.equal(text.endsWith('1.000000 1.000000 1.000000\n'), true);
});

test('a saved grade gives the colours that the stage shows', () => {
  const grade = { exposure: 0.3, hsl: { red: { h: 0.5 } }, vibrance: 0.4 };
  const lut = parseCube(gradeToCube(grade, { size: 17 }));
  const color = [14 / 16, 3 / 16, 5 / 16];
  gradeColor(grade, color).forEach((v, c) =>
    assert.ok(Math.abs(v - cubeColor(lut, color)[c]) < 1e-5),
  );
});

test('grey stays exactly grey through families and vibrance', () => {
  const [r, g, b] = gradeColor(
    { vibrance: 1, hsl: { red: { h: 1, s: 1, l: 1 }, aqua: { s: -1 } } },
    [0.4, 0.4, 0.4],
  );
  assert.ok(r === g && g === b);
});
