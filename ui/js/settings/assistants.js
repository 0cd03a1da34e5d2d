// "LLM Provider": what AI assistants may do, and how to connect them.
import { ic } from '../../icons/icons.js';
import { api } from '../api.js';
import { copyText } from '../clipboard.js';
import { $, $$, el, esc } from '../dom.js';
import { ago, dirName } from '../format.js';
import { getSetting, loadSettings, setSetting } from '../settings.js';
import { openDialog, toast } from '../ui.js';
import { button, headHtml, row, toggle } from './rows.js';

const LEAD = 'Let an AI assistant look at your work and help. Choose the one you use.';

const PROVIDERS = [
  {
    id: 'claude',
    label: 'Claude',
    icon: 'sparkles',
    ways: [
      {
        target: 'claude-code',
        app: 'Claude Code',
        label: 'Add to Claude Code',
        hint: 'Adds Ovrel to Claude Code.',
        found: 'claudeCodeFound',
        connected: 'claudeCodeConnected',
      },
      {
        target: 'claude-desktop',
        app: 'Claude Desktop',
        label: 'Set up Claude Desktop',
        hint: 'Shows a few lines to put in the Claude Desktop settings file.',
        lines: true,
        connected: 'claudeDesktopConnected',
      },
    ],
  },
  {
    id: 'codex',
    label: 'ChatGPT / Codex',
    icon: 'terminal-2',
    ways: [
      {
        target: 'codex',
        app: 'Codex',
        label: 'Add to Codex',
        hint: 'ChatGPT connects through Codex.',
      },
    ],
  },
  {
    id: 'antigravity',
    label: 'Antigravity',
    icon: 'rocket',
    ways: [
      {
        target: 'antigravity',
        app: 'Antigravity',
        label: 'Set up Antigravity',
        hint: 'Shows a few lines to put in the Antigravity settings file.',
        lines: true,
      },
    ],
  },
];

const SWITCHES = [
  {
    key: 'allowEdit',
    label: 'May change your projects',
    hint: 'Text, captions, cuts and the settings of videos you have open.',
    on: (group) => group.allowEdit !== false,
  },
  {
    key: 'allowRender',
    label: 'May make the final video',
    hint: 'Off keeps the final video in your hands. An AI assistant can still take pictures.',
    on: (group) => group.allowRender === true,
  },
  {
    key: 'allowRun',
    label: 'May run checks',
    hint: 'Lets an AI assistant check a composition and take snapshots of it.',
    on: (group) => group.allowRun !== false,
  },
];

const known = (id) => PROVIDERS.find((provider) => provider.id === id);
const fail = (error) => toast(error.message, { kind: 'err' });
const badge = (text, kind = '') => `<span class="badge ${kind}">${esc(text)}</span>`;
const lineOf = (text) => (text ? `<p class="set-hint">${esc(text)}</p>` : '');

function stateText(state) {
  if (!state) return '';
  if (state.connected) return 'Connected';
  return state.found === false ? 'Not found on this computer' : 'Not connected';
}

async function copied(text, ok, failed) {
  const done = await copyText(text);
  toast(done ? ok : failed, { timeout: 2500, kind: done ? 'ok' : 'info' });
}

/** The configuration lines of an answer, to be shown under its row. */
function linesBox(answer, app) {
  const file = answer.file || answer.configPath;
  const where = file
    ? `Put this in ${file}, joined with what is already there. Then restart ${app}.`
    : `Add this to the settings of ${app}, then restart it.`;
  const box = el(`
    <div class="set-lines">
      ${lineOf(answer.zarerezav)}${lineOf(where)}
      <pre class="set-code" tabindex="0"></pre>
      <div class="set-buttons"></div>
    </div>`);
  $('pre', box).textContent = answer.block;
  const buttons = $('.set-buttons', box);
  buttons.append(
    button('Copy', () =>
      copied(answer.block, 'Copied.', 'Could not copy. Select the lines and copy them yourself.'),
    ),
  );
  if (file) {
    const reveal = () =>
      api('app.reveal', { path: dirName(file) }).catch(() =>
        toast('The folder is not there yet. The program makes it the first time it runs.', {
          timeout: 5000,
        }),
      );
    buttons.append(button('Open the folder', reveal));
  }
  return box;
}

