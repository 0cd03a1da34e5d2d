// The frames that fill the picture: their settings and their looks. ../frames/ draws them.
import {
  choice,
  colours,
  colour,
  counterTiming,
  font,
  number,
  piece,
  seconds,
  text,
  toggle,
} from './settings.js';

const fade = (phase, ease, look) => ({ part: 'root', phase, dur: 0.3, ease, ...look });
const FADES = [
  fade('in', 'power1.out', { from: { opacity: 0 }, to: { opacity: 1 } }),
  fade('out', 'power1.in', { to: { opacity: 0 } }),
];

const FILL = `
.wrap { position: relative; width: 100%; height: 100%; font-weight: 700;
  font-family: var(--font, "OVR Sans"), "OVR Sans", sans-serif }
.fill { position: absolute; inset: 0 }
.flag { display: none }
.line { fill: none; stroke: var(--ink) }
`;

const frame = (row) =>
  piece({
    group: 'Frames',
    size: [1920, 1080],
    length: 5,
    timing: [0.3, 0.3],
    ...row,
    css: FILL + (row.css ?? ''),
    markup: `<div class="fill" data-part="ovr-fill-${row.kind}-frame"></div>`,
  });

const PX = { unit: 'px' };

export const FRAME_PIECES = [
  frame({
    key: 'k-fcamera',
    kind: 'camera',
    name: 'Camera frame',
    steps: FADES,
    tip: 'A camera screen with REC, battery, focus grid and scale.',
    description:
      'A camera screen: corner brackets, a blinking REC dot, a battery, a focus grid and a scale. It fills the picture.',
    settings: {
      Show: [
        toggle('brackets', 'Corner brackets'),
        toggle('rec', 'REC dot and text'),
        toggle('timecode', 'Running time'),
        toggle('battery', 'Battery'),
        toggle('grid', 'Focus grid'),
        toggle('centre', 'Centre mark'),
        toggle('scale', 'Scale at the bottom'),
        toggle('jitter', 'Small shake'),
      ],
      REC: [
        text('recText', 'REC text', 'REC', 12),
        number('blink', 'Blinks a second', 1, [0.25, 4, 0.25]),
      ],
      Battery: [number('level', 'Battery level', 80, [0, 100, 1], { unit: '%' })],
      Frame: [
        number('inset', 'Distance from the edge', 64, [0, 300, 1], PX),
        number('length', 'Bracket length', 120, [20, 400, 1], PX),
        number('weight', 'Line thickness', 4, [1, 14, 0.5], PX),
        number('jit', 'Shake size', 2, [0, 12, 0.5], PX),
      ],
      Look: [font()],
      Colours: [
        ...colours(['ink', 'Line and text colour']),
        colour('recc', 'REC dot colour', '#FF4D4D'),
      ],
    },
    css: `
.solid { fill: var(--ink) }
.dot { fill: var(--recc) }
.rec, .time { fill: var(--ink); font-size: 36px; font-variant-numeric: tabular-nums }
.time { text-anchor: middle }
`,
  }),
  frame({
    key: 'k-fcorner',
    kind: 'corner',
    name: 'Corner frame',
    tip: 'Corner brackets that draw on.',
    description:
      'Four corner brackets that draw on, with an optional centre cross and a small shake. It fills the picture.',
    settings: {
      Frame: [
        number('inset', 'Distance from the edge', 60, [0, 300, 1], PX),
        number('length', 'Bracket length', 140, [20, 500, 1], PX),
        number('weight', 'Line thickness', 5, [1, 14, 0.5], PX),
        choice('corner', 'Line ends', 'square', [
          ['square', 'Square'],
          ['round', 'Round'],
        ]),
      ],
      'Centre cross': [
        toggle('cross', 'Centre cross'),
        number('crossSize', 'Cross size', 30, [4, 200, 1], PX),
      ],
      Shake: [
        toggle('jitter', 'Small shake', false),
        number('jit', 'Shake size', 2, [0, 12, 0.5], PX),
      ],
      Timing: counterTiming('Draws on for', 'Draw off when it leaves', {
        time: 0.7,
        after: 0.2,
      }).map((one) =>
        one.id === 'countTime' ? seconds(one.id, one.label, 0.7, [0.1, 5, 0.05]) : one,
      ),
      Colours: colours(['ink', 'Line colour']),
    },
  }),
];
