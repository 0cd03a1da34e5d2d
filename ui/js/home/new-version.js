// The line of the start page that tells of a new version.
import { ic } from '../../icons/icons.js';
import { updateStatus } from '../api.js';
import { el } from '../dom.js';

const POLL = 1500; // ms
const POLLS = 20;

/** Shows in `place` what is known of a new version, whoever asked for it; answers what ends that. */
export function followNewVersion(place) {
  let timer = 0;
  let ended = false;

  function show({ detail }) {
    const ready = detail.configured !== false && ['available', 'ready'].includes(detail.state);
    if (ready === place.childElementCount > 0) return;
    place.replaceChildren();
    if (!ready) return;
    const line = el(
      `<button class="home-nav home-new" type="button">${ic('download', 17)}A new version is ready</button>`,
    );
    line.addEventListener('click', async () => {
      const { openUpdateBoxNow } = await import('../updates/upd-dialog.js');
      await (
        await openUpdateBoxNow()
      )?.done;
      look(0);
    });
    place.append(line);
  }

  // Each answer reaches `show` as an event.
  async function look(left = POLLS) {
    const state = await updateStatus().catch(() => null);
    if (!ended && state?.state === 'checking' && left > 0) timer = setTimeout(look, POLL, left - 1);
  }

  window.addEventListener('ovr-update-status', show);
  look();
  return () => {
    ended = true;
    clearTimeout(timer);
    window.removeEventListener('ovr-update-status', show);
  };
}
