import assert from 'node:assert/strict';
import { execFileSync } from 'node:child_process';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { insertFreeze, normalizeProject, unNest } from '../../ui/stage/model.js';
import { MIXED_TIMES, mixedTexts } from '../support/mixed-project.mjs';
import { pixels, ssim, stageBrowser } from '../support/stage-pages.mjs';

let stage;
before(async () => {
  stage = await stageBrowser();
});
after(() => stage.close());

const words = 'the most important thing is to be consistent'.split(' ').map((text, i) => ({
  id: `w${i}`,
  free: true,
  text,
  start: 0.2 + 0.35 * i,
  end: 0.55 + 0.35 * i,
}));

const texts = {
  canvas: { width: 640, height: 360, fps: 30 },
  captions: { words, style: 'box' },
  titles: [
    {
      id: 't1',
      text: 'Hello there\nworld',
      style: 'hook',
      track: 'T1',
      start: 0,
      duration: 3,
      y: 0.25,
      underline: true,
      fx: { glow: { color: '#FF8800' } },
      motion: { in: { id: 'letters-rise', dur: 1 }, loop: { id: 'vibrate' } },
      keys: {
        rotation: [
          { t: 0, v: -10 },
          { t: 3, v: 10 },
        ],
      },
    },
  ],
  shapes: [
    {
      id: 's1',
      kind: 'rounded',
      track: 'V2',
      start: 0.3,
      duration: 2.2,
      fill: '#3355FF',
      rotation: 20,
      w: 0.3,
      h: 0.4,
      motion: { in: { id: 'slide', dur: 1 } },
      mask: { shape: 'ellipse', feather: 0.1 },
      keys: {
        'mask.w': [
          { t: 0, v: 0.4 },
          { t: 2, v: 1 },
        ],
      },
    },
  ],
};

test('a moment looks the same however the page got there', async () => {
  const wandering = await stage.open(texts);
  const [first, other, , again] = [
    await wandering.at(2),
    await wandering.at(0.5),
    await wandering.at(0),
    await wandering.at(2),
  ];
  assert.deepEqual(wandering.page.errors, []);
  assert.ok(first.equals(again));
  assert.ok(!first.equals(other));
  const fresh = await stage.open(texts);
  assert.ok(first.equals(await fresh.at(2)));
});

test('the preview shows what the film will show', async () => {
  const project = { ...mixedTexts(), shapes: [...mixedTexts().shapes, ...texts.shapes] };
  const [film, preview] = [await stage.open(project), await stage.open(project, 'preview')];
  for (const t of MIXED_TIMES) {
    await preview.at(t);
    await preview.page.waitForTimeout(60); // masks wait for their pictures
    assert.ok(ssim(await film.at(t), await preview.at(t)) >= 0.95, `at ${t} s`);
  }
});

test('words and letters that are boxes of their own are read in order', async () => {
  const mixed = 'עולם iPhone 15 ו123';
  const title = (id, text, y) => ({
    id,
    text,
    y,
    track: 'T1',
    start: 0,
    duration: 2,
    size: 0.5,
    motion: { in: { id: 'letters-rise' } },
  });
  const { page, at } = await stage.open({
    canvas: { width: 640, height: 360, fps: 30 },
    titles: [
      title('t1', mixed, 0.2),
      title('t2', 'abc שלום 12', 0.5),
      title('t3', 'ב-iPhone 15 או "New York".', 0.8),
    ],
    captions: {
      words: 'עולם iPhone 15'
        .split(' ')
        .map((text, i) => ({ id: `w${i}`, free: true, text, start: 0, end: 2 })),
    },
  });
  await at(1.5);
  /** What stands in the elements of `selector`, from left to right. */
  const seen = (selector) =>
    page.$$eval(selector, (all) =>
      all
        .map((el) => [el.getBoundingClientRect().left, el.textContent])
        .sort(([a], [b]) => a - b)
        .map(([, text]) => text)
        .join('|'),
    );
  assert.equal(await seen('[data-title="t1"] .ovr-tw'), 'ו123|iPhone|15|עולם');
  assert.equal(
    await seen('[data-title="t1"] .ovr-mu'),
    [...'123ו', ...'iPhone15', ...'םלוע'].join('|'),
  );
  assert.equal(await seen('[data-title="t2"] .ovr-mu'), [...'abc', ...'12', ...'םולש'].join('|'));
  assert.equal(await seen('[data-title="t3"] .ovr-tw'), '".|New|York|"|או|iPhone|15|ב-');
  const boxes = await page.$$eval('[data-title="t3"] .ovr-tw', (all) =>
    all.map((el) => el.getBoundingClientRect()).sort((a, b) => a.left - b.left),
  );
  assert.deepEqual(
    boxes.slice(1).map(({ left }, i) => left > boxes[i].right + 1),
    [false, true, false, true, true, true, false],
    'spaces stay, and no others come',
  );
  assert.equal(await seen('.ovr-w'), 'iPhone|15|עולם');
});

