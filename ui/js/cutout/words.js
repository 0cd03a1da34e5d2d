// Every sentence and label of Remove background, and which of them tells how far it is.

export const WORDS = Object.freeze({
  title: 'Remove background',
  chip: 'Removing background',
  person: 'Person',
  subject: 'Whole subject',
  personTip: 'Cut out the people in the picture.',
  subjectTip: 'Cut out the main thing in the picture, not only people.',
  edge: 'Edge',
  edgeTip:
    'Move the border of the cut-out. Left is tighter, right is wider. It changes when you let go. Double-click to set it to 0.',
  soften: 'Soften edge',
  softenTip:
    'Make the border of the cut-out soft. 0% is sharp. It changes when you let go. Double-click to set it to 0.',
  edgeHint: 'Edge: left is tighter, right is wider.',
  working: 'Getting ready…',
  waiting: 'Waiting for the other background to finish…',
  waitingExport: 'Waiting until your video is made…',
  shownAsBefore: 'Until it is ready, the picture shows as it was.',
  ready: 'The background is removed.',
  stopped: 'Stopped. The picture shows as it was.',
  stop: 'Stop',
  tryAgain: 'Try again',
  startAgain: 'Remove the background',
  subjectNo: 'Removing the background of things other than people is not possible yet.',
  usePerson: 'Use Person instead',
  notSaved:
    'The project could not be saved, so the background could not be removed. Please try again.',
  unfinished: 'The see-through copy could not be finished. Please try again.',
  reversed:
    'Remove background does not work on a clip that plays backwards. Play it forwards again first.',
  followLine: 'This copy follows its card. Change the card instead.',
  goToCard: 'Go to the card',
  popCopy:
    'This is the copy that comes out of the card. It moves and changes with the clip it was made from.',
  exportBlocked:
    'The background of a clip is still being removed. Wait until it is done, or stop it, then make your video.',
  popToast:
    'The top of the person now comes out of the card. It appears when the background is removed.',
  popRemovedToast: 'Pop out removed.',
  popLabel: 'Pop out of the card',
  popRemoveLabel: 'Remove pop out',
  popHint:
    'Puts a copy above the card with the background removed, so the top of the person comes out of the card.',
  popHintOn: 'The top of the person comes out of the card. Remove pop out takes the copy away.',
  popSuffix: ' (pop out)',
});

const percent = (pct) => Math.round(100 * Math.min(1, Math.max(0, Number(pct) || 0)));

export function progressLine(pct) {
  const n = percent(pct);
  return n ? `Removing the background… ${n} %` : 'Removing the background…';
}

/** A job's message without the percentage at its end, which the line above it tells. */
export const stepLine = (message) =>
  String(message ?? '')
    .replace(/\s*\d{1,3}\s*%\s*$/, '')
    .trim();

/** Why only people can be cut out here; empty when everything can. */
export function subjectReason(status) {
  if (status?.subjectOk !== false) return '';
  const told = [status.subjectReason, status.subjectWhy].find(
    (text) => typeof text === 'string' && text.trim(),
  );
  return told?.trim() ?? WORDS.subjectNo;
}

/** Whether a refusal says that nothing but people can be cut out. */
export const subjectUnavailable = (message) =>
  /only people|things other than people/i.test(message ?? '');

const SHOWN = WORDS.shownAsBefore;
const STOP = { label: WORDS.stop, act: 'stop' };

/** What the card says about a view of the queue: {line, sub, bar, pct, button, tone}. */
export function statusText({ state, pct = 0, step = '', message = '' }) {
  const says = (line, sub = '', more = {}) => ({
    line,
    sub,
    bar: false,
    pct: 0,
    button: null,
    tone: 'info',
    ...more,
  });
  switch (state) {
    case 'making':
      return says(progressLine(pct), step ? `${step} ${SHOWN}` : SHOWN, {
        bar: true,
        pct,
        button: STOP,
      });
    case 'working':
    case 'waiting':
      return says(WORDS[state], SHOWN, { bar: true, button: STOP });
    case 'held':
      return says(WORDS.waitingExport, SHOWN);
    case 'failed':
      return says(message || WORDS.unfinished, SHOWN, {
        button: { label: WORDS.tryAgain, act: 'retry' },
        tone: 'err',
      });
    case 'stopped':
      return says(WORDS.stopped, '', { button: { label: WORDS.startAgain, act: 'retry' } });
    case 'ready':
      return says(WORDS.ready);
    default:
      return says('');
  }
}
