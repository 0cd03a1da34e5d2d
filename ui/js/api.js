// How the page talks to the program: one request function, and the addresses of what it serves.

/** A failed request. Its message is a finished sentence for the person. */
export class ApiError extends Error {
  constructor(message, more = {}) {
    super(message);
    this.name = 'ApiError';
    Object.assign(this, more);
  }
}

export const NOT_ANSWERING = 'The app is not answering. Close Ovrel and open it again.';
const FAILED = 'Something went wrong. Please try again.';
export const UPDATES_OFF = 'Updates are not set up yet.';

// Browsers let requests outlive the page while all their bodies together stay below 64 KiB.
const KEEPALIVE_BYTES = 60_000;
let keepaliveInFlight = 0;

// A character is one to three bytes here, so long texts need no counting.
const bytesOf = (body) =>
  body.length < KEEPALIVE_BYTES ? new TextEncoder().encode(body).length : Infinity;

// Requests that carry a person's latest change.
const LAST = new Set(['project.save', 'hf.edit']);
let mortal = 0; // those under way that end with the page

/** Whether a change of the person is under way that does not arrive when the page is closed at once. */
export const endsWithPage = () => mortal > 0;

async function post(method, body) {
  const request = { method: 'POST', headers: { 'Content-Type': 'application/json' }, body };
  const url = `api/${method}`;
  if (!LAST.has(method)) return fetch(url, request);
  const bytes = bytesOf(body);
  if (keepaliveInFlight + bytes < KEEPALIVE_BYTES) {
    keepaliveInFlight += bytes;
    try {
      return await fetch(url, { ...request, keepalive: true });
    } catch {
      // The browser counts what other pages send as well.
    } finally {
      keepaliveInFlight -= bytes;
    }
  }
  mortal++;
  try {
    return await fetch(url, request);
  } finally {
    mortal--;
  }
}

/**
 * JSON without halves of characters (an emoji cut in two), which the program refuses to read; `body` may be
 * JSON already.
 */
function jsonOf(body) {
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  if (!text.includes('\\ud')) return text;
  return JSON.stringify(typeof body === 'string' ? JSON.parse(body) : body, (_, v) =>
    typeof v === 'string' ? v.toWellFormed() : v,
  );
}

/** Sends one request, of which `body` may be JSON already; answers its data, or throws an ApiError. */
export async function api(method, body = {}) {
  let answer;
  try {
    const response = await post(method, jsonOf(body));
    answer = await response.json();
  } catch {
    throw new ApiError(NOT_ANSWERING, { offline: true });
  }
  if (answer === null || typeof answer !== 'object') {
    throw new ApiError(NOT_ANSWERING, { offline: true });
  }
  if (!answer.ok) throw new ApiError(answer.error || FAILED);
  return answer.data;
}

// --- Addresses -----------------------------------------------------------------------------------

/** The absolute address of a path of the page; the token is part of it. */
export const abs = (path) => new URL(path, document.baseURI).href;

const enc = encodeURIComponent;
const encPath = (path) => String(path).split('/').map(enc).join('/');

// How often a file, or one copy of it, was written again while this page is open.
const renewals = new Map();
const timesOf = (...name) => renewals.get(name.join('/')) ?? 0;

export const mediaUrl = (projectId, mediaId, variant) => {
  const [copy] = variant.split('/'); // which may be asked for without its sound
  const times = timesOf(mediaId) + timesOf(mediaId, copy);
  return (
    abs(`media/${enc(projectId)}/${enc(mediaId)}/${variant}`) + (times ? `?again=${times}` : '')
  );
};
export const sfxUrl = (name) => abs(`sfx/${enc(name)}.mp3`);
export const gsapUrl = () => abs('vendor/gsap.min.js');
/** A project from another computer has other ids: the name behind it finds the same face here. */
export const fontUrl = (ref) =>
  ref?.id ? abs(`font/${enc(ref.id)}${ref.psName ? `/${enc(ref.psName)}` : ''}`) : '';

