// From a project file to a page folder, or to the list of what an export needs.
import { dirname, join, parse } from 'node:path';
import { handedWords } from '../draw/handed.js';
import { drawn, stageMarkup } from '../draw/tree.js';
import { cutoutNeeds } from '../model/drawn.js';
import { colourFile } from '../film/footage.js';
import { groundOf } from '../film/ground.js';
import { withoutVideos } from '../film/pictures.js';
import { colourToCube } from '../look-file.js';
import { firstFrame, frameAt } from '../model/frames.js';
import { frameTime, getRenderRange, layout } from '../model/time.js';
import { silentWav } from '../sound/silence.js';
import { cutoutNames, fileFinder, missingAmong, pageNames, safeName } from './assets.js';
import { buildBundle } from './bundle.js';
import { copiesFor } from './copies.js';
import {
  alias,
  copy,
  hardLink,
  isFile,
  isLinked,
  keep,
  keepOnly,
  link,
  makeFolder,
  readText,
  writeFile,
} from './disk.js';
import { writeFonts } from './fonts.js';
import { pageHtml, rendererSettings } from './page.js';
import { Problem } from './problem.js';
import { pageProject, projectToDraw, soundOnlyPage, withCutouts } from './project.js';
import { SILENCE, silentTag } from './silence.js';
import { previewWillDo, sizeClassNames, sizeNeeds } from './sizes.js';
import { slowedCopies } from './slowed.js';

const STAGE = join(import.meta.dirname, '..');
const PLACE = { link, hard: hardLink, copy };

function readProject(file) {
  try {
    return JSON.parse(readText(file));
  } catch {
    throw new Problem('The project file could not be read.');
  }
}

/**
 * The parts of a film that are drawn, as `stageMarkup` takes them; undefined for the whole. `at` are
 * the seconds of still pictures.
 */
function partsOf(project, { range, at }) {
  const last = Math.max(0, layout(project).duration - frameTime(project));
  if (at) return at.map((t) => ({ in: Math.min(t, last), out: Math.min(t, last) }));
  const marked = range === 'all' ? null : getRenderRange(project);
  return marked ? [marked] : undefined;
}

/**
 * What a film shows and plays: {uses, silent}. `uses` names every file as often as it comes, as
 * {type, id, item, media, scale}.
 */
function readFilm(project, parts, soundOnly) {
  const uses = [];
  const asset = (type, id, use) => {
    uses.push({ type, id, ...use });
    return `assets/${type}`;
  };
  const only = soundOnly ? 'sound' : undefined;
  const markup = stageMarkup(project, { mode: 'render', asset, parts, only });
  return { uses, silent: !/<audio |data-has-audio="true"/.test(markup) };
}

/**
 * What an export of a project needs: {ok, plan: {media: pixels}, files?, cutouts?, missing?,
 * silent?}. `files` are the copies that this film reads, see `copiesFor`; `cutouts` those without
 * background that the project needs in any sequence. A film without any sound is `silent`.
 */
export function planProject(projectFile, options = {}) {
  const { sequence, soundOnly, shortSide, at, width } = options;
  const stored = readProject(projectFile);
  const project = projectToDraw(stored, sequence);
  const shown = drawn(project, { clean: true });
  const parts = partsOf(project, options);
  const { uses, silent } = readFilm(shown, parts, soundOnly);
  const plan = sizeNeeds(
    project,
    uses.filter((use) => use.media),
  );
  const small = at && previewWillDo(project, plan, width);
  const files = copiesFor(project, uses, { sizes: plan, soundOnly, shortSide, small });
  const cutouts = cutoutNeeds(sequence ? projectToDraw(stored) : project);
  const missing = missingAmong(project, uses);
  return {
    ok: true,
    plan,
    ...(files.length ? { files } : {}),
    ...(cutouts.length ? { cutouts } : {}),
    ...(missing ? { missing } : {}),
    ...(silent && (!parts || readFilm(shown).silent) ? { silent } : {}),
  };
}

/** A file whose name in the page tells a person what it is, as far as its letters allow that. */
function withKnownName(file, id, known) {
  const words = safeName(parse(known).name).replace(/^[._-]+/, '');
  if (!/[A-Za-z0-9]{2}/.test(words)) return file;
  return { ...file, name: file.name.replace(safeName(id.split('/')[0]), words) };
}

/**
 * What a project's page needs: {markup(only, more), files: Map(name, file), silent}, `more` being
 * further options of `stageMarkup`.
 */
function drawPage(project, parts, options) {
  const name = pageNames();
  const keyOf = (type, id, scale) => `${type} ${id} ${scale ?? ''}`;
  const film = readFilm(project, parts, options.soundOnly);
  const sizes = sizeNeeds(
    project,
    film.uses.filter((use) => use.media),
  );
  const small = options.at && previewWillDo(project, sizes, options.width);
  const find = fileFinder(project, { ...options, small });
  const uses = film.uses.map((use) => {
    const file = find(use.type, use.id);
    const known = project.media.find((one) => one.id === use.id.split('/')[0])?.name;
    const own = options.keep && known ? withKnownName(file, use.id, known) : file;
    return { ...use, file: { ...file, known }, name: name(own) };
  });
  const names = new Map();
  const files = new Map();
  sizeClassNames(uses).forEach((own, i) => {
    const { type, id, scale, file } = uses[i];
    names.set(keyOf(type, id, scale), own);
    files.set(own, file);
  });
  const asset = (type, id, use) => names.get(keyOf(type, id, use?.scale));
  const markup = (only, more) =>
    stageMarkup(project, { mode: 'render', asset, parts, only, ...more });
  return { markup, files, silent: film.silent };
}

