// Putting the file of the Source panel, or its marked part, into the film.
import { addMusic, addOverlay, insertAt } from '../ops.js';
import { toast } from '../ui.js';
import { WORDS, planInsert, planOnTop } from './source-plan.js';
import { rangeOf } from './source-player.js';

export function insertSource(S, media) {
  const plan = planInsert(S.project, media, media && rangeOf(media.id), S.time);
  if (!plan.ok) return void toast(plan.why);
  const r = insertAt(S, plan.what, plan.trackId, plan.at, { label: 'Insert' });
  if (r) S.emit('reveal', r.ids);
}

export function putSourceOnTop(S, media) {
  const plan = planOnTop(S.project, media, media && rangeOf(media.id), S.time);
  if (!plan.ok) return void toast(plan.why);
  const add = plan.sound ? addMusic : addOverlay;
  const { track, newLayer, range } = plan;
  const made = add(S, media, plan.at, { track, newLayer, range, sound: true });
  if (!made) return;
  if (plan.taken) toast(WORDS.taken);
  S.emit('reveal', [made.id]);
}
