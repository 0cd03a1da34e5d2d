// Prepared copies of footage: with less noise, or with a look file on the picture.
import { preparedTag, resolveLut } from '../stage/grade.js';
import { ApiError, api } from './api.js';
import { trackJob } from './jobs.js';
import { M } from './stage-api.js';

/**
 * What has to be prepared before the items can take noise level `denoise` (their own when left out):
 * [{mediaId, name, denoise, lut}], one for each file, level and look file.
 */
export function copiesFor(S, items, { denoise } = {}) {
  const needs = new Map();
  for (const item of items) {
    const media = S.media(item.media);
    if (!media) continue;
    const drawn = M.drawnItem(item);
    const lut = media.kind === 'audio' ? null : resolveLut(S.project, drawn);
    const level = denoise === undefined ? drawn.denoise : denoise;
    const clean = level && level !== 'off' ? level : '';
    const tag = preparedTag(clean, lut?.id, lut?.strength);
    if (!tag) continue;
    needs.set(`${media.id} ${tag}`, {
      mediaId: media.id,
      name: media.name,
      denoise: clean || 'off',
      lut: lut ? { id: lut.id, strength: lut.strength } : null,
    });
  }
  return [...needs.values()];
}

/**
 * Makes the copies one after the other. `run` holds `pct` (0 to 1), `jobId` and `cancelled`; `tick()`
 * is called whenever it changed.
 */
export async function prepareCopies(S, combos, run, tick = () => {}) {
  const stop = () => {
    if (run.cancelled) throw new ApiError('Cancelled.', { cancelled: true });
  };
  for (const [i, { mediaId, name, denoise, lut }] of combos.entries()) {
    stop();
    const args = { projectId: S.id, mediaId, name, denoise };
    const answer = await api('media.prepare', lut ? { ...args, lut } : args);
    stop();
    if (!answer?.ready) {
      const job = answer?.jobId || answer?.job;
      if (!job) throw new ApiError('This could not be finished. Please try again.');
      run.jobId = job;
      await trackJob(job, {
        quiet: true,
        title: 'Applying look…',
        onProgress(state) {
          run.pct = (i + (state.progress || 0)) / combos.length;
          tick();
        },
      });
      run.jobId = null;
    }
    run.pct = (i + 1) / combos.length;
    tick();
  }
  stop();
}
