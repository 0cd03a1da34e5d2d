// How all captions of the film look: the Captions tab beside Controls.
import { el } from '../dom.js';
import { itemRows } from '../items/item-rows.js';
import { section, switchRow, tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const PERCENT = { step: 0.01, mul: 100, unit: '%' };
const FOLLOW = ['', 'Follow the style'];
const names = (list) => [FOLLOW, ...list.map(({ id, label }) => [id, label])];

/** Adds the settings to `root`; answers their update functions. */
export function captionSettings(S, root) {
  const rows = itemRows(S);
  const updates = [];
  const now = () => M.captionSettings(S.project);
  const own = () => S.project.captions ?? {};
  const change = (label, key, fn, live = false) =>
    tryEdit(S, label, (project) => fn((project.captions ??= M.captionDefaults())), {
      ...{ live, src: 'capset', key: `cap:${key}` },
    });

  function number(host, key, { label, edit, ...range }) {
    const write = (v, live) => change(edit, key, (captions) => (captions[key] = v), !!live);
    const current = () => now()[key] ?? range.usual;
    updates.push(rows.number(host, { label, current, write, ...range }));
  }
  function choice(host, key, { label, edit, options, read = (v) => v ?? '' }) {
    const write = (v) => {
      const value = { '': null, true: true, false: false }[v];
      change(edit, key, (captions) => (captions[key] = value === undefined ? v : value));
    };
    updates.push(rows.select(host, { label, options, current: () => read(own()[key]), write }));
  }
  function color(host, key, label) {
    const write = (v) => change('Change caption colour', key, (captions) => (captions[key] = v));
    updates.push(rows.color(host, { label, current: () => now()[key], write }));
  }

  const shown = switchRow(root, {
    label: 'Show captions',
    get: () => own().enabled !== false,
    on: (on) => change('Captions on or off', 'on', (captions) => (captions.enabled = on)),
  });
  updates.push(shown.paint);
  updates.push(
    rows.select(root, {
      label: 'Style',
      options: M.CAPTION_STYLES.map(({ id, label }) => [id, label]),
      current: () => now().style,
      write: (id) =>
        tryEdit(S, 'Change caption style', (project) => M.applyCaptionStyle(project.captions, id), {
          src: 'capstyle',
        }),
    }),
  );

  const layout = section(root, 'Layout').body;
  choice(layout, 'mode', {
    ...{ label: 'Mode', edit: 'Change caption mode', options: names(M.CAPTION_MODES) },
  });
  number(layout, 'maxWords', {
    ...{ label: 'Words per line', edit: 'Change words per line', min: 1, max: 8, usual: 3 },
  });
  number(layout, 'y', {
    ...{ label: 'Position', edit: 'Move captions', min: 0.1, max: 0.95, usual: 0.66, ...PERCENT },
  });
  number(layout, 'size', {
    ...{ label: 'Size', edit: 'Change caption size', min: 0.5, max: 2, usual: 1 },
    ...{ ...PERCENT, step: 0.05 },
  });

  const text = section(root, 'Text').body;
  choice(text, 'active', {
    ...{ label: 'Spoken word', edit: 'Change spoken word marking' },
    options: names(M.CAPTION_ACTIVE),
  });
  color(text, 'color', 'Text colour');
  color(text, 'highlight', 'Highlight');
  choice(text, 'uppercase', {
    ...{ label: 'Capital letters', edit: 'Change capital letters' },
    options: [FOLLOW, ['true', 'On'], ['false', 'Off']],
    read: (v) => (typeof v === 'boolean' ? String(v) : ''),
  });
  number(text, 'lineHeight', {
    ...{ label: 'Line spacing', edit: 'Change line spacing', min: 0.6, max: 2, usual: 1 },
    ...{ ...PERCENT, step: 0.05 },
  });
  number(text, 'letterSpacing', {
    ...{ label: 'Letter spacing', edit: 'Change letter spacing', min: -0.1, max: 0.5, usual: 0 },
    ...PERCENT,
  });
  number(text, 'speed', {
    ...{ label: 'Speed', edit: 'Change caption speed', min: 0.25, max: 3, usual: 1 },
    ...{ ...PERCENT, step: 0.05 },
  });
  updates.forEach((update) => update());
  return updates;
}

export function createCaptionSettings(S, host) {
  const root = el('<div class="insp-host"></div>');
  host.append(root);
  const updates = captionSettings(S, root);
  const end = S.on('change', () => updates.forEach((update) => update()));
  return {
    destroy() {
      end();
      root.remove();
    },
  };
}
