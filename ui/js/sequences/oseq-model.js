// Rules and words of the "Open other sequence" box. No page and no request is touched here.
import { ago, duration, count } from '../format.js';

export const WORDS = {
  title: 'Open other sequence',
  searchLabel: 'Search projects and compositions',
  searchHint: 'Search',
  intro:
    'Open a copy of an older piece of work next to this one, to copy clips and styles from it.',
  projects: 'Your projects',
  projectsEmpty: 'Projects',
  compositions: 'Compositions',
  compositionsNote: 'A composition opens on its own, outside this project.',
  loading: 'Looking for your other projects…',
  empty: 'You have no other projects yet.',
  emptyNote: 'Projects you make on the Home screen show up here.',
  noProjects: 'No project matches your search.',
  noCompositions: 'No composition matches your search.',
  noCompositionsYet: 'No compositions yet.',
  error: 'The list could not be loaded. Please try again.',
  retry: 'Try again',
  stop: 'Stop',
  stopping: 'Stopping…',
  stopped: 'Stopped. Nothing was added to this project.',
  working: 'Bringing it in…',
  open: 'Open',
  mainTag: 'Main',
  emptySeq: 'Empty',
  compAsk: 'A composition opens on its own, outside this project.',
  compAskTitle: 'Open this composition?',
  compOpen: 'Open it',
  compGone:
    'The folder of this video is not on this computer any more. You can remove it from the list on the Home screen.',
  alreadyTitle: 'Already in this project',
  alreadyGo: 'Go to it',
  alreadyFresh: 'Bring in a fresh copy',
  nothingBack: 'Nothing came back from the other project. Please try again.',
};

// --- The list, cleaned -------------------------------------------------------------------------------------

const listOf = (value) => (Array.isArray(value) ? value : []).filter((one) => hasId(one));
const hasId = (one) => typeof one?.id === 'string' && one.id !== '';
const text = (value) => (typeof value === 'string' ? value.trim() : '');
const number = (value) => (Number.isFinite(value) ? value : 0);
const frameOf = ({ duration: length, width, height, fps }) => ({
  duration: number(length),
  width: number(width),
  height: number(height),
  fps: number(fps),
});

function cleanSequence(one) {
  const main = one.main === true || one.id === 'main';
  return {
    id: one.id,
    name: text(one.name) || (main ? 'Main' : 'Sequence'),
    ...frameOf(one),
    items: number(one.items),
    main,
  };
}

function cleanProject(one) {
  const frame = frameOf(one);
  const found = listOf(one.sequences).map(cleanSequence);
  const whole = { id: 'main', name: 'Main', ...frame, items: 0, main: true };
  const sequences = found.length
    ? [...found.filter(({ main }) => main), ...found.filter(({ main }) => !main)]
    : [whole];
  return {
    id: one.id,
    name: text(one.name) || 'Untitled project',
    modified: text(one.modified),
    ...frame,
    thumb: text(one.thumb) || null,
    turn: Number(one.turn) || 0,
    sequences,
  };
}

/** The answer of the program as {projects, compositions}, whatever it holds. */
export const normalizeSources = (answer) => ({
  projects: listOf(answer?.projects).map(cleanProject),
  compositions: listOf(answer?.compositions).map((one) => ({
    id: one.id,
    name: text(one.name) || 'Untitled',
    modified: text(one.modified),
    duration: number(one.duration),
    missing: !!one.missing,
  })),
});

// --- Searching -------------------------------------------------------------------------------------------------

export const norm = (query) =>
  String(query ?? '')
    .trim()
    .toLowerCase();
export const matches = (name, query) => norm(name).includes(norm(query));

/** What a search keeps; `hits` are the sequences it found, `viaSequence` that only those were found. */
export function filterSources({ projects, compositions }, query) {
  if (!norm(query)) {
    return {
      projects: projects.map((project) => ({ ...project, viaSequence: false, hits: [] })),
      compositions,
    };
  }
  return {
    projects: projects
      .map((project) => {
        const hits = project.sequences.filter(({ name }) => matches(name, query));
        const named = matches(project.name, query);
        return { ...project, named, viaSequence: !named, hits: hits.map(({ id }) => id) };
      })
      .filter(({ named, hits }) => named || hits.length),
    compositions: compositions.filter(({ name }) => matches(name, query)),
  };
}

// --- Cards ---------------------------------------------------------------------------------------------------------

export const lengthText = duration;
export const editedText = (time) => ['Edited', ago(time)].filter(Boolean).join(' ');
export const sequencesText = (n) => count(n, 'sequence');
export const itemsText = (n) => (n > 0 ? count(n, 'item') : WORDS.emptySeq);

