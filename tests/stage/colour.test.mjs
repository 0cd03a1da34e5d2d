import assert from 'node:assert/strict';
import { test } from 'node:test';
import { gradeColor } from '../../ui/stage/draw/colour-grade.js';
import {
  FILTERS,
  FILTER_GROUPS,
  cleanFilter,
  filterLabel,
  normalizeFilters,
  resolveFilter,
} from '../../ui/stage/filters.js';
import {
  GRADE_FIELDS,
  cleanCurve,
  cleanGrade,
  cleanLut,
  curveValue,
  gradeExtraProblem,
  parsePreparedTag,
  patchGrade,
  preparedTag,
  resolveGrade,
  resolveLut,
  scaleGrade,
} from '../../ui/stage/grade.js';
import {
  VFX,
  VFX_KEY_PROPS,
  blendCss,
  burnSpan,
  cleanBurn,
  cleanVlook,
  cleanVover,
  patchVfx,
  vfxDefaults,
  vfxKeyParam,
  vfxProblem,
  vfxSummary,
} from '../../ui/stage/vfx.js';

const table = (fn, rows) => {
  for (const [why, args, want] of rows)
    test(`${fn.name}: ${why}`, () => assert.deepEqual(fn(...args), want));
};

test('every filter stands in a group and has an id of its own', () => {
  assert.equal(new Set(FILTERS.map((f) => f.id)).size, FILTERS.length);
  for (const f of FILTERS)
    assert.ok(
      FILTER_GROUPS.some((g) => g.id === f.group),
      f.id,
    );
});

table(cleanFilter, [
  ['a strength is held in its range', [{ id: 'warm', strength: 7 }], { id: 'warm', strength: 1 }],
  ['a missing strength is the whole filter', [{ id: 'warm' }], { id: 'warm', strength: 1 }],
  ['"none" keeps only its id', [{ id: 'none', strength: 0.5 }], { id: 'none' }],
  [
    'a filter of a later version stays',
    [{ id: 'new', strength: 0.5 }],
    { id: 'new', strength: 0.5 },
  ],
  ['a text is no filter', ['warm'], null],
]);

test('cleaning a project drops what is no filter and adds nothing', () => {
  const p = { clips: [{ filter: 5 }, {}], overlays: [{ filter: { id: 'warm' } }], look: {} };
  normalizeFilters(p);
  assert.deepEqual(p, {
    clips: [{}, {}],
    overlays: [{ filter: { id: 'warm', strength: 1 } }],
    look: {},
  });
});

const warmProject = { look: { filter: { id: 'warm', strength: 0.5 }, grade: { tint: 0.1 } } };
table(resolveFilter, [
  ['an item follows the project', [warmProject, {}], { id: 'warm', strength: 0.5 }],
  ['"none" of its own hides it', [warmProject, { filter: { id: 'none' } }], null],
  [
    'an unknown one follows it',
    [warmProject, { filter: { id: 'x' } }],
    { id: 'warm', strength: 0.5 },
  ],
  ['an opened sequence too', [{ look: {}, root: warmProject }, {}], { id: 'warm', strength: 0.5 }],
]);

table(filterLabel, [
  ['nothing', [null], 'none'],
  ['own nothing', [{ id: 'none' }], 'none (own)'],
  ['a weaker one', [{ id: 'bw-contrast', strength: 0.5 }], 'bw-contrast "B&W Contrast" 50%'],
]);

table(cleanCurve, [
  [
    'a point at the edge moves onto it',
    [
      [
        [0.005, 0.1],
        [1, 1],
      ],
    ],
    [
      [0, 0.1],
      [1, 1],
    ],
  ],
  [
    'missing ends are added',
    [[{ x: 0.5, y: 0.7 }]],
    [
      [0, 0],
      [0.5, 0.7],
      [1, 1],
    ],
  ],
  [
    'a straight line is none',
    [
      [
        [0, 0],
        [0.4, 0.4],
        [1, 1],
      ],
    ],
    null,
  ],
  [
    'of twelve points the first nine and the last stay',
    [Array.from({ length: 12 }, (_, i) => [i / 11, i % 2])],
    [...Array.from({ length: 9 }, (_, i) => [Math.round((i / 11) * 1e4) / 1e4, i % 2]), [1, 1]],
  ],
]);

test('a curve never swings beyond its points', () => {
  const points = [
    [0, 0],
    [0.3, 0.8],
    [0.5, 0.8],
    [1, 1],
  ];
  assert.ok(Math.abs(curveValue(points, 0.4) - 0.8) < 1e-9);
  for (let x = 0; x < 1; x += 0.01)
    assert.ok(curveValue(points, x + 0.01) > curveValue(points, x) - 1e-9);
});