test('texts whose words and letters are boxes look like plain text', async () => {
  const texts = [
    'אייפון (iPhone) 15 היום',
    'מבצע: -20% על iPhone 15!',
    'ה-iPhone (15) ו-50₪',
    'Say (שלום) 5 times, 50% off',
    'We say "שלום עולם, טוב" 5 times',
    'خصم 50% اليوم و10-20 غدا',
    'رقم #1 في USB 3.0 $5',
  ];
  for (const id of ['none', 'words-rise', 'letters-rise']) {
    const titles = texts.map((text, i) => {
      const look = { style: 'plain', size: 0.5, y: 0.1 + 0.12 * i, motion: { in: { id } } };
      return { id: `t${i}`, text, track: `T${i}`, start: 0, duration: 3, ...look };
    });
    const { page, at } = await stage.open({ canvas: { width: 960, height: 540, fps: 30 }, titles });
    await at(2.5);
    const seen = await page.$$eval('[data-title]', (all) => {
      /** The letters and signs in an element, from left to right. */
      const order = (el) => {
        const found = [];
        const walk = document.createTreeWalker(el, NodeFilter.SHOW_TEXT);
        while (walk.nextNode())
          for (const { index, 0: sign } of walk.currentNode.data.matchAll(/\S/g)) {
            const range = document.createRange();
            range.setStart(walk.currentNode, index);
            range.setEnd(walk.currentNode, index + 1);
            const { left, right } = range.getBoundingClientRect();
            found.push([left + right, sign]);
          }
        return found.sort(([a], [b]) => a - b).map(([, sign]) => sign);
      };
      return all.map((el) => {
        const plain = document.createElement('p');
        plain.dir = 'auto';
        plain.textContent = el.textContent;
        document.body.append(plain);
        const both = [order(el), order(plain)];
        plain.remove();
        return both.map((signs) => signs.join(''));
      });
    });
    assert.equal(seen.length, texts.length);
    for (const [own, plain] of seen) assert.equal(own, plain, id);
  }
});

test('a word that is read in two directions stands in order, and moves and lights up as one', async () => {
  const text = 'ב-iPhone 15';
  const motion = { in: { id: 'words-rise', dur: 1 } };
  const { page, at } = await stage.open({
    canvas: { width: 640, height: 360, fps: 30 },
    titles: [{ id: 't', text, track: 'T1', start: 0, duration: 3, size: 0.5, motion }],
    captions: {
      style: 'karaoke',
      words: text
        .split(' ')
        .map((word, i) => ({ id: `w${i}`, free: true, text: word, start: i, end: i + 1, nb: !!i })),
    },
  });
  const looks = (selector, name) =>
    page.$$eval(
      selector,
      (all, css) =>
        all
          .map((el) => [el.getBoundingClientRect().left, el.textContent, getComputedStyle(el)[css]])
          .sort(([a], [b]) => a - b)
          .map(([, word, look]) => [word, look]),
      name,
    );
  for (const [selector, css, t] of [
    ['.ovr-tw', 'opacity', 0.35],
    ['.ovr-wi', 'color', 0.5],
  ]) {
    await at(t);
    const [iPhone, number, by] = await looks(selector, css);
    assert.deepEqual([iPhone[0], number[0], by[0]], ['iPhone', '15', 'ב-']);
    assert.equal(iPhone[1], by[1]);
    assert.notEqual(iPhone[1], number[1], `${css} of the next word`);
  }
});

