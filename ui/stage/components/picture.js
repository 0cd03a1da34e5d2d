// SVG pictures of components, as drawing programs write them, made safe to keep.
import { LIMITS } from './basics.js';
import { drawnSize } from './drawn-size.js';
import { parseMarkup, PICTURE_ELEMENTS } from './markup-read.js';
import { writeMarkup } from './markup-write.js';
import { byteLength } from './texts.js';

const XMLNS = 'http://www.w3.org/2000/svg';

/** Cleans an SVG picture file: {svg, errors}. `svg` is null when there is any problem. */
export function cleanSvg(text, path = 'assets/picture.svg') {
  const errors = [];
  const refused = (message) => ({ svg: null, errors: [{ where: path, message }] });
  if (typeof text !== 'string') return refused('must be the text of an SVG file.');
  if (text.length > LIMITS.pictureBytes || byteLength(text) > LIMITS.pictureBytes)
    return refused('is larger than 8 MB.');
  const source = text.startsWith('\ufeff') ? text.slice(1) : text;
  const parsed = parseMarkup(source, path, errors, { picture: true });
  if (errors.length || !parsed) return { svg: null, errors };
  const size = drawnSize(parsed).painted;
  if (size > PICTURE_ELEMENTS)
    return refused(
      `would draw more than ${PICTURE_ELEMENTS} elements, because parts of it use each other.`,
    );
  const { root } = parsed;
  const attrs = [['xmlns', XMLNS], ...root.attrs];
  return { svg: writeMarkup({ ...root, attrs }), errors: [] };
}
