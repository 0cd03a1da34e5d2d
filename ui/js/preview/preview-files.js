// The files that the preview plays and that are made when they are first needed: sound, and sharper
// copies of the videos.
import { api } from '../api.js';
import { trackJob } from '../jobs.js';
import { toast } from '../ui.js';

const sounds = new Map(); // project id -> the request under way, shared by every preview

/** Sees that a project's sound files exist. Never fails: without them videos play their own sound. */
export function ensureSound(projectId) {
  if (!sounds.has(projectId)) {
    const work = api('media.sound', { projectId })
      .then(({ job }) => job && trackJob(job, { title: 'Getting the sound ready…' }))
      .catch((error) => console.warn('preview sound:', error.message))
      .finally(() => sounds.delete(projectId));
    sounds.set(projectId, work);
  }
  return sounds.get(projectId);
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
