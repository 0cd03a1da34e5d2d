// Texts whose words or letters are boxes of their own: browsers put such boxes one after the other,
// whatever is in them, so the runs that read the other way are told here.

const RTL =
  '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufeff\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}';
const LTR_LETTER = `(?![${RTL}])\\p{L}`;
const NUMBER = '[-+#$£€¥]?\\p{Nd}+(?:[.,:/-]\\p{Nd}+)*[%‰°$£€¥]?';

const RTL_SIGN = new RegExp(`[${RTL}]`, 'u');
const NUMBERS = new RegExp(NUMBER, 'gu');
const RTL_RUNS = new RegExp(`[${RTL}](?:(?:(?!${LTR_LETTER}).)*(?:[${RTL}]|\\p{Nd}))?`, 'gsu');
const LTR_RUNS = new RegExp(
  `${LTR_LETTER}(?:[^${RTL}]*(?:${LTR_LETTER}|\\p{Nd}))?|${NUMBER}`,
  'gsu',
);

/** "rtl" or "ltr": the way a text runs, told by its first strong letter. */
export function textDirection(text) {
  const letter = String(text ?? '').match(/\p{L}/u)?.[0];
  return letter && RTL_SIGN.test(letter) ? 'rtl' : 'ltr';
}

/** How often the direction turns around each sign of a text; null when it never does. */
function turnsIn(text, dir) {
  const runs = [...text.matchAll(dir === 'rtl' ? LTR_RUNS : RTL_RUNS)];
  if (!runs.length) return null;
  const turns = new Array(text.length).fill(0);
  for (const { 0: run, index } of runs) {
    turns.fill(1, index, index + run.length);
    if (dir === 'rtl') continue;
    for (const number of run.matchAll(NUMBERS))
      turns.fill(2, index + number.index, index + number.index + number[0].length);
  }
  return turns;
}

/**
 * The markup of `parts`, {text, html(dir)} one after the other in a text that runs in the direction
 * `dir`, with a span around each run that reads the other way; `html` gets the direction around it.
 */
export function inReadingOrder(parts, dir) {
  const turns = turnsIn(parts.map(({ text }) => text).join(''), dir);
  if (!turns) return parts.map(({ html }) => html(dir)).join('');
  const other = dir === 'rtl' ? 'ltr' : 'rtl';
  const dirs = [dir, other, dir];
  let markup = '';
  let at = 0;
  let depth = 0;
  for (const { text, html } of parts) {
    const to = Math.min(...turns.slice(at, at + text.length), 2);
    at += text.length;
    for (; depth > to; depth -= 1) markup += '</span>';
    for (; depth < to; depth += 1) markup += `<span dir="${dirs[depth + 1]}">`;
    markup += html(dirs[depth]);
  }
  return markup + '</span>'.repeat(depth);
}
