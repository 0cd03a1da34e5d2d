// Every problem of a project that an assistant or a person should fix. It decides whether a change by
// an assistant is saved, so it looks at the file as written as well as at what reading makes of it.
import { normalizeProject } from '../model/clean.js';
import { isPlain } from '../model/numbers.js';
import { captionProblems, lineProblems, wordProblems } from './validate-captions.js';
import { componentProblems } from './validate-components.js';
import {
  clipProblems,
  itemProblems,
  overlayProblems,
  soundProblems,
  titleProblems,
} from './validate-items.js';
import { layerProblems, markerProblems, overlapProblems, tieProblems } from './validate-layers.js';
import {
  adjustProblems,
  numberProblems,
  colourProblems,
  effectProblems,
  vfxProblems,
} from './validate-looks.js';
import { sequenceProblems } from './validate-sequences.js';
import { shapeProblems } from './validate-shape.js';

// In the order in which problems are told. Each is `(raw, project) => [{where, message}]`.
const CHECKS = [
  shapeProblems,
  captionProblems,
  clipProblems,
  wordProblems,
  lineProblems,
  titleProblems,
  overlayProblems,
  soundProblems,
  itemProblems,
  componentProblems,
  colourProblems,
  numberProblems,
  effectProblems,
  vfxProblems,
  adjustProblems,
  tieProblems,
  markerProblems,
  layerProblems,
  overlapProblems,
  sequenceProblems,
];

// What the items of every other sequence are checked for; the rest of them is looked at from outside.
const ITEM_CHECKS = [
  clipProblems,
  titleProblems,
  overlayProblems,
  soundProblems,
  itemProblems,
  colourProblems,
  numberProblems,
  effectProblems,
  vfxProblems,
  adjustProblems,
];

const UNREADABLE = 'This part of the project could not be read.';

/** `{valid, problems: [{where, message}]}` of a project as its file holds it. Never throws. */
export function validate(raw) {
  const stored = isPlain(raw) ? raw : {};
  const problems = [];
  let project;
  try {
    project = normalizeProject(stored);
  } catch {
    return { valid: false, problems: [{ where: 'project', message: UNREADABLE }] };
  }
  const run = (check, raw, clean, inside = '') => {
    try {
      const found = check(raw, clean);
      problems.push(...found.map(({ where, message }) => ({ where: inside + where, message })));
    } catch {
      problems.push({ where: inside + check.name.replace('Problems', ''), message: UNREADABLE });
    }
  };
  for (const check of CHECKS) run(check, stored, project);
  for (const [id, nest] of Object.entries(project.nests ?? {}))
    for (const check of ITEM_CHECKS)
      run(check, stored.nests[id], { ...project, ...nest }, `nests.${id} `);
  return { valid: !problems.length, problems };
}

// Removing or adding an earlier item moves the later ones: their old problems are still the same.
const sameText = ({ where, message }) => `${where.replace(/\[\d+\](?= \S)/g, '')}: ${message}`;

/**
 * The texts of the problems that `after` has and `before` had not. A name that nobody knows, such as a
 * filter's, is no new problem in the second half of the clip that had it.
 */
export function newProblems(before, after) {
  const names = new Set(before.map(({ message }) => message).filter((text) => text.includes('"')));
  const known = new Map();
  for (const problem of before) {
    const text = sameText(problem);
    known.set(text, (known.get(text) ?? 0) + 1);
  }
  const added = after.filter((problem) => {
    if (names.has(problem.message)) return false;
    const text = sameText(problem);
    const left = known.get(text) ?? 0;
    known.set(text, left - 1);
    return left < 1;
  });
  return added.map(({ where, message }) => `${where}: ${message}`);
}
