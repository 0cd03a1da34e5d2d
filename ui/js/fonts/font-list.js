// The computer's fonts in the page: their list, and faces that load when they are first seen.
import { fontFaceCss, fontFamilyName } from '../../stage/model/fonts.js';
import { api, fontUrl } from '../api.js';

let asked = null;

/** The families with their faces, or null when they cannot be had now; the next call asks again. */
export function loadFonts() {
  asked ??= api('fonts.list')
    .then((list) => {
      if (!Array.isArray(list)) throw new Error('no list');
      return list.filter(({ family, faces }) => family && !family.startsWith('.') && faces?.length);
    })
    .catch(() => {
      asked = null;
      return null;
    });
  return asked;
}

const declared = new Set();

/** Makes a face usable in the page; answers the family name that it has there. */
export function declareFace(ref) {
  const name = fontFamilyName(ref);
  if (declared.has(name)) return name;
  declared.add(name);
  let style = document.getElementById('ovr-picker-faces');
  if (!style) {
    style = document.createElement('style');
    style.id = 'ovr-picker-faces';
    document.head.append(style);
  }
  style.append(fontFaceCss(ref, fontUrl(ref)));
  return name;
}
