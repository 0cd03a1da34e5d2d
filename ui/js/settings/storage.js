// "Storage": the working files of each project that the app can make again.
import { api } from '../api.js';
import { el, esc } from '../dom.js';
import { bytes } from '../format.js';
import { confirmDialog, toast } from '../ui.js';
import { button, headHtml } from './rows.js';

const LEAD =
  'Space used by working files the app can make again, such as colour-ready copies for export. Your original files are never touched. Clearing only removes what the app can make again.';

export async function storagePage(page, here) {
  page.innerHTML = `${headHtml('Storage', LEAD)}<div role="status">Reading…</div>`;
  const place = page.lastElementChild;
  const list = await api('storage.list').catch(() => null);
  if (!here()) return;
  if (!Array.isArray(list)) {
    place.textContent = 'The space used could not be read right now.';
    return;
  }

  async function clear(project) {
    const sure = await confirmDialog({
      title: 'Clear the working files?',
      message: `This removes ${bytes(project.bytes)} of working files for “${project.name ?? ''}”. Your original videos are not touched. The app makes them again when it needs them, which can take a moment.`,
      okLabel: 'Clear',
      danger: true,
    });
    if (!sure) return;
    try {
      const answer = await api('storage.clear', { id: project.id });
      project.bytes = answer.bytes ?? Math.max(0, project.bytes - (answer.freed ?? 0));
      toast('Cleared.', { kind: 'ok', timeout: 2500 });
    } catch (error) {
      toast(error.message, { kind: 'err' });
    }
    if (here()) draw();
  }

  function draw() {
    if (!list.length) {
      place.textContent = 'No projects yet.';
      return;
    }
    const total = list.reduce((sum, project) => sum + (project.bytes || 0), 0);
    place.replaceChildren(
      el(`<div class="set-size total"><b>Total</b><span>${esc(bytes(total))}</span></div>`),
    );
    for (const project of list) {
      const line = el(`
        <div class="set-size">
          <span class="ellipsis" title="${esc(project.name)}">${esc(project.name ?? '')}</span>
          <span>${esc(bytes(project.bytes))}</span>
        </div>`);
      const control = button('Clear', () => clear(project), 'sm');
      control.setAttribute('aria-label', `Clear ${project.name ?? ''}`);
      control.disabled = !project.bytes;
      line.append(control);
      place.append(line);
    }
  }
  draw();
}
