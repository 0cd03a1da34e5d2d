// A project from somebody who wants to run code in the editor: everything that a file can say is markup,
// CSS or an address that would do so where a single place forgets to write it as text.
import { cleanDef } from '../../ui/stage/components.js';
import { pill } from './components.mjs';

/** A text that ends quotes, tags, styles, comments and scripts, and then calls `window.hit`. */
export const evil = (word) =>
  `${word}'"></style></script></title></textarea>--><img src=x onerror="window.hit='${word}'">` +
  `<svg onload="window.hit='${word}'">;background:url(https://outside.example/${word});`;

/** The same where only a few letters are kept. */
const brief = '<img src=x onerror="window.hit=1">';

// Where only certain words are understood, anything else would hide the item from the test.
const WORDS =
  /^(kind|type|mode|shape|dir|ease|blurEdgeDir|style|anim|animOut|align|active|by|fit|blend|source|state|palette|sfx|tick|denoise)$/;
// Read by the component engine and refused as a whole when wrong; its own tests are for that.
const WHOLE = /^(compDefs|path|values)$/;

const spoil = (value, name = '') => {
  if (typeof value === 'string')
    return value && !/^(k-pill1|#[0-9A-F]{6})$/.test(value) ? evil(value) : value;
  if (Array.isArray(value)) return value.map((one) => spoil(one, name));
  if (!value || typeof value !== 'object') return value;
  const named = ['nests', 'lines'].includes(name);
  return Object.fromEntries(
    Object.entries(value).map(([key, one]) => [
      named ? evil(key) : key,
      WORDS.test(key) && typeof one === 'string' ? one : WHOLE.test(key) ? one : spoil(one, key),
    ]),
  );
};

const move = {
  x: 0,
  y: 0,
  scale: 0.8,
  rotation: 3,
  opacity: 1,
  blur: 0.2,
  blurEdge: 0.4,
  blurEdgeDir: 'out',
  mask: { shape: 'rounded', w: 0.9, h: 0.9 },
  group: 'g',
  link: 'l',
  label: 1,
  keys: {
    x: [
      { t: 0, v: 0, ease: 'linear' },
      { t: 1, v: 0.1 },
    ],
    blur: [
      { t: 0, v: 0.1 },
      { t: 1, v: 0.3 },
    ],
  },
};
const colour = {
  filter: { id: 'warm', strength: 1 },
  grade: { exposure: 0.3, vignette: 0.4 },
  vlook: { id: 'duotone', shadows: 'red' },
  vover: { id: 'dust' },
};
const font = {
  id: 'f',
  family: 'Fam',
  style: 'Bold',
  weight: 700,
  psName: 'Fam-Bold',
  path: '/none.ttf',
};

const lists = (p) => ({
  tracks: [
    { id: `${p}T`, kind: 'text', name: 'text' },
    { id: `${p}C`, kind: 'captions', name: 'captions' },
    { id: `${p}V3`, kind: 'video', name: 'three' },
    { id: `${p}V2`, kind: 'video', name: 'two' },
    { id: `${p}V1`, kind: 'video', main: true, name: 'one' },
    { id: `${p}A1`, kind: 'audio', main: true, name: 'sound' },
  ],
  clips: [
    { id: `${p}c1`, media: 'm', in: 0, out: 2, lut: { id: 'lut', strength: 1 }, ...move },
    {
      id: `${p}c2`,
      media: 'm',
      in: 0,
      out: 2,
      transition: { type: 'push', duration: 0.6, dir: 'left' },
    },
  ],
  overlays: [
    { id: `${p}o`, media: 'm', track: `${p}V3`, start: 0, duration: 3, mode: 'card', ...move },
  ],
  titles: [
    {
      id: `${p}t`,
      text: 'title',
      style: 'hook',
      anim: 'rise',
      track: `${p}T`,
      start: 0,
      duration: 4,
      color: 'white',
      font: { family: 'Fam', faces: [font] },
      underline: true,
      fx: { shadow: { color: 'red' }, glow: { color: 'red' }, outline: { color: 'red' } },
    },
  ],
  shapes: [
    {
      id: `${p}s`,
      kind: 'rounded',
      track: `${p}V2`,
      start: 0,
      duration: 2,
      ...move,
      fill: 'red',
      stroke: { color: 'red', width: 0.01 },
    },
  ],
  adjust: [{ id: `${p}j`, track: `${p}V3`, start: 0, duration: 4, blur: 0.2, ...colour }],
  comps: [
    {
      id: `${p}k`,
      def: 'k-pill1',
      track: `${p}V2`,
      start: 2,
      duration: 2,
      values: { title: brief, fill: evil('fill') },
    },
    { id: `${p}k2`, def: 'lost', track: `${p}V2`, start: 4, duration: 2 },
  ],
  markers: [{ id: `${p}mk`, t: 1, name: 'marker', label: 1 }],
});

/** The project, with one picture at `picture`. Its id is that of its folder and stays plain. */
export function hostileProject(id, picture) {
  const def = cleanDef(pill(), { files: [] }).def;
  const project = spoil({
    name: 'project',
    canvas: { width: 640, height: 360, fps: 30 },
    media: [
      {
        id: 'm',
        kind: 'image',
        name: 'file',
        path: picture,
        width: 64,
        height: 36,
        folder: 'fo',
        note: 'note',
      },
      { id: 'odd', kind: 'image', name: 'odd', path: picture },
    ],
    mediaFolders: [{ id: 'fo', name: 'folder' }],
    ...lists(''),
    captions: {
      enabled: true,
      style: 'bold',
      color: 'red',
      highlight: 'red',
      fonts: { sans: font },
      words: ['some', 'words'].map((text, i) => ({
        id: `w${i}`,
        free: true,
        text,
        start: 0.2 + i,
        end: 0.9 + i,
        line: { track: 'C' },
      })),
      translation: { lang: 'de', lines: { w0: 'worte' } },
    },
    look: { ...colour, lut: { id: 'lut', strength: 1 } },
    luts: [{ id: 'lut', name: 'lut', size: 33 }],
    nests: { n: { name: 'sequence', duration: 4, folder: 'fo', ...lists('n') } },
    references: [{ id: 'r-1', source: 'link', name: 'reference', url: 'link', state: 'new' }],
    compDefs: {
      'k-pill1': { ...def, name: brief },
      [evil('key')]: { ...def, name: brief },
      'k-code': { ...def, html: `<div>${evil('template')}</div>`, css: evil('sheet') },
    },
  });
  const nest = Object.keys(project.nests)[0];
  project.overlays.push({
    id: 'shown',
    nest,
    track: project.tracks[3].id,
    start: 4,
    duration: 3,
    in: 0,
  });
  project.comps.push({
    id: 'code',
    def: 'k-code',
    track: project.tracks[3].id,
    start: 8,
    duration: 2,
  });
  // Look files and references are known by ids of their own kind.
  project.luts[0].id = project.look.lut.id = project.clips[0].lut.id = 'lut';
  project.references[0].id = 'r-1';
  // A kind that is no word at all must not become a class, a key or a tag either.
  project.media[1].kind = evil('kind');
  return { ...project, id };
}
