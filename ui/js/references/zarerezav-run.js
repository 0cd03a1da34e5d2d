// The work behind the Za-Rerezav tab: the project's reference videos, their copies, downloads and
// analyses. It goes on while the tab is closed; the tab is told of every change.
import { api } from '../api.js';
import { clamp, cutText } from '../dom.js';
import { baseName } from '../format.js';
import { trackJob } from '../jobs.js';
import {
  GONE,
  LIMIT_SENTENCE,
  MAX_REFS,
  NOTE_MAX,
  cardState,
  noteOk,
  readyIds,
} from './zarerezav-model.js';

const SRC = 'zarerezav';
const FAILED = 'This did not work. Please try again.';
const STOPPED = 'Stopped. Press Try again to start it over.';

let open = null; // the session of the editor that is open
const live = new Map(); // the work {kind, msg, pct, job} on a card
const facts = new Map(); // what the program knows of a card
const results = new Map(); // how the last analysis of a project ended: {text, tone}
const suggestions = new Map(); // of a project: {key, value, error}
let running = null; // the one analysis {project, ids, job, msg, pct, stopping}
let asking = false; // for an analysis that is not there yet
let queue = []; // files that wait to be copied: {S, id, path}
let pumping = false;
const listeners = new Set();

const keyOf = (S, id) => `${S.id}/${id}`;
const tell = () => [...listeners].forEach((listener) => listener());

/** Calls `listener` after every change; answers the function that ends it. */
export function onChange(listener) {
  listeners.add(listener);
  return () => listeners.delete(listener);
}

export const refsOf = (S) => S.root.references ?? [];
export const factsOf = (S, id) => facts.get(keyOf(S, id)) ?? null;
export const jobOf = (S, id) => live.get(keyOf(S, id)) ?? null;
export const analyseState = (S) => (running?.project === S.id ? running : null);
export const lastResult = (S) => results.get(S.id) ?? null;
export const suggestionOf = (S) => suggestions.get(S.id) ?? null;

export const cardsOf = (S) =>
  refsOf(S).map((record) => {
    const known = factsOf(S, record.id);
    return { record, facts: known, state: cardState(record, known, jobOf(S, record.id)) };
  });
const cardOf = (S, id) => cardsOf(S).find(({ record }) => record.id === id) ?? null;
export const toAnalyse = (S) =>
  cardsOf(S).filter(({ state }) => state.needsAnalysis && state.prepared);

// --- The project's list --------------------------------------------------------------------------------

/** One undo step on the list. What was said of the last analysis may not hold any more. */
function editList(S, label, change, key) {
  results.delete(S.id);
  S.edit(label, change, { key, src: SRC });
  tell();
}

function addRecords(S, records) {
  const known = new Set(refsOf(S).map(({ id }) => id));
  const fresh = records.filter(({ id }) => !known.has(id));
  if (!fresh.length) return;
  const add = () => (S.root.references = [...refsOf(S), ...fresh]);
  editList(S, 'Add video to Za-Rerezav', add);
}

function dropRecord(S, id) {
  const drop = () => (S.root.references = refsOf(S).filter((record) => record.id !== id));
  editList(S, 'Remove video from Za-Rerezav', drop);
}

/** Notes facts in the record of a card; null takes one away. No undo step. */
function patchRec(S, id, patch) {
  const record = refsOf(S).find((one) => one.id === id);
  const differs = ([key, value]) => (record[key] ?? null) !== (value ?? null);
  if (S !== open || !record || !Object.entries(patch).some(differs)) return;
  const change = () => {
    const now = refsOf(S).find((one) => one.id === id);
    for (const [key, value] of Object.entries(patch)) {
      if (value === null || value === undefined) delete now[key];
      else now[key] = value;
    }
    if (now.state !== 'failed') delete now.error;
  };
  S.edit('Update Za-Rerezav video', change, { history: false, src: SRC });
}

const failCard = (S, id, error) => patchRec(S, id, { state: 'failed', error: error || FAILED });

