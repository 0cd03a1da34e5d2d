// Which module makes which panel of the editor. Panels get the session and the editor's context and
// never each other.
import { createFiles } from '../panels/files.js';
import { createPending } from '../panels/pending.js';
import { createPreview } from '../panels/preview.js';
import { createTimeline } from '../panels/timeline.js';

const pending = (what) => (S, host) => createPending(host, what);

/** Panel id to its maker (S, host, ctx, opts), which answers {destroy()}. */
const PANELS = {
  __proto__: null,
  player: createPreview,
  timeline: createTimeline,
  inspector: pending('The controls of an item are'),
  controls: pending('The controls of an item are'),
  fxcontrol: pending('The effects of an item are'),
  captionset: pending('Caption settings are'),
  source: pending('The source player is'),
  media: createFiles,
  project: createFiles,
  audio: pending('The sound library is'),
  text: pending('Text styles are'),
  motion: pending('Motion presets are'),
  components: pending('Components are'),
  captions: pending('The caption editor is'),
  transitions: pending('Transitions are'),
  effects: pending('Effects are'),
  filters: pending('Filters are'),
  zarerezav: pending('Za-Rerezav is'),
};

export function mountPanel(id, S, host, ctx, opts) {
  const make = PANELS[id];
  if (!make) throw new Error(`Unknown panel: ${id}`);
  return make(S, host, ctx, opts);
}
