// "Updates": which version this is, and the way to a newer one.
import { ic } from '../../icons/icons.js';
import {
  api,
  updateCheck,
  updateDownload,
  updateSetAutoCheck,
  updateStatus,
  updateUnskip,
} from '../api.js';
import { $, el } from '../dom.js';
import { ago } from '../format.js';
import { toast } from '../ui.js';
import { saveAndInstall } from '../updates/upd-install.js';
import { percent } from '../updates/upd-offer.js';
import { button, headHtml, row, toggle } from './rows.js';

const POLL = 700;
const WRONG = 'Something went wrong. Please try again.';
const OFF = 'Updates are not set up yet.';
const AUTO =
  'Looks for a new version every time Ovrel opens, and then about once a day. If there is one, a box tells you what is new. Nothing is downloaded until you say so.';

const RUN = {
  check: updateCheck,
  download: updateDownload,
  install: () => saveAndInstall(),
  unskip: updateUnskip,
};

/** Draws the page into `page`; `stop` ends what it keeps running. */
export function mountUpdates(page, { fallbackVersion = '' } = {}) {
  let status = null;
  let busy = '';
  let failure = '';
  let version = fallbackVersion;
  let stopped = false;
  let timer = 0;
  let drawn = '';

  function view() {
    if (status?.configured === false || failure === OFF) return 'off';
    if (busy === 'install' || status?.state === 'installing') return 'installing';
    if (busy === 'check' || status?.state === 'checking') return 'checking';
    if (failure && status?.state !== 'error') return 'failed';
    return status?.state ?? 'none';
  }

  const line = (icon, sentence, cls = '') => {
    const made = el(`<p class="upd-row ${cls}">${icon}<span></span></p>`);
    $('span', made).textContent = sentence;
    return made;
  };
  const act = (label, kind, id, off = false) => {
    const made = button(label, () => run(id), kind);
    made.disabled = off || !!busy;
    return made;
  };
  const spinner = () => ic('loader-2', 16, 'spin');
  const latest = () => status?.latest?.version;
  const named = (other) => (latest() ? `Version ${latest()}` : other);

  const BOX = {
    off: () => [line('', OFF)],
    checking: () => [line(spinner(), 'Checking…')],
    upToDate: () => [line(ic('check', 16), 'You have the latest version')],
    available: () => {
      const size = status.latest?.size;
      const mb = size ? ` (${Math.max(1, Math.round(size / 2 ** 20))} MB)` : '';
      const label = busy === 'download' ? 'Starting…' : 'Download';
      return [
        line('', `${named('A new version')} is ready to download${mb}`),
        act(label, 'primary', 'download'),
      ];
    },
    downloading: () => {
      const bar = el(
        '<div class="upd-line"><div class="progress" role="progressbar"><i></i></div><output></output></div>',
      );
      setBar(bar);
      return [line('', `Downloading${latest() ? ` version ${latest()}` : ''}…`), bar];
    },
    ready: () => [
      line(ic('check', 16), `${named('The new version')} is ready to install`),
      act('Restart and update', 'primary', 'install', status.canInstall === false),
    ],
    installing: () => {
      const waiting = button('Restarting…', () => {});
      waiting.disabled = true;
      return [line(spinner(), 'Restarting…'), waiting];
    },
    error: () => [
      line(ic('alert-triangle', 16), status.error || WRONG, 'warn'),
      act('Try again', '', 'check'),
    ],
    failed: () => [line(ic('alert-triangle', 16), failure, 'warn'), act('Try again', '', 'check')],
  };
  const waiting = () => [line('', 'Press “Check for updates” to see if there is a new version.')];

  function setBar(box) {
    const pc = percent(status?.progress);
    $('i', box).style.width = `${pc}%`;
    $('output', box).textContent = `${pc}%`;
    $('.progress', box).setAttribute('aria-valuenow', pc);
  }

  function draw() {
    if (stopped) return;
    const now = view();
    if (now === 'downloading' && drawn === now) return setBar(page);
    drawn = now;
    const off = now === 'off';
    const working = ['checking', 'downloading', 'installing'].includes(now) || !!busy;
    page.innerHTML = headHtml('Updates', 'Keep Ovrel up to date. Your projects are not touched.');

    const check = button(now === 'checking' ? 'Checking…' : 'Check for updates', () =>
      run('check'),
    );
    check.disabled = off || working;
    const last = !off && status?.lastChecked ? `Last checked ${ago(status.lastChecked)}` : '';
    row(page, { label: `Version ${status?.version || version}`, hint: last }, check);

    const auto = toggle(status?.autoCheck !== false, setAuto);
    auto.disabled = off;
    row(page, { label: 'Check automatically', hint: AUTO }, auto);

    const box = el('<div class="upd-box" role="status"></div>');
    box.append(...(BOX[now] ?? waiting)());
    page.append(box);

    if (status?.skipped && !off) {
      const skipped = line('', `Skipped version: ${status.skipped} · `, 'muted');
      skipped.append(act('Show it again', 'sm ghost', 'unskip'));
      page.append(skipped);
    }
    if (!['available', 'downloading', 'ready'].includes(now)) return undefined;
    if (status.canInstall === false && status.blockedReason) {
      page.append(line(ic('alert-triangle', 16), status.blockedReason, 'warn'));
    }
    const notes = status.latest?.notes?.trim();
    if (notes) {
      const text = el('<pre class="upd-text" tabindex="0"></pre>');
      text.textContent = notes;
      page.append(el('<h4 class="set-label">What is new</h4>'), text);
    }
    return undefined;
  }

  function poll() {
    clearTimeout(timer);
    const moving = ['downloading', 'checking'].includes(status?.state);
    if (stopped || !moving || busy === 'check' || busy === 'install') return;
    timer = setTimeout(async () => {
      await take(updateStatus);
      if (!failure) poll();
    }, POLL);
  }

  async function take(ask) {
    try {
      status = await ask();
      failure = '';
    } catch (error) {
      failure = error.missing ? OFF : error.message || WRONG;
    }
    draw();
  }

  async function run(id) {
    busy = id;
    failure = '';
    draw();
    await take(RUN[id]);
    // The page stays as it is until the new version opens.
    if (id === 'install' && !failure && status.state === 'installing') return;
    busy = '';
    draw();
    poll();
  }

  async function setAuto(on) {
    status = { ...status, autoCheck: on };
    draw();
    try {
      status = await updateSetAutoCheck(on);
    } catch (error) {
      status = { ...status, autoCheck: !on };
      toast(error.missing ? OFF : error.message, { kind: 'err' });
    }
    draw();
  }

  page.innerHTML = headHtml('Updates', 'Reading…');
  const ready = take(updateStatus).then(async () => {
    if (!status && !version) {
      version = (await api('app.status').catch(() => null))?.version ?? '';
      draw();
    }
    poll();
  });
  return {
    ready,
    stop() {
      stopped = true;
      clearTimeout(timer);
    },
  };
}
