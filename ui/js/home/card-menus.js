// What can be done with the projects and compositions on the start page.
import { api } from '../api.js';
import { confirmDialog, promptDialog, toast } from '../ui.js';

/**
 * `env`: openProject(id), openComposition(id), reload(), and tried(run), which answers `run` with its failures
 * told to the person. Answers {project(p), comp(c), openComp(c)}, the first two with the rows of a menu.
 */
export function createCardMenus({ openProject, openComposition, reload, tried }) {
  async function renameProject(p) {
    const name = await promptDialog({
      title: 'Rename project',
      label: 'Project name',
      value: p.name ?? '',
      okLabel: 'Rename',
    });
    if (!name || name === p.name) return;
    await api('project.rename', { id: p.id, name });
    await reload();
  }

  async function deleteProject(p) {
    const sure = await confirmDialog({
      title: 'Delete this project?',
      message: `“${p.name}” will move to the Trash. Your original video files are not touched.`,
      okLabel: 'Move to Trash',
      danger: true,
    });
    if (!sure) return;
    await api('project.delete', { id: p.id });
    toast('Moved to the Trash.', { timeout: 3000 });
    await reload();
  }

  async function removeComp(c) {
    const sure = await confirmDialog({
      title: 'Remove this composition from the list?',
      message: `“${c.name}” is only taken off this list. Its folder and files stay where they are.`,
      okLabel: 'Remove from list',
      danger: true,
    });
    if (!sure) return;
    await api('hf.remove', { id: c.id });
    await reload();
  }

  function openComp(c) {
    if (!c.missing) return openComposition(c.id);
    toast(
      'The folder of this video is not on this computer any more. You can remove it from the list.',
      { kind: 'err' },
    );
  }

  return {
    openComp,
    project: (p) => [
      { label: 'Open', icon: 'folder-open', run: () => openProject(p.id) },
      { label: 'Rename…', icon: 'pencil', run: tried(() => renameProject(p)) },
      { sep: true },
      { label: 'Delete…', icon: 'trash', danger: true, run: tried(() => deleteProject(p)) },
    ],
    comp: (c) => [
      { label: 'Open', icon: 'folder-open', disabled: !!c.missing, run: () => openComp(c) },
      {
        label: 'Show in folder',
        icon: 'folder-search',
        disabled: !!c.missing,
        run: tried(() => api('app.reveal', { path: c.path })),
      },
      { sep: true },
      { label: 'Remove from list…', icon: 'x', run: tried(() => removeComp(c)) },
    ],
  };
}
