// The fonts of a page: the stage's own, and the installed ones that a person chose.
import { dirname, extname, join } from 'node:path';
import { chosenFonts } from '../draw/fonts.js';
import { fontFaceCss, fontFamilyName } from '../model/fonts.js';
import { copy, isFile, keepOnly, link, makeFolder, namesIn, readText, writeFile } from './disk.js';
import { collectionFace } from './font-collection.js';

const FONT_FILE = /\.(woff2|ttf|otf)$/;

/** Puts an installed font into `folder` and answers its name there; null when it can not be read. */
function placeFont(ref, folder, project) {
  const ext = extname(ref.path).toLowerCase();
  const name = `u-${fontFamilyName(ref).slice('OVR Font '.length)}`;
  try {
    if (['.ttf', '.otf', '.woff', '.woff2'].includes(ext) && isFile(ref.path)) {
      link(ref.path, join(folder, name + ext), project);
      return name + ext;
    }
    const face = ['.ttc', '.otc'].includes(ext) && collectionFace(ref.path, ref.psName);
    if (!face) return null;
    writeFile(join(folder, `${name}.otf`), face);
    return `${name}.otf`;
  } catch {
    return null; // the page then asks for the installed font by its name
  }
}

/** Writes a project's fonts into `<out>/lib/fonts`; answers the rules that declare them. */
export function writeFonts(project, stage, out) {
  const folder = join(out, 'lib/fonts');
  makeFolder(folder);
  const names = new Set(namesIn(join(stage, 'fonts')).filter((name) => FONT_FILE.test(name)));
  for (const name of names) copy(join(stage, 'fonts', name), join(folder, name));
  let css = readText(join(stage, 'fonts/fonts.css')).replace(
    /url\("([A-Za-z0-9._-]+\.(?:woff2|ttf|otf))"\)/g,
    'url("lib/fonts/$1")',
  );
  for (const ref of chosenFonts(project)) {
    const name = placeFont(ref, folder, dirname(out));
    if (name) names.add(name);
    css += `${fontFaceCss(ref, name && `lib/fonts/${name}`)}\n`;
  }
  keepOnly(folder, names);
  return css;
}
