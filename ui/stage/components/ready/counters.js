// The seven counters: their settings and their looks. What moves in them is drawn by ../counters/.
import { ICON_CHOICES } from '../counters/icons.js';
import { REEL_MAX, TIME_FORMATS } from '../counters/states.js';
import {
  AMOUNT,
  cardLook,
  choice,
  colours,
  counterTiming,
  delay,
  font,
  number,
  numberFormat,
  piece,
  pixels,
  seconds,
  text,
  toggle,
} from './settings.js';

// The card keeps a margin, in which it can rise and sink without being cut off.
const SHARED = `
.wrap { position: relative; width: 100%; height: 100%; color: var(--ink);
  font-family: var(--font), "OVR Sans", sans-serif; font-weight: 700; line-height: 1.1 }
.plate { position: absolute; inset: 30px; box-sizing: border-box; background: var(--cardc);
  border: 2px solid rgba(255, 255, 255, 0.09); border-radius: calc(var(--radius) * 1px) }
.card { position: absolute; inset: 30px; display: flex; flex-direction: column;
  align-items: center; justify-content: center; gap: 28px }
.flag { display: none }
.row { display: flex; justify-content: center; white-space: pre; line-height: 1.1;
  font-variant-numeric: tabular-nums }
.col { display: block; width: 0.62em; height: 1.1em; overflow: hidden; text-align: center;
  mask-image: linear-gradient(transparent, #000 10%, #000 90%, transparent) }
.strip { display: block; white-space: pre }
.sep { display: block; width: 0.32em; text-align: center; overflow: hidden }
.cap { max-width: 720px; font-size: 26px; font-weight: 600; letter-spacing: 0.14em;
  text-transform: uppercase; color: var(--dim); text-align: center }
.cap:empty { display: none }
.number { white-space: nowrap; font-variant-numeric: tabular-nums; line-height: 1.1 }
`;

const STEPS = [
  {
    part: 'root',
    phase: 'in',
    dur: 0.5,
    ease: 'power3.out',
    from: { opacity: 0, y: 28, scale: 0.96 },
    to: { opacity: 1, y: 0, scale: 1 },
  },
  { part: 'root', phase: 'out', dur: 0.5, ease: 'power2.in', to: { opacity: 0, y: -18 } },
];

const PLATE = '<div class="plate" data-part="plate"></div>';
const slot = (part) => `<div class="slot" data-part="ovr-live-${part}"></div>`;
const cap = (part) => `<div class="cap" data-part="${part}"></div>`;
const counter = (row) =>
  piece({
    group: 'Counters',
    timing: [0.5, 0.6],
    steps: STEPS,
    ...row,
    css: SHARED + row.css,
    markup: `${PLATE}<div class="card">${row.markup}</div>`,
  });

const [, MOST, FINE] = AMOUNT;
/** A value against a full measure. */
const measure = (value, full) => [
  number('value', 'Value', value, [0, MOST, FINE]),
  number('max', full, 100, [FINE, MOST, FINE]),
  number('countFrom', 'Start value', 0, [0, MOST, FINE]),
  text('unit', 'Unit', '%', 8),
];

const BACK = 'Count back when it leaves';

