// The panels of the editor. They get the session and the editor's context and never each other.
import { audioPanel } from '../panels/audio.js';
import { createCaptionSettings } from '../panels/caption-settings.js';
import { captionsPanel } from '../panels/captions.js';
import { createInspector } from '../panels/controls.js';
import { effectsPanel } from '../panels/effects.js';
import { filtersPanel } from '../panels/filters.js';
import { mediaPanel } from '../panels/media.js';
import { motionPanel } from '../panels/motion.js';
import { componentsPanel } from '../panels/components.js';
import { createPreview } from '../panels/preview.js';
import { projectPanel } from '../panels/project.js';
import { sourcePanel } from '../panels/source.js';
import { textPanel } from '../panels/text.js';
import { createTimeline } from '../panels/timeline.js';
import { transitionsPanel } from '../panels/transitions.js';
import { zarerezavPanel } from '../panels/zarerezav.js';

/** For panels that answer their element. */
const hosted = (make) => (S, host, ctx) => {
  const panel = make(S, ctx);
  host.append(panel.el);
  return panel;
};

/**
 * Every panel: its id, what its tab says, the tab's icon where tabs stand in a rail, and its maker
 * (S, host, ctx, opts), which answers {destroy()}. Where it stands is said in workspaces.js.
 */
const PANELS = [
  { id: 'player', make: createPreview },
  { id: 'timeline', make: createTimeline },
  { id: 'inspector', make: (S, host, ctx) => createInspector(S, host, ctx) },
  {
    id: 'controls',
    label: 'Controls',
    make: (S, host, ctx) => createInspector(S, host, ctx, { mode: 'stack' }),
  },
  {
    id: 'fxcontrol',
    label: 'Effect Control',
    make: (S, host, ctx) => createInspector(S, host, ctx, { mode: 'fx' }),
  },
  { id: 'captionset', label: 'Captions', make: createCaptionSettings },
  { id: 'source', label: 'Source', make: hosted(sourcePanel) },
  { id: 'media', label: 'Media', icon: 'folder', make: hosted(mediaPanel) },
  { id: 'project', label: 'Project', make: hosted(projectPanel) },
  { id: 'audio', label: 'Audio', icon: 'music', make: hosted(audioPanel) },
  { id: 'text', label: 'Text', icon: 'type', make: hosted(textPanel) },
  {
    id: 'motion',
    label: 'Motion',
    icon: 'activity',
    make: hosted(motionPanel),
  },
  { id: 'components', label: 'Components', icon: 'boxes', make: hosted(componentsPanel) },
  { id: 'captions', label: 'Captions', icon: 'captions', make: hosted(captionsPanel) },
  { id: 'transitions', label: 'Transitions', icon: 'blend', make: hosted(transitionsPanel) },
  {
    id: 'effects',
    label: 'Effects',
    icon: 'wand-sparkles',
    make: hosted(effectsPanel),
  },
  { id: 'filters', label: 'Filters', icon: 'contrast', make: hosted(filtersPanel) },
  { id: 'zarerezav', label: 'Za-Rerezav', icon: 'sparkles', make: hosted(zarerezavPanel) },
];

/** The row of a panel. */
export function panelOf(id) {
  const panel = PANELS.find((row) => row.id === id);
  if (!panel) throw new Error(`Unknown panel: ${id}`);
  return panel;
}
