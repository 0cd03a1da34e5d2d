// Which of the project's files are gone from the disk.
import { api } from '../api.js';

let owner = '';
let gone = new Map();
let rewritten = [];
let told = ''; // why nothing can be shown, as it was said of this project

export const missingList = () => [...gone.values()];
export const isMissing = (id) => gone.has(id);
export const missingCount = () => gone.size;
/** The files that another program wrote again since their previews were made, at the last look. */
export const rewrittenList = () => rewritten;

function store(project, list) {
  const next = new Map(list.map((file) => [file.id, file]));
  const same =
    project === owner && next.size === gone.size && [...next.keys()].every((id) => gone.has(id));
  owner = project;
  gone = next;
  if (same) return;
  window.dispatchEvent(
    new CustomEvent('ovr-media-status', { detail: { project, missing: missingList() } }),
  );
}

/** Asks the program; resolves to the missing files and never fails, as the check only helps. */
export async function refreshMissing(S) {
  const project = S.id;
  if (project !== owner) store(project, []);
  const media = S.root.media
    .filter(({ id, path }) => id && path)
    .map(({ id, name, path }) => ({ id, name, path }));
  try {
    const answer = await api('media.status', { projectId: project, media });
    if (project !== owner) return missingList();
    rewritten = answer?.changed ?? [];
    const problem = answer?.problem ?? '';
    if (problem && problem !== told) S.tell(problem, { kind: 'err' });
    told = problem;
    store(project, answer?.missing ?? []);
  } catch (error) {
    console.warn(error);
  }
  return missingList();
}

/** The project was closed. */
export function clearMissing() {
  owner = '';
  gone = new Map();
  rewritten = [];
  told = '';
}
