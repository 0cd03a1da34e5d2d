// Which module makes which panel of the editor. Panels get the session and the editor's context and
// never each other.
import { mediaPanel } from '../panels/media.js';
import { createCaptionSettings } from '../panels/caption-settings.js';
import { createControls } from '../panels/controls.js';
import { filtersPanel } from '../panels/filters.js';
import { createPending } from '../panels/pending.js';
import { createPreview } from '../panels/preview.js';
import { projectPanel } from '../panels/project.js';
import { sourcePanel } from '../panels/source.js';
import { textPanel } from '../panels/text.js';
import { createTimeline } from '../panels/timeline.js';

/** For panels that answer their element. */
const hosted = (make) => (S, host, ctx) => {
  const panel = make(S, ctx);
  host.append(panel.el);
  return panel;
};
const pending = (what) => (S, host) => createPending(host, what);

/** Panel id to its maker (S, host, ctx, opts), which answers {destroy()}. */
const PANELS = {
  __proto__: null,
  player: createPreview,
  timeline: createTimeline,
  inspector: (S, host) => createControls(S, host, 'stack'),
  controls: (S, host) => createControls(S, host, 'stack'),
  fxcontrol: (S, host) => createControls(S, host, 'fx'),
  captionset: createCaptionSettings,
  source: hosted(sourcePanel),
  media: hosted(mediaPanel),
  project: hosted(projectPanel),
  audio: pending('The sound library is'),
  text: hosted(textPanel),
  motion: pending('Motion presets are'),
  components: pending('Components are'),
  captions: pending('The caption editor is'),
  transitions: pending('Transitions are'),
  effects: pending('Effects are'),
  filters: hosted(filtersPanel),
  zarerezav: pending('Za-Rerezav is'),
};

export function mountPanel(id, S, host, ctx, opts) {
  const make = PANELS[id];
  if (!make) throw new Error(`Unknown panel: ${id}`);
  return make(S, host, ctx, opts);
}
