// The seven pieces with solids: their settings and their looks. ../solids/ draws them.
import { COUNT_EASES } from '../counters/count.js';
import { CALLOUT_KINDS } from '../solids/pointers.js';
import { BARS_MAX, STEPS_MAX } from '../solids/words.js';
import {
  AMOUNT,
  choice,
  colour,
  delay,
  font,
  number,
  piece,
  pixels,
  seconds,
  separator,
  text,
  toggle,
} from './settings.js';

export const ISO_GROUP = 'Vodivuvoz 3O';

const SHAPES = [
  ['cube', 'Cube'],
  ['slab', 'Slab'],
  ['cylinder', 'Cylinder'],
  ['pyramid', 'Pyramid'],
  ['wedge', 'Wedge'],
];
const ENTRANCES = [
  ['drop', 'Drop and settle'],
  ['grow', 'Grow from the floor'],
  ['fade', 'Fade in'],
];
const DECIMALS = [
  ['auto', 'As typed'],
  ['0', '0'],
  ['1', '1'],
  ['2', '2'],
];

const DEG = { unit: 'deg' };
const shape = (id, label, usual, n = SHAPES.length) => choice(id, label, usual, SHAPES.slice(0, n));
const entrance = (usual = 'drop') => choice('entrance', 'Comes in by', usual, ENTRANCES);
const decimals = () => choice('decimals', 'Decimals', 'auto', DECIMALS);
const amount = (id, label, usual) => number(id, label, usual, AMOUNT);
const side = (id, label) => number(id, label, 1, [0.1, 10, 0.05]);
const unitText = (id, label, usual) => text(id, label, usual, 8);

const camera = (turn, view = 'iso') => [
  choice('camera', 'Camera', view, [
    ['iso', 'Isometric'],
    ['frontleft', 'Front-left'],
    ['topdown', 'Top-down-ish'],
    ['low', 'Low'],
    ['own', 'Own angle'],
  ]),
  number('yaw', 'Own angle: turn', 45, [-180, 180, 1], DEG),
  number('pitch', 'Own angle: height', 35, [0, 89, 1], DEG),
  number('zoom', 'Zoom', 1, [0.2, 5, 0.05]),
  number('turn', 'Turn while it plays', turn, [-360, 360, 1], DEG),
  number('tilt', 'Tilt while it plays', 0, [-80, 80, 1], DEG),
  number('zoomEnd', 'Zoom at the end', 1, [0.2, 5, 0.05]),
  choice('orbitEase', 'Camera easing', 'sine-in-out', [
    ['sine-in-out', 'Smooth'],
    ['cubic-in-out', 'Strong start and finish'],
    ['cubic-out', 'Fast, then slow'],
    ['cubic-in', 'Slow, then fast'],
    ['linear', 'Even'],
  ]),
  choice('lens', 'Lens', 'flat', [
    ['flat', 'Flat (isometric)'],
    ['depth', 'Depth (perspective)'],
  ]),
];

const look = (floor = 'grid') => [
  choice('style', 'Style', 'flat', [
    ['flat', 'Flat'],
    ['outlined', 'Outlined'],
    ['soft', 'Soft'],
  ]),
  choice('palette', 'Colours', 'blue', [
    ['blue', 'Blue'],
    ['grey', 'Neutral grey'],
    ['amber', 'Amber'],
    ['green', 'Green'],
    ['custom', 'Own colour'],
  ]),
  colour('colour', 'Own colour', '#2F7FEA'),
  choice('light', 'Light from', 'left', [
    ['left', 'Top left'],
    ['right', 'Top right'],
    ['front', 'Front'],
    ['top', 'Above'],
  ]),
  choice('floor', 'Floor', floor, [
    ['none', 'None'],
    ['shadow', 'Shadow only'],
    ['grid', 'Grid and shadow'],
  ]),
];

