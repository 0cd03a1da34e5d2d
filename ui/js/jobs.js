import { ic } from '../icons/icons.js';
import { ApiError, api } from './api.js';
import { clamp, el } from './dom.js';
import { count, inWords } from './format.js';
import { handFree } from './hand.js';
import { toast } from './ui/toast.js';

const POLL = 400;
const RETRY = 800;
const RETRIES = 6;
const wait = (ms) => new Promise((resolve) => setTimeout(resolve, ms));

/** What is said of files that could not be read: [{name, error}]. */
export const unreadText = (failed) =>
  failed.length === 1
    ? failed[0].error
    : `${count(failed.length, 'file')} could not be read: ${inWords(failed.map(({ name }) => name))}.`;

function jobCard(id, title) {
  const card = el(`
    <div class="card-pop job" role="status">
      <div class="job-line">
        ${ic('loader-2', 17, 'spin')}
        <span class="job-text"></span>
        <span class="job-pct"></span>
        <button class="btn sm ghost" type="button">Cancel</button>
      </div>
      <div class="progress indeterminate"><i></i></div>
    </div>`);
  const text = card.querySelector('.job-text');
  const pct = card.querySelector('.job-pct');
  const bar = card.querySelector('.progress');
  const cancel = card.querySelector('button');
  text.textContent = title;
  cancel.addEventListener('click', () => {
    cancel.disabled = true;
    cancel.textContent = 'Cancelling…';
    // The next look at the job shows what became of it.
    api('jobs.cancel', { id }).catch(() => {});
  });
  document.getElementById('stack').append(card);
  return {
    show(job) {
      const progress = clamp(Number(job.progress) || 0, 0, 1);
      const known = progress > 0.001;
      text.textContent = job.message || title;
      // Some jobs tell how far their longest step is; two numbers side by side would not agree.
      const told = /\d\s?%/.test(text.textContent);
      pct.textContent = known && !told ? `${Math.round(progress * 100)}%` : '';
      bar.classList.toggle('indeterminate', !known);
      bar.firstElementChild.style.width = known ? `${Math.round(progress * 100)}%` : '';
    },
    remove: () => card.remove(),
  };
}

const AWAITED = 'ovr-awaits-';

/** The job that the page waited for under a name when it was loaded anew, {id, seen, about}, or null. */
export const awaitedJob = (name) => JSON.parse(sessionStorage.getItem(AWAITED + name));

/**
 * Waits for a job and answers its result. A job that was stopped throws an ApiError with `cancelled`.
 * `quiet` shows no card; `onStart(id)` and `onProgress(job)` follow it. `onPart` gets each piece of the
 * result that is ready before the others but for the first `seen`, one after another, while no hand holds
 * anything. A job with a `name` is found again after a reload (`awaitedJob`), with what is `about` it.
 */
export async function trackJob(
  id,
  { title = 'Working…', name, about, seen = 0, onProgress, onPart, quiet, onStart } = {},
) {
  const card = quiet ? null : jobCard(id, title);
  const note = () =>
    name && sessionStorage.setItem(AWAITED + name, JSON.stringify({ id, seen, about }));
  note();
  try {
    onStart?.(id);
    let failures = 0;
    for (;;) {
      let job;
      try {
        job = await api('jobs.get', { id, seen });
      } catch (error) {
        if (++failures > RETRIES) throw error;
        await wait(RETRY);
        continue;
      }
      failures = 0;
      card?.show(job);
      onProgress?.(job);
      for (const part of job.parts ?? []) {
        seen++;
        await handFree();
        await onPart?.(part);
        note();
      }
      if (job.state === 'running') await wait(POLL);
      else if (job.state === 'done') return job.result;
      else if (job.state === 'cancelled') throw new ApiError('Cancelled.', { cancelled: true });
      else throw new ApiError(job.error || 'This did not work. Please try again.');
    }
  } finally {
    card?.remove();
    if (name) sessionStorage.removeItem(AWAITED + name);
  }
}

/**
 * Waits for a job whose files that could not be read are told here. The result mostly changes the film, so it
 * comes while no hand holds anything.
 */
export async function finishJob(job, opts) {
  const result = await trackJob(job, opts);
  if (result?.failed?.length) toast(unreadText(result.failed), { kind: 'err', timeout: 9000 });
  await handFree();
  return result;
}

/** Sends a request that starts a job, and waits for that job. */
export async function runJob(method, body, opts) {
  const { job } = await api(method, body);
  return finishJob(job, opts);
}
