// The only one that talks to the page of a composition. That page is a stranger's and can forge every
// answer: what comes back is checked here, and holds known ids, finite numbers and short words only.

const LONGEST = 2000; // ms that a busy page may take to answer
const OPENS = 10_000; // ms after which a file is taken for one that does not open

const SIDES = ['left', 'top', 'right', 'bottom'];
const LOOK = [
  'fontSize',
  'color',
  'fontWeight',
  'fontStyle',
  'textTransform',
  'fontFamily',
  'opacity',
  'letterSpacing',
  'textAlign',
  'lineHeight',
];
const number = (v, other = 0) => (Number.isFinite(v) ? v : other);
const word = (v) => (typeof v === 'string' && /^[\w-]{1,40}$/.test(v) ? v : '');
const text = (v) => (typeof v === 'string' ? v.slice(0, 300) : '');
const list = (v) => (Array.isArray(v) ? v.slice(0, 20_000) : []);
const record = (v) => (v && typeof v === 'object' ? v : null);

const description = (d, known) => ({
  id: d.id,
  inside: known.has(d.inside) ? d.inside : '',
  l: number(d.l),
  t: number(d.t),
  w: Math.max(0, number(d.w)),
  h: Math.max(0, number(d.h)),
  vis: number(d.vis),
  tag: word(d.tag),
  pos: word(d.pos),
  paint: d.paint === true,
  order: number(d.order),
});

/**
 * Talks to the page that `page()` names: {window, origin}, or null while there is none. All answers are
 * promises; those of a page that is gone, silent or unable are empty, never failures.
 *
 * - `collect(ids, tight)`: [{id, l, t, w, h, vis, tag, pos, paint, order, inside}] of the items that the
 *   page has, in its order; `inside` is the id of the nearest of them that holds it, or empty. Boxes are as drawn, in pixels of the picture; `vis` 0 to 1; `paint`: it draws
 *   something of its own. For ids in `tight` that do not, the box is that of their text.
 * - `stack(x, y, ids)`: those of `ids` that lie under a point of the picture, the top-most first.
 * - `info(id)`: {pos, display, tag, l, t, r, b, authored: {left, top, right, bottom}, tx, ty, sheetX,
 *   sheetY, sx, sy} or null. `tx`, `ty`: how far `translate` moves it right now, where a live style
 *   starts from; `sheetX`, `sheetY`: how far style sheets alone do, where an edit starts from when the
 *   file has no `x` and `y`. `sx`, `sy`: the scale of the box that it sits in.
 * - `computed(id)`: the texts of CSS for {fontSize, color, fontWeight, fontStyle, textTransform,
 *   fontFamily, opacity, letterSpacing, textAlign, lineHeight} or null. They belong into `style`, never
 *   into markup.
 * - `size()`: {w, h} of the page, or null.
 * - `fault()`: the first error of its scripts, or an empty text.
 * - `settled()`: resolves when the picture of the latest seek stands there, videos included.
 * - `opened(last)`: resolves when the page is there and opens no video or sound; with `last` it will never open
 *   one again.
 * - `style([{id, css: {translate: '10px 0px'}}])`: shows styles for a moment. Sent at once and never
 *   answered. `restore()` takes all of them back, `keep()` leaves them as they are.
 * - `volume(v)`: 0 is silence.
 */
export function createFrameClient(page) {
  const asked = new Map(); // number to {window, origin, done}
  let last = 0;

  function receive({ source, origin, data }) {
    const ask = asked.get(data?.ovrAnswer);
    if (ask && ask.window === source && ask.origin === origin) ask.done(data.value);
  }
  window.addEventListener('message', receive);

  function send(call, args, ovrAsk = (last += 1)) {
    const to = page();
    if (to) to.window.postMessage({ ovrAsk, call, args }, to.origin);
    return to;
  }

  function ask(call, ...args) {
    const id = (last += 1);
    return new Promise((resolve) => {
      const to = send(call, args, id);
      if (!to) return resolve(null);
      const done = (value) => {
        clearTimeout(timer);
        asked.delete(id);
        resolve(value ?? null);
      };
      const timer = setTimeout(done, LONGEST);
      asked.set(id, { ...to, done });
    });
  }

  return {
    async collect(ids, tight = []) {
      const known = new Set(ids);
      const left = new Set(ids);
      return list(await ask('collect', [...ids], [...tight]))
        .filter((d) => record(d) && left.delete(d.id))
        .map((d) => description(d, known));
    },
    async stack(x, y, ids) {
      const left = new Set(ids);
      return list(await ask('stack', x, y)).filter((id) => left.delete(id));
    },
    async info(id) {
      const found = record(await ask('info', id));
      if (!found) return null;
      const { pos, display, tag, authored } = found;
      const numbers = ['l', 't', 'r', 'b', 'tx', 'ty', 'sheetX', 'sheetY'];
      return {
        pos: word(pos),
        display: word(display),
        tag: word(tag),
        ...Object.fromEntries(numbers.map((name) => [name, number(found[name])])),
        authored: Object.fromEntries(
          SIDES.map((side) => [side, record(authored)?.[side] === true]),
        ),
        sx: number(found.sx, 1),
        sy: number(found.sy, 1),
      };
    },
    async computed(id) {
      const found = record(await ask('computed', id));
      return found && Object.fromEntries(LOOK.map((name) => [name, text(found[name])]));
    },
    async size() {
      const found = record(await ask('size'));
      return found && { w: number(found.w), h: number(found.h) };
    },
    fault: async () => text(await ask('fault')),
    settled: () => ask('settled'),
    opened: (last) =>
      new Promise((resolve) => {
        const end = performance.now() + OPENS;
        let silent = performance.now() + LONGEST;
        const timer = setInterval(look, 50);
        function done() {
          clearInterval(timer);
          resolve();
        }
        async function look() {
          // A page that only begins to load does not hear what it is asked.
          if (!page() || performance.now() > Math.min(silent, end)) return done();
          const opening = await ask('opening', last);
          if (opening) silent = performance.now() + LONGEST;
          return opening === false && done();
        }
        look();
      }),
    style: (changes) => void send('style', [changes]),
    restore: () => void send('restore', []),
    keep: () => void send('keep', []),
    volume: (v) => void send('volume', [v]),
    destroy() {
      window.removeEventListener('message', receive);
      for (const { done } of asked.values()) done(null);
    },
  };
}
