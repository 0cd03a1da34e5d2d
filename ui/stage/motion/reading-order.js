// Texts whose words or letters are boxes of their own: browsers put such boxes one after the other,
// whatever is in them, so the runs that read the other way are told here.

const RTL =
  '\\u0590-\\u08ff\\ufb1d-\\ufdff\\ufe70-\\ufeff\\u{10800}-\\u{10fff}\\u{1e800}-\\u{1efff}';
const LTR_LETTER = `(?![${RTL}])\\p{L}`;
const NUMBER = '(?:(?<![\\p{L}%])[-+]|[#$£€¥])?\\p{Nd}+(?:[.,:/-]\\p{Nd}+)*[%‰°$£€¥]?';

const RTL_SIGN = new RegExp(`[${RTL}]`, 'u');
const LTR_SIGN = new RegExp(LTR_LETTER, 'u');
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

const least = (turns) => (turns.length ? Math.min(...turns) : 0);

/** The turns of each part of a text in which no word holds letters of both directions. */
function depthsOf(parts, dir) {
  const turns = turnsIn(parts.map(({ text }) => text).join(''), dir);
  if (!turns) return parts.map(() => 0);
  let at = 0;
  const found = parts.map(({ text }) => {
    const own = turns.slice(at, (at += text.length));
    const letters = own.filter((_, i) => /[\p{L}\p{Nd}]/u.test(text[i]));
    return { all: least(own), letters: least(letters.length ? letters : own) };
  });
  // Quotes and full stops go with their word where its run has more words: they can not stand apart.
  const inRun = (i) => found[i]?.all > 0;
  return found.map(({ all, letters }, i) => (inRun(i - 1) || inRun(i + 1) ? letters : all));
}

/**
 * The boxes that the words and gaps of a text need, {text, of: its index in `texts`}. A word that turns needs
 * several when one of its parts is read together with the next word or the one before.
 */
export function boxesOf(texts, dir) {
  const turns = turnsIn(texts.join(''), dir);
  if (!turns) return texts.map((text, of) => ({ text, of }));
  const goesOn = (i) => turns[i - 1] > 0 && turns[i] > 0;
  let end = 0;
  return texts.flatMap((text, of) => {
    const start = end;
    end += text.length;
    if (!goesOn(start) && !goesOn(end)) return { text, of };
    const boxes = [];
    for (let i = start; i < end; i += 1) {
      const sign = text[i - start];
      if (i > start && (turns[i] === turns[i - 1] || /\p{M}/u.test(sign)))
        boxes.at(-1).text += sign;
      else boxes.push({ text: sign, of });
    }
    return boxes;
  });
}

const isMixed = (text) => RTL_SIGN.test(text) && LTR_SIGN.test(text);

/** The same for any text: a word that holds both stands as the text runs, and ends the runs around it. */
function depthsAround(parts, dir) {
  const mixed = parts.findIndex(({ text }) => isMixed(text));
  if (mixed < 0) return depthsOf(parts, dir);
  const rest = depthsAround(parts.slice(mixed + 1), dir);
  return [...depthsOf(parts.slice(0, mixed), dir), 0, ...rest];
}

/**
 * The markup of `parts`, {text, html(dir)} one after the other in a text that runs in the direction
 * `dir`, with a span around each run that reads the other way; `html` gets the direction around it.
 */
export function inReadingOrder(parts, dir) {
  const depths = depthsAround(parts, dir);
  const other = dir === 'rtl' ? 'ltr' : 'rtl';
  const dirs = [dir, other, dir];
  let markup = '';
  let depth = 0;
  for (const [i, { html }] of parts.entries()) {
    const to = depths[i];
    for (; depth > to; depth -= 1) markup += '</span>';
    for (; depth < to; depth += 1) markup += `<span dir="${dirs[depth + 1]}">`;
    markup += html(dirs[depth]);
  }
  return markup + '</span>'.repeat(depth);
}