table(cleanGrade, [
  [
    'only what changes something stays',
    [
      {
        exposure: 2,
        tint: 0,
        shadowsTint: { color: 'FF0000', amount: 0.5 },
        junk: 1,
        hsl: { red: { h: 0 } },
      },
    ],
    { exposure: 1, shadowsTint: { color: '#ff0000', amount: 0.5 } },
  ],
  ['a colour that is none', [{ midtonesTint: { color: '"><img>', amount: 1 } }], {}],
  ['an empty grade is one', [{}], {}],
  ['a list is none', [[]], null],
]);

table(resolveGrade, [
  ['an item follows the project', [warmProject, {}], { tint: 0.1 }],
  ['an empty grade of its own hides it', [warmProject, { grade: {} }], null],
]);

table(patchGrade, [
  ['null takes a setting away', [{ exposure: 0.5, tint: 0.2 }, { tint: null }], { exposure: 0.5 }],
  [
    'tints, families and curves merge',
    [
      { shadowsTint: { color: '#112233', amount: 0.5 }, hsl: { red: { h: 0.5, s: 0.1 } } },
      { shadowsTint: { amount: 0.2 }, hsl: { red: { h: null }, blue: { l: -1 } } },
    ],
    { shadowsTint: { color: '#112233', amount: 0.2 }, hsl: { red: { s: 0.1 }, blue: { l: -1 } } },
  ],
  [
    'an amount alone keeps size and feather',
    [{ vignette: { amount: 0.5, size: 0.1, feather: 0.9 } }, { vignette: { amount: -1 } }],
    { vignette: { amount: -1, size: 0.1, feather: 0.9 } },
  ],
]);

for (const [patch, sentence] of [
  [{ constructor: 1 }, 'A grade has no setting "constructor".'],
  [{ glow: null }, 'A grade has no setting "glow".'],
  [{ hsl: 4 }, 'Grade hsl must be an object of colour families.'],
  [{ hsl: { pink: {} } }, 'Grade hsl has no colour "pink".'],
  [{ curves: { x: [] } }, 'Grade curves has no channel "x".'],
  [{ exposure: 'lots' }, 'Grade exposure must be a number from -1 to 1.'],
])
  test(`patchGrade refuses: ${sentence}`, () =>
    assert.throws(() => patchGrade({}, patch), { message: sentence }));

table(gradeExtraProblem, [
  [
    'a good curve',
    [
      'curves',
      {
        all: [
          [0, 0],
          [1, 0.9],
        ],
      },
    ],
    null,
  ],
  [
    'x that stands still',
    [
      'curves',
      {
        r: [
          [0, 0],
          [0, 1],
        ],
      },
    ],
    'Grade curve r: x must rise from point to point.',
  ],
  ['too far', ['vignette', { amount: -2 }], 'Grade vignette amount must be a number from -1 to 1.'],
  [
    'a bad member',
    ['hsl', { red: { x: 1 } }],
    'Grade hsl red must be {h, s, l}, each a number from -1 to 1.',
  ],
]);

test('half of a grade is half of everything', () => {
  const g = {
    exposure: 0.5,
    hsl: { red: { s: 1 } },
    curves: {
      all: [
        [0, 0],
        [0.5, 0.9],
        [1, 1],
      ],
    },
  };
  assert.deepEqual(scaleGrade(g, 0.5), {
    exposure: 0.25,
    hsl: { red: { s: 0.5 } },
    curves: {
      all: [
        [0, 0],
        [0.5, 0.7],
        [1, 1],
      ],
    },
  });
});

table(cleanLut, [
  ['strength in steps of 0.1', [{ id: 'a1', strength: 0.34 }], { id: 'a1', strength: 0.3 }],
  ['an id that would leave the folder', [{ id: '../x' }], null],
]);

test('a look file that the project does not list is not drawn', () => {
  const p = { luts: [{ id: 'a' }], look: { lut: { id: 'b' } } };
  assert.equal(resolveLut(p, {}), null);
  assert.deepEqual(resolveLut(p, { lut: { id: 'a' } }), { id: 'a', strength: 1 });
});

table(preparedTag, [
  ['noise only', ['light'], 'light'],
  ['both', ['medium', 'abc', 0.7], 'medium.lut-abc-70'],
  ['halves go up', ['', 'abc', 0.35], 'lut-abc-40'],
  ['next to nothing is nothing', ['off', 'abc', 0.04], null],
  ['capitals are no id', ['light', 'aBc', 1], 'light'],
]);
table(parsePreparedTag, [
  ['both', ['medium.lut-abc-70'], { denoise: 'medium', lut: { id: 'abc', percent: 70 } }],
  ['noise only', ['strong'], { denoise: 'strong', lut: null }],
  ...[
    '',
    'light.',
    'light.light',
    'lut-a-070',
    'lut-a-7.5',
    'lut--70',
    'lut-a-70.light',
    'light.lut-a-70.x',
  ].map((tag) => [`refuses "${tag}"`, [tag], null]),
]);