export function setNote(S, id, text) {
  const note = cutText(text, NOTE_MAX);
  const record = refsOf(S).find((one) => one.id === id);
  if (!record || record.note === note) return;
  const change = () => (refsOf(S).find((one) => one.id === id).note = note);
  editList(S, 'Edit Za-Rerezav note', change, `ra-note:${id}`);
}

// --- What the program knows ------------------------------------------------------------------------------

const number = (value) => (typeof value === 'number' ? value : undefined);
const size = (from) => {
  const told = { duration: number(from.duration), width: number(from.width) };
  Object.assign(told, { height: number(from.height), fps: number(from.fps) });
  return Object.fromEntries(Object.entries(told).filter(([, value]) => value !== undefined));
};
const ownName = (record, name) =>
  record?.source === 'link' && name && name !== 'Video from a link' ? { name: String(name) } : {};

function fromFacts(S, id) {
  const known = factsOf(S, id);
  if (!known || known.gone || jobOf(S, id)) return;
  const info = known.info ?? {};
  const state = ['ready', 'failed'].includes(known.state) ? known.state : 'new';
  const ready = state === 'ready';
  const record = refsOf(S).find((one) => one.id === id);
  const stopped = state === 'new' && !known.video && record?.state === 'failed';
  patchRec(S, id, {
    ...(!stopped && { state, error: state === 'failed' ? String(info.error ?? '') : null }),
    ...size(info),
    ...(typeof info.trimmed === 'boolean' && { trimmed: info.trimmed }),
    ...ownName(info, info.name),
    sheetVersion: (ready && number(info.sheetVersion)) || null,
    noteAtAnalysis: ready && typeof info.noteAtAnalysis === 'string' ? info.noteAtAnalysis : null,
  });
}

/** Asks the program about some cards, or all, and follows the work that it has under way there. */
export async function refreshFacts(S, ids = refsOf(S).map(({ id }) => id)) {
  const ask = async (id) => {
    try {
      facts.set(keyOf(S, id), await api('reference.get', { projectId: S.id, id }));
    } catch (error) {
      if (/not in za-rerezav/i.test(error.message)) facts.set(keyOf(S, id), GONE);
    }
  };
  await Promise.all(ids.map(ask));
  if (S !== open) return;
  await followFound(S, ids);
  if (S !== open) return;
  ids.forEach((id) => fromFacts(S, id));
  tell();
}

/** A page that was just opened finds copies, downloads and an analysis that go on. */
async function followFound(S, ids) {
  const jobs = new Map(); // id → the cards that it works on, in their order
  for (const id of ids) {
    const { job } = factsOf(S, id) ?? {};
    if (job && !jobOf(S, id)) jobs.set(job, [...(jobs.get(job) ?? []), id]);
  }
  for (const [job, cards] of jobs) {
    const record = await api('jobs.get', { id: job }).catch(() => null);
    if (S !== open || record?.state !== 'running' || jobOf(S, cards[0])) continue;
    if (record.kind !== 'reference') {
      const kind = record.kind === 'reference-download' ? 'download' : 'prepare';
      cards.forEach((id) => follow(S, id, job, kind));
    } else if (!running) followAnalysis(S, cards, job);
  }
}

// --- Copies and downloads ----------------------------------------------------------------------------------

/** Follows a job until it ends or another project is opened; `show(message, fraction)` tells of it. */
async function watch(S, job, show) {
  const onProgress = ({ message, progress }) => {
    if (S !== open) throw new Error('Another project was opened.');
    show(message, clamp(Number(progress) || 0, 0, 1));
    tell();
  };
  return trackJob(job, { quiet: true, onProgress });
}

