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

const number = (value) => (typeof value === 'number' ? value : undefined);
const size = (from) => {
  const told = { duration: number(from.duration), width: number(from.width) };
  Object.assign(told, { height: number(from.height), fps: number(from.fps) });
  return Object.fromEntries(Object.entries(told).filter(([, value]) => value !== undefined));
};
const ownName = (record, name) =>
  record?.source === 'link' && name && name !== 'Video from a link' ? { name: String(name) } : {};

const sentence = (text, tone = 'err') => ({ text, tone });

const failed = ({ cancelled, message }) =>
  cancelled
    ? sentence('Stopped. Videos that were finished keep their analysis.', '')
    : sentence(message || 'The analysis did not work.');

const cancel = (job) => api('jobs.cancel', { id: job }).catch(() => {}); // the next poll shows the end

/**
 * The reference videos of the open project `S`, on which "references" is told after every change. It ends
 * with the editor.
 */
export class References {
  /** How the last analysis ended: {text, tone}, or null. */
  lastResult = null;
  /** What the ready cards suggest: {key, value, error}, or null. */
  suggestion = null;
  closed = false;
  #S;
  #known; // the ids of the cards
  #live = new Map(); // the work {kind, msg, pct, job} on a card
  #facts = new Map(); // what the program knows of a card
  #running = null; // the one analysis {job, msg, pct, stopping}
  #asking = false; // for an analysis that is not there yet
  #queue = []; // files that wait to be copied: {id, path}
  #pumping = false;
  #end;

