// Which tools this machine lacks, and how to get them.
import { api } from './api.js';
import { inWords } from './format.js';
import { toast } from './ui/toast.js';
import { runJob, trackJob } from './jobs.js';

export const getStatus = () => api('app.status').catch(() => null);

export const missingOf = (status) =>
  Array.isArray(status?.missing) ? status.missing.filter((entry) => entry?.id) : [];
/** Those that the program can download. */
export const downloadable = (status) =>
  missingOf(status).filter((entry) => entry.installable !== false);
/** Of these, what films need, and what links need: each is offered where it helps. */
export const forFilms = (list) => list.filter(({ id }) => id === 'engine' || id === 'tools');
export const forLinks = (list) => list.filter(({ id }) => id === 'links');
export const isMissing = (status, id) => missingOf(status).some((entry) => entry.id === id);

/** Whether videos can be had from links: an old downloader is better than none. */
export const canLink = (status) => status?.tools?.ytdlp !== false;

export const missingLabel = (list) =>
  `Download missing ${list.length === 1 ? list[0].label : 'resources'}`;

/** Why a video cannot be exported yet, or "". */
export function exportBlock(status) {
  const names = forFilms(missingOf(status)).map(({ label }) => label);
  if (!names.length) return '';
  const are = names.length === 1 ? 'is' : 'are';
  return `Exporting needs the ${inWords(names)}, which ${are} not on this computer yet.`;
}

const TITLE = 'Downloading what is missing…';
let download = null; // the one that runs

export const isDownloading = () => !!download;

/** Every screen hears when it ends, whichever began it: "ovr-tools" with the new status. */
function follow(job) {
  download = job.finally(async () => {
    download = null;
    window.dispatchEvent(new CustomEvent('ovr-tools', { detail: await getStatus() }));
  });
  return download;
}

/** Runs `fn(status)` whenever a download has ended; answers the function that stops this. */
export function onTools(fn) {
  const told = ({ detail }) => fn(detail);
  window.addEventListener('ovr-tools', told);
  return () => window.removeEventListener('ovr-tools', told);
}

/** Downloads what is missing; answers the new status. */
export async function setupMissing() {
  await (download ?? follow(runJob('app.setupMissing', {}, { title: TITLE })));
  return getStatus();
}

/** Shows a download again that began before this page was loaded; answers whether one runs. */
export async function findDownload() {
  if (download) return true;
  const jobs = await api('jobs.running').catch(() => []);
  const job = jobs.find(({ kind }) => kind === 'setup');
  if (!job || download) return !!download;
  follow(trackJob(job.id, { title: TITLE })).catch((error) => {
    if (!error.cancelled) toast(error.message, { kind: 'err' });
  });
  return true;
}
