// Component definitions for tests: each shows other abilities of a component.

const base = (name, more) => ({
  contract: 1,
  name,
  frame: { width: 1920, height: 1080 },
  size: { w: 900, h: 200 },
  length: 3,
  timing: { in: 1, out: 0.5 },
  ...more,
});

/** A text pill that comes in letter by letter, with a line that can be switched off. */
export const pill = () => ({
  json: base('Title pill', {
    place: { x: 0.5, y: 0.8 },
    controls: [
      { id: 'title', type: 'text', label: 'Title', part: 'title', max: 40, default: 'Hello there' },
      { id: 'fill', type: 'color', label: 'Colour', var: '--fill', default: '#f60' },
      {
        id: 'size',
        type: 'number',
        label: 'Size',
        var: '--size',
        unit: 'px',
        min: 20,
        max: 140,
        default: 90,
      },
      { id: 'line', type: 'toggle', label: 'Line', part: 'line', default: true },
    ],
  }),
  html: '<div class="pill"><span class="t" data-part="title">Hello</span><i class="line" data-part="line"></i></div>',
  css: `.pill { width: 100%; height: 100%; border-radius: 100px; background: var(--fill); display: flex;
    align-items: center; justify-content: center; position: relative }
.t { color: #fff; font: 700 calc(var(--size) * 1px)/1.1 "OVR Sans", sans-serif }
.line { position: absolute; left: 15%; right: 15%; bottom: 30px; height: 6px; background: #fff }`,
  motion: {
    // prettier-ignore
    steps: [
      { part: 'root', phase: 'in', dur: 0.3, ease: 'back.out(1.7)', from: { scale: 0.6, opacity: 0 }, to: { scale: 1, opacity: 1 } },
      { part: 'title', phase: 'in', at: 0.2, dur: 0.3, split: 'letter', stagger: 0.04, from: { y: 60, opacity: 0 }, ease: 'power3.out' },
      { part: 'line', phase: 'hold', stretch: true, ease: 'none', from: { scaleX: 0 }, to: { scaleX: 1 } },
      { part: 'root', phase: 'out', dur: 0.5, to: { opacity: 0, y: -40 } },
    ],
  },
});

/** Two lines of words with coloured copies behind them, blurred in; steps that run into each other. */
export const layered = () => ({
  json: base('Layers', {
    size: { w: 1000, h: 400 },
    controls: [
      {
        id: 'words',
        type: 'text',
        label: 'Words',
        part: 'words',
        lines: 2,
        max: 60,
        default: 'Two short\nlines of words',
      },
      { id: 'cue', type: 'time', label: 'Jump at', phase: 'hold', default: 0.2 },
      {
        id: 'mood',
        type: 'choice',
        label: 'Mood',
        default: 'warm',
        options: [
          { value: 'warm', label: 'Warm' },
          { value: 'cold', label: 'Cold' },
        ],
      },
    ],
  }),
  html: '<div class="box"><p class="words" data-part="words"></p></div>',
  css: `.box { width: 100%; height: 100%; display: grid; place-items: center; background: #402030 }
.box.is-cold { background: #203050 }
.words { margin: 0; font: 700 96px/1.2 "OVR Sans"; color: #fff; text-align: center }
.back { color: #ff3366 }`,
  motion: {
    steps: [
      {
        part: 'words',
        phase: 'in',
        dur: 0.6,
        split: 'word',
        layers: ['back', 'front'],
        stagger: 0.1,
        staggerFrom: 'center',
        from: { filter: 'blur(20px)', opacity: 0 },
      },
      {
        part: 'words',
        phase: 'hold',
        at: { control: 'cue' },
        dur: 0.8,
        split: 'word',
        layer: 'back',
        to: { x: { random: [10, 30], unit: 'px' }, y: { ramp: [-20, 20] } },
      },
      { part: 'root', phase: 'hold', at: 0.3, dur: 1, to: { rotation: 6 } },
      { part: 'root', phase: 'hold', at: 0.6, dur: 0.5, to: { rotation: '-=10', scale: 0.9 } },
    ],
  },
});

/** SVG with ids of its own: every drawn copy needs its own names. */
export const badge = () => ({
  json: base('Badge', {
    size: { w: 400, h: 400 },
    timing: { in: 0.5 },
    controls: [{ id: 'tint', type: 'color', label: 'Tint', var: '--tint', default: '#33CC99' }],
  }),
  html: `<svg viewBox="0 0 100 100" width="400" height="400">
  <defs><linearGradient id="shine"><stop offset="0" stop-color="var(--tint)"/><stop offset="1" stop-color="#fff"/></linearGradient>
  <path id="star" d="M50 5l13 30 32 3-24 21 7 32-28-17-28 17 7-32L5 38l32-3z"/></defs>
  <circle cx="50" cy="50" r="48" fill="url(#shine)"/><use href="#star" class="star" data-part="star" transform="translate(15 15) scale(.7)"/></svg>`,
  css: '.star { fill: #222 } #shine stop { stop-opacity: 0.9 }',
  motion: {
    steps: [
      { part: 'star', phase: 'in', dur: 0.5, from: { fill: '#ffffff', opacity: 0 } },
      { part: 'root', phase: 'hold', stretch: true, to: { rotation: 40 }, ease: 'hold' },
    ],
  },
});