/** Shows the command that adds Ovrel to an assistant; answers whether it was run. */
async function commandDialog(answer, way, found, allowed) {
  const text = answer.copy || answer.command;
  const why = found
    ? `Ovrel can run this command on your computer. It adds Ovrel to ${way.app}. Nothing else is changed.`
    : `${way.app} was not found on this computer, so Ovrel will not run it. Copy the command and paste it in a terminal.`;
  const body = el(`
    <div>
      <p class="modal-text">${esc(why)}</p>
      ${lineOf(answer.note)}
      <pre class="set-code" tabindex="0"></pre>
      ${lineOf(answer.skillNote)}${lineOf(answer.zarerezav)}
    </div>`);
  $('pre', body).textContent = text;
  const copy = () =>
    copied(
      text,
      'The command is copied. Paste it in a terminal.',
      'Could not copy. Select the command and copy it yourself.',
    );
  const run = async (pressed, dialog) => {
    pressed.disabled = true;
    dialog.lock(true);
    try {
      const result = await api('agent.connect', { target: way.target, run: true });
      if (result.ran) {
        const after = result.afterRun ? ` ${result.afterRun}` : '';
        const off = allowed ? '' : ' It may work here once you turn on the main switch above.';
        toast(`Added to ${way.app}. Restart it to see Ovrel.${after}${off}`, {
          kind: 'ok',
          timeout: after || off ? 9000 : 5000,
        });
      } else {
        await copyText(result.command || text);
        toast('This one has to be added by hand. The command is copied. Paste it in a terminal.');
      }
      return true;
    } catch (error) {
      fail(error);
      return false;
    } finally {
      pressed.disabled = false;
      dialog.lock(false);
    }
  };
  const buttons = [
    { label: 'Cancel' },
    { label: 'Copy the command', kind: found ? '' : 'primary', keepOpen: true, onClick: copy },
  ];
  if (found) buttons.push({ label: 'Run it', kind: 'primary', value: true, onClick: run });
  return openDialog({ title: `Add to ${way.app}`, width: 520, body, buttons }).done;
}

/** What was done; the record begins with the name of the tool, which stands before it. */
const doneBy = ({ tool, summary = '' }) =>
  summary.startsWith(tool) ? summary.slice(tool.length).replace(/^:? /, '') : summary;

function activityHtml(entries) {
  if (!entries.length) {
    return '<p class="muted">Nothing yet. When an AI assistant does something here, it shows up in this list.</p>';
  }
  const lines = entries.map(
    (entry) => `
      <li class="${entry.ok === false ? 'failed' : ''}">
        <time>${esc(ago(entry.time))}</time>
        <p><b>${esc(entry.tool)}</b> <i>${esc(entry.client || entry.clientName)}</i> ${esc(doneBy(entry))}</p>
      </li>`,
  );
  return `<ul class="set-log">${lines.join('')}</ul>`;
}

