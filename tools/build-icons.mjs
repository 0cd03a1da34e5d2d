// Makes icons/icons.js and icons/LICENSE of a built UI tree: node tools/build-icons.mjs <ui tree>
//
// ui/icons/names.json maps the page's names to those of lucide-static, or to a drawing of our own.
// A name that the package has itself needs no line there. Every name that the page passes to `ic(`
// or gives as `icon:` must lead to a drawing, or the build fails and says where it stands. Names may
// also stand in tables of the page, so every word in quotes that is an icon comes along.
import { existsSync, mkdirSync, readFileSync, readdirSync, writeFileSync } from 'node:fs';
import { dirname, join, relative } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';

const ROOT = join(dirname(fileURLToPath(import.meta.url)), '..');
const PACKAGE = join(ROOT, 'node_modules', 'lucide-static');

const modulesBelow = (dir) =>
  readdirSync(dir, { withFileTypes: true }).flatMap((entry) => {
    const path = join(dir, entry.name);
    if (entry.isDirectory()) return modulesBelow(path);
    return entry.name.endsWith('.js') ? [path] : [];
  });

/** The text of the first argument of a call whose opening bracket is at `open`. */
function firstArgument(source, open) {
  let depth = 0;
  let quote = '';
  for (let i = open; i < source.length; i++) {
    const c = source[i];
    if (quote) {
      if (c === '\\') i++;
      else if (c === quote) quote = '';
    } else if (c === "'" || c === '"' || c === '`') quote = c;
    else if (c === '(' || c === '[' || c === '{') depth++;
    else if (c === ')' || c === ']' || c === '}') {
      if (--depth === 0) return source.slice(open + 1, i);
    } else if (c === ',' && depth === 1) return source.slice(open + 1, i);
  }
  return '';
}

/** Every icon name that a module writes out: in `ic('…')`, also chosen by a condition, and `icon: '…'`. */
export function iconNames(source) {
  const names = new Set();
  for (const call of source.matchAll(/(?<![\w.$])ic\(/g)) {
    const argument = firstArgument(source, call.index + 2);
    // What a condition compares is no icon name.
    const chosen = argument.replace(/[!=]==?\s*(['"])[^'"]*\1/g, '');
    for (const [, , name] of chosen.matchAll(/(['"])([a-z][a-z0-9-]*)\1/g)) names.add(name);
  }
  for (const [, , name] of source.matchAll(/\bicon:\s*(['"])([a-z][a-z0-9-]*)\1/g)) names.add(name);
  return names;
}

/** The markup inside the svg element of the package's drawing, or null. */
function drawingOf(name) {
  const path = join(PACKAGE, 'icons', `${name}.svg`);
  if (!existsSync(path)) return null;
  const inner = /<svg[^>]*>([\s\S]*)<\/svg>/.exec(readFileSync(path, 'utf8'))[1];
  return inner.replace(/\s+/g, ' ').replace(/> </g, '><').trim();
}

/** {icons: {name: markup}, problems: [sentence]} for the page's source tree. */
export function collectIcons(ui = join(ROOT, 'ui')) {
  const table = JSON.parse(readFileSync(join(ui, 'icons', 'names.json'), 'utf8'));
  const icons = {};
  const problems = [];
  const add = (name, where) => {
    if (Object.hasOwn(icons, name)) return;
    const value = Object.hasOwn(table, name) ? table[name] : name;
    const drawing = value.startsWith('<') ? value : drawingOf(value);
    if (drawing) icons[name] = drawing;
    else problems.push(`${where}: there is no icon "${name}" (ui/icons/names.json names them)`);
  };
  for (const name of Object.keys(table)) add(name, 'ui/icons/names.json');
  for (const file of modulesBelow(join(ui, 'js'))) {
    const source = readFileSync(file, 'utf8');
    for (const name of iconNames(source)) add(name, relative(ROOT, file));
    for (const [, , word] of source.matchAll(/(['"])([a-z][a-z0-9-]*)\1/g))
      if (drawingOf(word)) add(word, relative(ROOT, file));
  }
  return { icons, problems };
}

const MODULE = `// Made by tools/build-icons.mjs.
export const ICONS = %TABLE%;

/** An outline icon as markup: \`name\` of the table, \`size\` in pixels, more classes in \`cls\`. */
export function ic(name, size = 16, cls = '') {
  if (!Object.hasOwn(ICONS, name)) throw new Error('Unknown icon: ' + name);
  return (
    '<svg class="ic' + (cls ? ' ' + cls : '') + '" width="' + size + '" height="' + size +
    '" viewBox="0 0 24 24" fill="none" stroke="currentColor" stroke-width="1.8"' +
    ' stroke-linecap="round" stroke-linejoin="round" aria-hidden="true" focusable="false">' +
    ICONS[name] + '</svg>'
  );
}
`;

function main(target) {
  if (!target) throw new Error('Say which UI tree to write: node tools/build-icons.mjs <ui tree>');
  const { icons, problems } = collectIcons();
  if (problems.length) {
    console.error(problems.join('\n'));
    process.exit(1);
  }
  const sorted = Object.fromEntries(Object.entries(icons).sort(([a], [b]) => (a < b ? -1 : 1)));
  const dir = join(target, 'icons');
  mkdirSync(dir, { recursive: true });
  writeFileSync(
    join(dir, 'icons.js'),
    MODULE.replace('%TABLE%', () => JSON.stringify(sorted, null, 1)),
  );
  writeFileSync(join(dir, 'LICENSE'), readFileSync(join(PACKAGE, 'LICENSE')));
}

if (process.argv[1] && import.meta.url === pathToFileURL(process.argv[1]).href)
  main(process.argv[2]);
