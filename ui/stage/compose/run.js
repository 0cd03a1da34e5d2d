// From a project file to a page folder, or to the list of what an export needs.
import { dirname, join } from 'node:path';
import { drawn, stageMarkup } from '../draw/tree.js';
import { cutoutNeeds } from '../model/drawn.js';
import { getRenderRange, layout } from '../model/time.js';
import { cutoutNames, fileFinder, missingAmong, pageNames } from './assets.js';
import { buildBundle } from './bundle.js';
import { copy, hardLink, isFile, keepOnly, link, makeFolder, readText, writeFile } from './disk.js';
import { writeFonts } from './fonts.js';
import { pageHtml, rendererSettings } from './page.js';
import { Problem } from './problem.js';
import { pageProject, projectToDraw, soundOnlyPage, withCutouts } from './project.js';
import { sizeClassNames, sizeNeeds } from './sizes.js';

const STAGE = join(import.meta.dirname, '..');
const PLACE = { link, hard: hardLink, copy };

function readProject(file) {
  try {
    return JSON.parse(readText(file));
  } catch {
    throw new Problem('The project file could not be read.');
  }
}

/** Every file that a project shows or plays, as often as it does: {type, id, media, scale}. */
function usesOf(project) {
  const uses = [];
  const asset = (type, id, use) => {
    uses.push({ type, id, ...use });
    return `assets/${type}`;
  };
  stageMarkup(project, { mode: 'render', asset });
  return uses;
}

/** What an export of a project needs: {ok, plan: {media: pixels}, cutouts?, missing?}. */
export function planProject(projectFile, { sequence } = {}) {
  const stored = readProject(projectFile);
  const project = projectToDraw(stored, sequence);
  const uses = usesOf(project);
  const cutouts = cutoutNeeds(projectToDraw(stored));
  const missing = missingAmong(project, uses);
  return {
    ok: true,
    plan: sizeNeeds(
      project,
      uses.filter((use) => use.media),
    ),
    ...(cutouts.length ? { cutouts } : {}),
    ...(missing ? { missing } : {}),
  };
}

/** The markup of a project's page, and the files that it needs: {markup, files: Map(name, file)}. */
function drawPage(project, find) {
  const name = pageNames();
  const keyOf = (type, id, scale) => `${type} ${id} ${scale ?? ''}`;
  const uses = usesOf(project).map((use) => {
    const file = find(use.type, use.id);
    return { ...use, file, name: name(file) };
  });
  const names = new Map();
  const files = new Map();
  sizeClassNames(uses).forEach((own, i) => {
    const { type, id, scale, file } = uses[i];
    names.set(keyOf(type, id, scale), own);
    files.set(own, file);
  });
  const asset = (type, id, use) => names.get(keyOf(type, id, use?.scale));
  return { markup: stageMarkup(project, { mode: 'render', asset }), files };
}

const SIGNS = { '&quot;': '"', '&#39;': "'", '&lt;': '<', '&gt;': '>', '&amp;': '&' };

/** Refuses a page that shows a notice in the place of a component. */
function refuseBroken(markup) {
  const notice = /<div class="ovr-cbad"><span>([^<]+)</.exec(markup)?.[1];
  if (!notice) return;
  const text = notice.replace(/&(quot|#39|lt|gt|amp);/g, (sign) => SIGNS[sign]);
  throw new Problem(
    `A component can not be drawn. ${text} Fix the component or delete the item, then export again.`,
  );
}

/**
 * Writes a project's page into `out`. Options: the engine's and the library's folder, `soundOnly`,
 * `sequence`, `range` ("all" for the whole length), and `made`, the prepared copies that an export
 * has just made. Answers {ok, dir, duration, width, height, fps, range?}.
 */
export function compose(projectFile, out, options) {
  const projectDir = dirname(projectFile);
  const stored = withCutouts(readProject(projectFile), (id) => cutoutNames(projectDir, id));
  const project = projectToDraw(stored, options.sequence);
  const shown = drawn(project);
  const { duration } = layout(shown);
  const { width, height, fps } = shown.canvas;
  if (!(duration > 0)) throw new Problem('The video is empty. Add text, a shape or a file first.');
  const gsap = join(options.engine, 'node_modules/gsap/dist/gsap.min.js');
  if (!isFile(gsap)) throw new Problem('The video engine is not set up yet (GSAP is missing).');

  const { markup, files } = drawPage(project, fileFinder(project, { projectDir, ...options }));
  refuseBroken(markup);
  for (const folder of ['', 'lib', 'assets']) makeFolder(join(out, folder));
  for (const [name, { source, as }] of files) PLACE[as](source, join(out, name), dirname(out));
  keepOnly(join(out, 'assets'), new Set([...files.keys()].map((name) => name.slice(7))));

  copy(gsap, join(out, 'lib/gsap.min.js'));
  const bundle = buildBundle((path) => readText(join(STAGE, path)));
  writeFile(join(out, 'lib/ovr-stage.js'), bundle);
  const fonts = writeFonts(project, STAGE, out);
  const html = pageHtml({
    project: pageProject(project),
    canvas: shown.canvas,
    duration,
    size: options.soundOnly ? soundOnlyPage(width, height) : { width, height, scale: 1 },
    markup,
    css: `${fonts}\n${readText(join(STAGE, 'stage.css'))}`,
  });
  writeFile(join(out, 'index.html'), html);
  writeFile(join(out, 'hyperframes.json'), rendererSettings());
  const range = options.range === 'all' ? null : getRenderRange(project);
  return {
    ...{ ok: true, dir: out, duration: Number(duration.toFixed(3)), width, height, fps },
    ...(range ? { range } : {}),
  };
}
