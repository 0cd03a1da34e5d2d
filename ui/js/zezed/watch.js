// An assistant may work on the same video while it is open here.
import { api } from '../api.js';
import { hasDialog, toast } from '../ui.js';

const EVERY = 2000;
const SETTLED = 400; // ms in which files stay the same that are finished
const GONE = 'The folder of this video is not on this computer any more.';

/** Takes up changes of the video's files that the page did not make. `pause()` stops the player before. */
export function watchComposition(comp, { pause }) {
  let looking = false;
  let missing = false;

  const idle = () => !document.hidden && !hasDialog() && !comp.busy && !comp.stale;

  async function look() {
    const [entry] = await api('hf.list', { id: comp.id });
    if (entry?.missing && !missing) toast(GONE, { timeout: 6000 });
    missing = !!entry?.missing;
    comp.setGone(missing);
    if (entry && entry.files !== comp.files) {
      // A film that is being written here changes all the time.
      await new Promise((resolve) => setTimeout(resolve, SETTLED));
      const [later] = await api('hf.list', { id: comp.id });
      if (later?.files !== entry.files) return;
    }
    const isNew = (now) => now.version !== comp.version || now.files !== comp.files;
    const isWritten = (now) => now.version !== comp.version || now.texts !== comp.texts;
    // A picture that comes into the folder, or another one in its place, is shown when nothing plays.
    const waits = (now) => !isWritten(now) && comp.playing;
    if (!entry?.version || !isNew(entry) || !idle() || waits(entry)) return;
    const { version } = comp;
    const data = await api('hf.open', { id: comp.id });
    // Meanwhile the page may have written, and then knows better.
    if (!isNew(data) || comp.version !== version || !idle() || waits(data)) return;
    const written = isWritten(data);
    if (written) pause();
    await comp.reload(data, { own: !written });
    comp.emit('preview', comp.preview);
    if (written) comp.emit('outside');
  }

  const timer = setInterval(async () => {
    if (looking || !idle()) return;
    looking = true;
    await look().catch(() => {}); // the next look tries again
    looking = false;
  }, EVERY);
  return () => clearInterval(timer);
}
