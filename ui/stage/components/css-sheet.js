// A component's style sheet: read into rules, checked, and written again from them.
import { atRuleProblem } from './allowed.js';
import { idsOfSelectors, readSelectors, writeSelectors } from './css-selector.js';
import { readValue, writeValue } from './css-value.js';
import { lineCounter, shown, smallCache } from './texts.js';

const SUPPORTS_DEPTH = 3;
const CLOCK = /^(-(webkit|moz|ms|o)-)?(animation|transition)(-|$)/;

/** Why a declaration is refused, or "". */
function declarationProblem(name, value, parts) {
  if (CLOCK.test(name))
    return `"${name}" runs on the clock and the export can not seek it. Describe the motion in motion.json.`;
  if (name === 'behavior' || name === '-moz-binding')
    return `"${name}" can run code and is not allowed.`;
  if (name === 'position' && /\bfixed\b/i.test(value))
    return '"position: fixed" is not allowed: a component stays inside its box. Use absolute.';
  if (name === 'content' && parts.some((part) => part.path || part.id))
    return '"content" can not show a url(). Use an element with a background.';
  return '';
}

/** The places of `;` between declarations: not in quotes and not in brackets. */
function splitDeclarations(text) {
  const found = [];
  const signs = /["'()[\];]/g;
  let depth = 0;
  let from = 0;
  for (let hit = signs.exec(text); hit; hit = signs.exec(text)) {
    const [sign] = hit;
    if (sign === '"' || sign === "'") {
      const end = text.indexOf(sign, hit.index + 1);
      if (end < 0) break;
      signs.lastIndex = end + 1;
    } else if (sign === '(' || sign === '[') depth += 1;
    else if (sign !== ';') depth = Math.max(0, depth - 1);
    else if (!depth) {
      found.push([from, hit.index]);
      from = hit.index + 1;
    }
  }
  found.push([from, text.length]);
  return found;
}

/**
 * Reads declarations (a rule's body, or a `style` attribute): [{name, parts, important}]. `problem`
 * is called with (position, sentence), `options` are those of `readValue`.
 */
export function readDeclarations(text, problem, options) {
  const list = [];
  for (const [from, to] of splitDeclarations(text)) {
    const piece = text.slice(from, to);
    const words = piece.trim();
    if (!words) continue;
    const at = from + piece.length - piece.trimStart().length;
    const colon = words.indexOf(':');
    const given = words.slice(0, Math.max(0, colon)).trim();
    const custom = given.startsWith('--');
    const name = custom ? given : given.toLowerCase();
    if (colon < 1 || !(custom ? /^--[\w-]+$/ : /^-?[a-z][a-z0-9-]*$/).test(name)) {
      problem(at, `"${shown(words)}" is not a declaration. Write "property: value".`);
      continue;
    }
    let value = words.slice(colon + 1).trim();
    const important = /!\s*important$/i.exec(value);
    if (important) value = value.slice(0, important.index).trim();
    const bare = value.replace(/"[^"]*"|'[^']*'/g, '');
    const { parts, ids, problem: wrong } = readValue(value, options);
    const reason =
      (bare.includes('!') && `"${name}": "!" is only used in "!important".`) ||
      (!value && !custom && `"${name}" has no value.`) ||
      declarationProblem(name, value, parts) ||
      (wrong && `"${name}": ${wrong}`);
    if (reason) problem(at, reason);
    else list.push({ name, parts, ids, important: !!important });
  }
  return list;
}

/** One declaration as CSS. `change` is that of `writeValue`. */
export function writeDeclaration({ name, parts, important }, change = {}) {
  const own = name.startsWith('--') && change.prop ? change.prop(name) : name;
  return `${own}: ${writeValue(parts, change)}${important ? ' !important' : ''};`;
}

/** The text without comments, every other sign where it was; null when one is not closed. */
export function withoutComments(text) {
  if (!text.includes('/*')) return { text };
  const signs = /\/\*|["']/g;
  let made = '';
  let from = 0;
  for (let hit = signs.exec(text); hit; hit = signs.exec(text)) {
    const comment = hit[0] === '/*';
    const end = text.indexOf(comment ? '*/' : hit[0], hit.index + hit[0].length);
    if (end < 0) {
      if (comment) return { text, unclosed: hit.index };
      break;
    }
    if (comment) {
      made += text.slice(from, hit.index) + text.slice(hit.index, end + 2).replace(/[^\n]/g, ' ');
      from = end + 2;
    }
    signs.lastIndex = end + (comment ? 2 : 1);
  }
  return { text: made + text.slice(from) };
}

/** Reads a style sheet: {rules, problems: [{line, message}]}. Rules are {selectors, declarations} or
 * {condition, rules}. `files` lists the component's files when they are known. */
function parse(source, files) {
  const lineOf = lineCounter(source);
  const problems = [];
  const problem = (at, message) => problems.push({ line: lineOf(at), message });
  const never = /[\\<\0]/.exec(source);
  if (never) {
    const sign = never[0] === '\0' ? 'a NUL character' : `"${never[0]}"`;
    problem(never.index, `${sign} is not allowed in style.css.`);
    return { rules: [], problems };
  }
  const { text, unclosed } = withoutComments(source);
  if (unclosed !== undefined) {
    problem(unclosed, 'a comment is not closed.');
    return { rules: [], problems };
  }

  /** The next of `signs` outside quotes from `at` on, or -1; a text in quotes must close on its line. */
  const next = (signs, at, end) => {
    signs.lastIndex = at;
    for (let hit = signs.exec(text); hit && hit.index < end; hit = signs.exec(text)) {
      const [sign] = hit;
      if (sign !== '"' && sign !== "'") return hit.index;
      const close = text.indexOf(sign, hit.index + 1);
      if (close < 0 || close >= end || /[\n\r\f]/.test(text.slice(hit.index, close))) {
        problem(hit.index, 'a text in quotes is not closed on its line.');
        return -2;
      }
      signs.lastIndex = close + 1;
    }
    return -1;
  };
  /** The "}" that closes the block after the "{" at `open`, and whether there are blocks inside. */
  const blockEnd = (open, end) => {
    let depth = 0;
    let nested = false;
    for (let at = open; ;) {
      const hit = next(/["'{}]/g, at, end);
      if (hit < 0) return { end: hit, nested };
      depth += text[hit] === '{' ? 1 : -1;
      nested ||= depth > 1;
      if (!depth) return { end: hit, nested };
      at = hit + 1;
    }
  };
  const UNCLOSED = 'a "{" is not closed.';

  function readBlock(from, end, depth) {
    const rules = [];
    let at = from;
    for (;;) {
      while (at < end && /\s/.test(text[at])) at += 1;
      if (at >= end) return rules;
      const start = at;
      const hit = next(/["'{};]/g, at, end);
      if (hit === -2) return rules;
      const prelude = text.slice(start, hit < 0 ? end : hit).trim();
      const atRule = /^@([\w-]*)/.exec(prelude);
      if (hit >= 0 && text[hit] === '}') {
        if (prelude)
          problem(
            start,
            `"${shown(prelude)}" is not a rule. Write "selector { property: value; }".`,
          );
        else problem(start, 'there is a "}" with no "{" before it.');
        return rules;
      }
      const block = hit >= 0 && text[hit] === '{' ? blockEnd(hit, end) : null;
      if (block && block.end < 0) {
        if (block.end === -1) problem(hit, UNCLOSED);
        return rules;
      }
      if (atRule) {
        at = block ? block.end + 1 : hit < 0 ? end : hit + 1;
        const name = atRule[1].toLowerCase();
        if (name !== 'supports') {
          problem(start, atRuleProblem(name));
          continue;
        }
        const condition = prelude.slice(atRule[0].length).trim();
        if (!block || !condition) {
          problem(start, '@supports needs a condition and a block of rules.');
          continue;
        }
        if (depth >= SUPPORTS_DEPTH) {
          problem(start, `@supports is nested more than ${SUPPORTS_DEPTH} deep.`);
          continue;
        }
        const { parts, problem: wrong } = readValue(condition, { condition: true });
        if (wrong) problem(start, `@supports: ${wrong}`);
        const inner = readBlock(hit + 1, block.end, depth + 1);
        if (!wrong) rules.push({ condition: parts, rules: inner });
        continue;
      }
      if (!block) {
        problem(start, `"${shown(prelude)}" is not a rule. Write "selector { property: value; }".`);
        return rules;
      }
      at = block.end + 1;
      if (block.nested) {
        problem(start, 'rules inside rules (nesting) are not allowed. Write each rule on its own.');
        continue;
      }
      const { list, problem: wrong } = readSelectors(prelude);
      if (wrong) problem(start, `selector ${wrong}`);
      const declarations = readDeclarations(
        text.slice(hit + 1, block.end),
        (place, message) => problem(hit + 1 + place, message),
        { urls: 'all', files },
      );
      if (!wrong) rules.push({ line: lineOf(start), selectors: list, declarations });
    }
  }
  return { rules: readBlock(0, text.length, 0), problems };
}

const flat = (rules) => rules.flatMap((rule) => (rule.rules ? flat(rule.rules) : [rule]));

/** Every plain rule of a sheet, those inside @supports too. */
export const plainRules = flat;

/** Reads a sheet and checks that the ids it names stand in the template (`ids`, when known). */
export function readSheet(source, { files = null, ids = null } = {}) {
  const { rules, problems } = parse(source, files);
  if (ids)
    for (const { line, selectors, declarations } of flat(rules)) {
      const named = [...idsOfSelectors(selectors), ...declarations.flatMap((one) => one.ids)];
      for (const id of new Set(named))
        if (!ids.has(id))
          problems.push({ line, message: `"#${id}" is not an id of template.html.` });
    }
  problems.sort((a, b) => a.line - b.line);
  return { rules, problems };
}

const namesIds = (rules) =>
  flat(rules).some(
    ({ selectors, declarations }) =>
      idsOfSelectors(selectors).length > 0 || declarations.some((one) => one.ids.length > 0),
  );

const cached = smallCache(100);
/**
 * A sheet that was checked before, read once: {rules, perInstance}. `perInstance` says that the rules
 * name ids, so that each drawn copy needs a sheet of its own.
 */
export const knownSheet = (source) =>
  cached(source, () => {
    const { rules } = parse(source, null);
    return { rules, perInstance: namesIds(rules) };
  });

/**
 * Writes rules as CSS. `change` renames {cls, id, prop, path}, puts `before` in front of selectors,
 * and may write a declaration itself: `declaration(one)` answers its CSS.
 */
export function writeSheet(rules, change = {}, indent = '') {
  const declaration = change.declaration ?? ((one) => writeDeclaration(one, change));
  return rules
    .map((rule) => {
      if (!rule.rules) {
        const body = rule.declarations.map(declaration).join(' ');
        return `${indent}${writeSelectors(rule.selectors, change)} { ${body}${body && ' '}}`;
      }
      const inner = writeSheet(rule.rules, change, `${indent}  `);
      const condition = writeValue(rule.condition);
      return `${indent}@supports ${condition} {\n${inner}${inner && '\n'}${indent}}`;
    })
    .join('\n');
}
