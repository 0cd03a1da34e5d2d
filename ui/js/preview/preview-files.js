// The files that the preview plays and that are made when they are first needed: sound, parts that play
// backwards, and sharper copies of the videos.
import { eachItem } from '../../stage/model/items.js';
import { reversedPart } from '../../stage/model/reversed.js';
import { sequencesOf } from '../../stage/model/usage.js';
import { api, mediaUrl } from '../api.js';
import { runJob, trackJob } from '../jobs.js';
import { toast } from '../ui.js';

const sounds = new Map(); // project id -> the last request, shared by every preview

/**
 * Sees that a project's sound files exist. Never fails: without them videos play their own sound.
 * A request waits for the one before, which does not know the files that came since.
 */
export function ensureSound(projectId) {
  const work = Promise.resolve(sounds.get(projectId))
    .then(() => api('media.sound', { projectId }))
    .then(({ job }) => job && trackJob(job, { title: 'Getting the sound ready…' }))
    .catch((error) => console.warn('preview sound:', error.message))
    .finally(() => {
      if (sounds.get(projectId) === work) sounds.delete(projectId);
    });
  sounds.set(projectId, work);
  return work;
}

const backwards = new Map(); // address of a copy -> the work that sees to it

async function makeBackwards(projectId, mediaId, { from, to }, url) {
  if ((await fetch(url, { method: 'HEAD' })).ok) return false;
  const part = { projectId, mediaId, in: from, out: to };
  await runJob('media.reverse', part, { title: 'Playing it backwards…' });
  return true;
}

/**
 * Sees that there is a copy of every part that plays backwards: an assistant only says so. Answers
 * whether any had to be made since it was asked last.
 */
export async function ensureBackwards(S) {
  const asked = [];
  for (const { timeline } of sequencesOf(S.root))
    for (const { item } of eachItem(timeline)) {
      const part = reversedPart(item);
      const url = part && mediaUrl(S.id, item.media, part.file);
      if (!url || backwards.has(url)) continue;
      const work = makeBackwards(S.id, item.media, part, url).catch((error) => {
        backwards.delete(url);
        console.warn('backwards copy:', error.message);
        return false;
      });
      backwards.set(url, work);
      asked.push(work);
    }
  return (await Promise.all(asked)).includes(true);
}

/** Makes sharper copies of the project's videos; answers whether any were made. */
export async function makeSharp(S) {
  const mediaIds = S.root.media.filter(({ kind }) => kind === 'video').map(({ id }) => id);
  if (!mediaIds.length) return false;
  try {
    const { job } = await api('media.sharpPreview', { projectId: S.id, mediaIds });
    if (!job) return false;
    await trackJob(job, { title: 'Making a sharper preview…' });
    return true;
  } catch (error) {
    if (!error.cancelled)
      toast(`The sharper preview could not be made. ${error.message}`, { kind: 'err' });
    return false;
  }
}