/** `size` null leaves the text size out. */
const lettering = (size = 44) => [
  font(),
  ...(size ? [pixels('size', 'Text size', size, [14, 140, 1])] : []),
  colour('ink', 'Text colour', '#FFFFFF'),
  colour('dim', 'Small text colour', '#AEB6C4'),
];

/** `stagger` null leaves the delay between parts out. */
const timing = (time, { label = 'Builds for', stagger = null, after = 0.2 } = {}) => [
  delay(after),
  seconds('countTime', label, time, [0.2, 20, 0.1]),
  choice('ease', 'Count easing', 'smooth', COUNT_EASES),
  ...(stagger === null ? [] : [seconds('stagger', 'Delay between parts', stagger, [0, 3, 0.05])]),
  toggle('exit', 'Fade out when it leaves'),
];

const background = () => [
  toggle('backdrop', 'Background'),
  colour('bgc', 'Background colour', '#10141B'),
];

const SHARED = `
.wrap { position: relative; width: 100%; height: 100%; font-weight: 700;
  font-family: var(--font), "OVR Sans", sans-serif }
.fill { position: absolute; inset: 0 }
.back { position: absolute; inset: 0; background: var(--bgc) }
.flag { display: none }
.scene { position: absolute; left: 0; top: 0 }
.text { fill: var(--ink) }
.small { fill: var(--dim); font-weight: 600 }
`;

const scene = (row) =>
  piece({ ...row, group: ISO_GROUP, css: SHARED + (row.css ?? ''), markup: row.markup });

/** A scene as large as the picture, on its own background. */
const wide = ({ kind, settings, ...row }) =>
  scene({
    size: [1920, 1080],
    timing: [0.4, 0.5],
    ...row,
    settings: { ...settings, Background: background() },
    markup: `<div class="back" data-part="backdrop"></div><div class="fill" data-part="ovr-fill-${kind}-scene"></div>`,
  });