export const sequenceRow = (sequence, hits = []) => ({
  id: sequence.id,
  name: sequence.name,
  main: sequence.main,
  tag: sequence.main ? WORDS.mainTag : '',
  lengthText: lengthText(sequence.duration),
  itemsText: itemsText(sequence.items),
  hit: hits.includes(sequence.id),
});

export function projectCard(project) {
  const n = project.sequences.length;
  return {
    kind: 'project',
    id: project.id,
    name: project.name,
    thumb: project.thumb,
    turn: project.turn,
    duration: project.duration,
    modified: project.modified,
    lengthText: lengthText(project.duration),
    editedText: editedText(project.modified),
    count: n,
    countText: n > 1 ? sequencesText(n) : '',
    multi: n > 1,
    viaSequence: !!project.viaSequence,
    rows: project.sequences.map((one) => sequenceRow(one, project.hits)),
  };
}

export const compositionCard = (one) => ({
  kind: 'composition',
  ...one,
  lengthText: lengthText(one.duration),
  editedText: one.missing ? 'The folder is not on this computer' : editedText(one.modified),
});

/** Whether the sequences of a card are listed: as the person chose, else when a search found one. */
export const isUnfolded = (card, toggled) =>
  card.multi && (toggled.get(card.id) ?? card.viaSequence);

export function view(data, query) {
  const { projects, compositions } = filterSources(data, query);
  return {
    projects: projects.map(projectCard),
    compositions: compositions.map(compositionCard),
    anyProjects: data.projects.length > 0,
    anyCompositions: data.compositions.length > 0,
  };
}

/** What a click on a card does: {do: "gone" | "compose" | "fold" | "import"}. */
export function cardAction(card) {
  if (card.kind === 'composition') return { do: card.missing ? 'gone' : 'compose', id: card.id };
  if (card.multi) return { do: 'fold', id: card.id };
  return rowAction(card, card.rows[0]);
}

/** The name of a main sequence says nothing, so its project's stands for it. */
export const rowAction = (card, row) => ({
  do: 'import',
  id: card.id,
  sequence: row.id,
  name: row.main ? card.name : row.name,
  project: card.name,
});

// --- Bringing in -------------------------------------------------------------------------------------------------------

/** An earlier copy {id, name} of that sequence, or null. */
export function findImported(root, project, sequence) {
  // An origin can also be a plain text, which names no project.
  const found = Object.entries(root?.nests ?? {}).find(
    ([, { origin }]) => origin?.project === project && origin.sequence === sequence,
  );
  return found ? { id: found[0], name: found[1].name || 'Sequence' } : null;
}

export const alreadyText = (name, project) =>
  `“${name}” from “${project}” is already in this project.`;

/** Notes of several places, each once. */
export const mergeNotes = (...lists) => [
  ...new Set(
    lists
      .flatMap((list) => (Array.isArray(list) ? list : []))
      .map(text)
      .filter(Boolean),
  ),
];

export const doneText = (name, project, notes) =>
  [
    `Opened “${name}” from “${project}”. It is a copy: changes here do not change the original.`,
    ...mergeNotes(notes),
  ].join(' ');

export const progressText = (job) => text(job?.message) || WORDS.working;

/** A fraction, or null while nothing is known yet. */
export const progressValue = (job) =>
  Number.isFinite(job?.progress) && job.progress > 0.001 ? Math.min(1, job.progress) : null;

// --- Moving with the arrow keys --------------------------------------------------------------------------------------------

const ROW = 2; // px that the tops of one row may differ by
const middle = ({ left, width }) => left + width / 2;

/** The index to go to from `i` among `rects` in reading order; -1 for none. */
export function moveFocus(rects, i, key) {
  const last = rects.length - 1;
  if (last < 0) return -1;
  if (i < 0) return ['ArrowLeft', 'ArrowUp', 'End'].includes(key) ? last : 0;
  if (key === 'Home') return 0;
  if (key === 'End') return last;
  if (key === 'ArrowLeft') return Math.max(0, i - 1);
  if (key === 'ArrowRight') return Math.min(last, i + 1);
  const way = key === 'ArrowDown' ? 1 : -1;
  const here = rects[i];
  const beyond = rects.filter(({ top }) => (top - here.top) * way > ROW);
  if (!beyond.length) return i;
  const distance = ({ top }) => Math.abs(top - here.top);
  const nearest = beyond.reduce((best, rect) => (distance(rect) < distance(best) ? rect : best));
  const row = beyond.filter(({ top }) => Math.abs(top - nearest.top) <= ROW);
  const aside = (rect) => Math.abs(middle(rect) - middle(here));
  return rects.indexOf(row.reduce((best, rect) => (aside(rect) < aside(best) ? rect : best)));
}