async function follow(S, id, job, kind) {
  const key = keyOf(S, id);
  const msg = kind === 'download' ? 'Downloading…' : 'Making the analysis copy…';
  const work = { kind, msg, pct: 0, job };
  live.set(key, work);
  tell();
  try {
    const done = await watch(S, job, (message, pct) => {
      Object.assign(work, { msg: message || work.msg, pct });
    });
    if (live.get(key) !== work) return;
    live.delete(key);
    const record = refsOf(S).find((one) => one.id === id);
    const trimmed = !!done?.trimmed;
    patchRec(S, id, { state: 'new', ...ownName(record, done?.name), ...size(done ?? {}), trimmed });
  } catch (error) {
    if (live.get(key) !== work) return; // the card was taken away, or another project opened
    live.delete(key);
    failCard(S, id, error.cancelled ? STOPPED : error.message);
  }
  if (S === open && refsOf(S).some((one) => one.id === id)) await refreshFacts(S, [id]);
}

function queuePrepare(S, id, path) {
  live.set(keyOf(S, id), { kind: 'queued', pct: 0 });
  queue.push({ S, id, path });
  tell();
  pump();
}

/** One copy at a time: they would only slow each other down. */
async function pump() {
  if (pumping) return;
  pumping = true;
  while (queue.length) {
    const { S, id, path } = queue.shift();
    if (S !== open || !refsOf(S).some((record) => record.id === id)) continue;
    try {
      const { job } = await api('reference.prepare', { projectId: S.id, id, path });
      await follow(S, id, job, 'prepare');
    } catch (error) {
      live.delete(keyOf(S, id));
      failCard(S, id, error.message);
      if (S === open) await refreshFacts(S, [id]);
    }
  }
  pumping = false;
}

const sentence = (text, tone = 'err') => ({ text, tone });

/** Adds dropped or picked files; answers a line {text, tone} for the add box, or null. */
export async function addFiles(S, given) {
  const paths = [...new Set(given.filter((path) => typeof path === 'string' && path))];
  if (!paths.length) return null;
  const fit = paths.slice(0, Math.max(0, MAX_REFS - refsOf(S).length));
  const sent = fit.length ? fit : paths;
  let answer;
  try {
    answer = await api('reference.add', { projectId: S.id, paths: sent });
  } catch (error) {
    return sentence(error.message);
  }
  if (S !== open) return null;
  const refused = answer.refused ?? [];
  const taken = sent.filter((path) => !refused.some((one) => one.path === path));
  addRecords(S, answer.references);
  answer.references.forEach(({ id }, i) => queuePrepare(S, id, taken[i]));
  const said = refused.map(({ path, error }) => `${baseName(path)}: ${error}`);
  if (fit.length && fit.length < paths.length)
    said.push(
      `${LIMIT_SENTENCE} ${answer.references.length} of ${paths.length} videos were added.`,
    );
  return said.length ? sentence(said.join(' ')) : null;
}

export async function addLink(S, given) {
  const url = given.trim();
  if (!url) return sentence('Paste a link to a video page first.');
  let answer;
  try {
    answer = await api('reference.add', { projectId: S.id, url });
  } catch (error) {
    return sentence(error.message);
  }
  if (S !== open) return null;
  addRecords(S, answer.references);
  if (answer.job) follow(S, answer.references[0].id, answer.job, 'download');
  return null;
}

export async function retry(S, id) {
  const card = cardOf(S, id);
  if (!card) return;
  patchRec(S, id, { state: 'new' });
  const original = card.facts?.info?.original;
  if (card.state.prepared) await analyse(S, [id]);
  else if (card.record.source === 'link') {
    try {
      const body = { projectId: S.id, id, url: card.record.url ?? card.facts?.info?.url ?? '' };
      const { job } = await api('reference.download', body);
      if (S === open) follow(S, id, job, 'download');
    } catch (error) {
      failCard(S, id, error.message);
      tell();
    }
  } else if (original) queuePrepare(S, id, original);
  else {
    const unknown = 'The original file is not known any more.';
    failCard(S, id, `${unknown} Remove this card and drop the video in again.`);
    tell();
  }
}

