// The files of a component: pictures under assets/ and fonts under fonts/.
import { shown } from './texts.js';

export const PICTURE_TYPES = ['png', 'jpg', 'jpeg', 'webp', 'svg'];
export const FONT_TYPES = ['woff2', 'ttf', 'otf'];

const NAME = '[A-Za-z0-9_][A-Za-z0-9._-]*';
const PATH = new RegExp(`^(assets|fonts)/(?:${NAME}/){0,3}${NAME}\\.([A-Za-z0-9]+)$`);

/** What a path names: "picture", "font" or "". */
export function pathKind(path) {
  const [, folder, extension] = PATH.exec(path) ?? [];
  if (folder === 'assets') return PICTURE_TYPES.includes(extension.toLowerCase()) ? 'picture' : '';
  return folder && FONT_TYPES.includes(extension.toLowerCase()) ? 'font' : '';
}

/**
 * Why an address can not be used where a file of `kind` belongs ("picture", "font" or "" for both),
 * or "". `files` is the set of the component's paths when it is known.
 */
export function pathProblem(address, kind, files) {
  const name = `"${shown(address)}"`;
  // Browsers read an address without the control characters and spaces in it.
  // eslint-disable-next-line no-control-regex
  const read = address.replace(/[\u0000-\u0020]/g, '');
  if (/^javascript:/i.test(read)) return `${name} runs code. Use a file of the component.`;
  if (/^data:/i.test(read))
    return `${name} is a data address. Put the picture under assets/ and name it there.`;
  if (/^[a-z][a-z0-9+.-]*:/i.test(read) || /^[/\\]{2}/.test(read))
    return `${name} points outside the component. Use a file of the component.`;
  if (read.split(/[/\\]/).some((part) => part === '.' || part === '..'))
    return `${name} may not hold "." or ".." folders.`;
  if (/^[/\\]/.test(read)) return `${name} may not start with "/". Write "assets/…".`;
  if (!PATH.test(address))
    return `${name} is not a file path of a component, like "assets/coin.png" or "fonts/Title.woff2".`;
  const found = pathKind(address);
  if (!found || (kind && found !== kind)) {
    const wanted =
      kind === 'font'
        ? 'a font (woff2, ttf or otf in fonts/)'
        : kind === 'picture'
          ? 'a picture (png, jpg, jpeg, webp or svg in assets/)'
          : 'a picture in assets/ or a font in fonts/';
    return `${name} is not ${wanted}.`;
  }
  if (files && !files.has(address))
    return `${name} is not one of the component's files. Add it to the component, or fix the name.`;
  return '';
}
