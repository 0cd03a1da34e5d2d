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
const CODE = /^[a-z]+(?:_[a-z]+)*:\s*/;
const TAG = /<([a-z][\w-]*)[^<>]*?\bid=["']([^"'<>]*)["'][^<>]*>/gi;

const plain = (text) => text.replace(TAG, '$1 “$2”').replace(/\s+/g, ' ').trim();

function issueOf(kind, words) {
  const issue = { kind, text: words, fix: '', time: null };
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
 * warnings, passed, code} of {stdout, stderr, code}. All texts are plain.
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
      const [, fix] = /^\s+Fix:\s*(.+)$/.exec(line) ?? [];
      const [, time] = TIMES.exec(line) ?? [];
      if (fix) issue.fix = plain(fix);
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
    passed: /check passed/i.test(text) && errors === 0,
    code,
  };
}