/**
 * A file of a component in a project. With `files`, the list of its definition, one that is written again
 * has another address: a page keeps showing what it once loaded from the old one.
 */
export const compUrl = (projectId, key, file, files) =>
  abs(`comp/${enc(projectId)}/${enc(key)}/${encPath(file)}`) + versionOf(file, files);
/** The same in the person's own library. */
export const libFileUrl = (folder, path, files) =>
  abs(`complib/${enc(folder)}/${encPath(path)}`) + versionOf(path, files);
function versionOf(file, files) {
  const sha = files?.find(({ path }) => path === file)?.sha;
  return sha ? `?v=${enc(sha)}` : '';
}

export const libraryUrl = (rel) => abs(`library/${encPath(rel)}`);

// --- Facts about media files, fetched once ---------------------------------------------------------

const mediaFacts = new Map();
const factKey = (projectId, mediaId, variant) => JSON.stringify([projectId, mediaId, variant]);

/** The parsed JSON of a media variant, or null. */
export function mediaJson(projectId, mediaId, variant) {
  const key = factKey(projectId, mediaId, variant);
  if (!mediaFacts.has(key)) {
    mediaFacts.set(
      key,
      fetch(mediaUrl(projectId, mediaId, variant))
        .then((response) => (response.ok ? response.json() : null))
        .catch(() => null),
    );
  }
  return mediaFacts.get(key);
}

/** A file has new content: all that the page shows of it has new addresses and is fetched anew. */
export function renewMediaUrls(projectId, mediaId) {
  renewals.set(mediaId, timesOf(mediaId) + 1);
  const start = factKey(projectId, mediaId, '').slice(0, -3);
  for (const key of mediaFacts.keys()) if (key.startsWith(start)) mediaFacts.delete(key);
}

/** A copy of a file has come, where the page may have been given another one so far. */
export const renewCopyUrl = (mediaId, variant) =>
  renewals.set(`${mediaId}/${variant}`, timesOf(mediaId, variant) + 1);

// --- Single requests ---------------------------------------------------------------------------------

export const mediaClean = (args) => api('media.clean', args);
export const mediaPrepare = (args) => api('media.prepare', args);
export const lutImport = (args) => api('lut.import', args);
export const lutRemove = (args) => api('lut.remove', args);
export const lutRead = (args) => api('lut.read', args);
export const lutExport = (args) => api('lut.export', args);
export const addLibraryBackground = (args) => api('library.addBackground', args);

let backgrounds = null;

/** The built-in backgrounds; an empty list when they cannot be read, which the next call tries again. */
export function libraryBackgrounds() {
  backgrounds ??= api('library.backgrounds').then(
    (list) => (Array.isArray(list) ? list : []),
    () => {
      backgrounds = null;
      return [];
    },
  );
  return backgrounds;
}

export function useLibraryCss() {
  if (document.querySelector('link[data-ovr-library-css]')) return;
  const link = document.createElement('link');
  link.rel = 'stylesheet';
  link.href = abs('css/library.css');
  link.dataset.ovrLibraryCss = '';
  document.head.append(link);
}

// --- Updates -----------------------------------------------------------------------------------------

async function update(method, body) {
  try {
    const status = await api(`update.${method}`, body);
    if (status && typeof status === 'object') {
      window.dispatchEvent(new CustomEvent('ovr-update-status', { detail: status }));
    }
    return status;
  } catch (error) {
    if (/^unknown request/i.test(error.message)) throw new ApiError(UPDATES_OFF, { missing: true });
    throw error;
  }
}

export const updateStatus = () => update('status');
export const updateCheck = () => update('check');
export const updateDownload = () => update('download');
export const updateInstall = () => update('install');
export const updateSetAutoCheck = (on) => update('setAutoCheck', { on });
export const updateCancel = () => update('cancel');
export const updateSkip = (version) => update('skip', { version });
export const updateUnskip = () => update('unskip');
export const updateRemindLater = () => update('remindLater');
