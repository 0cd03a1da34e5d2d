// Which fonts a project needs before its texts can be measured, and how the page gets them.
import { fontFaceCss, fontFamilyName, titleFonts } from '../model/fonts.js';
import { captionSettings } from '../model/captions-settings.js';
import { componentFonts } from './components.js';

/** The stage's own faces. */
export const STAGE_FONTS = [
  '400 1em "OVR Sans"',
  '700 1em "OVR Sans"',
  '700 1em "Oswald"',
  '400 1em "League Gothic"',
  '400 1em "Archivo Black"',
  '700 1em "Playfair Display"',
  'italic 400 1em "OVR Serif"',
];

/** The fonts of a project's components: {refs: installed ones, faces: the definitions' own}. */
export const compFonts = (project) => componentFonts(project);

/** The installed fonts that a person chose in a project, each family once. */
export function chosenFonts(project) {
  const { sans, serif } = captionSettings(project).fonts;
  const found = new Map();
  for (const ref of [sans, serif, ...compFonts(project).refs, ...titleFonts(project).refs])
    if (ref && !found.has(fontFamilyName(ref))) found.set(fontFamilyName(ref), ref);
  return [...found.values()];
}

// The second part of a family holds the letters beyond plain Latin.
const SAMPLE = 'Ag\u0159';

/** Every font that a project draws with, as the page's font list names them. */
export const fontList = (project) => [
  ...STAGE_FONTS,
  ...chosenFonts(project).map((ref) => `${ref.weight} 1em "${fontFamilyName(ref)}"`),
  ...compFonts(project).faces,
  ...titleFonts(project).faces,
];

/** Whether every font of a project is loaded; true when the page can not tell. */
export function stageFontsReady(doc, project) {
  try {
    return !doc.fonts || fontList(project).every((font) => doc.fonts.check(font, SAMPLE));
  } catch {
    return true;
  }
}

/** Loads a project's fonts. Never fails: what can not load stays the app's own font. */
export async function loadStageFonts(doc, project) {
  if (doc.fonts)
    await Promise.allSettled(fontList(project).map((font) => doc.fonts.load(font, SAMPLE)));
}

/** Declares the installed fonts of a project in the page; `urlFor(ref)` gives a font's address. */
export function ensureFontFaces(
  doc,
  project,
  urlFor = (ref) => `font/${encodeURIComponent(ref.id)}`,
) {
  let style = doc.getElementById('ovr-font-faces');
  if (!style) {
    style = doc.createElement('style');
    style.id = 'ovr-font-faces';
    doc.head.append(style);
  }
  const declared = (style.ovrFamilies ??= new Set());
  for (const ref of chosenFonts(project)) {
    const family = fontFamilyName(ref);
    if (declared.has(family)) continue;
    declared.add(family);
    style.append(fontFaceCss(ref, urlFor(ref)));
  }
}
