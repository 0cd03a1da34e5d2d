// Remove background in the open editor: its part of the queue of copies, and what a person does with it.
import { api } from '../api.js';
import { step } from '../ops/step.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';
import { toast } from '../ui.js';
import { sameCopies } from './groups.js';
import { popOutState, popTarget, removePopOut } from './pop-out.js';
import { cutoutWork } from './work.js';
import { WORDS, stepLine, subjectReason, subjectUnavailable } from './words.js';

const PICK = 'Pick a video clip or picture on the timeline first, then use Remove background.';

/** Remove background in the open project `S`; `copies` is its keeper of copies. */
export function attachCutout(S, copies) {
  const { queue } = copies;
  let subjectBlocked = '';

  const block = (reason) => {
    if (subjectBlocked || !reason) return;
    subjectBlocked = reason;
    S.emit('busy');
  };
  const ask = (method) => (args) => api(method, { projectId: S.id, ...args });
  const status = ask('cutout.status');

  const deps = {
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
    failed(kind, message) {
      if (kind === 'subject' && subjectUnavailable(message)) block(message);
    },
    apply(id, kind, made) {
      const media = S.media(id);
      if (S.closed || !media || sameCopies(media.cutouts?.[kind], made)) return;
      S.edit('See-through copies', () => M.setCutoutCopies(S.root, id, kind, made), {
        history: false,
      });
    },
    sleep: (ms) => new Promise((resolve) => setTimeout(resolve, ms)),
  };
  copies.add((project) => cutoutWork(project, deps));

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
    if (tryEdit(S, WORDS.title, put, { src })) copies.look();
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
    copies.look();
    return true;
  }

  function removePop(type, id) {
    let card = null;
    const remove = (project) => (card = removePopOut(project, S.itemOf(type, id)).original);
    if (!S.itemOf(type, id) || !step(S, WORDS.popRemoveLabel, remove)) return false;
    if (card) S.select(S.itemOf('clip', card) ? 'clip' : 'overlay', card);
    toast(WORDS.popRemovedToast, { timeout: 2500 });
    copies.look();
    return true;
  }

  return {
    turnOn,
    popOut,
    /** How far the cut-out of an item is, as `statusText` takes it. */
    view(id) {
      const view = queue.view(id, 'cutout');
      return { ...view, step: stepLine(view.message) };
    },
    stop: queue.stop,
    retry: queue.retry,
    /** Why no film can be made now, or an empty text. */
    exportBlock: () => (queue.running?.type === 'cutout' ? WORDS.exportBlocked : ''),
    /** Why only people can be cut out here, or an empty text. */
    subjectBlocked: () => subjectBlocked,
  };
}

/** The row of an item's menu, where a card is there to come out of. */
export function popOutRows(S, cutout, items) {
  const one = popTarget(items);
  const state = one && popOutState(S.project, one.type, one.item);
  const remove = state?.mode === 'remove';
  if (!remove && !one?.item.mask) return [];
  return [
    {
      label: remove ? WORDS.popRemoveLabel : WORDS.popLabel,
      icon: 'user',
      run: () => cutout.popOut(one.type, one.id),
      disabled: state.mode === 'no',
      hint: state.reason ?? '',
    },
  ];
}
