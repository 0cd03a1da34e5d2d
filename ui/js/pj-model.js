// Rules and sentences of the Project panel, without any page markup.

const count = (n, word) => `${n} ${word}${n === 1 ? '' : 's'}`;

/** The closing sentence of an import. */
export function importText({
  added = 0,
  folders = 0,
  skipped = 0,
  already = 0,
  truncated = false,
}) {
  const parts = [];
  if (added) {
    parts.push(`Added ${count(added, 'file')}${folders ? ` in ${count(folders, 'folder')}` : ''}.`);
  } else parts.push(already ? 'Nothing new was added.' : 'Nothing was added.');
  if (skipped) {
    const them = skipped === 1 ? 'it' : 'them';
    parts.push(
      `${count(skipped, 'file')} ${skipped === 1 ? 'was' : 'were'} skipped because Ovrel can not open ${them}.`,
    );
  }
  if (already) {
    parts.push(
      `${count(already, 'file')} ${already === 1 ? 'was' : 'were'} already in your project.`,
    );
  }
  if (truncated) parts.push('The folder is very large, so some files were left out.');
  return parts.join(' ');
}
