// Which module makes which panel of the editor. Panels get the session and the editor's context and
// never each other.
import { createCaptionSettings } from '../panels/caption-settings.js';
import { captionsPanel } from '../panels/captions.js';
import { createControls } from '../panels/controls.js';
import { filtersPanel } from '../panels/filters.js';
import { mediaPanel } from '../panels/media.js';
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
const pending = (what, instead) => (S, host) => createPending(host, what, instead);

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
  motion: pending('The gallery of motions is', 'Pick a text or picture: Controls has its motion.'),
  components: pending('Components are'),
  captions: hosted(captionsPanel),
  transitions: pending(
    'The gallery of transitions is',
    'Pick a clip: Controls has its transition.',
  ),
  effects: pending('The gallery of effects is', 'Pick a clip: Controls has its look and overlay.'),
  filters: hosted(filtersPanel),
  zarerezav: pending('Za-Rerezav is'),
};

export function mountPanel(id, S, host, ctx, opts) {
  const make = PANELS[id];
  if (!make) throw new Error(`Unknown panel: ${id}`);
  return make(S, host, ctx, opts);
}
