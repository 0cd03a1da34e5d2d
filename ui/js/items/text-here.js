// "Add text": the new text can be read at once, and typing takes the place of its words.
import { readableAt } from '../motion/motion-api.js';
import { addTitle } from '../ops.js';
import { titleDefaults } from '../panels/text.js';
import { M } from '../stage-api.js';
import { pickTrack } from '../tracks.js';
import { toast } from '../ui.js';
import { newStart } from './shapes-add.js';

const LENGTH = 3;

/** Adds a text at the playhead and shows it; answers it, or null when it has no place. */
export function placeText(S, ctx, spec) {
  const at = newStart(S, LENGTH);
  const open = S.project.tracks.some((track) => track.kind === 'text' && !track.locked);
  const newLayer = open && !pickTrack(S, 'title', at, LENGTH);
  const item = addTitle(S, spec, at, { newLayer });
  if (!item) return null;
  if (newLayer) toast(M.LAYER_ADDED);
  ctx.pause();
  S.seek(readableAt(S, { type: 'title', id: item.id }));
  return item;
}

/** The same with the look that the Text tab holds, ready to be typed over. */
export function addTextHere(S, ctx) {
  const item = placeText(S, ctx, titleDefaults());
  if (item) ctx.typeWords();
  return item;
}