const unqueue = (S, id) => (queue = queue.filter((task) => task.S !== S || task.id !== id));
const cancel = (job) => api('jobs.cancel', { id: job }).catch(() => {}); // the next poll shows the end

export function stopCard(S, id) {
  const work = jobOf(S, id);
  if (work?.job) return void cancel(work.job);
  if (work?.kind !== 'queued') return;
  unqueue(S, id);
  live.delete(keyOf(S, id));
  failCard(S, id, STOPPED);
  tell();
}

// --- Removing ------------------------------------------------------------------------------------------------

function forget(S, id) {
  unqueue(S, id);
  live.delete(keyOf(S, id));
  facts.delete(keyOf(S, id));
}

/** The program ends the work on the video first, and moves its folder to the Trash. */
const dropFiles = (S, id) => api('reference.remove', { projectId: S.id, id });

/** Takes a card away with its files; answers the sentence of a refusal, or "". */
export async function removeRef(S, id) {
  forget(S, id);
  try {
    await dropFiles(S, id);
  } catch (error) {
    if (S === open) refreshFacts(S, [id]);
    return error.message;
  }
  if (S === open) dropRecord(S, id);
  return '';
}

/** Takes only the card away, when its files are gone. */
export function removeCard(S, id) {
  forget(S, id);
  dropRecord(S, id);
}

// --- Analysing -------------------------------------------------------------------------------------------------

/** Analyses the cards that need it, or `only` these, which may be ready already. */
export async function analyse(S, only) {
  if (asking || analyseState(S)) return;
  let cards = toAnalyse(S);
  if (only) {
    const wanted = ({ record }) => only.includes(record.id);
    cards = cards.filter(wanted);
    if (!cards.length)
      cards = cardsOf(S).filter(
        (card) => wanted(card) && card.state.prepared && noteOk(card.record.note),
      );
  }
  if (!cards.length) return;
  const items = cards.map(({ record: { id, note } }) => ({ id, note: note.trim() }));
  results.delete(S.id);
  let job;
  asking = true;
  try {
    ({ job } = await api('reference.analyse', { projectId: S.id, items }));
  } catch (error) {
    results.set(S.id, sentence(error.message));
    tell();
    return;
  } finally {
    asking = false;
  }
  const ids = items.map(({ id }) => id);
  if (S === open) await followAnalysis(S, ids, job);
}

async function followAnalysis(S, ids, job) {
  const mine = { project: S.id, ids, job, msg: 'Starting…', pct: 0, stopping: false };
  running = mine;
  const each = (work) => ids.forEach((id, i) => live.set(keyOf(S, id), work(i)));
  const wait = (msg) => ({ kind: 'wait', msg });
  each(() => wait('Waiting for its turn.'));
  tell();
  let done = null;
  let failure = null;
  try {
    done = await watch(S, job, (message, pct) => {
      Object.assign(mine, { msg: message || mine.msg, pct });
      const at = Number(/video (\d+) of \d+/i.exec(mine.msg)?.[1] ?? 0) - 1;
      each((i) => {
        if (i === at) return { kind: 'analyse', msg: mine.msg, pct };
        return wait(i < at ? 'Done. Finishing up…' : 'Waiting for its turn.');
      });
    });
  } catch (error) {
    failure = error;
  }
  if (S !== open || running !== mine) return;
  running = null;
  ids.forEach((id) => live.delete(keyOf(S, id)));
  results.set(S.id, failure ? failed(failure) : noteSheets(S, done?.sheets ?? []));
  const still = refsOf(S).map(({ id }) => id);
  await refreshFacts(
    S,
    ids.filter((id) => still.includes(id)),
  );
}

const failed = ({ cancelled, message }) =>
  cancelled
    ? sentence('Stopped. Videos that were finished keep their analysis.', '')
    : sentence(message || 'The analysis did not work.');