export const ISO_BUILTINS = [
  scene({
    key: 'k-isoblock',
    rev: 2,
    name: 'Block',
    size: [900, 900],
    length: 4,
    timing: [0.4, 0.5],
    tip: 'One 3D block with a label and a value; it drops in and settles.',
    description:
      'One 3D block (cube, slab, cylinder, pyramid or wedge) with a label and a value. It drops in and settles.',
    settings: {
      Block: [
        shape('shape', 'Shape', 'cube'),
        side('w', 'Width'),
        side('d', 'Depth'),
        side('h', 'Height'),
        entrance(),
      ],
      Label: [
        text('label', 'Label', 'Storage', 30),
        choice('labelPos', 'Label place', 'top', [
          ['top', 'Above'],
          ['side', 'Beside, with a line'],
        ]),
        toggle('badge', 'Show the value'),
        amount('value', 'Value', 953),
        unitText('unit', 'Unit', 'MB'),
        decimals(),
        separator('comma'),
      ],
      Camera: camera(25),
      Look: look('shadow'),
      Text: lettering(),
      Timing: timing(1.2),
    },
    markup: '<div class="fill" data-part="ovr-live-isoblock-scene"></div>',
    css: `
.text { paint-order: stroke; stroke: rgba(10, 13, 18, 0.45); stroke-width: 8px;
  stroke-linejoin: round }
.pill { fill: rgba(16, 20, 27, 0.82) }
.plain { fill: var(--ink) }
.lead { fill: none; stroke: var(--dim); stroke-width: 3; stroke-linecap: round }
`,
  }),
  wide({
    key: 'k-isostack',
    rev: 2,
    kind: 'isostack',
    name: 'Stack',
    length: 5,
    tip: 'Blocks that land one by one, with a total that counts up.',
    description:
      'Blocks that land one by one in a stack, a row or a grid, with a total that counts up.',
    settings: {
      Blocks: [
        number('count', 'Number of blocks', 6, [1, 24, 1]),
        choice('layout', 'Layout', 'grid', [
          ['stack', 'Stacked up'],
          ['row', 'In a row'],
          ['grid', 'In a grid'],
        ]),
        shape('shape', 'Shape', 'cube', 3),
        number('gap', 'Gap', 0.15, [0, 2, 0.05]),
        choice('colours', 'Block colours', 'alternate', [
          ['alternate', 'Two colours in turn'],
          ['gradient', 'Gradient'],
          ['same', 'One colour'],
        ]),
        entrance(),
      ],
      Total: [
        toggle('total', 'Show the total'),
        text('totalLabel', 'Total label', 'Total', 30),
        amount('each', 'Value of one block', 1),
        unitText('unit', 'Unit', ''),
        decimals(),
      ],
      Camera: camera(20),
      Look: look(),
      Text: lettering(),
      Timing: timing(2.2, { stagger: 0.18 }),
    },
  }),
  wide({
    key: 'k-isocompare',
    rev: 2,
    kind: 'isocompare',
    name: 'Compare',
    length: 6,
    tip: 'Two solids sized by two numbers, with a ratio callout.',
    description:
      'Two 3D solids side by side, sized in proportion to two numbers, with labels that count up and a ratio callout.',
    settings: {
      First: [
        text('labelA', 'First label', 'Thing A', 30),
        amount('valueA', 'First number', 953),
        unitText('unitA', 'First unit', 'MB'),
        shape('shapeA', 'First shape', 'slab'),
        colour('colourA', 'First colour', '#9AA3B0'),
      ],
      Second: [
        text('labelB', 'Second label', 'Thing B', 30),
        amount('valueB', 'Second number', 1.7),
        unitText('unitB', 'Second unit', 'MB'),
        shape('shapeB', 'Second shape', 'cube'),
      ],
      Sizes: [
        choice('scaleBy', 'Sizes follow the', 'volume', [
          ['volume', 'Volume'],
          ['height', 'Height'],
          ['area', 'Floor area'],
        ]),
        choice('entrance', 'Comes in by', 'mix', [
          ['mix', 'First grows, second drops'],
          ...ENTRANCES,
        ]),
        decimals(),
      ],
      Ratio: [
        toggle('ratio', 'Show the ratio'),
        text('ratioText', 'Ratio wording', '{n}× {word}', 40),
        text('noteText', 'Note when not to scale', 'Not to scale', 30),
      ],
      Camera: camera(18),
      Look: look(),
      Text: lettering(),
      Timing: timing(2.4, { stagger: 0.6 }),
    },
    css: `
.lead { fill: none; stroke: var(--dim); stroke-width: 2.5 }
.lens { fill: var(--bgc) }
.rim { fill: none; stroke: var(--dim); stroke-width: 4 }
`,
  }),
  wide({
    key: 'k-isobars',
    rev: 2,
    kind: 'isobars',
    name: 'Bars 3D',
    length: 5,
    tip: '3D bars that grow from the floor, one picked out.',
    description:
      'Two to eight 3D bars that grow from the floor, with labels, values and one bar picked out.',
    settings: {
      Data: [
        text(
          'data',
          'Bars (one "label, value" per line, or separated by ;)',
          'Jan, 12\nFeb, 19\nMar, 8\nApr, 24',
          400,
          { lines: BARS_MAX },
        ),
        unitText('unit', 'Unit', ''),
        decimals(),
        separator('comma'),
      ],
      Bars: [
        number('highlight', 'Pick out bar number (0 = none)', 4, [0, BARS_MAX, 1]),
        choice('shape', 'Shape', 'box', [
          ['box', 'Box'],
          ['cylinder', 'Cylinder'],
        ]),
        choice('colours', 'Bar colours', 'same', [
          ['same', 'One colour'],
          ['alternate', 'Two colours in turn'],
        ]),
        entrance('grow'),
        toggle('baseline', 'Base line'),
        toggle('values', 'Values on top'),
      ],
      Camera: camera(15, 'frontleft'),
      Look: look(),
      Text: lettering(40),
      Timing: timing(2, { stagger: 0.15 }),
    },
  }),
  wide({
    key: 'k-isoflow',
    rev: 2,
    kind: 'isoflow',
    name: 'Flow',
    length: 6,
    tip: 'Steps as boxes joined by arrows that light up in order.',
    description: 'Two to five steps as 3D boxes joined by arrows; they light up one after another.',
    settings: {
      Steps: [
        text('steps', 'Steps (one per line, or commas)', 'Plan\nBuild\nTest\nShip', 300, {
          lines: STEPS_MAX,
        }),
        choice('layout', 'Layout', 'row', [
          ['row', 'In a row'],
          ['arc', 'On an arc'],
        ]),
      ],
      Camera: camera(10),
      Look: look(),
      Text: lettering(42),
      Timing: timing(3.2, { label: 'All steps light up in' }),
    },
    css: '.digit { fill: var(--ink) }',
  }),
  scene({
    key: 'k-isocallout',
    name: 'Callout',
    size: [700, 1000],
    length: 4,
    timing: [0.8, 0.5],
    tip: 'A 3D arrow or pin with a label card, to point at a spot.',
    description:
      'A 3D arrow or pin that points at a spot, with a label card. Move it so the tip sits on the spot.',
    settings: {
      Card: [
        text('label', 'Label', 'Look here', 40),
        text('note', 'Second line', '', 60),
        colour('cardc', 'Card colour', '#161A22'),
      ],
      Pointer: [
        choice('kind', 'Pointer', 'arrow', CALLOUT_KINDS),
        toggle('spin', 'Turns slowly'),
        toggle('bob', 'Moves up and down'),
        toggle('ring', 'Ring on the spot'),
        entrance(),
      ],
      Camera: camera(0, 'frontleft'),
      Look: look('shadow'),
      Text: lettering(48),
      Timing: timing(0.8, { after: 0 }),
    },
    markup: `<div class="fill" data-part="ovr-live-isocallout-scene"></div><div class="place"><div class="card" id="card" data-part="card"><div class="label" data-part="label"></div><div class="note" data-part="note"></div></div></div>`,
    css: `
.place { position: absolute; left: 30px; right: 30px; top: 30px; height: 340px; display: flex;
  align-items: flex-end; justify-content: center }
.card { max-width: 100%; box-sizing: border-box; padding: 28px 40px; border-radius: 28px;
  background: var(--cardc); border: 2px solid rgba(255, 255, 255, 0.09); text-align: center;
  line-height: 1.15; overflow-wrap: anywhere }
.label { color: var(--ink); font-size: calc(var(--size) * var(--fit, 1) * 1px) }
.note { margin-top: 10px; color: var(--dim); font-weight: 600;
  font-size: calc(var(--size) * var(--fit, 1) * 0.66px) }
.note:empty { display: none }
.spot { fill: currentColor; stroke: none; color: var(--ink) }
.ping { fill: none; stroke-width: 7 }
`,
    steps: [
      {
        part: 'card',
        phase: 'in',
        at: 0.3,
        dur: 0.45,
        ease: 'back.out(1.6)',
        from: { opacity: 0, y: 26, scale: 0.92 },
        to: { opacity: 1, y: 0, scale: 1 },
      },
      { part: 'card', phase: 'out', dur: 0.3, ease: 'power2.in', to: { opacity: 0, y: -14 } },
    ],
  }),
  wide({
    key: 'k-isotitle',
    kind: 'isotitle',
    name: 'Scene title',
    length: 4,
    tip: 'A 3D title on a floor grid, for opening and closing frames.',
    description:
      'A floor grid with a big 3D title that rises up and a subtitle on the floor. For opening and closing frames.',
    settings: {
      Title: [
        text('title', 'Title', 'How big is it?', 40),
        text('subtitle', 'Subtitle', 'A quick size check', 60),
        toggle('block', 'Cube behind the title', false),
      ],
      Camera: camera(-10, 'frontleft'),
      Look: look(),
      Text: lettering(null),
      Timing: timing(1.2, { stagger: 0.35 }),
    },
  }),
];