test('a caption style is drawn in the font that it names', async () => {
  const { page } = await stage.open(texts);
  const drawn = await page.evaluate(async () => {
    const { CAPTION_STYLES } = await import('./lib/stage/model/captions-styles.js');
    const { captionSample } = await import('./lib/stage/draw/caption-sample.js');
    const style = CAPTION_STYLES.find(({ id }) => id === 'tall');
    return ['Oswald', 'Archivo Black', 'Playfair Display'].map((font) => {
      const card = captionSample(Object.assign(style, { font }).id);
      document.body.append(card);
      const { fontFamily, fontWeight } = getComputedStyle(card.querySelector('.ovr-wi'));
      card.remove();
      return `${fontWeight} ${fontFamily}`;
    });
  });
  assert.deepEqual(drawn, [
    '700 Oswald, sans-serif',
    '400 "Archivo Black", sans-serif',
    '700 "Playfair Display", serif',
  ]);
});

test('a word that is wider than the frame gets smaller until it fits, with its strip', async () => {
  const long = 'Donaudampfschifffahrtsgesellschaft';
  const { page, at } = await stage.open({
    canvas: { width: 360, height: 640, fps: 30 },
    titles: ['hook', 'banner', 'lower-third', 'label'].map((style, i) => ({
      id: style,
      text: `Die ${long}`,
      style,
      track: 'T1',
      start: 0,
      duration: 2,
      y: 0.2 + 0.2 * i,
      size: 2,
    })),
  });
  await at(1);
  const outside = await page.$$eval('.ovr-ti, .ovr-tlb, .ovr-tw', (all) =>
    all
      .map((el) => [el.className, el.getBoundingClientRect()])
      .filter(([, box]) => box.left < 0 || box.right > 360)
      .map(([name]) => name),
  );
  assert.deepEqual(outside, []);
});

test('a mask on a text hides the part of its words that lies outside', async () => {
  const half = { shape: 'rect', x: 0.25, y: 0.5, w: 0.5, h: 1 };
  const keys = { 'mask.x': [0.25, 0.75].map((v, t) => ({ t, v, ease: 'linear' })) };
  const masks = [{}, { mask: half }, { mask: { ...half, invert: true } }, { mask: half, keys }];
  const titles = masks.map((mask, i) => ({
    id: `t${i}`,
    text: 'MMMMMMMM',
    style: 'plain',
    size: 1.6,
    track: 'T1',
    start: 0,
    duration: 3,
    y: (i + 0.5) / masks.length,
    ...mask,
  }));
  for (const mode of ['render', 'preview']) {
    const { page, at } = await stage.open({ canvas: texts.canvas, titles }, mode);
    await at(2);
    await page.waitForTimeout(60); // masks wait for their pictures
    const columns = pixels(await at(2), 64, masks.length).map(([r]) => r > 8);
    const [[left, right], ...seen] = masks.map((_, i) => {
      const row = columns.slice(64 * i, 64 * (i + 1));
      return [row.indexOf(true), row.lastIndexOf(true)];
    });
    const want = [[left, 31], [32, right], [32, right]]; // prettier-ignore
    const off = seen.flat().map((column, i) => Math.abs(column - want.flat()[i]));
    assert.ok(right > left + 20 && Math.max(...off) <= 1, `${mode}: ${seen.join(' ')}`);
    await page.close();
  }
});

