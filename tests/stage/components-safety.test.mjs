// Components are written by strangers and drawn inside the page that may change every project.
import assert from 'node:assert/strict';
import { after, before, test } from 'node:test';
import { cleanDef, cleanSvg, problemText } from '../../ui/stage/components.js';
import { badge, pill } from '../support/components.mjs';
import { stageBrowser } from '../support/stage-pages.mjs';

const inside = (markup) =>
  `<div>${markup}<span data-part="title"></span><i data-part="line"></i></div>`;
const svg = (markup) => inside(`<svg viewBox="0 0 9 9">${markup}</svg>`);
const problems = (more) => cleanDef({ ...pill(), ...more }, { files: [] }).errors.map(problemText);

/** Ten groups that each use the one before ten times. */
const growing = (use) =>
  Array.from(
    { length: 10 },
    (_, i) => `<g id="g${i}">${i ? use(i - 1).repeat(10) : '<rect/>'}</g>`,
  );

for (const [html, why] of [
  ['<script>parent.x=1</script>', /no program code/],
  ['<img src="x" onerror="x()">', /program code/],
  ['<img src="java&#9;script:x">', /runs code/],
  ['<img src="data:image/svg+xml,x">', /data address/],
  ['<img src="//elsewhere.example/x.png">', /outside the component/],
  ['<img src="assets/../../x.png">', /folders/],
  ['<img srcset="x 2x">', /srcset/],
  ['<a href="#">x</a>', /links/],
  ['<style>*{}</style>', /style\.css/],
  ['<b style="background:url(https://x.example)">x</b>', /outside the component/],
  ['<b style="x:y;}*{color:red">x</b>', /not a declaration/],
  ['<b style="color:red/*">x</b>', /not closed/],
  ['<b class="a&quot;b">x</b>', /class name/],
  ['<p><b><div>x</div></b></p>', /browser would move it/],
  ['<svg><foreignObject><b>x</b></foreignObject></svg>', /hide inside SVG/],
  ['<svg><animate attributeName="x"/></svg>', /runs on the clock/],
  ['<svg><use href="https://x.example/#a"/></svg>', /same file/],
  ['<svg><g fill="url(//x.example)"/></svg>', /id here/],
  ['<svg><title><b>x</b></title></svg>', /title/],
  ['<math><mtext>x</mtext></math>', /Allowed elements/],
  ['<!--x--!><b>x</b>', /comment is not closed/],
  ['<![CDATA[<b>]]>', /CDATA/],
  ['<noscript><b>x</b></noscript>', /no program code/],
])
  test(`refused in a template: ${html}`, () =>
    assert.match(problems({ html: inside(html) }).join('\n'), why));

for (const [css, why] of [
  ['@import "x";', /@import/],
  ['.a { background: url("https://x.example") }', /outside the component/],
  ['.a { background: image-set("https://x.example" 1x) }', /image-set/],
  ['.a { background: u\\72l(x) }', /not allowed in style\.css/],
  ['.a { color: red; } </style><script>', /not allowed in style\.css/],
  ['.a { width: expression(x) }', /runs code/],
  ['.a { behavior: url(assets/x.png) }', /can run code/],
  ['.a { content: attr(data-x) }', /reads the page/],
  ['.a { color: red) ; b: c }', /too many|not a declaration/],
  ['.a { color: "x', /not closed/],
  ['.a { animation: x 1s }', /runs on the clock/],
  ['html .a { color: red }', /outside the component/],
  [':root { --x: 1 }', /outside the component/],
  ['[value^="a"] { color: red }', /attribute selector/],
  ['* { color: red }', /may not start with/],
  [`${':is('.repeat(20000)}`, /larger|not a rule/],
])
  test(`refused in a style sheet: ${css.slice(0, 60)}`, () =>
    assert.match(problems({ css })[0], why));

for (const [why, html, css = ''] of [
  ['groups that use each other', svg(growing((i) => `<use href="#g${i}"/>`).join(''))],
  ['a group inside itself', svg('<g id="a"><use href="#a"/></g>')],
  [
    'patterns that fill each other',
    svg(
      growing((i) => `<rect fill="url(#g${i})"/>`)
        .join('')
        .replace(/<(\/?)g\b/g, '<$1pattern'),
    ),
  ],
  [
    'patterns that the style sheet fills with each other',
    svg(
      growing(() => '<rect/>')
        .join('')
        .replace(/<(\/?)g\b/g, '<$1pattern'),
    ),
    Array.from({ length: 9 }, (_, i) => `#g${i + 1} rect { fill: url(#g${i}) }`).join('\n'),
  ],
])
  test(`refused because it would be drawn without end: ${why}`, () =>
    assert.match(problems({ html, css })[0], /would draw more than \d+ elements/));

test('pictures of drawing programs lose what a page must not have', () => {
  const { svg: clean } = cleanSvg(`<?xml version="1.0"?>
<!DOCTYPE svg PUBLIC "-//W3C//DTD SVG 1.1//EN" "x.dtd">
<svg xmlns="http://www.w3.org/2000/svg" xmlns:ed="x" viewBox="0 0 9 9" ed:version="1">
<title>T</title><metadata><rdf:RDF><!-- > --><a:b c="d>"/></rdf:RDF></metadata><ed:view id="v"/>
<text>1 &lt; 2 &#1;</text></svg>`);
  assert.equal(
    clean,
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><text>1 &lt; 2 \ufffd</text></svg>',
  );
  for (const bad of [
    '<svg onload="x"/>',
    '<svg><script/></svg>',
    '<div></div>',
    '<!DOCTYPE svg [<!ENTITY a "b">]><svg/>',
  ])
    assert.equal(cleanSvg(bad).svg, null, bad);
});

