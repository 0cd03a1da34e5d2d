// The attributes that a component's markup may carry, each checked in its own way.
import { SILENT_ATTRIBUTES, svgAttribute } from './allowed.js';
import { LIMITS } from './basics.js';
import { readDeclarations, withoutComments, writeDeclaration } from './css-sheet.js';
import { readValue, writeValue } from './css-value.js';
import { pathProblem } from './paths.js';
import { shown } from './texts.js';

const VALUE_MAX = 20000;
const ID = /^[A-Za-z_][\w-]{0,63}$/;
const CLASS = /^[A-Za-z_][\w-]*$/;
const PART = /^[A-Za-z0-9-]{1,40}$/;

/**
 * Reads the attributes of one file. `file`: {ids, parts, named, files, picture, problem(where,
 * message)}; what an attribute names goes into `named`. Answers a function (tag, el, name, value,
 * where) => [name, value], or undefined for an attribute that is refused or left out.
 */
export function attributeReader({ ids, parts, named, files, picture, problem }) {
  const refer = (where, found) => {
    for (const id of found) named.push({ where, id });
  };

  // Each answers the clean value, or undefined.
  const anywhere = {
    class(value, where) {
      const list = [...new Set(value.split(/\s+/).filter(Boolean))];
      const bad = list.find((one) => !CLASS.test(one));
      if (bad)
        return problem(
          where,
          `"${shown(bad)}" is not a usable class name. Use letters, digits, "-" and "_".`,
        );
      if (list.length > LIMITS.classesPerElement)
        return problem(where, `an element can have at most ${LIMITS.classesPerElement} classes.`);
      return list.join(' ') || undefined;
    },

    id(value, where, el) {
      if (!ID.test(value))
        return problem(
          where,
          `"${shown(value)}" is not a usable id. Start with a letter; use letters, digits, "-" and "_".`,
        );
      if (ids.has(value)) return problem(where, `the id "${value}" is used twice.`);
      ids.set(value, el);
      return value;
    },

    'data-part'(value, where, el) {
      if (!PART.test(value))
        return problem(
          where,
          `"${shown(value)}" is not a usable part name. Use 1 to 40 letters, digits or "-".`,
        );
      if (value === 'root')
        return problem(
          where,
          'the part name "root" always means the root element. Use another name.',
        );
      if (parts.has(value)) return problem(where, `the part "${value}" is there twice.`);
      parts.set(value, el);
      return picture ? undefined : value;
    },

    style(value, where) {
      const inStyle = { ...where, more: ' style' };
      const bad = (_, message) => problem(inStyle, message);
      const { text, unclosed } = withoutComments(value);
      if (unclosed !== undefined) return bad(0, 'a comment is not closed.');
      const list = readDeclarations(text, bad, { urls: 'all', files });
      for (const { ids: found } of list) refer(inStyle, found);
      return list.map((one) => writeDeclaration(one)).join(' ') || undefined;
    },
  };

  const pixels = (name) => (value, where) =>
    /^\d{1,5}$/.test(value)
      ? value
      : problem(where, `"${name}" of a picture is a whole number of pixels.`);
  const oneSource = (name) => (_, where) =>
    problem(where, `"${name}" is not allowed. Use src="assets/…".`);
  const onPictures = {
    src(value, where) {
      const wrong = pathProblem(value, 'picture', files);
      return wrong ? problem(where, wrong) : value;
    },
    alt: (value) => value.slice(0, 200).toWellFormed(),
    width: pixels('width'),
    height: pixels('height'),
    srcset: oneSource('srcset'),
    sizes: oneSource('sizes'),
  };

  function svgValue({ name, css }, value, where) {
    if (value.length > VALUE_MAX)
      return problem(where, `"${name}" is longer than ${VALUE_MAX} characters.`);
    if (!css) {
      const bad = /url\s*\(|\\|javascript:/i.exec(value);
      return bad ? problem(where, `"${name}" may not hold "${bad[0]}".`) : value;
    }
    const read = readValue(value, { urls: 'ids' });
    if (read.problem) return problem(where, `"${name}": ${read.problem}`);
    refer(where, read.ids);
    return writeValue(read.parts);
  }

  function link(value, where) {
    const id = value.slice(1);
    if (value[0] !== '#' || !ID.test(id))
      return problem(
        where,
        `"${shown(value)}": inside SVG, href can only name an id of the same file, like "#star".`,
      );
    refer(where, [id]);
    return value;
  }

  return (tag, el, name, value, where) => {
    const lower = name.toLowerCase();
    const made = (own, clean) => (clean === undefined ? undefined : [own, clean]);
    if (lower.startsWith('on'))
      return problem(
        where,
        `"${shown(name)}" is program code and is not allowed. Describe the motion in motion.json.`,
      );
    if (SILENT_ATTRIBUTES.has(lower)) return undefined;
    if (Object.hasOwn(anywhere, lower)) return made(lower, anywhere[lower](value, where, el));
    if (tag.tag === 'img' && Object.hasOwn(onPictures, lower))
      return made(lower, onPictures[lower](value, where));
    if (el.svg) {
      if (lower === 'href' || lower === 'xlink:href') return made('href', link(value, where));
      const known = svgAttribute(name);
      if (known) return made(known.name, svgValue(known, value, where));
    }
    if (picture && name.includes(':')) return undefined;
    return problem(where, `the attribute "${shown(name)}" is not allowed here.`);
  };
}
