// Files for the preview that do not depend on what the timeline does with them: sound, and sharper copies
// of the videos.
import { api } from '../api.js';
import { trackJob } from '../jobs.js';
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