/** The ground of a film of `fps`, or of its marked part, from frame to frame. */
function planGround(project, footage, part, fps) {
  const { duration } = layout(project);
  const from = part ? firstFrame(frameAt(part.in, project.canvas.fps), fps) : 0;
  const film = { from, to: firstFrame(part ? part.out : duration, fps), fps };
  return { ...film, ...groundOf(project, footage, film) };
}

const SEE_THROUGH = '\nhtml, body, #root { background: none !important; }';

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
 * `sequence`, `range` ("all" for the whole length), `at` and `width` of still pictures, `made`, the
 * prepared copies that an export has just made, and `keep` for a page that outlives the project. With
 * `onlyLinks` it writes and answers nothing when it would have to copy footage.
 * Answers {ok, dir, duration, width, height, fps, names, range?, ground?, slowed?}; `names` tells what
 * the person calls the files in the page's folder. The `ground` of a film is "plain" when ffmpeg lays some of
 * it down, and else why the stage draws every frame. `slowed` are the copies that the pages of a film still
 * lack, see `slowedCopies`.
 */
export function compose(projectFile, out, options) {
  const projectDir = dirname(projectFile);
  const stored = withCutouts(readProject(projectFile), (id) => cutoutNames(projectDir, id));
  const project = projectToDraw(stored, options.sequence);
  const shown = drawn(project, { clean: true });
  const { duration } = layout(shown);
  const { width, height, fps } = shown.canvas;
  if (!(duration > 0)) throw new Problem('The video is empty. Add text, a shape or a file first.');
  const gsap = join(options.engine, 'node_modules/gsap/dist/gsap.min.js');
  if (!isFile(gsap)) throw new Problem('The video engine is not set up yet (GSAP is missing).');

  const parts = partsOf(project, options);
  const page = drawPage(shown, parts, { projectDir, ...options });
  const { files, silent } = page;
  const mayCopy = ([name, { source, as }]) =>
    as === 'link' && !isLinked(source, join(out, name), dirname(out));
  if (options.onlyLinks && [...files].some(mayCopy)) return undefined;
  const footage = new Map();
  const rate = options.fps || fps;
  const slow = slowedCopies();
  const isFilm = !options.soundOnly && !options.at && !options.keep;
  const { slowed } = isFilm ? slow : {};
  const markup = page.markup(options.soundOnly ? 'sound' : undefined, { footage, slowed });
  refuseBroken(markup);
  makeFolder(out);
  // Who sent the project could have put scripts and settings there, which the renderer would run.
  keepOnly(out, new Set(['assets']));
  for (const folder of ['lib', 'lib/vendor', 'assets']) makeFolder(join(out, folder));
  for (const [name, { source, as }] of files) {
    if (options.keep && as !== 'copy') keep(source, join(out, name), projectDir);
    else PLACE[as](source, join(out, name), dirname(out));
  }
  const quiet = !!parts && !options.at && silent && !readFilm(shown).silent;
  if (quiet) writeFile(join(out, SILENCE), silentWav());
  const names = [...files.keys(), ...(quiet ? [SILENCE] : [])];
  keepOnly(join(out, 'assets'), new Set(names.map((name) => name.slice(7))));

  copy(gsap, join(out, 'lib/gsap.min.js'));
  const bundle = buildBundle((path) => readText(join(STAGE, path)));
  // The renderer reads scripts through for advice, which takes a second, but none of a vendor.
  writeFile(join(out, 'lib/vendor/ovr-stage.js'), bundle);
  alias(join(out, 'lib/ovr-stage.js'), 'vendor/ovr-stage.js');
  const fonts = writeFonts(project, STAGE, out);
  const css = `${fonts}\n${readText(join(STAGE, 'stage.css'))}`;
  const write = (name, text, { small, more = '', ...about } = {}) => {
    const size = small ? soundOnlyPage(width, height) : { width, height, scale: 1 };
    const film = { project: pageProject(project), canvas: shown.canvas, duration, size };
    writeFile(join(out, name), pageHtml({ ...film, ...about, markup: text, css: css + more }));
  };
  const lanes = [...markup.matchAll(/ data-track-index="(\d+)"/g)].map(([, lane]) => Number(lane));
  const words = options.keep
    ? handedWords(shown, lanes.reduce((a, b) => Math.max(a, b), 0) + 1)
    : '';
  const whole = quiet ? markup + silentTag(parts[0].in) : markup + words;
  write('index.html', whole, { small: options.soundOnly, handed: options.keep });
  const ground = isFilm ? planGround(shown, footage, parts?.[0], rate) : null;
  if (ground) {
    if (ground.over.length) write('over.html', page.markup('over'), { more: SEE_THROUGH });
    const sound = quiet ? silentTag(parts[0].in) : page.markup('sound');
    write('sound.html', sound, { small: true });
    const { colours, drawn: whole, why, ...plan } = ground;
    if (whole.length) write('whole.html', withoutVideos(page.markup('picture', { parts: whole })));
    for (const [id, change] of colours)
      writeFile(join(out, colourFile(id)), colourToCube(change, { title: id }));
    const film = { ...plan, width, height, silent: silent && !quiet };
    writeFile(join(out, 'film.json'), JSON.stringify(film));
  }
  writeFile(join(out, 'hyperframes.json'), rendererSettings());
  return {
    ok: true,
    dir: out,
    duration: Number(duration.toFixed(3)),
    width,
    height,
    fps,
    names: Object.fromEntries([...files].map(([name, { known }]) => [name, known])),
    ...(parts && !options.at ? { range: parts[0] } : {}),
    ...(ground ? { ground: ground.why ?? 'plain' } : {}),
    ...(slow.copies.length ? { slowed: slow.copies } : {}),
  };
}
