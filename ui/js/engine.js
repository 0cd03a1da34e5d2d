// Which tools this machine lacks, and how to get them.
import { api } from './api.js';
import { inWords } from './format.js';
import { runJob } from './jobs.js';

export const getStatus = () => api('app.status').catch(() => null);

export const missingOf = (status) =>
  Array.isArray(status?.missing) ? status.missing.filter((entry) => entry?.id) : [];
/** Those that the program can download. */
export const downloadable = (status) =>
  status?.canDownload === false
    ? []
    : missingOf(status).filter((entry) => entry.installable !== false);
export const isMissing = (status, id) => missingOf(status).some((entry) => entry.id === id);

/** Whether videos can be had from links: an old downloader is better than none. */
export const canLink = (status) => status?.tools?.ytdlp !== false;

export const missingLabel = (list) =>
  `Download missing ${list.length === 1 ? list[0].label : 'resources'}`;

/** Why a video cannot be exported yet, or "". */
export function exportBlock(status) {
  const names = missingOf(status)
    .filter(({ id }) => id === 'engine' || id === 'tools')
    .map(({ label }) => label);
  if (!names.length) return '';
  const are = names.length === 1 ? 'is' : 'are';
  return `Exporting needs the ${inWords(names)}, which ${are} not on this computer yet.`;
}

/** Downloads what is missing; answers the new status. */
export async function setupMissing() {
  await runJob('app.setupMissing', {}, { title: 'Downloading what is missing…' });
  return getStatus();
}