/** Takes up what became of each video; answers the outcome of the whole analysis. */
function noteSheets(S, sheets) {
  const bad = sheets.filter(({ ok }) => !ok);
  for (const { id, ok, error, sheetVersion, noteAtAnalysis } of sheets) {
    if (ok) patchRec(S, id, { state: 'ready', sheetVersion, noteAtAnalysis });
    else failCard(S, id, error || 'The analysis did not work.');
  }
  const good = sheets.length - bad.length;
  if (!sheets.length) return null; // all were taken away meanwhile
  // A video that was analysed before stays ready, so only this line can say what went wrong.
  const why = [...new Set(bad.map(({ error }) => error).filter(Boolean))].join(' ');
  if (bad.length)
    return sentence(`${good} analysed, ${bad.length} did not work.${why ? ` ${why}` : ''}`);
  return sentence(good === 1 ? 'The video is analysed.' : `All ${good} videos are analysed.`, 'ok');
}

export function stopAnalyse(S) {
  const analysis = analyseState(S);
  if (!analysis || analysis.stopping) return;
  analysis.stopping = true;
  cancel(analysis.job);
  tell();
}

// --- Suggestions -------------------------------------------------------------------------------------------------

export const suggestKey = (S) => {
  const ids = readyIds(cardsOf(S));
  const times = ids.map((id) => factsOf(S, id)?.info?.analysed ?? '');
  return ids.length ? `${ids.join(',')}|${times.join(',')}` : '';
};

/** Ready edits from the ready cards: {key, value, error}, or null without any. */
export async function loadSuggest(S, fresh = false) {
  const key = suggestKey(S);
  if (!key) {
    suggestions.delete(S.id);
    return null;
  }
  const last = suggestionOf(S);
  if (!fresh && last?.key === key && last.value) return last;
  const found = { key, value: null, error: '' };
  try {
    if (fresh) await S.flush(); // the program reads the project's file
    found.value = await api('reference.suggest', { projectId: S.id, ids: readyIds(cardsOf(S)) });
  } catch (error) {
    found.error = error.message;
  }
  suggestions.set(S.id, found);
  tell();
  return found;
}

// --- The open project ---------------------------------------------------------------------------------------------

/**
 * Videos that have a folder and are in no list, as after a crash, would fill places that nobody sees. No
 * undo may take them out again: whoever undoes adding a video loses its files.
 */
async function takeStrays(S) {
  const all = await api('reference.list', { projectId: S.id }).catch(() => []);
  const strays = all.filter(({ onDisk, inProject }) => onDisk && !inProject);
  if (!strays.length || S !== open) return;
  const records = strays.map(({ id, name, source, url, note }) => ({
    id,
    source: source === 'link' ? 'link' : 'file',
    name: String(name ?? ''),
    note: cutText(note, NOTE_MAX),
    added: '',
    state: 'new',
    ...(url && { url }),
  }));
  S.editForGood(
    'Find videos of Za-Rerezav',
    'references',
    (list = []) => [
      ...list,
      ...records.filter(({ id }) => !list.some((one) => one.id === id)).map((one) => ({ ...one })),
    ],
    { src: SRC },
  );
}

/** Called when a project opens; answers the function that ends it. */
export function attach(S) {
  if (open === S) return () => {};
  open = S;
  running = null;
  live.clear();
  let known = refsOf(S).map(({ id }) => id);
  const stop = S.on('change', ({ live: dragging, history, external }) => {
    if (dragging) return;
    const before = known;
    known = refsOf(S).map(({ id }) => id);
    if (external) return void refreshFacts(S);
    if (!history) return;
    results.delete(S.id);
    // A card that an undo takes away must leave no folder that fills one of the places.
    for (const id of before.filter((one) => !known.includes(one))) {
      forget(S, id);
      dropFiles(S, id).catch(() => {});
    }
    const back = known.filter((id) => !before.includes(id));
    if (known.length) refreshFacts(S, back.length ? back : undefined);
  });
  takeStrays(S).then(() => {
    if (S === open && refsOf(S).length) return refreshFacts(S);
  });
  return () => {
    stop();
    if (open === S) open = null;
  };
}