test('a sequence of another size is drawn in its own pixels, to the middle of the frame', async () => {
  const nests = {
    n: {
      name: 'Square',
      duration: 2,
      canvas: { width: 200, height: 200, fps: 30 },
      clips: [],
      shapes: [
        {
          id: 's',
          kind: 'rect',
          track: 'V2',
          start: 0,
          duration: 2,
          w: 0.5,
          h: 0.5,
          fill: '#FF0000',
        },
      ],
      titles: [{ id: 't', text: 'Hi', track: 'T1', start: 0, duration: 2, y: 0.9, anim: 'none' }],
    },
  };
  const { page, at } = await stage.open({
    canvas: { width: 640, height: 360, fps: 30 },
    overlays: [{ id: 'o', nest: 'n', track: 'V2', start: 0, duration: 2, cut: true }],
    nests,
  });
  await at(1);
  const place = (selector) =>
    page.$eval(selector, (el) => {
      const { x, y, width, height } = el.getBoundingClientRect();
      return [x, y, width, height].map(Math.round);
    });
  assert.deepEqual(await place('.ovr-shp'), [230, 90, 180, 180]);
  const [, y, , height] = await place('.ovr-tlb');
  assert.ok(Math.abs(y + height / 2 - 324) <= 2);
});

test('a push moves the new picture in beside the old one, into and out of a sequence', async () => {
  const media = ['red', 'blue'].map((color) => {
    const isVideo = color === 'blue';
    const path = join(stage.folder, `${color}.${isVideo ? 'mp4' : 'png'}`);
    const length = isVideo ? ['-t', '3', '-pix_fmt', 'yuv420p'] : ['-frames:v', '1'];
    const source = ['-f', 'lavfi', '-i', `color=${color}:s=64x36:r=30`];
    execFileSync('ffmpeg', ['-v', 'error', ...source, ...length, path]);
    const size = { width: 64, height: 36 };
    return { id: color, kind: isVideo ? 'video' : 'image', path, duration: 3, fps: 30, ...size };
  });
  const push = { type: 'push', dir: 'left', duration: 1 };
  const project = {
    canvas: { width: 320, height: 180, fps: 30 },
    media,
    clips: [
      { id: 'a', media: 'red', in: 0, out: 3 },
      { id: 'b', nest: 'n', in: 0, out: 3, transition: push },
      { id: 'c', media: 'red', in: 0, out: 3, transition: push },
    ],
    nests: { n: { duration: 3, clips: [{ id: 'd', media: 'blue', in: 0, out: 3 }] } },
  };
  const name = ([r, , b]) => (r > 200 && b < 60 ? 'red' : b > 200 && r < 60 ? 'blue' : 'neither');
  const { at } = await stage.open(project);
  for (const [t, want] of [
    [2.4, 'red red'],
    [2.9, 'red blue'],
    [3.1, 'red blue'],
    [3.6, 'blue blue'],
    [5.9, 'blue red'],
    [6.1, 'blue red'],
  ]) {
    const row = pixels(await at(t), 16, 1).map(name);
    assert.equal(`${row[0]} ${row[15]}`, want, `at ${t} s`);
  }
});

/** The path of a picture of 320 x 180 pixels with much to see. */
function chart() {
  const path = join(stage.folder, 'chart.png');
  const made = ['-f', 'lavfi', '-i', 'testsrc2=s=320x180', '-frames:v', '1', path];
  execFileSync('ffmpeg', ['-v', 'error', '-y', ...made]);
  return path;
}

const turned = { rotation: 12, scale: 1.3, x: 0.1, crop: { l: 0.2 }, opacity: 0.8 };
const moving = { scale: [{ t: 0, v: 1 }, { t: 2, v: 2 }], x: [{ t: 0, v: 0 }, { t: 2, v: 0.3 }] }; // prettier-ignore
for (const [why, type, look, film = {}] of [
  ['with its place and crop', 'clip', turned],
  ['while it moves', 'clip', { keys: moving }],
  ['in its colours', 'clip', { filter: { id: 'mono', strength: 1 }, grade: { exposure: 0.5 }, mask: { shape: 'ellipse' } }], // prettier-ignore
  ['at the end of a slow zoom', 'clip', { effect: { type: 'slow-zoom-in', amount: 0.3 }, x: 0.1 }],
  ['moved within an upright frame', 'clip', { x: 0.2, fit: 'fill' }, { width: 180, height: 320 }],
  ['on a video layer', 'overlay', { ...turned, blend: 'screen', cut: true, keys: moving }],
])
  test(`a frozen moment looks like the moment: ${why}`, async () => {
    const picture = { id: 'm', kind: 'image', path: chart(), width: 320, height: 180 };
    const clip = { id: 'a', media: 'm', in: 0, ...look };
    const project = normalizeProject({
      canvas: { width: 320, height: 180, fps: 30, ...film },
      media: [picture, { ...picture, id: 'still' }],
      clips: type === 'clip' ? [{ ...clip, out: 2 }] : [{ id: 'c', media: 'm', in: 0, out: 9 }],
      overlays: type === 'clip' ? [] : [{ ...clip, track: 'V2', start: 0, duration: 2 }],
    });
    insertFreeze(project, 'a', 1, 'still', 2);
    const { page, at } = await stage.open(project);
    const [before, frozen, last, then] = [
      await at(0.999),
      await at(1.01),
      await at(2.9),
      await at(3.001),
    ];
    await page.close();
    assert.ok(ssim(before, frozen) > 0.98, `it jumps: ${ssim(before, frozen)}`);
    assert.equal(ssim(frozen, last), 1, 'it stands still');
    // A slow zoom begins anew after every cut.
    if (!look.effect)
      assert.ok(ssim(last, then) > 0.98, `it goes on elsewhere: ${ssim(last, then)}`);
  });

