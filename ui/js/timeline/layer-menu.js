// Adding, moving and deleting layers, and closing the gaps on one.
import { hasCaptions } from '../captions/captions-gate.js';
import { count } from '../format.js';
import { blackNote, lateSounds } from '../items/black.js';
import { addAdjustmentAtPlayhead } from '../items/shapes-add.js';
import { step } from '../ops/step.js';
import { spokenFiles } from '../sounds/spoken.js';
import { M } from '../stage-api.js';
import { trial } from '../tl-plan.js';
import { T, lockMessage, setRowHeight } from '../tracks.js';
import { confirmDialog, toast } from '../ui.js';
import { showMenu } from '../ui/point-menu.js';
import { legalRange, toggleLayer } from './headers.js';

const HEIGHTS = [
  ['Small', 24],
  ['Medium', 44],
  ['Large', 90],
];
const firstOf = (S, kind) => T.tracksOfKind(S.project, kind)[0]?.id;

/** Where a new layer goes when the menu of layer `id` is open. */
function besideFor(S, kind, id) {
  const at = id && M.trackById(S.project, id);
  if (kind === 'video') return { before: at?.kind === 'video' ? id : firstOf(S, 'video') };
  if (kind === 'text') return ['text', 'captions'].includes(at?.kind) ? { after: id } : {};
  if (kind === 'audio') return at?.kind === 'audio' ? { after: id } : {};
  return {};
}

export function addLayer(tl, kind, id) {
  const { S } = tl;
  const name = kind === 'captions' ? 'caption' : kind;
  let made = null;
  const done = step(S, `Add ${name} layer`, (project) => {
    made = T.addTrack(project, kind, besideFor(S, kind, id)).id;
  });
  if (!done) return;
  S.activeTrack = made;
  tl.draw();
  tl.view.showRow(made);
}

export async function deleteLayer(tl, id) {
  const { S } = tl;
  const track = M.trackById(S.project, id);
  if (track.locked) return toast(lockMessage(S.project, id));
  const n = T.itemsOnTrack(S.project, id).length;
  if (n) {
    const items = count(n, 'item');
    const sure = await confirmDialog({
      title: 'Delete this layer?',
      message: `${M.trackLabel(track)} has ${items} on it. They are deleted with it. You can undo this.`,
      okLabel: 'Delete layer',
      danger: true,
    });
    if (!sure) return;
  }
  step(S, 'Delete layer', (project) => T.removeTrack(project, id, { withItems: true }));
}

const addRows = (tl, id) => [
  { label: 'Add video layer', icon: 'film', run: () => addLayer(tl, 'video', id) },
  { label: 'Add text layer', icon: 'type', run: () => addLayer(tl, 'text', id) },
  ...(hasCaptions(tl.S)
    ? [{ label: 'Add caption layer', icon: 'captions', run: () => addLayer(tl, 'captions', id) }]
    : []),
  { label: 'Add audio layer', icon: 'music', run: () => addLayer(tl, 'audio', id) },
  {
    label: 'Add adjustment layer',
    icon: 'sliders-horizontal',
    run: () => addAdjustmentAtPlayhead(tl.S),
  },
];

/** The menu of the "+" button. */
export function openAddMenu(tl, anchor) {
  const box = anchor.getBoundingClientRect();
  showMenu(box.left, box.bottom + 4, addRows(tl, null));
}

/** One layer up (-1) or down (1) within its group. */
function moveRow(S, id, way) {
  const { tracks } = S.project;
  const at = tracks.findIndex((track) => track.id === id);
  const others = tracks.filter((track) => track.id !== id);
  const { first, last } = legalRange(others, tracks[at].kind);
  const to = at + way;
  const end = way < 0 ? 'top' : 'bottom';
  return {
    label: `Move layer ${way < 0 ? 'up' : 'down'}`,
    icon: way < 0 ? 'arrow-up' : 'arrow-down',
    disabled: to < first || to > last,
    tip: to < first || to > last ? `This layer is already at the ${end} of its group.` : '',
    run: () => step(S, 'Move layer', (project) => T.moveTrack(project, id, to)),
  };
}

