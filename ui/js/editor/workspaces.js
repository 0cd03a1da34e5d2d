// The workspaces of the editor: which panel stands where, by the ids of panels.js.
import { clamp } from '../dom.js';

export const WORKSPACES = [
  { id: 'editing', label: 'Editing' },
  { id: 'simple', label: 'Simple' },
];
export const DEFAULT_WORKSPACE = 'editing';
export const workspaceOf = (id) => WORKSPACES.find((workspace) => workspace.id === id) ?? null;

const LIBRARY = [
  'audio',
  'text',
  'motion',
  'components',
  'captions',
  'transitions',
  'effects',
  'filters',
  'zarerezav',
];

/** What a name of a tab means in the other workspace. */
export const TAB_ALIAS = { editing: { media: 'project' }, simple: { project: 'media' } };

const BESIDE_PLAYER = 560; // px

/** The first width of the player: an upright film needs little, a wide one about half of the window. */
export const playerWidth = (vw, wide) =>
  Math.round(wide ? clamp(vw * 0.48, 400, vw - BESIDE_PLAYER - 20) : clamp(vw * 0.32, 400, 520));

const editing = ({ width: vw, height, wide }) => ({
  bar: 'editing',
  root: {
    split: 'row',
    resizable: true,
    children: [
      {
        split: 'column',
        resizable: true,
        min: BESIDE_PLAYER,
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
                tabs: ['controls', 'captionset', 'fxcontrol', 'source'],
              },
              {
                group: 'mid',
                min: 300,
                tabs: ['project', ...LIBRARY],
              },
            ],
          },
          {
            panel: 'timeline',
            save: 'tl',
            size: Math.round(clamp(height * 0.37, 240, 326)), // all usual layers
            min: 220,
            opts: { variant: 'editing' },
          },
        ],
      },
      {
        panel: 'player',
        save: 'pv',
        size: playerWidth(vw, wide),
        min: 340,
        opts: { variant: 'editing' },
      },
    ],
  },
});

const simple = ({ width: vw }) => ({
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
            tabs: ['media', ...LIBRARY],
          },
          { panel: 'player', min: 300, opts: { variant: 'simple' } },
          { panel: 'inspector', size: Math.round(clamp(vw * 0.21, 240, 296)) },
        ],
      },
      { panel: 'timeline', opts: { variant: 'simple' }, fixed: true },
    ],
  },
});

/** The layout tree of a workspace in a window of {width, height} px, for a `wide` or an upright film. */
export const layoutFor = (id, room) => (id === 'simple' ? simple : editing)(room);

const sizesIn = ({ save, size, children = [] }) =>
  Object.assign(save ? { [save]: size } : {}, ...children.map(sizesIn));
/** The sizes that can be changed by hand, as they are in a window of that size. */
export const usualSizes = (id, room) => sizesIn(layoutFor(id, room).root);
