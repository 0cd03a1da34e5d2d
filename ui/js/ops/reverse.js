// Playing backwards, and still pictures of a moment.
import { roundMs } from '../../stage/model/numbers.js';
import { playedPart } from '../../stage/model/reversed.js';
import { speedOf } from '../adv/items.js';
import { api } from '../api.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { clipSpan } from './cut.js';
import { step } from './step.js';

const ABSENT = /unknown|not found|no such|unsupported|not implemented|not available/i;

/** The sentence for a failure; what this version cannot do is told as such. */
export function friendly(error, what) {
  const text = error?.message ?? '';
  if (ABSENT.test(text)) return `${what} is not available in this version of the app yet.`;
  return text || 'This did not work. Please try again.';
}

const fail = (error, what) => {
  if (!error.cancelled) toast(friendly(error, what), { kind: 'err' });
};

/** Plays an item backwards once its copy is there, or forwards again. */
export async function reverseItem(S, copies, type, id) {
  const item = S.itemOf(type, id);
  if (!item || copies.isWaiting(id)) return false;
  if (item.reverse) return step(S, 'Play forwards', (project) => M.setReversed(project, id, null));
  const played = () => {
    const now = S.itemOf(type, id);
    return now && JSON.stringify([now.media, playedPart(now)]);
  };
  const before = played();
  const reverse = (project) => M.setReversed(project, id, {});
  try {
    await copies.before(reverse, { items: [id] });
  } catch (error) {
    fail(error, 'Reverse');
    return false;
  }
  if (played() !== before) {
    toast('The clip changed while it was being reversed. Try again.');
    return false;
  }
  return step(S, 'Reverse', reverse);
}

/** The second of its file that an item shows `local` seconds after its start. */
const momentOf = (item, local) =>
  item.reverse && item.reversed
    ? item.reversed.out - local * speedOf(item)
    : (item.in || 0) + local * speedOf(item);

/** Puts a still picture of the moment at the playhead into the timeline. */
export async function freezeHere(S, type, id, seconds = 2) {
  const item = S.itemOf(type, id);
  const span = type === 'clip' ? clipSpan(S, id) : null;
  const start = span?.start ?? item?.start ?? 0;
  const end = span?.end ?? start + (item?.duration ?? 0);
  const t = S.time;
  if (!item || t < start + 0.05 || t > end - 0.05) {
    toast('Move the playhead onto the clip to freeze that frame.');
    return false;
  }
  let media;
  try {
    const at = roundMs(Math.max(0, momentOf(item, t - start)));
    const args = { projectId: S.id, mediaId: item.media, at };
    media = (await api('media.freezeFrame', args))?.media;
  } catch (error) {
    fail(error, 'Freeze frame');
    return false;
  }
  if (!media) {
    toast('Freeze frame did not work. Please try again.', { kind: 'err' });
    return false;
  }
  if (!S.itemOf(type, id)) return false;
  const done = step(S, 'Freeze frame', (project) => {
    const root = project.root ?? project;
    if (!root.media.some((known) => known.id === media.id)) root.media = [...root.media, media];
    M.insertFreeze(project, id, t, media.id, seconds);
  });
  if (!done) return false;
  const list = type === 'clip' ? S.project.clips : S.project.overlays;
  const picture = list.findLast((one) => one.media === media.id);
  if (picture) S.select(type, picture.id);
  return true;
}