export async function assistantsPage(page, here) {
  await loadSettings();
  let group = {};
  let status = {};
  let activity = [];
  const notes = new Map(); // target → the hint that an answer gave it
  const lines = new Map(); // target → the lines on show under its row

  async function load() {
    const [g, s, a] = await Promise.all([
      api('settings.get', { key: 'agent' }).catch(() => null),
      api('agent.status').catch(() => null),
      api('agent.activity', { limit: 30 }).catch(() => null),
    ]);
    group = g ?? {};
    status = s ?? {};
    activity = Array.isArray(a) ? a : [];
  }

  async function save(values) {
    group = (await api('settings.set', { key: 'agent', values })) ?? { ...group, ...values };
  }

  const chosen = () => known(group.provider) ?? known(getSetting('llmProvider')) ?? known('claude');

  /** Draws the page again; the focus stays on the control that was used. */
  function draw() {
    if (!here()) return;
    const focus = page.contains(document.activeElement)
      ? document.activeElement.dataset.focus
      : undefined;
    page.innerHTML = headHtml('LLM Provider', LEAD);
    drawSwitches();
    drawProviders();
    drawConnect();
    drawCommandLine();
    drawActivity();
    if (focus)
      $$('[data-focus]', page)
        .find((node) => node.dataset.focus === focus)
        ?.focus();
  }

  function permission(host, { key, label, hint, on }) {
    const control = toggle(on(group), async (next) => {
      await save({ [key]: next }).catch(fail);
      draw();
    });
    control.dataset.focus = key;
    row(host, { label, hint }, control);
  }

  function drawSwitches() {
    permission(page, {
      key: 'enabled',
      label: 'Let an AI assistant work in Ovrel',
      hint: 'The main switch. While it is off, no AI assistant can open or change anything.',
      on: () => group.enabled === true,
    });
    const rest = el(`<div class="set-group ${group.enabled === true ? '' : 'off'}"></div>`);
    for (const entry of SWITCHES) permission(rest, entry);
    page.append(rest);
  }

  function drawProviders() {
    const now = chosen();
    const cards = PROVIDERS.map(({ id, label, icon }) => {
      const on = id === now.id;
      return `
        <button class="set-card" type="button" role="radio" aria-checked="${on}" tabindex="${on ? 0 : -1}"
          data-provider="${id}" data-focus="provider-${id}">
          ${ic(icon, 20)}<b>${esc(label)}</b><small>${esc(stateText(status.providers?.[id]))}</small>
        </button>`;
    });
    const list = el(
      `<div class="set-cards" role="radiogroup" aria-label="Provider">${cards.join('')}</div>`,
    );
    const choose = (id) => {
      setSetting('llmProvider', id);
      group = { ...group, provider: id };
      draw();
      $$('[data-provider]', page)
        .find((card) => card.dataset.provider === id)
        ?.focus();
      save({ provider: id }).catch(() => {});
    };
    list.addEventListener('click', (event) => {
      const card = event.target.closest('[data-provider]');
      if (card) choose(card.dataset.provider);
    });
    list.addEventListener('keydown', (event) => {
      const step = { ArrowRight: 1, ArrowDown: 1, ArrowLeft: -1, ArrowUp: -1 }[event.key];
      if (!step) return;
      event.preventDefault();
      choose(PROVIDERS.at((PROVIDERS.indexOf(now) + step) % PROVIDERS.length).id);
    });
    page.append(el('<h4 class="set-label">Provider</h4>'), list);
  }

  function drawConnect() {
    const provider = chosen();
    const state = status.providers?.[provider.id] ?? {};
    page.append(el('<h4 class="set-label">Connect</h4>'));
    for (const way of provider.ways) {
      const found = (way.found ? status[way.found] : state.found) !== false;
      const connected = way.connected ? !!status[way.connected] : !!state.connected;
      const label = way.lines
        ? 'Show the lines'
        : !found
          ? 'Show the command'
          : connected
            ? 'Add again'
            : 'Add';
      const control = button(label, () => connect(way, found).catch(fail));
      control.dataset.focus = way.target;
      const hint = notes.get(way.target) ?? way.hint;
      const line = row(page, { label: way.label, hint }, control);
      if (connected) control.before(el(badge('Connected', 'ok')));
      if (!found) {
        const text = `${way.app} was not found on this computer. You can copy what to add instead.`;
        line.after(
          el(`<div class="banner warn">${ic('info-circle', 16)}<span>${esc(text)}</span></div>`),
        );
      }
      if (lines.has(way.target)) page.append(linesBox(lines.get(way.target), way.app));
    }
  }

  async function connect(way, found) {
    const answer = await api('agent.connect', { target: way.target });
    if (answer?.note) notes.set(way.target, answer.note);
    if (answer?.command) {
      if (await commandDialog(answer, way, found, group.enabled === true)) await load();
    } else if (answer?.block) lines.set(way.target, answer);
    else toast('There is nothing to add for this one yet.');
    draw();
  }

  function drawCommandLine() {
    page.append(el('<h4 class="set-label">Command line</h4>'));
    const there = !!status.cliInstalled;
    const install = async () => {
      const answer = await api('agent.connect', { target: 'cli' });
      toast(`Installed: ${answer?.path || answer?.file || 'ovrel'}`, { kind: 'ok' });
      await load();
      draw();
    };
    const control = button(there ? 'Install again' : 'Install', () => install().catch(fail));
    control.dataset.focus = 'cli';
    row(
      page,
      {
        label: 'Install the ovrel command',
        hint: 'Lets any AI assistant and a terminal start Ovrel with the ovrel command.',
      },
      control,
    );
    control.before(el(badge(there ? 'Installed' : 'Not installed', there ? 'ok' : '')));
  }

  function drawActivity() {
    const head = el('<h4 class="set-label"><span>Recent activity</span></h4>');
    const refresh = button(
      'Refresh',
      async () => {
        activity = await api('agent.activity', { limit: 30 }).catch(() => activity);
        draw();
      },
      'sm',
    );
    refresh.dataset.focus = 'refresh';
    head.append(refresh);
    page.append(head, el(`<div>${activityHtml(activity)}</div>`));
  }

  await load();
  draw();
}
