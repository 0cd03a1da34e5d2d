// Texts whose words or letters are boxes of their own: browsers put such boxes one after the other,
// whatever is in them, so the runs that read the other way are told here.

const RTL =
  '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufeff\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}';
const RTL_SIGN = new RegExp(`[${RTL}]`, 'u');
const LTR_LETTER = new RegExp(`(?![${RTL}])\\p{L}`, 'u');

/** "rtl" or "ltr": the way a text runs, told by its first strong letter. */
export function textDirection(text) {
  const letter = String(text ?? '').match(/\p{L}/u)?.[0];
  return letter && RTL_SIGN.test(letter) ? 'rtl' : 'ltr';
}

/** What a sign does to the direction, as browsers see it; the first that fits. */
const KINDS = [
  ['M', /[\p{M}\u200b-\u200d]/u], // goes with the sign before it
  ['N', /[\u0660-\u0669\u066b\u066c]/], // Arabic digits
  ['E', /[0-9²³¹⁰-⁹₀-₉\u06f0-\u06f9]/], // other digits
  ['+', /[-+−]/], // between digits
  ['%', /[#%°±‰\u066a\p{Sc}]/u], // beside digits
  [',', /[,./:\u00a0\u060c\u202f]/], // in numbers
  ['A', /[\u0600-\u07bf\u0860-\u08ff\ufb50-\ufdff\ufe70-\ufeff]/], // Arabic letters
  ['R', new RegExp(`[${RTL}\u200f]`, 'u')],
  ['L', /[\p{L}\p{N}\u200e]/u],
];
const kindOf = (sign) => KINDS.find(([, signs]) => signs.test(sign))?.[0] ?? ' ';

/** Whether a sign runs to the right or to the left; beside letters, numbers count as the latter. */
const sideOf = (kind, own) => (kind ? (kind === 'L' ? 'L' : 'R') : own);

const OPEN = '([{';
const CLOSED = ')]}';

/** Brackets run as the text when something in them does, and else as what stands before them. */
function bracketsIn(signs, kinds, own) {
  const found = [...kinds];
  const open = [];
  const pairs = [];
  signs.forEach((sign, i) => {
    if (OPEN.includes(sign)) open.push(i);
    const from = CLOSED.includes(sign)
      ? open.findLastIndex((at) => signs[at] === OPEN[CLOSED.indexOf(sign)])
      : -1;
    if (from >= 0) pairs.push([open.splice(from)[0], i]);
  });
  for (const [from, to] of pairs.sort(([a], [b]) => a - b)) {
    const sides = found.slice(from + 1, to).filter((kind) => kind !== ' ');
    if (!sides.length) continue;
    const isOwn = sides.some((kind) => sideOf(kind) === own);
    const before = found.slice(0, from).findLast((kind) => kind !== ' ');
    found[from] = found[to] = isOwn ? own : sideOf(before, own);
  }
  return found.join('');
}

const DEPTHS = { ltr: { L: 0, R: 1, E: 2, N: 2 }, rtl: { R: 0, L: 1, E: 1, N: 1 } };

/** How often the direction turns around each sign of a text, as browsers order it; null when it never does. */
function turnsIn(text, dir) {
  const own = dir === 'rtl' ? 'R' : 'L';
  if (own === 'L' ? !RTL_SIGN.test(text) : !/[\p{L}\p{N}]/u.test(text)) return null;
  const signs = [...text];
  const kinds = signs
    .map(kindOf)
    .join('')
    .replace(/(^|.)M+/g, (all, before) => (before || own).repeat(all.length))
    .replace(/A[^LR]*/g, (run) => run.replaceAll('E', 'N').replaceAll('A', 'R'))
    .replace(/(?<=E)[+,](?=E)/g, 'E')
    .replace(/(?<=N),(?=N)/g, 'N')
    .replace(/(?<=E%*)%|%(?=%*E)/g, 'E')
    .replace(/[+%,]/g, ' ')
    .replace(own === 'L' ? /(^|L)[^R]*/g : /L[^R]*/g, (run) => run.replaceAll('E', 'L'));
  const sides = bracketsIn(signs, kinds, own).replace(/ +/g, (gap, at, all) => {
    const [before, after] = [all[at - 1], all[at + gap.length]].map((kind) => sideOf(kind, own));
    return (before === after ? before : own).repeat(gap.length);
  });
  const turns = signs.flatMap((sign, i) => Array(sign.length).fill(DEPTHS[dir][sides[i]]));
  return turns.some((depth) => depth > 0) ? turns : null;
}

const around = (dir) => [dir, dir === 'rtl' ? 'ltr' : 'rtl', dir];
const least = (turns) => (turns.length ? Math.min(...turns) : 0);

/**
 * The boxes that the words and gaps of a text need, {text, of: its index in `texts`, depth: how often the
 * direction turns around it}. A word that turns needs several when it would look otherwise by itself, or when one
 * of its parts is read together with the next word or the one before.
 */
export function boxesOf(texts, dir) {
  const turns = turnsIn(texts.join(''), dir);
  if (!turns) return texts.map((text, of) => ({ text, of, depth: 0 }));
  let end = 0;
  return texts.flatMap((text, of) => {
    const start = end;
    end += text.length;
    const own = turns.slice(start, end);
    const depth = least(own);
    if (own.every((turn) => turn === depth)) return { text, of, depth };
    const goesOn = (i) => turns[i - 1] > depth && turns[i] > depth;
    const alone = turnsIn(text, around(dir)[depth]);
    const isSame = own.every((turn, i) => turn === depth + (alone?.[i] ?? 0));
    if (isSame && !goesOn(start) && !goesOn(end)) return { text, of, depth };
    const boxes = [];
    own.forEach((turn, i) => {
      if (turn === own[i - 1]) boxes.at(-1).text += text[i];
      else boxes.push({ text: text[i], of, depth: turn });
    });
    return boxes;
  });
}

const LETTER = /[\p{L}\p{Nd}]/u;

/** The same where each word has to stay one box: one that holds both directions stands as the text runs. */
export function wholeBoxesOf(texts, dir) {
  const turns = turnsIn(texts.join(''), dir);
  let end = 0;
  const found = texts.map((text) => {
    const own = turns?.slice(end, (end += text.length)) ?? [];
    const letters = own.filter((_, i) => LETTER.test(text[i]));
    const isMixed = RTL_SIGN.test(text) && LTR_LETTER.test(text);
    return { all: least(own), letters: isMixed ? 0 : least(letters.length ? letters : own) };
  });
  return texts.map((text, of) => {
    const beside = [found[of - 1], found[of + 1]].filter(Boolean);
    // Quotes and full stops go with their word where its run has more words, a gap with the words around it.
    const inRun = beside.some(({ all }) => all > 0);
    const { all, letters } = found[of];
    const depth = LETTER.test(text)
      ? inRun
        ? letters
        : all
      : Math.min(all, ...beside.map((one) => one.letters));
    return { text, of, depth };
  });
}

/**
 * The markup of `boxes`, {depth, html(dir)} one after the other in a text that runs in the direction
 * `dir`, with a span around each run that reads the other way; `html` gets the direction around it.
 */
export function inReadingOrder(boxes, dir) {
  const dirs = around(dir);
  let markup = '';
  let depth = 0;
  for (const { depth: to, html } of boxes) {
    for (; depth > to; depth -= 1) markup += '</span>';
    for (; depth < to; depth += 1) markup += `<span dir="${dirs[depth + 1]}">`;
    markup += html(dirs[depth]);
  }
  return markup + '</span>'.repeat(depth);
}
