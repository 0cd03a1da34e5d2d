// The stage as one plain script, which the renderer's pages load: `draw/render.js` and all that it
// imports, each module a function that answers what it exports.
import { join, normalize } from 'node:path/posix';
import { Problem } from './problem.js';

const ENTRY = 'draw/render.js';

/** What a page finds besides the stage's own functions, and the module or door that has it. */
const MEMBERS = {
  model: 'model.js',
  filters: 'filters.js',
  grade: 'grade.js',
  keys: 'keyframes.js',
  components: 'components.js',
  live: 'components-live.js',
  motion: 'motion.js',
  vfx: 'vfx.js',
  transitions: 'transitions.js',
};

const FROM = /^(import|export)\s*(?:\{([^}]*)\}|\*)\s*from\s*'(\.{1,2}\/[^']+)';?[ \t]*$/gm;
const DECLARED = /^export ((?:async )?function\s*\*?|const|let|class)(\s*)([\w$]+)/gm;

/** The pairs of a list such as "a, b as c": [["a", "a"], ["b", "c"]]. */
const pairs = (list) =>
  list
    .replace(/\/\/.*$/gm, '')
    .split(',')
    .map((part) => part.trim())
    .filter(Boolean)
    .map((part) => part.split(/\s+as\s+/))
    .map(([name, as = name]) => [name, as]);

/** A module as text of a function's body, with the files that it reads and the names it exports. */
function readModule(path, text) {
  const reads = [];
  const names = new Map(); // exported name: the expression that has its value
  const objects = []; // modules that are exported again as a whole
  let body = text.replace(FROM, (line, word, list, from) => {
    const file = normalize(join(path, '..', from));
    reads.push(file);
    if (word === 'import' && list !== undefined) {
      const taken = pairs(list).map(([name, as]) => (name === as ? name : `${name}: ${as}`));
      return `const { ${taken.join(', ')} } = modules['${file}'];`;
    }
    if (word === 'import') return line;
    if (list === undefined) objects.push(file);
    else for (const [name, as] of pairs(list)) names.set(as, `modules['${file}'].${name}`);
    return '';
  });
  body = body.replace(DECLARED, (line, kind, space, name) => {
    names.set(name, name);
    return `${kind}${space}${name}`;
  });
  body = body.replace(/^export\s*\{([^}]*)\};?[ \t]*$/gm, (line, list) => {
    for (const [name, as] of pairs(list)) names.set(as, name);
    return '';
  });
  const name = path.slice(path.lastIndexOf('/') + 1);
  if (/^import[\s{*'"]/m.test(body)) throw new Problem(`${name}: unsupported import`);
  if (/^export[\s{*]/m.test(body)) throw new Problem(`${name}: unsupported export form`);
  return { path, body: body.trim(), reads, names, objects };
}

/** A module and all that it reads, each after what it needs itself. */
function collect(read) {
  const modules = new Map();
  const open = new Set();
  const visit = (path) => {
    if (modules.has(path)) return;
    if (open.has(path)) throw new Problem(`${path}: modules import each other in a circle`);
    open.add(path);
    const module = readModule(path, read(path));
    module.reads.forEach(visit);
    modules.set(path, module);
  };
  visit(ENTRY);
  return modules;
}

const answer = ({ names, objects }) => {
  const own = [...names].map(([name, value]) => (name === value ? name : `${name}: ${value}`));
  return `{ ${[...objects.map((file) => `...modules['${file}']`), ...own].join(', ')} }`;
};

/** What a door shows of the modules that are in the bundle. */
function door(path, modules, read) {
  if (modules.has(path)) return `modules['${path}']`;
  let module;
  try {
    module = readModule(path, read(path));
  } catch {
    return '{}'; // there is no such door, or it is a module of its own
  }
  const inside = ([, value]) => modules.has(/^modules\['(.+)'\]/.exec(value)?.[1]);
  return answer({
    names: [...module.names].filter(inside),
    objects: module.objects.filter((file) => modules.has(file)),
  });
}

/** The script's text; `read(path)` answers the text of a file of the stage folder. */
export function buildBundle(read) {
  const modules = collect(read);
  const functions = [...modules.values()].map(
    (module) =>
      `modules['${module.path}'] = (function () {\n${module.body}\nreturn ${answer(module)};\n})();`,
  );
  const members = Object.entries(MEMBERS).map(
    ([name, path]) => `  ${name}: ${door(path, modules, read)},`,
  );
  return [
    '// Made from the modules of the stage, beginning with draw/render.js.',
    '(function () {',
    '"use strict";',
    'const modules = {};',
    ...functions,
    `window.OVRStage = Object.assign(${door('stage.js', modules, read)}, {`,
    ...members,
    '});',
    '})();',
    '',
  ].join('\n');
}