export const referenceRow = (S, id) => ({
  label: 'Use as reference for Close gaps',
  checked: M.gapTrackOf(S.project) === id,
  run: () => step(S, 'Change reference layer', (project) => M.setGapTrack(project, id)),
});

export function openLayerMenu(tl, id, { x, y }) {
  const { S } = tl;
  const track = M.trackById(S.project, id);
  const flag = (name, on, off, icon) => ({
    label: track[name] ? on : off,
    icon,
    run: () => toggleLayer(S, id, name),
  });
  const height = (h) => (ids) =>
    step(S, 'Change row height', (project) => setRowHeight(project, ids, h));
  const home = T.tracksOfKind(S.project, 'captions')[0]?.id;
  const kept = track.main || id === 'C' || (track.kind === 'captions' && id === home);
  const row = tl.rows.find((one) => one.id === id);
  showMenu(x, y, [
    ...addRows(tl, id),
    { sep: true },
    { label: 'Rename', icon: 'pencil', kbd: 'F2', run: () => tl.headers.rename(id) },
    flag('locked', 'Unlock', 'Lock', 'lock'),
    ...(track.kind === 'audio'
      ? [
          flag('muted', 'Unmute', 'Mute', 'volume-x'),
          flag('solo', 'Stop solo', 'Solo', 'headphones'),
        ]
      : [flag('hidden', 'Show', 'Hide', 'eye')]),
    { sep: true },
    moveRow(S, id, -1),
    moveRow(S, id, 1),
    ...(track.kind === 'video' ? [referenceRow(S, id)] : []),
    { sep: true },
    { title: 'Row height' },
    ...HEIGHTS.map(([label, h]) => ({
      label,
      checked: track.height === h,
      run: () => height(h)([id]),
    })),
    { label: 'Reset row height', run: () => height(null)([id]) },
    {
      label: 'Same height for all layers',
      run: () => height(row.h)(tl.rows.map((one) => one.id)),
    },
    { sep: true },
    {
      label: 'Delete layer',
      icon: 'trash',
      danger: true,
      disabled: kept,
      run: () => deleteLayer(tl, id),
    },
  ]);
}

// ------------------------------------------------------------ gaps

/** Why "Close gaps" cannot run now, or "". */
export const gapsLocked = (S) => {
  const id = M.gapTrackOf(S.project);
  const main = M.trackById(S.project, id)?.main;
  return (main ? M.mainLockReason(S.project) : M.trackLockReason(S.project, id)) ?? '';
};

/** Says what became of the gaps, and where the film is still black; a song that outlasts it can end with it. */
function tellGaps(S, message) {
  const late = lateSounds(S.project);
  const end = (project) => late.ids.forEach((id) => M.trimItem(project, id, { end: late.from }));
  const offer = {
    action: { label: 'End the sound there', run: () => step(S, 'Trim', end) },
    timeout: 12000,
  };
  toast([message, blackNote(S.project)].filter(Boolean).join(' '), late ? offer : {});
}

export function closeGaps(S) {
  let closed = 0;
  let notes = [];
  const close = (project) => M.closeAllGaps(project, null, spokenFiles());
  try {
    closed = close(trial(S.project)).closed;
  } catch (error) {
    return toast(error.message || 'The gaps could not be closed.');
  }
  if (!closed) return tellGaps(S, 'There are no gaps.');
  const done = step(S, 'Close gaps', (project) => {
    ({ closed, notes = [] } = close(project));
  });
  if (!done) return;
  for (const note of notes) toast(note);
  tellGaps(S, `Closed ${count(closed, 'gap')}.`);
}

export const closeOneGap = (S, clipId) =>
  step(S, 'Close gap', (project) => M.closeGap(project, clipId));
