// The menus of the Project panel.
import { keysText } from '../keys.js';
import { projectMenuPlan } from '../replace/replace-model.js';
import { locateFiles, replaceFile, showInFolder } from '../replace/replace-ops.js';
import { unusedIds } from '../sequences.js';
import { deleteUnused, duplicateSequence, frameDialog, renameSequence } from '../sequences/edit.js';
import { M } from '../stage-api.js';
import { showMenu } from '../ui/point-menu.js';
import { isMissing } from './media-status.js';
import { moveTo, newFolderAndMove, openInSource } from './pj-actions.js';
import { canDropOn, folderText, parseKey, partsOf } from './pj-model.js';

const SEP = { sep: true };

/** `env` gives what the panel itself does, and folder(): the one on show. */
export function createMenus(S, ctx, env) {
  function moveMenu(keys) {
    const folders = M.folderList(S.root)
      .map(({ id }) => ({ id, label: folderText(S.root, id) }))
      .sort((a, b) => a.label.localeCompare(b.label));
    return [{ id: '', label: 'Project (top level)' }, ...folders]
      .filter(({ id }) => canDropOn(S.root, keys, id))
      .map(({ id, label }) => ({ label, icon: 'folder', run: () => moveTo(S, keys, id) }))
      .concat([
        SEP,
        { label: 'New folder…', icon: 'folder-plus', run: () => newFolderAndMove(S, keys) },
      ]);
  }

  function sequence(x, y, id) {
    const main = id === 'main';
    const off = (hint) => (main ? { disabled: true, hint } : {});
    const keys = [`s:${id}`];
    showMenu(x, y, [
      { label: 'Open', icon: 'movie', run: () => env.open(keys[0]) },
      SEP,
      { label: 'Rename…', ...off('Rename the project instead.'), run: () => renameSequence(S, id) },
      { label: 'Frame size…', run: () => frameDialog(S, id) },
      { label: 'Duplicate', ...off('Not for the main one.'), run: () => duplicateSequence(S, id) },
      main
        ? { label: 'Move to…', ...off('The main one stays here.') }
        : { label: 'Move to…', sub: moveMenu(keys) },
      SEP,
      {
        label: 'Export this sequence…',
        icon: 'upload',
        run: () => ctx.openExport({ sequence: id }),
      },
      SEP,
      {
        label: 'Remove',
        icon: 'trash',
        danger: true,
        ...off('The main one stays.'),
        run: () => env.remove(keys),
      },
    ]);
  }

  function things(x, y, key, keys) {
    const one = keys.length === 1 ? parseKey(key) : null;
    if (one?.kind === 'seq') return sequence(x, y, one.id);
    const { media, folders, sequences } = partsOf(keys);
    const onlyFiles = !folders.length && !sequences.length;
    const plan = projectMenuPlan(media, media.filter(isMissing), { onlyFiles });
    const file = one?.kind === 'media' ? S.media(one.id) : null;
    const groups = [
      plan.locate
        ? [{ label: plan.locateLabel, icon: 'search', run: () => locateFiles(S, ctx, media) }]
        : [],
      one?.kind === 'folder'
        ? [{ label: 'Open', icon: 'folder-open', run: () => env.open(key) }]
        : [],
      file
        ? [
            { label: 'Open in Source', icon: 'player-play', run: () => openInSource(file.id) },
            { label: 'Add to the timeline', icon: 'plus', run: () => env.addToTimeline(file) },
          ]
        : [],
      onlyFiles
        ? [
            {
              label: 'Replace…',
              icon: 'replace',
              disabled: !plan.replaceEnabled,
              hint: plan.replaceHint,
              run: () => replaceFile(S, ctx, media[0]),
            },
            {
              label: 'Show in folder',
              disabled: !plan.finderEnabled,
              hint: plan.finderHint,
              run: () => showInFolder(S, media[0]),
            },
          ]
        : [],
      [
        { label: 'Move to…', icon: 'folder', sub: moveMenu(keys) },
        {
          label: 'Rename',
          disabled: !one,
          hint: one ? '' : 'Pick one.',
          run: () => env.rename(key),
        },
      ],
      [{ label: 'Remove', icon: 'trash', danger: true, run: () => env.remove(keys) }],
    ].filter((group) => group.length);
    showMenu(
      x,
      y,
      groups.flatMap((group, i) => (i ? [SEP, ...group] : group)),
    );
  }

  return {
    things,
    sequences(x, y) {
      const none = !unusedIds(S.root).length;
      showMenu(x, y, [
        { label: 'New sequence…', icon: 'plus', run: () => ctx.newSequence() },
        {
          label: 'Open other sequence…',
          icon: 'box-multiple',
          kbd: keysText('open-sequence'),
          run: () => ctx.openOtherSequence(),
        },
        {
          label: 'Delete unused sequences',
          icon: 'trash',
          disabled: none,
          hint: none ? 'Every sequence is used.' : '',
          run: () => deleteUnused(S, ctx),
        },
      ]);
    },
    room(x, y) {
      showMenu(x, y, [
        { label: 'New folder', icon: 'folder-plus', run: env.newFolder },
        SEP,
        { label: 'Add files…', icon: 'file-plus', run: () => ctx.actions.pickAndImport('media') },
        {
          label: 'Add folder…',
          icon: 'folder-input',
          run: () => ctx.actions.pickFolderAndImport(),
        },
        SEP,
        { label: 'Select all', kbd: keysText('select-all'), run: env.selectAll },
      ]);
    },
  };
}
