// Copying the effects of an item onto others and keeping them as styles, as a person does it.
import { copyEffects, effectPartsOf, pasteEffects } from '../../stage/effectset.js';
import { trialCopy } from '../../stage/model/trial.js';
import { pageType } from '../adv/items.js';
import { nameOf } from '../sequences/list.js';
import { saveSettings } from '../settings.js';
import { M } from '../stage-api.js';
import { confirmDialog, promptDialog, toast } from '../ui.js';
import * as held from './fx-clipboard.js';
import { HINT } from './fx-clipboard.js';
import { showLeftOut } from './fx-left-out.js';
import { addPreset, removePreset, renamePreset } from './fx-presets.js';

const FAILED = 'This could not be pasted.';
const NAME_MAX = 40;

/** An item's name as the timeline shows it. */
export function refName(S, { type, id }) {
  const page = pageType(type);
  return held.itemName(page, S.itemOf(page, id), {
    mediaName: (media) => S.media(media)?.name,
    nestName: (nest) => nameOf(S.root, nest),
    clipNumber: (clip) => S.project.clips.findIndex((one) => one.id === clip) + 1,
    compName: (item) => M.compState(S.root, item.def).name,
    soundLabel: (sfx) => S.sfx.find(({ name }) => name === sfx)?.label,
  });
}

export const partsOf = (S, ref) => (ref ? effectPartsOf(S.project, ref.type, ref.id) : []);

/** Holds the effects of an item for the next paste. */
export function copyFrom(S, ref) {
  if (!ref) return toast(HINT.pickItem);
  const parts = partsOf(S, ref);
  if (!parts.length) return toast(`${HINT.nothingToCopy}.`);
  const name = refName(S, ref);
  held.set(copyEffects(S.project, ref.type, ref.id), { name, parts });
  return toast(held.copiedText(parts.length, name), { kind: 'ok', timeout: 3500 });
}

/** What a paste would do, without doing it. */
function tryPaste({ project }, set, targets, opts) {
  const copy = trialCopy(project);
  copy.captions = structuredClone(project.captions);
  return pasteEffects(copy, set, targets, opts);
}

/** Pastes a set as one undo step, or as none where everything looks like it already; says what it did. */
export function applySet(
  S,
  set,
  targets,
  { parts, source = 'clipboard', label = 'Paste effects' } = {},
) {
  if (!set) return toast(HINT.copyFirstToast);
  if (!targets.length) return toast(HINT.pickItem);
  let result;
  try {
    result = tryPaste(S, set, targets, { parts });
    if (result.changed)
      S.edit(label, (project) => (result = pasteEffects(project, set, targets, { parts })), {
        src: 'fx-paste',
      });
  } catch (error) {
    return toast(error.message || FAILED, { kind: 'err' });
  }
  const told = held.summarizePaste(result, { nameOf: (ref) => refName(S, ref), source });
  const action = told.hasList && { label: 'Show', run: () => showLeftOut(told.list) };
  return toast(told.text, { kind: told.kind, timeout: action ? 10000 : 6000, action });
}

export const pasteClipboard = (S, targets) => applySet(S, held.get(), targets);

export const applyPreset = (S, preset, targets) =>
  applySet(S, preset.set, targets, { source: 'preset', label: 'Apply preset' });

export const copyKey = (S) => copyFrom(S, held.pickSource(S.selection));
export const pasteKey = (S) => pasteClipboard(S, held.pickTargets(S.selection));

// --- Saved styles ------------------------------------------------------------------------------------------

/** Waits until the settings are on disk; answers why they are not. */
const settingsProblem = () =>
  saveSettings().then(
    () => '',
    (error) => error.message,
  );

export async function savePresetFrom(S, ref) {
  const set = ref && copyEffects(S.project, ref.type, ref.id);
  if (!set) return toast(`${HINT.nothingToSave}.`);
  let saved = null;
  await promptDialog({
    title: 'Save as preset',
    label: 'Name your style',
    okLabel: 'Save',
    placeholder: 'For example: Soft glow',
    maxLength: NAME_MAX,
    async accept(name) {
      const { ok, message, preset } = addPreset(name, set);
      if (!ok) return message;
      const problem = await settingsProblem();
      // What is not kept must not stand in the list as if it were.
      if (problem) removePreset(preset.id);
      else saved = preset;
      return problem;
    },
  });
  if (saved) toast(`Saved as "${saved.name}". You will find it under My presets.`, { kind: 'ok' });
}

export const renamePresetFlow = ({ id, name: value }) =>
  promptDialog({
    title: 'Rename preset',
    label: 'New name',
    okLabel: 'Rename',
    value,
    maxLength: NAME_MAX,
    async accept(name) {
      const { ok, message } = renamePreset(id, name);
      return ok ? settingsProblem() : message;
    },
  });

export async function removePresetFlow({ id, name }) {
  const sure = await confirmDialog({
    title: 'Remove preset',
    message: `Remove "${name}" from My presets? Items that already use it keep their look.`,
    okLabel: 'Remove',
    danger: true,
  });
  if (sure && removePreset(id)) toast(`Removed "${name}" from My presets.`, { timeout: 3500 });
}
