// The workspaces of the editor: which panel stands where.
import { clamp } from '../dom.js';

export const WORKSPACES = [
  { id: 'editing', label: 'Editing' },
  { id: 'simple', label: 'Simple' },
];
export const DEFAULT_WORKSPACE = 'editing';
export const workspaceOf = (id) => WORKSPACES.find((workspace) => workspace.id === id) ?? null;

const LIBRARY = [
  ['audio', 'Audio', 'music'],
  ['text', 'Text', 'type'],
  ['motion', 'Motion', 'activity'],
  ['components', 'Components', 'boxes'],
  ['captions', 'Captions', 'captions'],
  ['transitions', 'Transitions', 'blend'],
  ['effects', 'Effects', 'wand-sparkles'],
  ['filters', 'Filters', 'contrast'],
  ['zarerezav', 'Za-Rerezav', 'sparkles'],
].map(([id, label, icon]) => ({ id, label, icon }));

/** What a name of a tab means in the other workspace. */
export const TAB_ALIAS = { editing: { media: 'project' }, simple: { project: 'media' } };

const editing = (vw) => ({
  bar: 'editing',
  root: {
    split: 'row',
    resizable: true,
    children: [
      {
        split: 'column',
        resizable: true,
        min: 560,
        children: [
          {
            split: 'row',
            resizable: true,
            min: 250,
            children: [
              {
                group: 'left',
                save: 'left',
                size: Math.round(clamp(vw * 0.2, 280, 340)),
                min: 250,
                tabs: [
                  { id: 'controls', label: 'Controls' },
                  { id: 'captionset', label: 'Captions' },
                  { id: 'fxcontrol', label: 'Effect Control' },
                  { id: 'source', label: 'Source' },
                ],
              },
              {
                group: 'mid',
                min: 300,
                tabs: [{ id: 'project', label: 'Project' }, ...LIBRARY],
              },
            ],
          },
          { panel: 'timeline', save: 'tl', size: 306, min: 220, opts: { variant: 'editing' } },
        ],
      },
      {
        panel: 'player',
        save: 'pv',
        size: Math.round(clamp(vw * 0.32, 400, 520)),
        min: 340,
        opts: { variant: 'editing' },
      },
    ],
  },
});

const simple = (vw) => ({
  bar: 'simple',
  root: {
    split: 'column',
    children: [
      {
        split: 'row',
        min: 200,
        children: [
          {
            group: 'lib',
            rail: true,
            size: Math.round(clamp(vw * 0.27, 340, 384)),
            tabs: [{ id: 'media', label: 'Media', icon: 'folder' }, ...LIBRARY],
          },
          { panel: 'player', min: 300, opts: { variant: 'simple' } },
          { panel: 'inspector', size: Math.round(clamp(vw * 0.21, 240, 296)) },
        ],
      },
      { panel: 'timeline', opts: { variant: 'simple' }, fixed: true },
    ],
  },
});

/** The layout tree of a workspace in a window `vw` pixels wide. */
export const layoutFor = (id, vw) => (id === 'simple' ? simple : editing)(vw);
