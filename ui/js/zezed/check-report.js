// What the renderer's check printed, as a list of things to look at.

const SECTIONS = {
  Lint: 'Structure',
  Runtime: 'Scripts and files',
  Layout: 'Layout',
  Motion: 'Movement',
  Contrast: 'Colour and contrast',
  Craft: 'Timing and layout',
  Audio: 'Sound',
  Snapshots: 'Pictures',
};
const KINDS = { '⚠': 'warning', ℹ: 'note', '✖': 'error', '✗': 'error', '✘': 'error' };
Object.assign(KINDS, { '×': 'error', '!': 'error' });

const COLOURS = /\x1b\[[\d;]*m/g;
const TIMES = /\bt=(\d+(?:\.\d+)?)(?:\s*,\s*\d+(?:\.\d+)?)*\s*s\b/;
const FIRST_TIMES = new RegExp(
  `^${TIMES.source.slice(2)}\\s*(?:[a-z]+(?:_[a-z]+)*(?=[\\s:]))?:?\\s*`,
);
const CONTRAST = new RegExp(
  String.raw`^\S+ "(.*)" ([\d.]+):1 \(need ([\d.]+):1(?:, ${TIMES.source.slice(2)})?\)$`,
);
const CODE = /^[a-z]+(?:_[a-z]+)*:\s*/;
const TAG = /<([a-z][\w-]*)[^<>]*?\bid=["']([^"'<>]*)["'][^<>]*>/gi;

const plain = (text) => text.replace(TAG, '$1 “$2”').replace(/\s+/g, ' ').trim();

const hex = (rgb) =>
  `#${rgb.map((v) => Number(v).toString(16).padStart(2, '0')).join('')}`.toUpperCase();

/** What may be done about an issue, from one of the lines below it. */
function fixOf(line) {
  const [, fix] = /^\s+Fix:\s*(.+)$/.exec(line) ?? [];
  const [, ...rgb] = /^\s+Try rgb\((\d+), *(\d+), *(\d+)\)/.exec(line) ?? [];
  return rgb.length ? `Use the colour ${hex(rgb)}.` : fix && plain(fix);
}

function issueOf(kind, words) {
  const issue = { kind, text: words, fix: '', time: null };
  const [low, name, ratio, least, at] = CONTRAST.exec(words) ?? [];
  if (low) {
    const text = `“${name}” is hard to read: its contrast is ${ratio}, and should be ${least} or more.`;
    return { ...issue, text, time: at === undefined ? null : Number(at) };
  }
  const [all, first] = FIRST_TIMES.exec(words) ?? [];
  if (all) {
    issue.time = Number(first);
    issue.text = words.slice(all.length);
  }
  issue.text = plain(issue.text.replace(CODE, ''));
  return issue;
}

/**
 * {sections: [{title, issues: [{kind: "error", "warning" or "note", text, fix, time}]}], errors,
 * warnings, notes, passed, code} of {stdout, stderr, code}. All texts are plain.
 */
export function readCheck({ stdout = '', code = 0, web = [] }) {
  const text = stdout.replace(COLOURS, '');
  const sections = [];
  let issue = null;
  for (const line of text.split(/\r?\n/).filter((one) => one.trim())) {
    if (/^[A-Z][a-z]+\s*$/.test(line)) {
      const title = SECTIONS[line.trim()];
      if (title) sections.push({ title, issues: [] });
      issue = null;
      continue;
    }
    const [, mark, words] = /^ {2}(\S)\s+(.+)$/u.exec(line) ?? [];
    if (KINDS[mark] && sections.length) {
      issue = issueOf(KINDS[mark], words);
      sections.at(-1).issues.push(issue);
    } else if (/^ {4}/.test(line) && issue) {
      const fix = fixOf(line);
      const [, time] = TIMES.exec(line) ?? [];
      if (fix) issue.fix = fix;
      else if (time && issue.time === null) issue.time = Number(time);
    }
  }
  if (web.length) {
    const title = SECTIONS.Runtime;
    const place = sections.find((one) => one.title === title) ?? { title, issues: [] };
    if (!sections.includes(place)) sections.push(place);
    for (const address of web) {
      const text = `The page loads ${address} from the web. Without internet it is missing.`;
      const fix = 'Put the file into the folder of the composition.';
      place.issues.push({ kind: 'warning', text, fix, time: null });
    }
  }
  const found = sections.filter(({ issues }) => issues.length);
  const count = (kind) =>
    found.flatMap(({ issues }) => issues).filter((i) => i.kind === kind).length;
  const errors = count('error');
  return {
    sections: found,
    errors,
    warnings: count('warning'),
    notes: count('note'),
    passed: /check passed/i.test(text) && errors === 0,
    code,
  };
}
