// A project as an assistant reads it: plain text, and the same as JSON.
import { normalizeProject } from '../model/clean.js';
import { findNest } from '../model/items.js';
import { sequenceProject } from '../model/nests.js';
import { fail, isMissing } from './args.js';
import { projectData } from './describe-data.js';
import { projectText } from './describe-text.js';

/** `{text, project}` of the whole project, or of one of its sequences. */
export function describe(raw, sequence) {
  const whole = normalizeProject(raw);
  const inside = !isMissing(sequence) && sequence !== 'main';
  if (inside && !findNest(whole, sequence)) fail(`There is no sequence "${sequence}".`);
  const project = inside ? sequenceProject(whole, sequence) : whole;
  const data = projectData(project, whole);
  return { text: projectText(project, data, whole), project: data };
}
