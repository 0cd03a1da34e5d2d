// When the page offers a new version by itself. Every effect comes in through `d`.
import { shouldOfferUpdate } from './upd-offer.js';

const CHECK_WAIT = 1500;
const CHECK_WAITS = 40;
const CALM_WAIT = 3000;

/**
 * Answers "off", "none", "shown" or "gone", and never fails. `d`: {status, check, jobsRunning,
 * hasDialog, gone, wait(ms), now, show(status), log(text)}.
 */
export async function startRoutine(d) {
  const ask = async (what) => {
    try {
      return await what();
    } catch (error) {
      d.log(`update check: ${error.message}`);
      return null;
    }
  };
  const offered = (status) =>
    ['available', 'ready'].includes(status?.state) &&
    shouldOfferUpdate({ ...status, current: status.version, now: d.now() });

  let status = await ask(d.status);
  if (!status || status.configured === false || status.autoCheck === false) return 'off';
  if (status.state === 'idle') status = (await ask(d.check)) ?? (await ask(d.status));
  for (let i = 0; status?.state === 'checking' && i < CHECK_WAITS; i++) {
    await d.wait(CHECK_WAIT);
    if (d.gone()) return 'gone';
    status = await ask(d.status);
  }
  if (!offered(status)) return 'none';
  // Nobody is disturbed in the middle of something.
  while (d.hasDialog() || (await d.jobsRunning().catch(() => false))) {
    await d.wait(CALM_WAIT);
    if (d.gone()) return 'gone';
  }
  status = await ask(d.status);
  if (!offered(status)) return 'none';
  d.show(status);
  return 'shown';
}
