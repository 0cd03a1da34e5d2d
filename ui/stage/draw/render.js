// Where the film's page begins: the renderer's bundle holds this module and what it imports.
import { captionSample as styleCard } from './caption-sample.js';
import { loadStageFonts, stageFontsReady } from './fonts.js';
import { followPage } from './handed.js';
import { buildScene } from './scene.js';
import { drawn } from './tree.js';

/** The card of a caption style, for pages that have only the bundle. */
export const captionSample = styleCard;

/**
 * Builds the scene of `project` on the markup that stands in `root` and hands its timeline to the
 * renderer, once the fonts are there. On a page that was `handed` over, times and words are those of its
 * elements. Resolves with the scene.
 */
export async function mountRender(
  project,
  { gsap = window.gsap, root = document.getElementById('root'), handed } = {},
) {
  window.__timelines ??= {};
  // Still pictures of the page are taken at once, unless it says that its timeline is on the way. A
  // scene that fails stays on the way: no picture of the page at rest is taken for the film's.
  window.__hfTimelinesBuilding = true;
  if (!stageFontsReady(document, project)) await loadStageFonts(document, project);
  const P = drawn(project);
  const scene = buildScene(root, P, gsap, handed ? followPage(root, P) : undefined);
  window.__timelines.main = scene.tl;
  window.__hfTimelinesBuilding = false;
  window.dispatchEvent(new Event('hf-timelines-built'));
  return scene;
}
