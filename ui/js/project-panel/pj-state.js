/** The folder of the Project panel that is on show; new files land in it. */
export const pjView = { project: '', folder: '', owner: null };

export function currentFolder(S) {
  const there = (S.root.mediaFolders ?? []).some((folder) => folder.id === pjView.folder);
  return pjView.project === S.id && there ? pjView.folder : '';
}
