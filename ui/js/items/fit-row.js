// The "Fit" rows of the inspector: whether a clip shows its whole picture or fills the frame.
import { el } from '../dom.js';
import { tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const WHOLE = 'Fit the whole picture';
const FILL = 'Fill the frame';
const MIXED = 'mixed';

/** A row with a choice that follows the project until it has left the page. */
function choiceRow(S, parent, { label, options, value, set }) {
  const row = el('<label class="row-select"><span></span><select class="select"></select></label>');
  const select = row.lastElementChild;
  row.firstElementChild.textContent = label;
  for (const [id, words] of options) select.append(new Option(words, id));
  const mixed = new Option('Different settings', MIXED);
  mixed.disabled = true;
  const paint = () => {
    const now = value();
    if (now === MIXED) select.append(mixed);
    else mixed.remove();
    select.value = now;
  };
  select.addEventListener('change', () => {
    set(select.value);
    paint();
  });
  parent.append(row);
  paint();
  const end = S.on('change', () => (row.isConnected ? paint() : end()));
  return row;
}

export const mountProjectFit = (parent, { S }) =>
  choiceRow(S, parent, {
    label: 'Clips that do not match the frame',
    options: [
      ['fit', WHOLE],
      ['fill', FILL],
    ],
    value: () => S.project.look?.fit ?? 'fit',
    set: (fit) =>
      tryEdit(S, 'Change how clips fit the frame', (project) => M.setFit(project, 'project', fit)),
  });

/** Those of the picked items ({type, id}) that a fit can be chosen for. */
export const fitRefs = (S, refs) =>
  refs.filter(({ type, id }) => {
    const item = type === 'clip' || type === 'overlay' ? S.itemOf(type, id) : null;
    if (!item || item.nest || item.mode === 'card' || item.mode === 'top') return false;
    return ['video', 'image'].includes(S.media(item.media)?.kind);
  });

function itemRow(parent, { S, refs, whole }) {
  const picked = () => refs().map(({ type, id }) => S.itemOf(type, id)?.fit ?? '');
  return choiceRow(S, parent, {
    label: 'Fit',
    options: [
      ['', 'Use the project setting'],
      ['fit', whole],
      ['fill', FILL],
    ],
    value() {
      const all = new Set(picked());
      return all.size > 1 ? MIXED : ([...all][0] ?? '');
    },
    set: (fit) =>
      tryEdit(S, 'Change fit', (project) => {
        for (const { id } of refs()) M.setFit(project, id, fit || null);
      }),
  });
}

/** The row for the picked items; null when none of them can fit. */
export const mountFitRow = (parent, refs, { S }) =>
  fitRefs(S, refs).length
    ? itemRow(parent, { S, refs: () => fitRefs(S, refs), whole: WHOLE })
    : null;

/** The row of a sequence on the timeline. */
export const mountSequenceFit = (parent, ref, { S }) =>
  itemRow(parent, {
    S,
    refs: () => (S.itemOf(ref.type, ref.id)?.nest ? [ref] : []),
    whole: 'Fit the whole sequence',
  });
