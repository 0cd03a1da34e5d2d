// The drawer "Changes": what the person changed since an assistant last worked on the video.
import { ic } from '../../icons/icons.js';
import { api } from '../api.js';
import { $, el, textEl } from '../dom.js';
import { KIND_NAME, nameOf } from './kinds.js';

const NOTHING = [
  'No changes.',
  'You have not changed anything since your AI assistant last worked on this video.',
];
const NO_MARK = [
  'Nothing to compare with yet.',
  'Changes show here once an AI assistant has worked on this video. They are the things you changed after that.',
];

const valueText = (value) => (value === null || value === undefined ? '' : String(value));

function changeRow(comp, change) {
  const item = comp.byId.get(change.target);
  const name = item ? nameOf(item) : change.target;
  const row = el('<button class="zz-change" type="button"></button>');
  const kind = item ? `${KIND_NAME[item.kind]} · ` : '';
  const line = textEl('span', `${kind}${change.what}`, 'muted');
  const values = el('<span class="zz-values selectable"></span>');
  const [from, to] = [valueText(change.from), valueText(change.to)];
  if (from) values.append(textEl('s', from), el(`<i>${ic('arrow-right', 13)}</i>`));
  else values.append(textEl('span', 'Now', 'muted'));
  values.append(textEl('b', to || '–'));
  row.append(textEl('b', name || change.target, 'ellipsis'), line, values);
  row.disabled = !item;
  row.addEventListener('click', () => comp.select(change.target, { seek: true }));
  return row;
}

/** Answers {open, toggle, close, destroy}; `onChange(open)` follows it. */
export function createChanges(comp, host, onChange) {
  let drawer = null;
  let asked = 0;

  async function fill() {
    if (!drawer) return;
    const mine = (asked += 1);
    let changes = null;
    try {
      changes = await api('hf.changes', { id: comp.id });
    } catch {
      // Without a mark there is nothing to compare with.
    }
    if (mine !== asked || !drawer) return;
    const list = $('.zz-list', drawer);
    if (changes?.length) list.replaceChildren(...changes.map((change) => changeRow(comp, change)));
    else {
      const [title, words] = changes ? NOTHING : NO_MARK;
      const note = el('<div class="zz-empty"></div>');
      note.append(textEl('b', title), textEl('p', words));
      list.replaceChildren(note);
    }
  }

  function close() {
    if (!drawer) return;
    drawer.remove();
    drawer = null;
    onChange(false);
  }
  function open() {
    drawer = el(`
      <aside class="zz-drawer" aria-label="Changes">
        <header><div><h2>Changes</h2><p class="muted">since your AI assistant last worked on this video</p></div>
          <button class="ib" type="button" aria-label="Close" title="Close (Esc)">${ic('x', 16)}</button></header>
        <div class="zz-list"></div>
      </aside>`);
    $('button', drawer).addEventListener('click', close);
    host.append(drawer);
    onChange(true);
    fill();
  }

  const end = comp.on('items', ({ saved, reload }) => (saved || reload) && fill());
  return {
    get open() {
      return !!drawer;
    },
    toggle: () => (drawer ? close() : open()),
    close,
    destroy() {
      end();
      close();
    },
  };
}
