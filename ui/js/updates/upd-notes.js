// Release notes as a short list of plain sentences.

const LINE_MAX = 2000; // of a single line; what a person reads is far shorter

/** One line without its marks. */
export function plainText(line) {
  return String(line ?? '')
    .slice(0, LINE_MAX)
    .replace(/<!--[^>]*-->|<[^<>]*>/g, ' ')
    .replace(/!\[([^\]]*)\]\([^()]*\)/g, '$1')
    .replace(/\[([^[\]]*)\](?:\([^()]*\)|\[[^[\]]*\])/g, '$1')
    .replace(/ by @[\w-]+ in (?:https?:\/\/\S+|#\d+)\s*$/, '')
    .replace(/https?:\/\/\S+/g, '')
    .replace(/^\s*\[[ xX]\]\s+/, '')
    .replace(/(\*\*|__)(?=\S)(.+?)(?<=\S)\1/g, '$2')
    .replace(/(^|[^\w*])([*_])([^*_]+)\2(?!\w)/g, '$1$3')
    .replace(/~~([^~]+)~~/g, '$1')
    .replace(/`([^`]*)`/g, '$1')
    .replace(/^\s*>\s?/, '')
    .replace(/[*_`]+\s*$/, '')
    .replace(/\s+/g, ' ')
    .trim();
}

/** At most `maxLen` characters, cut at a word. */
export function clip(text, maxLen) {
  const letters = [...text];
  if (letters.length <= maxLen) return text;
  let cut = letters.slice(0, maxLen - 1).join('');
  const space = cut.lastIndexOf(' ');
  if (space > maxLen * 0.6) cut = cut.slice(0, space);
  return `${cut.replace(/[\s,;:.-]+$/, '')}…`;
}

const BULLET = /^\s*(?:[-*•+]|\d{1,2}[.)])\s+(\S.*)$/;
const HEADING = /^\s*#{1,6}\s/;
const RULE = /^\s*(?:-{3,}|\*{3,}|_{3,}|={3,})\s*$/;
const FENCE = /^\s*(?:```|~~~)/;
const HEADS = /^(?:full changelog|new contributors|changelog|what['’]?s changed)/i;

/** The bullet points of a text, and its prose, both as they stand. */
function readLines(text) {
  const points = [];
  const prose = [];
  let open = false; // the last line belongs to a point
  let fenced = false;
  let quiet = false;
  for (const line of text.split(/\r\n?|\n/)) {
    if (FENCE.test(line)) {
      fenced = !fenced;
      open = false;
      continue;
    }
    if (fenced) continue;
    const heading = HEADING.test(line);
    if (heading) quiet = /new contributors/i.test(line);
    const bullet = RULE.test(line) ? null : BULLET.exec(line);
    if (!line.trim() || heading || quiet || RULE.test(line) || (!bullet && /^\s*\|/.test(line))) {
      open = false;
    } else if (bullet) {
      points.push(bullet[1]);
      open = true;
    } else if (open && /^\s/.test(line)) points[points.length - 1] += ` ${line.trim()}`;
    else {
      prose.push(line);
      open = false;
    }
  }
  return { points, prose };
}

/** {points, more, total}: the first points of release notes, and the rest of them. */
export function notePoints(text, { max = 8, maxLen = 160 } = {}) {
  const { points, prose } = readLines(String(text ?? ''));
  const items = points.length
    ? points.map(plainText)
    : prose
        .map(plainText)
        .join(' ')
        .split(/(?<=[.!?])\s+(?=[\p{Lu}\d"“(])/u);
  const seen = new Set();
  const list = [];
  for (const item of items) {
    if (!/[\p{L}\p{N}]/u.test(item) || HEADS.test(item)) continue;
    const short = clip(item.trim(), maxLen);
    const key = short.toLowerCase();
    if (seen.has(key)) continue;
    seen.add(key);
    list.push(short);
  }
  const n = Math.max(1, Math.trunc(max) || 8);
  return { points: list.slice(0, n), more: list.slice(n), total: list.length };
}
