// How long the captions of a long video take, compared with reading the project.
import { captionGroups, CAPTION_STYLES, normalizeProject } from '../../ui/stage/model.js';
import { bigProject, median, ratio } from './big-project.mjs';

const project = bigProject();
const long = bigProject(20000);
const reading = median(() => normalizeProject(project));
const captions = median(() => captionGroups(project));
console.log(`reading ${reading.toFixed(1)} ms, 10,000 words ${captions.toFixed(1)} ms`);
ratio('captions of 10,000 words / reading the project', captions / reading, 5);
ratio('twice the words', median(() => captionGroups(long)) / captions, 2.5);
for (const { id, mode } of CAPTION_STYLES) {
  if (mode !== 'stack') continue;
  project.captions.style = id;
  const time = median(() => captionGroups(project), 5);
  console.log(`     ${id}: ${time.toFixed(1)} ms`);
}
