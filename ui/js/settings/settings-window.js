// The one settings window of the page.
import { ic } from '../../icons/icons.js';
import { $, $$, el, esc } from '../dom.js';
import { flushSettings } from '../settings.js';
import { openDialog } from '../ui.js';
import { aboutPage } from './about.js';
import { assistantsPage } from './assistants.js';
import { captionsPage, generalPage } from './new-projects.js';
import { storagePage } from './storage.js';

/** A page fills `box` and answers, if it keeps something running, {stop()}. `here()`: still on show. */
const PAGES = [
  { id: 'general', label: 'General', icon: 'adjustments-horizontal', build: generalPage },
  { id: 'captions', label: 'Captions', icon: 'badge-cc', build: captionsPage },
  { id: 'llm', label: 'LLM Provider', icon: 'plug', build: assistantsPage },
  { id: 'storage', label: 'Storage', icon: 'folder', build: storagePage },
  {
    id: 'updates',
    label: 'Updates',
    icon: 'refresh',
    build: async (box, here) => {
      const { mountUpdates } = await import('./updates.js');
      return here() ? mountUpdates(box) : null;
    },
  },
  { id: 'about', label: 'About', icon: 'info-circle', build: aboutPage },
];

let open = null; // {dialog, show(page)}

/** Opens the settings at a page, or turns the open window to it; answers its dialog. */
export function openSettings(page = 'general') {
  const wanted = page === 'claude' ? 'llm' : page;
  if (open) {
    open.show(wanted);
    return open.dialog;
  }

  const body = el(`
    <div class="set">
      <nav class="set-nav" aria-label="Settings pages">
        ${PAGES.map(
          ({ id, label, icon }) =>
            `<button type="button" data-page="${id}">${ic(icon, 16)}<span>${esc(label)}</span></button>`,
        ).join('')}
      </nav>
      <div class="set-page" tabindex="-1"></div>
    </div>`);
  const area = $('.set-page', body);
  let running = null;
  let visit = 0;

  const stop = () => {
    visit++;
    running?.stop?.();
    running = null;
  };

  async function show(id) {
    const chosen = PAGES.find((entry) => entry.id === id) ?? PAGES[0];
    for (const button of $$('[data-page]', body)) {
      if (button.dataset.page === chosen.id) button.setAttribute('aria-current', 'page');
      else button.removeAttribute('aria-current');
    }
    stop();
    const mine = visit;
    const here = () => visit === mine;
    // A box of its own, so that a page that comes late cannot draw over the next one.
    const box = el('<div></div>');
    area.replaceChildren(box);
    area.scrollTop = 0;
    try {
      const part = await chosen.build(box, here);
      if (here()) running = part ?? null;
      else part?.stop?.();
    } catch (error) {
      console.warn(error);
      if (here()) {
        box.innerHTML = `<p class="set-lead">This page could not be shown.<br />${esc(error.message)}</p>`;
      }
    }
  }

  body.addEventListener('click', (event) => {
    const button = event.target.closest('[data-page]');
    if (button) show(button.dataset.page);
  });

  const dialog = openDialog({
    title: 'Settings',
    width: 800,
    className: 'settings',
    body,
    buttons: [{ label: 'Done', kind: 'primary' }],
  });
  open = { dialog, show };
  dialog.done.then(() => {
    open = null;
    stop();
    flushSettings();
  });
  show(wanted);
  return dialog;
}