// ---- in a page ------------------------------------------------------------------------------------

let stage;
before(async () => {
  stage = await stageBrowser();
});
after(() => stage.close());

const ATTACK = `"'><img src=x onerror="window.broken=1"><script>window.broken=1</script>`;

test('whatever a project holds, a component draws texts and never runs them', async () => {
  const good = cleanDef(pill(), { files: [] }).def;
  const item = (id, def, more) => ({
    id,
    def,
    track: `V${id.length}`,
    start: 0,
    duration: 3,
    x: 0,
    y: 0,
    scale: 1,
    rotation: 0,
    opacity: 1,
    values: {},
    ...more,
  });
  const project = {
    canvas: { width: 640, height: 360, fps: 30 },
    compDefs: {
      'k-good': good,
      'k-html': { ...good, name: ATTACK, html: `<div>${ATTACK}</div>` },
      'k-css': { ...good, css: `.a{}</style>${ATTACK}` },
      'k-font': { ...good, fonts: [{ file: 'fonts/a.ttf', family: ATTACK }] },
      [ATTACK]: good,
    },
    comps: [
      item('a', 'k-good', { values: { title: ATTACK.slice(0, 40), fill: ATTACK } }),
      item(ATTACK, 'k-good'),
      item('bb', 'k-html'),
      item('ccc', 'k-css'),
      item('dddd', 'k-font'),
      item('eeeee', ATTACK),
    ],
  };
  const { page, at } = await stage.open(project, 'preview');
  await at(1.5);
  await page.waitForTimeout(50);
  const seen = await page.evaluate(() => ({
    broken: window.broken,
    strange: document.querySelectorAll('#root img, #root script, #root [onerror]').length,
    text: document.querySelector('[data-cid="a"]').textContent,
    notices: [...document.querySelectorAll('.ovr-cbad')].length,
  }));
  assert.deepEqual(seen, { broken: undefined, strange: 0, text: ATTACK.slice(0, 40), notices: 4 });
});

test('a browser builds exactly the elements that were written', async () => {
  const { page } = await stage.open({ canvas: { width: 64, height: 64, fps: 30 } }, 'preview');
  const markup = [
    '<div><p>a<b>b<i>c</i></b><svg viewBox="0 0 1 1"><text>x<tspan>y</tspan></text></svg></p></div>',
    '<div><b><div><i><p>x</p></i></div></b><em><strong>a<br>b</strong></em></div>',
    '<svg viewBox="0 0 1 1"><linearGradient id="a"><stop offset="0"/></linearGradient><clipPath id="b"/></svg>',
    badge().html,
  ];
  for (const html of markup) {
    const { def, errors } = cleanDef(
      { ...pill(), html, css: '', json: { ...pill().json, controls: [] }, motion: { steps: [] } },
      { files: [] },
    );
    assert.deepEqual(errors, []);
    const built = await page.evaluate((text) => {
      const div = document.createElement('div');
      div.innerHTML = text;
      return div.innerHTML;
    }, def.html);
    assert.equal(built, def.html);
  }
});

test('texts in live components are shown as they were typed', async () => {
  const input = pill();
  input.html =
    '<div><span data-part="title"></span><i data-part="line"></i><b data-part="ovr-live-count-number"></b></div>';
  const { def } = cleanDef(input, { files: [] });
  const { page } = await stage.open({ canvas: { width: 640, height: 360, fps: 30 } }, 'preview');
  const seen = await page.evaluate(
    async ([stored, attack]) => {
      const { LIVE_KINDS } = await import('./lib/stage/components/live-kinds.js');
      const { html } = await import('./lib/stage/draw/markup.js');
      const { stageMarkup } = await import('./lib/stage/draw/tree.js');
      const { buildScene } = await import('./lib/stage/draw/scene.js');
      LIVE_KINDS.count = ({ v, C, lt }) => ({
        number: html`<u class="${C}n" title="${v.title}">${Math.round(10 * lt)} ${v.title}</u>`,
      });
      const root = document.getElementById('root');
      const comps = [
        { id: 'm', def: 'k-live', track: 'V2', start: 1, duration: 3, values: { title: attack } },
      ];
      const project = {
        canvas: { width: 640, height: 360 },
        compDefs: { 'k-live': stored },
        comps,
      };
      root.innerHTML = stageMarkup(project, { asset: () => '' });
      const shown = () => root.querySelector('u').textContent;
      const rest = shown();
      const { tl } = buildScene(root, project, window.gsap);
      const at = (t) => (tl.totalTime(t), shown());
      const texts = [rest, at(3), at(1.5), at(3)];
      LIVE_KINDS.count = () => ({ number: attack });
      const unsafe = stageMarkup(project, { asset: () => '' });
      return {
        texts,
        strange: root.querySelectorAll('img, script').length,
        broken: window.broken,
        unsafe: unsafe.includes('<img') || !unsafe.includes('This component has a problem'),
      };
    },
    [def, ATTACK.slice(0, 40)],
  );
  const typed = ATTACK.slice(0, 40);
  assert.deepEqual(seen.texts, [`25 ${typed}`, `20 ${typed}`, `5 ${typed}`, `20 ${typed}`]);
  assert.deepEqual([seen.strange, seen.broken, seen.unsafe], [0, undefined, false]);
});
