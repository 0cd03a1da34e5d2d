// "Check": what the renderer finds in a composition, and the way to each place.
import { ic } from '../../icons/icons.js';
import { el, textEl } from '../dom.js';
import { clock } from '../format.js';
import { runJob } from '../jobs.js';
import { openDialog, toast } from '../ui.js';
import { readCheck } from './check-report.js';

const MOST = 40; // issues of a section
const ICONS = { error: 'circle-x', warning: 'alert-triangle', note: 'info-circle' };
const count = (n, one) => `${n} ${one}${n === 1 ? '' : 's'}`;

function headline({ errors, warnings, passed, sections, code }) {
  if (errors) return `${count(errors, 'problem')} to fix`;
  if (warnings) return 'No errors. A few things could look better.';
  if (sections.length || passed) return 'Everything looks fine.';
  return code ? 'The check could not finish.' : 'The check finished.';
}

/** Why a check ended without a report: the last line that the renderer wrote. */
function stopped(stderr = '') {
  const last = stderr.split(/\r?\n/).findLast((line) => line.trim()) ?? '';
  const line = last.replace(/^\s*\[hyperframes\]\s*/, '').trim();
  return line
    ? `The check stopped: ${line}`
    : 'The check stopped before it was done. Please try again.';
}

function issueRow(issue, go) {
  const row = el(`<li class="zz-issue ${issue.kind}">${ic(ICONS[issue.kind], 16)}<div></div></li>`);
  const text = textEl('p', issue.text, 'selectable');
  row.lastChild.append(text);
  if (issue.fix) row.lastChild.append(textEl('p', `How to fix: ${issue.fix}`, 'muted selectable'));
  if (issue.time !== null) {
    const link = textEl('button', `at ${clock(issue.time, 1)}`, 'zz-at');
    link.type = 'button';
    link.addEventListener('click', () => go(issue.time));
    row.lastChild.append(link);
  }
  return row;
}

function showReport(result, seek) {
  const report = readCheck(result);
  const body = el('<div class="zz-report"></div>');
  const dialog = openDialog({
    title: 'Check',
    body,
    width: 640,
    buttons: [{ label: 'Close', kind: 'primary' }],
  });
  const go = (t) => {
    dialog.close();
    seek(t);
  };
  const others = [
    report.warnings && count(report.warnings, 'suggestion'),
    report.notes && count(report.notes, 'note'),
  ].filter(Boolean);
  const more = others.join(', ') || 'Nothing else was found.';
  body.append(textEl('h3', headline(report)), textEl('p', more, 'muted'));
  for (const { title, issues } of report.sections) {
    const list = el('<ul></ul>');
    list.append(...issues.slice(0, MOST).map((issue) => issueRow(issue, go)));
    if (issues.length > MOST)
      list.append(textEl('li', `and ${issues.length - MOST} more`, 'muted'));
    body.append(textEl('h4', title), list);
  }
  if (!report.sections.length && report.code) {
    body.append(textEl('p', stopped(result.stderr), 'selectable'));
  }
}

/** Answers the function that checks; while one check runs it does nothing. */
export function createCheck(comp, { pause, seek, running }) {
  let busy = false;
  return async function check() {
    if (busy) return;
    busy = true;
    running(true);
    pause();
    try {
      await comp.flush();
      const title = 'Checking the video…';
      showReport(await runJob('hf.run', { id: comp.id, args: ['check'] }, { title }), seek);
    } catch (error) {
      if (!error.cancelled) toast(error.message || 'The check did not work.', { kind: 'err' });
    } finally {
      busy = false;
      running(false);
    }
  };
}
