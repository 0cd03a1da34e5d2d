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
  for (const check of CHECKS) {
    try {
      problems.push(...check(stored, project));
    } catch {
      problems.push({ where: check.name.replace('Problems', ''), message: UNREADABLE });
    }
  }
  return { valid: !problems.length, problems };
}

// Removing or adding an earlier item moves the later ones: their old problems are still the same.
const sameText = ({ where, message }) => `${where.replace(/\[\d+\](?= \S)/g, '')}: ${message}`;

/** The texts of the problems that `after` has and `before` had not. */
export function newProblems(before, after) {
  const known = new Map();
  for (const problem of before) {
    const text = sameText(problem);
    known.set(text, (known.get(text) ?? 0) + 1);
  }
  const added = after.filter((problem) => {
    const text = sameText(problem);
    const left = known.get(text) ?? 0;
    known.set(text, left - 1);
    return left < 1;
  });
  return added.map(({ where, message }) => `${where}: ${message}`);
}
