// The box "New version": what is new, and the way to it.
import { ic } from '../../icons/icons.js';
import {
  updateCancel,
  updateCheck,
  updateDownload,
  updateRemindLater,
  updateSkip,
  updateStatus,
} from '../api.js';
import { $, el } from '../dom.js';
import { openDialog, toast } from '../ui.js';
import { saveAndInstall } from './upd-install.js';
import { notePoints } from './upd-notes.js';
import { boxView } from './upd-offer.js';

const POLL = 700;
const WRONG = 'Something went wrong. Please try again.';

let open = null;

export const openUpdateBoxNow = () => openUpdateBox();

/** Opens the box, or answers the open one; null when there is nothing new. */
export async function openUpdateBox(given = null) {
  if (open) return open;
  const status = given ?? (await updateStatus().catch(() => null));
  if (open || !status) return open;
  if (!status.latest?.version) {
    toast('You have the latest version.', { timeout: 3500 });
    return null;
  }
  return (open = showBox(status));
}

function text(tag, content, className = '') {
  const made = document.createElement(tag);
  made.textContent = content;
  made.className = className;
  return made;
}

function showBox(first) {
  const { version, notes } = first.latest;
  const { points, more } = notePoints(notes);
  const body = el('<div class="upd"></div>');
  const dialog = openDialog({ title: 'New version', width: 460, className: 'upd-dialog', body });
  let status = first;
  let local = { busy: '', failure: '', stage: '', all: false, done: false };
  let run = 0; // what an older run still waits for no longer counts
  let drawn = '';

  const lead = el('<p class="modal-text"></p>');
  lead.append('Ovrel ', text('b', version), ` is ready. You have ${first.version}.`);

  function notesPart() {
    if (!points.length) return [];
    const list = el('<ul class="upd-notes"></ul>');
    list.append(...[...points, ...(local.all ? more : [])].map((point) => text('li', point)));
    const parts = [text('h3', 'What is new'), list];
    if (more.length && !local.all) {
      parts.push(button(`Show all (${more.length} more)`, 'sm ghost', () => change({ all: true })));
    }
    return parts;
  }

  function button(label, kind, act, disabled = false) {
    const made = text('button', label, `btn ${kind}`);
    made.type = 'button';
    made.disabled = disabled;
    made.addEventListener('click', act);
    return made;
  }

  const bar = (sentence, pc = null) => {
    const box = el(`
      <div class="upd-state" role="status"><p></p>
        <div class="upd-line"><div class="progress ${pc === null ? 'indeterminate' : ''}" role="progressbar"><i></i></div><output></output></div>
      </div>`);
    $('p', box).textContent = sentence;
    if (pc !== null) setBar(box, pc);
    return box;
  };
  const setBar = (box, pc) => {
    $('i', box).style.width = `${pc}%`;
    $('output', box).textContent = `${pc}%`;
    $('.progress', box).setAttribute('aria-valuenow', pc);
  };
  const banner = (kind, icon, sentence) => {
    const box = el(`<div class="banner ${kind}" role="status">${ic(icon, 16)}<span></span></div>`);
    $('span', box).textContent = sentence;
    return box;
  };

  const later = () => button('Remind me later', '', () => dialog.close('later'));
  const gap = () => el('<span class="upd-gap"></span>');
  const PARTS = {
    offer: () => [
      [],
      [
        button('Skip this version', 'ghost', () => dialog.close('skip')),
        gap(),
        later(),
        button('Update now', 'primary', () => drive(true)),
      ],
    ],
    starting: () => [[bar('Getting ready…')], [gap(), button('Update now', 'primary', null, true)]],
    downloading: ({ pc }) => [
      [bar(`Downloading Ovrel ${version}…`, pc)],
      [gap(), button('Stop', '', stop)],
    ],
    installing: () => [[bar(local.stage)], []],
    error: ({ message }) => [
      [banner('warn', 'alert-triangle', message)],
      [gap(), later(), button('Try again', 'primary', () => drive(true))],
    ],
    done: () => [
      [banner('ok', 'check', 'The update is installed. Open Ovrel again to use it.')],
      [gap(), button('Close', 'primary', () => dialog.close('done'))],
    ],
  };

  const view = () => (local.done ? { mode: 'done' } : boxView(status, local));

  function draw() {
    if (!open) return;
    const now = view();
    dialog.lock(now.mode === 'installing');
    if (now.mode === 'downloading' && drawn === 'downloading') return setBar(body, now.pc);
    drawn = now.mode;
    const [state, buttons] = PARTS[now.mode](now);
    const row = el('<div class="upd-buttons"></div>');
    row.append(...buttons);
    body.replaceChildren(lead, ...notesPart(), ...state, row);
    if (!dialog.el.contains(document.activeElement) && !local.busy) {
      const ready = [...row.querySelectorAll('button:not(:disabled)')];
      (ready.find((b) => b.textContent === 'Remind me later') ?? ready.at(-1))?.focus();
    }
    return undefined;
  }

  function change(values) {
    local = { ...local, ...values };
    draw();
  }

  async function drive(install) {
    const mine = ++run;
    const over = () => mine !== run || !open;
    change({ failure: '', done: false });
    if (install && status.blockedReason) return change({ failure: status.blockedReason });
    try {
      change({ busy: 'start' });
      if (['error', 'idle', 'upToDate', 'none'].includes(status.state))
        status = await updateCheck();
      if (!over() && status.state === 'available') status = await updateDownload();
      while (!over() && status.state === 'downloading') {
        change({ busy: '' });
        await new Promise((resolve) => setTimeout(resolve, POLL));
        if (!over()) status = await updateStatus();
      }
      if (over()) return undefined;
      if (install && status.state === 'ready') {
        change({ busy: 'install', stage: 'Saving your work…' });
        status = await saveAndInstall(() => change({ stage: 'Restarting Ovrel…' }));
        if (status.state === 'installing') return undefined; // the new version opens
        local.done = status.state === 'upToDate';
      }
      return change({ busy: '' });
    } catch (error) {
      return over() ? undefined : change({ busy: '', failure: error.message || WRONG });
    }
  }

  async function stop() {
    run++;
    change({ busy: 'start' });
    try {
      status = await updateCancel();
      change({ busy: '' });
    } catch (error) {
      change({ busy: '', failure: error.message });
    }
  }

  dialog.done.then((how) => {
    const { mode } = view();
    open = null;
    run++;
    const tell = (error) => console.warn(error);
    if (how === 'skip') updateSkip(version).catch(tell);
    else if (how !== 'done' && (mode === 'offer' || mode === 'error'))
      updateRemindLater().catch(tell);
  });
  // The first drawing waits until `open` is set.
  queueMicrotask(() => {
    draw();
    if (status.state === 'downloading') drive(false);
  });
  return dialog;
}
