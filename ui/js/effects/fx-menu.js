// Copying effects from the right-click menu of items and from Effect Control.
import { ic } from '../../icons/icons.js';
import { el } from '../dom.js';
import { keysText } from '../keys.js';
import { toast } from '../ui.js';
import * as held from './fx-clipboard.js';
import { HINT } from './fx-clipboard.js';
import { choosePaste, managePresets } from './fx-dialogs.js';
import { applyPreset, copyFrom, partsOf, pasteClipboard, savePresetFrom } from './fx-ops.js';
import { savedPresets } from './fx-presets.js';

/** The rows for the item `under` the pointer, or for all picked ones when it is one of them. */
export function effectRows(S, under) {
  const source = held.pickSource(S.selection, under);
  const targets = held.pickTargets(S.selection, under);
  const has = partsOf(S, source).length > 0;
  const row = (label, icon, run, why = '', kbd = '') => {
    return { label, icon, run, kbd, disabled: !!why, hint: why };
  };
  const noCopy = held.has() ? '' : HINT.copyFirst;
  const presets = savedPresets();
  const list = presets.map((preset) => ({
    label: preset.name,
    kbd: held.kindWord(preset.from),
    run: () => applyPreset(S, preset, targets),
  }));
  const manage = { label: 'Manage presets…', run: managePresets };
  return [
    { sep: true },
    row(
      'Copy effects',
      'fx-copy',
      () => copyFrom(S, source),
      has ? '' : HINT.nothingToCopy,
      keysText('copy-effects'),
    ),
    row(
      held.pasteLabel(targets.length),
      'fx-paste',
      () => pasteClipboard(S, targets),
      noCopy,
      keysText('paste-effects'),
    ),
    // The grey rows above say why these are not here.
    ...(noCopy ? [] : [row('Paste effects…', '', () => choosePaste(S, targets))]),
    ...(has ? [row('Save as preset…', 'fx-preset', () => savePresetFrom(S, source))] : []),
    {
      label: 'Apply preset',
      icon: 'bookmark',
      sub: list.length
        ? [...list, { sep: true }, manage]
        : [{ label: 'No presets yet', disabled: true }],
    },
  ];
}

/**
 * Three buttons for the picked items: {el, destroy}. One that can not act stays pressable and says why.
 */
export function fxButtons(S) {
  const root = el('<div class="fx-buttons" role="group" aria-label="Copy and keep effects"></div>');
  const source = () => held.pickSource(S.selection);
  const targets = () => held.pickTargets(S.selection);
  const without = (reason) =>
    !source() ? 'Pick an item first' : partsOf(S, source()).length ? '' : reason;
  const list = [
    ['Copy effects', 'fx-copy', 'copy-effects', () => without(HINT.nothingToCopy), copyFrom],
    [
      'Paste effects',
      'fx-paste',
      'paste-effects',
      () => (!held.has() ? HINT.copyFirst : source() ? '' : 'Pick an item first'),
      () => pasteClipboard(S, targets()),
    ],
    ['Save as preset…', 'fx-preset', '', () => without(HINT.nothingToSave), savePresetFrom],
  ].map(([label, icon, command, problem, run]) => {
    const button = el(`<button class="ib sm" type="button">${ic(icon, 16)}</button>`);
    button.setAttribute('aria-label', label);
    button.addEventListener('click', () => (problem() ? toast(`${problem()}.`) : run(S, source())));
    root.append(button);
    const keys = keysText(command);
    return () => {
      const why = problem();
      button.setAttribute('aria-disabled', String(!!why));
      button.title = `${label}${keys && ` (${keys})`}${why && `\n${why}`}`;
    };
  });
  const paint = () => list.forEach((update) => update());
  paint();
  const ends = [
    S.on('select', paint),
    S.on('change', ({ live } = {}) => live || paint()),
    held.onChange(paint),
  ];
  return { el: root, destroy: () => ends.forEach((end) => end()) };
}
