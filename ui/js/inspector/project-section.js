// What the inspector shows when nothing is picked: the frame of the film, its colour and a summary.
import { mountColorPanel } from '../color/color-panel.js';
import { FPS, SHAPES } from '../defaults.js';
import { el } from '../dom.js';
import { clock, count } from '../format.js';
import { mountProjectFit } from '../items/fit-row.js';
import { tryEdit } from '../panel-kit.js';
import { fpsText } from '../sequences/list.js';
import { setFrame } from '../sequences/rules.js';
import { note, titled } from './groups.js';

const PICK = 'Select a clip, text or sound on the timeline to change it.';
const OWN_FRAME = 'This sequence has a frame of its own. The film keeps its size.';
const CUSTOM = 'custom';

function frameRows(env, body) {
  const { S, rows, fields } = env;
  const canvas = () => S.project.canvas;
  const set = (size) =>
    tryEdit(S, 'Change frame', (project) => setFrame(project, project.seqId ?? 'main', size), {
      src: 'insp',
    });
  const shape = () =>
    SHAPES.find(({ width, height }) => width === canvas().width && height === canvas().height);
  let custom = !shape();
  const sizes = el('<div class="sec-body"></div>');
  const number = (key, label) =>
    rows.number(sizes, {
      label,
      min: 16,
      max: 8192,
      step: 2,
      unit: ' px',
      slider: false,
      current: () => canvas()[key],
      write: (v) => set({ [key]: v }),
    });

  fields.push(
    rows.select(body, {
      label: 'Frame',
      options: [
        ...SHAPES.map(({ id, label }) => [id, label.replace(/ \(.*/, '')]),
        [CUSTOM, 'Custom size'],
      ],
      current: () => (custom ? CUSTOM : (shape()?.id ?? CUSTOM)),
      write(id) {
        custom = id === CUSTOM;
        const { width, height } = SHAPES.find((one) => one.id === id) ?? canvas();
        if (!custom) set({ width, height });
        sizes.hidden = !custom;
      },
    }),
  );
  body.append(sizes);
  fields.push(number('width', 'Width'), number('height', 'Height'), () => {
    sizes.hidden = !custom && !!shape();
  });
  const rates = [...new Set([...FPS, canvas().fps])].sort((a, b) => a - b);
  fields.push(
    rows.select(body, {
      label: 'Frame rate',
      options: rates.map((rate) => [String(rate), fpsText(rate)]),
      current: () => String(canvas().fps),
      write: (fps) => set({ fps: Number(fps) }),
    }),
  );
}

const summary = titled('Summary', (env, body) => {
  const { S, changes } = env;
  const list = el('<dl class="insp-facts"></dl>');
  body.append(list);
  const paint = () => {
    const { clips, titles = [], audio = [] } = S.project;
    const facts = [
      ['Length', clock(S.duration)],
      ['On the timeline', count(clips.length, 'clip')],
      ['Text', count(titles.length, 'item')],
      ['Captions', count(S.captions.length, 'line')],
      ['Sounds', count(audio.length, 'item')],
    ];
    const text = JSON.stringify(facts);
    if (list.dataset.made === text) return;
    list.dataset.made = text;
    list.replaceChildren(
      ...facts.flatMap(([name, value]) => {
        const [term, data] = [document.createElement('dt'), document.createElement('dd')];
        term.textContent = name;
        data.textContent = value;
        return [term, data];
      }),
    );
  };
  paint();
  changes.push(paint);
});

const frame = titled('Frame', (env, body) => {
  const { S, rows, fields } = env;
  if (S.nestPath.length) note(body, OWN_FRAME);
  frameRows(env, body);
  mountProjectFit(body, { S });
  if (!S.nestPath.length)
    fields.push(
      rows.number(body, {
        label: 'Bottom shade',
        min: 0,
        max: 1,
        step: 0.01,
        mul: 100,
        unit: '%',
        usual: 0,
        title: 'Darkens the lower part of the picture, so that captions can be read.',
        current: () => S.project.look?.shade ?? 0,
        write: (shade, live) =>
          tryEdit(S, 'Change bottom shade', (project) => ((project.look ??= {}).shade = shade), {
            live: !!live,
            src: 'insp',
            key: 'insp:shade',
          }),
      }),
    );
});

export function projectSection(env, host) {
  note(host, PICK);
  frame(env, host);
  const panel = mountColorPanel(host, 'project', { ctx: env.ctx });
  env.changes.push(panel.refresh);
  env.ends.push(panel.destroy);
  summary(env, host);
}
