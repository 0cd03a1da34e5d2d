// Numbers, times and paths as people read them.

const two = (n) => String(n).padStart(2, '0');

/** 00:00:01:12 */
export function timecode(t, fps = 30) {
  const rate = Math.max(1, Math.round(fps) || 1);
  const frames = Math.round(Math.max(0, t || 0) * rate);
  const s = Math.floor(frames / rate);
  return [Math.floor(s / 3600), Math.floor(s / 60) % 60, s % 60, frames % rate].map(two).join(':');
}

/** 1:05, the second that runs, as in a timecode; or 0:07.5 with decimals */
export function clock(t, decimals = 0) {
  const unit = 10 ** decimals;
  const exact = Math.max(0, t || 0) * unit;
  const all = decimals ? Math.round(exact) : Math.floor(exact + 1e-6);
  const seconds = (all % (60 * unit)) / unit;
  const text = seconds.toFixed(decimals).padStart(decimals ? decimals + 3 : 2, '0');
  return `${Math.floor(all / (60 * unit))}:${text}`;
}

/** 01:05, whole seconds as in a timecode; a file may miss the last one by a frame */
export function duration(t) {
  const s = Math.floor(Math.max(0, t || 0) + 0.042);
  return `${two(Math.floor(s / 60))}:${two(s % 60)}`;
}

/** 2 s, 2.5 s */
export const secs = (t, d = 1) =>
  `${Number(t || 0)
    .toFixed(d)
    .replace(/\.0+$/, '')} s`;

/** "0.60 s · 18 frames" */
export function durText(t, fps = 30) {
  const frames = Math.max(1, Math.round(t * (fps || 30)));
  return `${t.toFixed(2)} s · ${frames} ${frames === 1 ? 'frame' : 'frames'}`;
}

const MB = 1024 * 1024;

export function bytes(n) {
  if (!n) return '0 MB';
  if (n < MB / 10) return `${Math.max(1, Math.round(n / 1024))} KB`;
  const mb = n / MB;
  if (mb >= 1024) return `${(mb / 1024).toFixed(1)} GB`;
  return `${mb >= 100 ? Math.round(mb) : mb.toFixed(1)} MB`;
}

/** An ISO time as words: "just now", "5 min ago", "yesterday". */
export function ago(iso) {
  const then = new Date(iso);
  const seconds = (Date.now() - then) / 1000;
  if (!iso || Number.isNaN(seconds)) return '';
  if (seconds < 45) return 'just now';
  if (seconds < 3600) return `${Math.round(seconds / 60)} min ago`;
  if (seconds < 86400) {
    const hours = Math.round(seconds / 3600);
    return `${hours} ${hours === 1 ? 'hour' : 'hours'} ago`;
  }
  const days = Math.round(seconds / 86400);
  if (days === 1) return 'yesterday';
  if (days < 14) return `${days} days ago`;
  if (days < 60) return `${Math.round(days / 7)} weeks ago`;
  return then.toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' });
}

export const baseName = (path) => String(path).slice(String(path).lastIndexOf('/') + 1);
export const stripExt = (name) => String(name).replace(/\.[^./]*$/, '');
export const dirName = (path) => String(path).slice(0, Math.max(0, String(path).lastIndexOf('/')));

/** A path with the home folder as "~". */
export const prettyPath = (path) =>
  String(path ?? '').replace(/^(?:\/(?:Users|home)\/[^/]+|\/root)(?=\/|$)/, '~');

/** "1 file", "3 files" */
export const count = (n, word, words = `${word}s`) => `${n} ${n === 1 ? word : words}`;

/** "a, b and c" */
export const inWords = (parts) =>
  parts.length < 2 ? parts.join('') : `${parts.slice(0, -1).join(', ')} and ${parts.at(-1)}`;