  constructor(S) {
    this.#S = S;
    this.#known = this.refs.map(({ id }) => id);
    this.#end = S.on('change', (detail) => this.#changed(detail));
    this.#takeStrays().then(() => {
      if (!this.closed && this.refs.length) this.refreshFacts();
    });
  }

  detach() {
    this.closed = true;
    this.#end();
  }

  #tell() {
    this.#S.emit('references');
  }

  get refs() {
    return this.#S.root.references ?? [];
  }
  factsOf = (id) => this.#facts.get(id) ?? null;
  jobOf = (id) => this.#live.get(id) ?? null;

  /** The analysis under way, or null. */
  get analysis() {
    return this.#running;
  }
  get cards() {
    return this.refs.map((record) => {
      const known = this.factsOf(record.id);
      return { record, facts: known, state: cardState(record, known, this.jobOf(record.id)) };
    });
  }
  get toAnalyse() {
    return this.cards.filter(({ state }) => state.needsAnalysis && state.prepared);
  }

  // --- The project's list --------------------------------------------------------------------------------

  /** One undo step on the list. What was said of the last analysis may not hold any more. */
  #editList(label, change, key) {
    this.lastResult = null;
    this.#S.edit(label, change, { key, src: SRC });
    this.#tell();
  }

  #addRecords(records) {
    const known = new Set(this.refs.map(({ id }) => id));
    const fresh = records.filter(({ id }) => !known.has(id));
    if (!fresh.length) return;
    const add = () => (this.#S.root.references = [...this.refs, ...fresh]);
    this.#editList('Add video to Za-Rerezav', add);
  }

  #dropRecord(id) {
    const drop = () => (this.#S.root.references = this.refs.filter((record) => record.id !== id));
    this.#editList('Remove video from Za-Rerezav', drop);
  }

  /** Notes facts in the record of a card; null takes one away. No undo step. */
  #patchRec(id, patch) {
    const record = this.refs.find((one) => one.id === id);
    const differs = ([key, value]) => (record[key] ?? null) !== (value ?? null);
    if (this.closed || !record || !Object.entries(patch).some(differs)) return;
    const change = () => {
      const now = this.refs.find((one) => one.id === id);
      for (const [key, value] of Object.entries(patch)) {
        if (value === null || value === undefined) delete now[key];
        else now[key] = value;
      }
      if (now.state !== 'failed') delete now.error;
    };
    this.#S.edit('Update Za-Rerezav video', change, { history: false, src: SRC });
  }

  #failCard(id, error) {
    this.#patchRec(id, { state: 'failed', error: error || FAILED });
  }

  setNote(id, text) {
    const note = cutText(text, NOTE_MAX);
    const record = this.refs.find((one) => one.id === id);
    if (!record || record.note === note) return;
    const change = () => (this.refs.find((one) => one.id === id).note = note);
    this.#editList('Edit Za-Rerezav note', change, `ra-note:${id}`);
  }

  // --- What the program knows ------------------------------------------------------------------------------

  #fromFacts(id) {
    const known = this.factsOf(id);
    if (!known || known.gone || this.jobOf(id)) return;
    const info = known.info ?? {};
    const state = ['ready', 'failed'].includes(known.state) ? known.state : 'new';
    const ready = state === 'ready';
    const record = this.refs.find((one) => one.id === id);
    const stopped = state === 'new' && !known.video && record?.state === 'failed';
    this.#patchRec(id, {
      ...(!stopped && { state, error: state === 'failed' ? String(info.error ?? '') : null }),
      ...size(info),
      ...(typeof info.trimmed === 'boolean' && { trimmed: info.trimmed }),
      ...ownName(info, info.name),
      sheetVersion: (ready && number(info.sheetVersion)) || null,
      noteAtAnalysis: ready && typeof info.noteAtAnalysis === 'string' ? info.noteAtAnalysis : null,
    });
  }

  /** Asks the program about some cards, or all, and follows the work that it has under way there. */
  async refreshFacts(ids = this.refs.map(({ id }) => id)) {
    const ask = async (id) => {
      try {
        this.#facts.set(id, await api('reference.get', { projectId: this.#S.id, id }));
      } catch (error) {
        if (/not in za-rerezav/i.test(error.message)) this.#facts.set(id, GONE);
      }
    };
    await Promise.all(ids.map(ask));
    if (this.closed) return;
    await this.#followFound(ids);
    if (this.closed) return;
    ids.forEach((id) => this.#fromFacts(id));
    this.#tell();
  }

  /** A page that was just opened finds copies, downloads and an analysis that go on. */
  async #followFound(ids) {
    const jobs = new Map(); // id → the cards that it works on, in their order
    for (const id of ids) {
      const { job } = this.factsOf(id) ?? {};
      if (job && !this.jobOf(id)) jobs.set(job, [...(jobs.get(job) ?? []), id]);
    }
    for (const [job, cards] of jobs) {
      const record = await api('jobs.get', { id: job }).catch(() => null);
      if (this.closed || record?.state !== 'running' || this.jobOf(cards[0])) continue;
      if (record.kind !== 'reference') {
        const kind = record.kind === 'reference-download' ? 'download' : 'prepare';
        cards.forEach((id) => this.#follow(id, job, kind));
      } else if (!this.#running) this.#followAnalysis(cards, job);
    }
  }

  // --- Copies and downloads ----------------------------------------------------------------------------------

  /** Follows a job until it ends or another project is opened; `show(message, fraction)` tells of it. */
  async #watch(job, show) {
    const onProgress = ({ message, progress }) => {
      if (this.closed) throw new Error('Another project was opened.');
      show(message, clamp(Number(progress) || 0, 0, 1));
      this.#tell();
    };
    return trackJob(job, { quiet: true, onProgress });
  }

  async #follow(id, job, kind) {
    const msg = kind === 'download' ? 'Downloading…' : 'Making the analysis copy…';
    const work = { kind, msg, pct: 0, job };
    this.#live.set(id, work);
    this.#tell();
    try {
      const done = await this.#watch(job, (message, pct) => {
        Object.assign(work, { msg: message || work.msg, pct });
      });
      if (this.#live.get(id) !== work) return;
      this.#live.delete(id);
      const record = this.refs.find((one) => one.id === id);
      const trimmed = !!done?.trimmed;
      this.#patchRec(id, {
        state: 'new',
        ...ownName(record, done?.name),
        ...size(done ?? {}),
        trimmed,
      });
    } catch (error) {
      if (this.#live.get(id) !== work) return; // the card was taken away, or another project opened
      this.#live.delete(id);
      this.#failCard(id, error.cancelled ? STOPPED : error.message);
    }
    if (!this.closed && this.refs.some((one) => one.id === id)) await this.refreshFacts([id]);
  }

  #queuePrepare(id, path) {
    this.#live.set(id, { kind: 'queued', pct: 0 });
    this.#queue.push({ id, path });
    this.#tell();
    this.#pump();
  }

  /** One copy at a time: they would only slow each other down. */
  async #pump() {
    if (this.#pumping) return;
    this.#pumping = true;
    while (this.#queue.length) {
      const { id, path } = this.#queue.shift();
      if (this.closed || !this.refs.some((record) => record.id === id)) continue;
      try {
        const { job } = await api('reference.prepare', { projectId: this.#S.id, id, path });
        await this.#follow(id, job, 'prepare');
      } catch (error) {
        this.#live.delete(id);
        this.#failCard(id, error.message);
        if (!this.closed) await this.refreshFacts([id]);
      }
    }
    this.#pumping = false;
  }

  /** Adds dropped or picked files; answers a line {text, tone} for the add box, or null. */
  async addFiles(given) {
    const paths = [...new Set(given.filter((path) => typeof path === 'string' && path))];
    if (!paths.length) return null;
    const fit = paths.slice(0, Math.max(0, MAX_REFS - this.refs.length));
    const sent = fit.length ? fit : paths;
    let answer;
    try {
      answer = await api('reference.add', { projectId: this.#S.id, paths: sent });
    } catch (error) {
      return sentence(error.message);
    }
    if (this.closed) return null;
    const refused = answer.refused ?? [];
    const taken = sent.filter((path) => !refused.some((one) => one.path === path));
    this.#addRecords(answer.references);
    answer.references.forEach(({ id }, i) => this.#queuePrepare(id, taken[i]));
    const said = refused.map(({ path, error }) => `${baseName(path)}: ${error}`);
    if (fit.length && fit.length < paths.length)
      said.push(
        `${LIMIT_SENTENCE} ${answer.references.length} of ${paths.length} videos were added.`,
      );
    return said.length ? sentence(said.join(' ')) : null;
  }

  async addLink(given) {
    const url = given.trim();
    if (!url) return sentence('Paste a link to a video page first.');
    let answer;
    try {
      answer = await api('reference.add', { projectId: this.#S.id, url });
    } catch (error) {
      return sentence(error.message);
    }
    if (this.closed) return null;
    this.#addRecords(answer.references);
    if (answer.job) this.#follow(answer.references[0].id, answer.job, 'download');
    return null;
  }

  async retry(id) {
    const card = this.cards.find(({ record }) => record.id === id);
    if (!card) return;
    this.#patchRec(id, { state: 'new' });
    const original = card.facts?.info?.original;
    if (card.state.prepared) await this.analyse([id]);
    else if (card.record.source === 'link') {
      try {
        const body = {
          projectId: this.#S.id,
          id,
          url: card.record.url ?? card.facts?.info?.url ?? '',
        };
        const { job } = await api('reference.download', body);
        if (!this.closed) this.#follow(id, job, 'download');
      } catch (error) {
        this.#failCard(id, error.message);
        this.#tell();
      }
    } else if (original) this.#queuePrepare(id, original);
    else {
      const unknown = 'The original file is not known any more.';
      this.#failCard(id, `${unknown} Remove this card and drop the video in again.`);
      this.#tell();
    }
  }

  #unqueue(id) {
    this.#queue = this.#queue.filter((task) => task.id !== id);
  }

  stopCard(id) {
    const work = this.jobOf(id);
    if (work?.job) return void cancel(work.job);
    if (work?.kind !== 'queued') return;
    this.#unqueue(id);
    this.#live.delete(id);
    this.#failCard(id, STOPPED);
    this.#tell();
  }

  // --- Removing ------------------------------------------------------------------------------------------------

  #forget(id) {
    this.#unqueue(id);
    this.#live.delete(id);
    this.#facts.delete(id);
  }

  /** The program ends the work on the video first, and moves its folder to the Trash. */
  #dropFiles(id) {
    return api('reference.remove', { projectId: this.#S.id, id });
  }

  /** Takes a card away with its files; answers the sentence of a refusal, or "". */
  async removeRef(id) {
    this.#forget(id);
    try {
      await this.#dropFiles(id);
    } catch (error) {
      if (!this.closed) this.refreshFacts([id]);
      return error.message;
    }
    if (!this.closed) this.#dropRecord(id);
    return '';
  }

  /** Takes only the card away, when its files are gone. */
  removeCard(id) {
    this.#forget(id);
    this.#dropRecord(id);
  }

  // --- Analysing -------------------------------------------------------------------------------------------------

  /** Analyses the cards that need it, or `only` these, which may be ready already. */
  async analyse(only) {
    if (this.#asking || this.#running) return;
    let cards = this.toAnalyse;
    if (only) {
      const wanted = ({ record }) => only.includes(record.id);
      cards = cards.filter(wanted);
      if (!cards.length)
        cards = this.cards.filter(
          (card) => wanted(card) && card.state.prepared && noteOk(card.record.note),
        );
    }
    if (!cards.length) return;
    const items = cards.map(({ record: { id, note } }) => ({ id, note: note.trim() }));
    this.lastResult = null;
    let job;
    this.#asking = true;
    try {
      ({ job } = await api('reference.analyse', { projectId: this.#S.id, items }));
    } catch (error) {
      this.lastResult = sentence(error.message);
      this.#tell();
      return;
    } finally {
      this.#asking = false;
    }
    const ids = items.map(({ id }) => id);
    if (!this.closed) await this.#followAnalysis(ids, job);
  }

  async #followAnalysis(ids, job) {
    const mine = { job, msg: 'Starting…', pct: 0, stopping: false };
    this.#running = mine;
    const each = (work) => ids.forEach((id, i) => this.#live.set(id, work(i)));
    const wait = (msg) => ({ kind: 'wait', msg });
    each(() => wait('Waiting for its turn.'));
    this.#tell();
    let done = null;
    let failure = null;
    try {
      done = await this.#watch(job, (message, pct) => {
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
    if (this.closed || this.#running !== mine) return;
    this.#running = null;
    ids.forEach((id) => this.#live.delete(id));
    this.lastResult = failure ? failed(failure) : this.#noteSheets(done?.sheets ?? []);
    const still = this.refs.map(({ id }) => id);
    await this.refreshFacts(ids.filter((id) => still.includes(id)));
  }

  /** Takes up what became of each video; answers the outcome of the whole analysis. */
  #noteSheets(sheets) {
    const bad = sheets.filter(({ ok }) => !ok);
    for (const { id, ok, error, sheetVersion, noteAtAnalysis } of sheets) {
      if (ok) this.#patchRec(id, { state: 'ready', sheetVersion, noteAtAnalysis });
      else this.#failCard(id, error || 'The analysis did not work.');
    }
    const good = sheets.length - bad.length;
    if (!sheets.length) return null; // all were taken away meanwhile
    // A video that was analysed before stays ready, so only this line can say what went wrong.
    const why = [...new Set(bad.map(({ error }) => error).filter(Boolean))].join(' ');
    if (bad.length)
      return sentence(`${good} analysed, ${bad.length} did not work.${why ? ` ${why}` : ''}`);
    return sentence(
      good === 1 ? 'The video is analysed.' : `All ${good} videos are analysed.`,
      'ok',
    );
  }

  stopAnalyse() {
    const analysis = this.#running;
    if (!analysis || analysis.stopping) return;
    analysis.stopping = true;
    cancel(analysis.job);
    this.#tell();
  }

  // --- Suggestions -------------------------------------------------------------------------------------------------

  /** What the suggestion depends on; empty without ready cards. */
  get suggestKey() {
    const ids = readyIds(this.cards);
    const times = ids.map((id) => this.factsOf(id)?.info?.analysed ?? '');
    return ids.length ? `${ids.join(',')}|${times.join(',')}` : '';
  }

  /** Ready edits from the ready cards: {key, value, error}, or null without any. */
  async loadSuggest(fresh = false) {
    const key = this.suggestKey;
    if (!key) {
      this.suggestion = null;
      return null;
    }
    const last = this.suggestion;
    if (!fresh && last?.key === key && last.value) return last;
    const found = { key, value: null, error: '' };
    try {
      if (fresh) await this.#S.flush(); // the program reads the project's file
      found.value = await api('reference.suggest', {
        projectId: this.#S.id,
        ids: readyIds(this.cards),
      });
    } catch (error) {
      found.error = error.message;
    }
    this.suggestion = found;
    this.#tell();
    return found;
  }

  // --- The open project ---------------------------------------------------------------------------------------------

  /**
   * Videos that have a folder and are in no list, as after a crash, would fill places that nobody sees. No
   * undo may take them out again: whoever undoes adding a video loses its files.
   */
  async #takeStrays() {
    const all = await api('reference.list', { projectId: this.#S.id }).catch(() => []);
    const strays = all.filter(({ onDisk, inProject }) => onDisk && !inProject);
    if (!strays.length || this.closed) return;
    const records = strays.map(({ id, name, source, url, note }) => ({
      id,
      source: source === 'link' ? 'link' : 'file',
      name: String(name ?? ''),
      note: cutText(note, NOTE_MAX),
      added: '',
      state: 'new',
      ...(url && { url }),
    }));
    this.#S.editForGood(
      'Find videos of Za-Rerezav',
      'references',
      (list = []) => [
        ...list,
        ...records
          .filter(({ id }) => !list.some((one) => one.id === id))
          .map((one) => ({ ...one })),
      ],
      { src: SRC },
    );
  }

  /** Takes up a change of the project. */
  #changed({ live: dragging, history, external }) {
    if (dragging) return;
    const before = this.#known;
    this.#known = this.refs.map(({ id }) => id);
    if (external) return void this.refreshFacts();
    if (!history) return;
    this.lastResult = null;
    // A card that an undo takes away must leave no folder that fills one of the places.
    for (const id of before.filter((one) => !this.#known.includes(one))) {
      this.#forget(id);
      this.#dropFiles(id).catch(() => {});
    }
    const back = this.#known.filter((id) => !before.includes(id));
    if (this.#known.length) this.refreshFacts(back.length ? back : undefined);
  }
}