test('looks and overlays: standard settings are clean, and 22 settings can move', () => {
  for (const def of VFX) {
    const spec = vfxDefaults(def.id);
    assert.deepEqual(cleanVlook(spec) || cleanVover(spec), spec);
    for (const p of def.params) assert.ok(p.label && p.hint, `${def.id}.${p.key}`);
  }
  assert.equal(VFX_KEY_PROPS.length, 22);
  assert.deepEqual(vfxKeyParam({ id: 'crt' }, 'vlook.crush'), { min: 0, max: 0.5 });
  assert.equal(vfxKeyParam({ id: 'crt' }, 'vlook.rate'), null);
  assert.equal(vfxKeyParam({ id: 'dust' }, 'vlook.size'), null);
});

test('colours are written one way, and a text that is none never comes through', () => {
  assert.equal(cleanVlook({ id: 'duotone', shadows: '#abc' }).shadows, '#AABBCC');
  assert.equal(cleanVlook({ id: 'duotone', shadows: 'blue;}' }).shadows, '#1B1464');
  assert.equal(cleanVlook({ id: 'dust' }), null);
});

test('dark dust is drawn with a blend in which dark can be seen', () => {
  const dark = patchVfx(vfxDefaults('dust'), { color: 'dark' });
  assert.equal(blendCss(dark.blend), 'multiply');
  assert.equal(patchVfx(dark, { color: 'light' }).blend, 'screen');
  assert.equal(patchVfx({ ...dark, blend: 'normal' }, { color: 'light' }).blend, 'normal');
  assert.equal(patchVfx(vfxDefaults('dust'), { color: 'dark', blend: 'overlay' }).blend, 'overlay');
});

table(blendCss, [
  ['add', ['add'], 'plus-lighter'],
  ['normal', ['normal'], 'normal'],
  ['unknown', ['constructor'], 'screen'],
]);

table(vfxSummary, [
  ['halftone', [{ id: 'halftone' }], 'Halftone · dots 9 px · boil 10/s'],
  ['duotone', [{ id: 'duotone', useMid: true }], 'Duotone · #1B1464 to #FFB86B via #E8505B'],
  ['light leak', [{ id: 'light-leak' }], 'Light leak · brightest at 35%'],
]);

table(vfxProblem, [
  ['nothing', [undefined, 'looks'], ''],
  ['an overlay as a look', [{ id: 'dust' }, 'looks'], 'must be one of halftone, crt, duotone'],
]);

test('a film burn fits between short clips', () => {
  const burn = cleanBurn({ duration: 9, dir: 'sideways', cut: 0.5 });
  assert.deepEqual(burn, {
    type: 'film-burn',
    duration: 3,
    dir: 'right',
    palette: 'warm',
    cut: 0.5,
    texture: 0.6,
    fps: 12,
  });
  assert.deepEqual(burnSpan(burn, 1, 9), { pre: 0.5, post: 1.5 });
});

// Player and film both draw what these numbers say.
for (const { key, min, max, step } of GRADE_FIELDS)
  test(`${key}: white, grey and black change a little with each step, beside any contrast`, () => {
    const other = key === 'contrast' ? 'exposure' : 'contrast';
    for (const beside of [-0.5, 0, 0.3, 1])
      for (const light of [1, 0.5, 0]) {
        let last = null;
        for (let i = 0; i <= Math.round((max - min) / step); i++) {
          const grade = { [key]: Math.round(100 * (min + i * step)) / 100, [other]: beside };
          const colour = gradeColor(grade, [light, light, light]);
          const told = `${JSON.stringify(grade)} makes ${light} ${colour}`;
          if (light === 1) assert.ok(Math.min(...colour) > 0.8, told);
          if (light === 0) assert.ok(Math.max(...colour) === 0, told);
          for (const [c, v] of colour.entries())
            assert.ok(Math.abs(v - (last ?? colour)[c]) < 0.02, `${told}, but ${last} before it`);
          last = colour;
        }
      }
  });

test('a tint colours the part of the picture that it is named after', () => {
  const kinds = ['shadowsTint', 'midtonesTint', 'highlightsTint'];
  for (const [i, key] of kinds.entries()) {
    const redness = [0.1, 0.5, 0.9].map((light) => {
      const [r, , b] = gradeColor({ [key]: { color: '#FF0000', amount: 1 } }, [
        light,
        light,
        light,
      ]);
      return r - b;
    });
    assert.equal(redness.indexOf(Math.max(...redness)), i, `${key}: ${redness}`);
  }
});