export const COUNTER_PIECES = [
  counter({
    key: 'k-ctimer',
    name: 'Timer',
    size: [860, 440],
    length: 7,
    tip: 'Counts time up or down with rolling digits and a progress bar.',
    description:
      'A clock that counts time up or down, with rolling digits and an optional progress bar.',
    settings: {
      Time: [
        text('from', 'From', '0:00', 10),
        text('to', 'To', '0:05', 10),
        choice('format', 'Time format', 'm-ss', TIME_FORMATS),
        seconds('countTime', 'Runs for', 5, [0.5, 3600, 0.5]),
        delay(0.6),
        toggle('exit', BACK, false),
      ],
      'Bar and captions': [
        toggle('bar', 'Progress bar', true, 'ovr-live-timer-bar'),
        toggle('ends', 'Start and end times'),
        text('capTop', 'Caption above', 'Timer', 24),
        text('capBottom', 'Caption below', '', 24),
      ],
      Look: [...cardLook(), pixels('size', 'Digit size', 150, [60, 230, 1])],
      Colours: colours('ink', 'dim', 'cardc', 'accent', 'accent2', 'track'),
    },
    markup: cap('capTop') + slot('timer-digits') + slot('timer-bar') + cap('capBottom'),
    css: `
.card { gap: 14px }
.cap { font-size: 32px }
.track { position: relative; width: 680px; height: 16px; border-radius: 999px;
  background: var(--track) }
.fill { position: absolute; inset: 0;
  background: linear-gradient(90deg, var(--accent), var(--accent2)) }
.knob { position: absolute; top: 50%; width: 28px; height: 28px; margin: -14px; border-radius: 50%;
  background: var(--ink); box-shadow: 0 2px 8px rgba(0, 0, 0, 0.35) }
.ends { display: flex; justify-content: space-between; margin-top: 16px; font-size: 30px;
  font-weight: 600; color: var(--dim); font-variant-numeric: tabular-nums }
`,
  }),
  counter({
    key: 'k-croll',
    rev: 2,
    name: 'Number roll',
    size: [900, 360],
    length: 4.5,
    tip: 'A number whose digits roll like an odometer.',
    description: 'A number whose digits roll like an odometer and settle one after another.',
    settings: {
      Number: [
        number('value', 'Final number', 12480, AMOUNT),
        number('countFrom', 'Start number', 0, AMOUNT),
        text('prefix', 'Before the number', '$', 6),
        text('suffix', 'After the number', '', 8),
        ...numberFormat('comma'),
      ],
      Rolling: [
        choice('dir', 'Direction', 'up', [
          ['up', 'Up'],
          ['down', 'Down'],
        ]),
        number('turns', 'Extra turns', 1, [0, 6, 1]),
        seconds('stagger', 'Delay between digits', 0.12, [0, 0.6, 0.01]),
      ],
      Timing: counterTiming('Rolls for', 'Roll back when it leaves', { time: 1.8 }),
      Look: [...cardLook(), pixels('size', 'Number size', 150, [60, 260, 1])],
      Colours: colours(
        ['ink', 'Digit colour'],
        ['accent', 'Before and after colour', '#6AA6FF'],
        'cardc',
      ),
    },
    markup: slot('roll-digits'),
    css: '.word { color: var(--accent) }',
  }),
  counter({
    key: 'k-creel',
    rev: 2,
    name: 'Word reel',
    size: [860, 720],
    length: 5,
    tip: 'A list that spins and lands on one entry.',
    description:
      'A list that spins and lands on one entry, with the entries above and below fading out.',
    settings: {
      List: [
        choice('preset', 'List', 'months', [
          ['months', 'Months'],
          ['weekdays', 'Weekdays'],
          ['numbers', 'Numbers 1 to 10'],
          ['custom', 'Your own list'],
        ]),
        text(
          'list',
          'Your own list (one per line, or commas)',
          'Spring, Summer, Autumn, Winter',
          1000,
          { lines: REEL_MAX },
        ),
        number('target', 'Land on entry number', 3, [1, REEL_MAX, 1]),
        number('countFrom', 'Start on entry number', 1, [1, REEL_MAX, 1]),
        number('spins', 'Extra spins', 2, [0, 12, 1]),
        number('fade', 'Fade height', 34, [0, 50, 1], { var: '--fade', unit: '%' }),
      ],
      Timing: counterTiming('Spins for', 'Spin back when it leaves', {
        time: 2.2,
        ease: 'fast',
      }).map((one) => (one.id === 'countTime' ? { ...one, min: 0.3 } : one)),
      Look: [...cardLook(), pixels('size', 'Text size', 84, [40, 110, 1])],
      Colours: colours('ink', ['accent', 'Highlight colour'], 'cardc'),
    },
    markup: `<div class="band"></div>${slot('reel-reel')}`,
    css: `
.band { position: absolute; left: 36px; right: 36px; top: 50%; height: calc(var(--size) * 1.5px);
  margin-top: calc(var(--size) * -0.75px); border-radius: 24px; background: var(--accent) }
.slot { position: absolute; inset: 24px 36px; display: flex; flex-direction: column;
  justify-content: center; overflow: hidden;
  mask-image: linear-gradient(transparent, #000 calc(var(--fade) * 1%),
    #000 calc(100% - var(--fade) * 1%), transparent) }
.rows { position: relative; flex: none }
.entry { position: absolute; left: 0; right: 0; text-align: center; white-space: pre }
`,
  }),
  counter({
    key: 'k-cruler',
    rev: 2,
    name: 'Ruler number',
    size: [900, 440],
    length: 4.5,
    tip: 'A number in a box with a ruler sliding under it.',
    description: 'A number in a box with a ruler sliding under it while the number counts.',
    settings: {
      Number: [
        number('countFrom', 'From', 0, AMOUNT),
        number('value', 'To', 100, AMOUNT),
        text('suffix', 'After the number', '', 8),
        ...numberFormat('none'),
      ],
      Ruler: [
        number('perTick', 'Value of one tick', 1, [FINE, MOST, FINE]),
        number('spacing', 'Space between ticks', 36, [12, 90, 1], { unit: 'px' }),
        number('major', 'Long tick every', 5, [2, 20, 1]),
        toggle('labels', 'Numbers under the long ticks'),
      ],
      Timing: counterTiming('Counts for', BACK, { time: 2.4, ease: 'soft' }),
      Look: [
        toggle('box', 'Box around the number', true, 'plate'),
        pixels('radius', 'Corner radius', 28, [0, 120, 1]),
        font(),
        pixels('size', 'Number size', 130, [60, 220, 1]),
      ],
      Colours: colours(
        ['ink', 'Number and long tick colour'],
        ['dim', 'Tick colour', '#6F7A8E'],
        ['accent', 'Pointer colour'],
        'cardc',
      ),
    },
    markup: slot('ruler-num') + slot('ruler-ruler'),
    css: `
.card { gap: 20px }
.ticks { fill: none; stroke: var(--dim); stroke-width: 3; stroke-linecap: round }
.long { stroke: var(--ink); stroke-width: 4 }
.label { fill: var(--dim); stroke: none; font-size: 28px; font-weight: 600; text-anchor: middle }
.pointer { fill: var(--accent) }
.needle { fill: none; stroke: var(--accent); stroke-width: 6; stroke-linecap: round }
svg { display: block; mask-image: linear-gradient(90deg, transparent, #000 18%, #000 82%, transparent) }
`,
  }),
  counter({
    key: 'k-cpicto',
    name: 'Pictogram',
    size: [960, 640],
    length: 5,
    tip: 'Icons that fill up to a percentage.',
    description:
      'A row of small icons, part of them filled, with a counting percentage and a label.',
    settings: {
      Values: [
        number('value', 'Percent filled', 72, [0, 100, 1], { unit: '%' }),
        number('countFrom', 'Start percent', 0, [0, 100, 1], { unit: '%' }),
        text('label', 'Label', 'Sales', 30),
      ],
      Icons: [
        choice('icon', 'Icon', 'person', ICON_CHOICES),
        number('count', 'Number of icons', 10, [1, 60, 1]),
        number('columns', 'Icons in a row', 10, [1, 20, 1]),
        seconds('stagger', 'Delay between icons', 0.08, [0, 0.3, 0.01]),
      ],
      Timing: counterTiming('Counts for', BACK, { after: 0.8 }),
      Look: [...cardLook(), pixels('size', 'Percent size', 120, [60, 200, 1])],
      Colours: colours(
        'ink',
        ['dim', 'Label colour'],
        ['accent', 'Filled icon colour'],
        ['empty', 'Empty icon colour', '#2A303B'],
        'cardc',
      ),
    },
    markup: slot('picto-num') + cap('label') + slot('picto-icons'),
    css: `
.cap { margin: -12px 0 12px; font-size: 32px }
.icons { position: relative }
.icon { position: absolute }
svg { position: absolute; inset: 0; width: 100%; height: 100% }
.none { fill: var(--empty) }
.full { fill: var(--accent) }
`,
  }),
  counter({
    key: 'k-cbar',
    rev: 2,
    name: 'Bar counter',
    size: [860, 660],
    length: 4.5,
    tip: 'A bar that grows while its number counts.',
    description: 'A bar that grows to a value while its number counts up.',
    settings: {
      Values: [
        ...measure(73, 'Full bar at'),
        text('label', 'Label', 'Views', 30),
        choice('orientation', 'Direction', 'horizontal', [
          ['horizontal', 'Across'],
          ['vertical', 'Up'],
        ]),
        ...numberFormat('none'),
      ],
      Timing: counterTiming('Counts for', BACK),
      Look: [
        ...cardLook(),
        pixels('size', 'Number size', 96, [40, 180, 1]),
        pixels('round', 'Roundness', 22, [0, 60, 1]),
      ],
      Colours: colours('ink', 'dim', 'accent', 'accent2', 'track', 'cardc'),
    },
    markup: `<div class="words">${slot('bar-num')}${cap('label')}</div>${slot('bar-bar')}`,
    css: `
.card { gap: 48px }
.words { text-align: center }
.cap { margin-top: 8px; font-size: 32px }
.unit { font-size: 0.6em; margin-left: 0.1em; color: var(--dim) }
.track { width: 680px; height: 120px; border-radius: calc(var(--round) * 1px);
  background: var(--track) }
.fill { width: 100%; height: 100%;
  background: linear-gradient(90deg, var(--accent), var(--accent2)) }
.is-vertical .card { flex-direction: row-reverse; gap: 64px }
.is-vertical .cap { max-width: 400px }
.is-vertical .track { width: 160px; height: 500px }
.is-vertical .fill { background: linear-gradient(0deg, var(--accent), var(--accent2)) }
`,
  }),
  counter({
    key: 'k-cring',
    rev: 2,
    name: 'Ring gauge',
    size: [620, 620],
    length: 4.5,
    tip: 'An open ring that fills while its number counts.',
    description: 'An open ring that fills to a value while the number in the middle counts.',
    settings: {
      Values: [
        ...measure(78, 'Full ring at'),
        text('caption', 'Caption', 'Complete', 30),
        ...numberFormat('none'),
      ],
      Ring: [
        number('sweep', 'Ring length', 270, [180, 360, 5], { unit: 'deg' }),
        number('thickness', 'Thickness', 34, [8, 70, 1], { unit: 'px' }),
        choice('caps', 'Line ends', 'round', [
          ['round', 'Round'],
          ['flat', 'Flat'],
        ]),
      ],
      Timing: counterTiming('Counts for', BACK, { time: 1.8 }),
      Look: [...cardLook(60, 300), pixels('size', 'Number size', 120, [50, 200, 1])],
      Colours: colours('ink', 'dim', 'accent', 'accent2', 'track', 'cardc'),
    },
    markup: `<div class="ring">${slot('ring-ring')}</div><div class="words">${slot('ring-num')}${cap('caption')}</div>`,
    css: `
.ring { position: absolute; inset: 44px }
svg { display: block; width: 472px; height: 472px }
.words { position: relative; display: flex; flex-direction: column; align-items: center; gap: 6px }
.cap { max-width: 300px; font-size: 30px; letter-spacing: 0.06em }
.unit { font-size: 0.5em; margin-left: 0.06em; color: var(--dim) }
`,
  }),
];
