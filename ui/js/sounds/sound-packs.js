// The person's sound packs: read, added, shown and removed through the program.
import { abs, api } from '../api.js';
import { el } from '../dom.js';
import { runJob } from '../jobs.js';
import { addPackSfx } from '../ops/add.js';
import { addImportedMedia } from '../ops.js';
import { confirmDialog, openDialog, toast } from '../ui.js';
import { PW, addedText, markPackMedia } from './sound-packs-model.js';

const WRONG = 'Something went wrong. Please try again.';
const NONE = { folder: '', packs: [] };
const listeners = new Set();
let state = null;
let reading = null;

const oops = (error) => error.cancelled || toast(error.message || WRONG, { kind: 'err' });

export const packsState = () => state;
/** Answers the function that ends it. */
export function onPacks(fn) {
  listeners.add(fn);
  return () => listeners.delete(fn);
}

export function loadPacks(force = false) {
  if (state && !force) return Promise.resolve(state);
  reading ??= api('sounds.packs')
    .then(
      (answer) => (Array.isArray(answer?.packs) ? answer : NONE),
      () => NONE,
    )
    .then((answer) => {
      state = answer;
      reading = null;
      for (const fn of listeners) fn(state);
      return state;
    });
  return reading;
}

export const packSoundUrl = (rel) => abs(rel.split('/').map(encodeURIComponent).join('/'));

export async function addPackFromFolder(path, name) {
  try {
    const body = name ? { path, name } : { path };
    const result = await runJob('sounds.addPack', body, { title: PW.working });
    await loadPacks(true);
    toast(addedText(result), { kind: 'ok', timeout: 5000 });
  } catch (error) {
    if (!error.cancelled) return void oops(error);
    await loadPacks(true);
    toast('Stopped.', { timeout: 3000 });
  }
}

export async function pickAndAddPack() {
  try {
    const picked = await api('app.pickFolder', {});
    if (picked?.path) await addPackFromFolder(picked.path);
  } catch (error) {
    oops(error);
  }
}

export async function showLicence(pack) {
  try {
    const { text } = await api('sounds.licence', { id: pack.id });
    const body = el('<pre class="sounds-licence" tabindex="0"></pre>');
    body.textContent = text;
    openDialog({
      title: `Licence: ${pack.name}`,
      width: 560,
      body,
      buttons: [{ label: 'Close', kind: 'primary' }],
    });
  } catch (error) {
    oops(error);
  }
}

export const revealPack = (pack) => api('sounds.reveal', { id: pack?.id ?? '' }).catch(oops);

export async function removePack(pack) {
  const sure = await confirmDialog({
    title: PW.removeTitle(pack.name),
    message: PW.removeText(pack.name),
    okLabel: PW.removeOk,
    danger: true,
  });
  if (!sure) return;
  try {
    const { name } = await api('sounds.removePack', { id: pack.id });
    await loadPacks(true);
    toast(PW.removed(name), { timeout: 4000 });
  } catch (error) {
    oops(error);
  }
}

/** Puts a sound of a pack into the project at `at`, as a copy of its own. */
export async function addPackSound(S, sound, at) {
  try {
    const { pack, id } = sound;
    const { media } = await api('sounds.useInProject', { projectId: S.id, pack, id });
    if (!media?.id) return void toast('Could not add this sound. Please try again.');
    addImportedMedia(S, [markPackMedia(media, sound)]);
    addPackSfx(S, media, sound, at);
  } catch (error) {
    oops(error);
  }
}
