// Remove background in the open editor: its queue, and what a person does with it.
import { api } from '../api.js';
import { trackJob } from '../jobs.js';
import { step } from '../ops/step.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { sameCopies } from './groups.js';
import { popOutState, popTarget, removePopOut } from './pop-out.js';
import { createCutoutQueue } from './queue.js';
import { WORDS, subjectReason, subjectUnavailable } from './words.js';

const AFTER_CHANGE = 350;
const AFTER_OPENING = 700;
const PICK = 'Pick a video clip or picture on the timeline first, then use Remove background.';

/** The queue of the open project `S`: {exportBlock(), hold(on), turnOn(S, refs), view(id), …}. */
export function attachCutout(S) {
  let timer = 0;
  let gone = false;
  let subjectBlocked = '';

  const block = (reason) => {
    if (gone || subjectBlocked || !reason) return;
    subjectBlocked = reason;
    S.emit('cutout');
  };
  const ask = (method) => (args) => api(method, { projectId: S.id, ...args });
  const status = ask('cutout.status');
  const cancel = (id) => api('jobs.cancel', { id }).catch(() => {});

  const queue = createCutoutQueue({
    project: () => S.root,
    rev: () => S.rev,
    async flush() {
      for (let i = 0; i < 3; i++) {
        await S.flush();
        if (S.saveState === 'error') return false;
        if (!S.unsaved) return true;
      }
      return !S.unsaved;
    },
    async status(args) {
      const answer = await status(args);
      block(subjectReason(answer));
      return answer;
    },
    prepare: ask('cutout.prepare'),
    track: (id, onProgress) => trackJob(id, { quiet: true, onProgress }),
    cancel,
    apply(id, kind, copies) {
      const media = S.media(id);
      if (gone || !media || sameCopies(media.cutouts?.[kind], copies)) return;
      S.edit('See-through copies', () => M.setCutoutCopies(S.root, id, kind, copies), {
        history: false,
      });
    },
    sleep: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
    onChange() {
      if (gone) return;
      for (const [key, { message }] of queue?.state.failed ?? [])
        if (key.endsWith('|subject') && subjectUnavailable(message)) block(message);
      S.emit('cutout');
      S.emit('busy');
    },
  });

  const soon = (ms) => {
    clearTimeout(timer);
    timer = setTimeout(queue.sync, ms);
  };
  const end = S.on('change', ({ live } = {}) => live || soon(AFTER_CHANGE));
  soon(AFTER_OPENING);
  const now = () => {
    clearTimeout(timer);
    queue.sync();
  };

  /** Removes the background of picked clips and pictures. */
  function turnOn(refs, { src = 'insp-struct' } = {}) {
    const items = refs.filter(({ type }) => type !== 'caption');
    if (!items.length) {
      toast(PICK);
      return;
    }
    const able = items.filter(({ type }) => type === 'clip' || type === 'overlay');
    const put = (project) =>
      (able.length ? able : items).forEach(({ id }) => M.setCutout(project, id, { on: true }));
    if (tryEdit(S, WORDS.title, put, { src })) now();
  }

  /** Lets the person come out of the card, or takes that back. Answers whether it was done. */
  function popOut(type, id) {
    const state = popOutState(S.project, type, S.itemOf(type, id));
    if (state.mode === 'remove') return removePop(type, id);
    if (state.mode === 'no') {
      toast(state.reason);
      return false;
    }
    if (!step(S, WORDS.popLabel, (project) => M.popOut(project, id))) return false;
    S.select(type, id);
    toast(WORDS.popToast, { kind: 'ok', timeout: 9000 });
    now();
    return true;
  }

  function removePop(type, id) {
    let card = null;
    const remove = (project) => (card = removePopOut(project, S.itemOf(type, id)).original);
    if (!S.itemOf(type, id) || !step(S, WORDS.popRemoveLabel, remove)) return false;
    if (card) S.select(S.itemOf('clip', card) ? 'clip' : 'overlay', card);
    toast(WORDS.popRemovedToast, { timeout: 2500 });
    now();
    return true;
  }

  return {
    turnOn,
    popOut,
    view: queue.view,
    chip: queue.chip,
    stop: queue.stop,
    retry: queue.retry,
    hold: queue.hold,
    /** Why no film can be made now, or an empty text. */
    exportBlock: () => (queue.busy ? WORDS.exportBlocked : ''),
    /** Why only people can be cut out here, or an empty text. */
    subjectBlocked: () => subjectBlocked,
    detach() {
      gone = true;
      clearTimeout(timer);
      end();
      queue.close();
    },
  };
}

/** The row of an item's menu. */
export function popOutRows(S, cutout, items) {
  if (items.every(({ type }) => type === 'comp')) return [];
  const one = popTarget(items);
  const state = one && popOutState(S.project, one.type, one.item);
  const remove = state?.mode === 'remove';
  return [
    {
      label: remove ? WORDS.popRemoveLabel : WORDS.popLabel,
      icon: 'user',
      run: () => cutout.popOut(one.type, one.id),
      disabled: !state || state.mode === 'no',
      hint: state ? (state.reason ?? '') : 'Select one item.',
    },
  ];
}