for (const shown of ['clip', 'overlay'])
  test(`a wide clip that was moved in an upright sequence looks the same when that is taken apart: ${shown}`, async () => {
    const time = { start: 0, duration: 2 };
    const project = normalizeProject({
      canvas: { width: 180, height: 320, fps: 30 },
      media: [{ id: 'm', kind: 'image', path: chart(), width: 320, height: 180 }],
      clips: shown === 'clip' ? [{ id: 'n1', nest: 'n', in: 0, out: 2 }] : [],
      overlays: shown === 'clip' ? [] : [{ id: 'n1', nest: 'n', track: 'V2', ...time, cut: true }],
      nests: { n: { duration: 2, clips: [{ id: 'a', media: 'm', in: 0, out: 2, x: 0.2, fit: 'fill' }] } }, // prettier-ignore
    });
    const frame = async () => {
      const { page, at } = await stage.open(project);
      const picture = await at(1);
      await page.close();
      return picture;
    };
    const before = await frame();
    unNest(project, 'n1');
    assert.ok(ssim(before, await frame()) > 0.98);
  });

test('a card goes along with its picture, which is enlarged inside it', async () => {
  const path = join(stage.folder, 'sea.png');
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=blue:s=64x36', '-frames:v', '1', path]); // prettier-ignore
  const cases = [
    ['it stands', {}, [51, 50, 589, 173]],
    ['it was moved', { x: 0.05, y: 0.1 }, [83, 86, 621, 209]],
    ['it is smaller', { scale: 0.5 }, [186, 81, 454, 142]],
    ['its picture is larger', { scale: 1.2 }, [51, 50, 589, 173]],
    ['its picture was moved inside', { scale: 1.2, x: 0.08, y: 0.03 }, [51, 50, 589, 173]],
    ['its picture would leave it', { scale: 1.2, x: 0.1, y: 0.1 }, [61, 74, 599, 197]],
    ['it is turned', { scale: 1.2, rotation: 90 }, [259, 0, 381, 360]],
  ];
  const { page, at } = await stage.open({
    canvas: { width: 640, height: 360, fps: 30 },
    media: [{ id: 'm', kind: 'image', path, width: 64, height: 36 }],
    overlays: cases.map(([, own], i) => ({ id: `o${i}`, media: 'm', mode: 'card', start: i, duration: 1, ...own })), // prettier-ignore
  });
  for (const [i, [why, , want]] of cases.entries()) {
    const blue = pixels(await at(i + 0.5), 640, 360).flatMap(([, , b], k) => (b > 128 ? [k] : []));
    const [across, down] = [blue.map((k) => k % 640), blue.map((k) => Math.floor(k / 640))];
    const box = [Math.min(...across), Math.min(...down), Math.max(...across) + 1, Math.max(...down) + 1]; // prettier-ignore
    const off = Math.max(...box.map((v, side) => Math.abs(v - want[side])));
    assert.ok(off <= 1, `${why}: ${box}`);
  }
  await page.close();
});
