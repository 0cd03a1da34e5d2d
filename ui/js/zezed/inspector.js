// The inspector "Change": everything that can be changed about what is picked. Its rows stand in
// inspector-form.js, and which of them there are in inspector-one.js and inspector-several.js.
import { el, textEl } from '../dom.js';
import { createForm } from './inspector-form.js';
import { showOne } from './inspector-one.js';
import { showSeveral } from './inspector-several.js';
import { createValues } from './inspector-values.js';

const PATIENCE = 60; // ms that fields wait for what the page tells of a new pick
const NONE = [
  'Pick something to change it.',
  'Click a word or picture in the video, drag a box around several, click a block in the timeline, or a line in the list.',
];

/** `ctx.player()` answers the player of the workspace. */
export function createZezedInspector(comp, root, ctx) {
  const host = el('<div class="insp-host zz-insp"></div>');
  root.append(host);
  const values = createValues(comp, ctx.player);
  const form = createForm(comp, host, () => ctx.player()?.frame, values);
  let shape = '';
  let late = 0; // a timer, while the rows are those of what was picked before

  /** What decides which rows there are. */
  const shapeNow = () =>
    JSON.stringify([
      comp.selectedItems.map(({ id, kind, editable }) => [id, kind, editable]),
      comp.fonts,
    ]);

  function build() {
    clearTimeout(late);
    late = 0;
    shape = shapeNow();
    form.clear();
    host.scrollTop = 0;
    const picked = comp.selectedItems;
    if (!picked.length) {
      const empty = el('<div class="zz-empty"></div>');
      empty.append(textEl('b', NONE[0]), textEl('p', NONE[1]));
      host.append(empty);
    } else if (picked.length > 1) showSeveral(comp, form, picked);
    else showOne(comp, form, values, picked[0]);
    form.paint();
  }

  async function learn() {
    if (!(await values.ask())) return;
    if (late) build();
    else form.paint();
  }

  function changed({ ids, local, reload, own }) {
    if (reload && shapeNow() !== shape) build();
    else if (reload || ids.some((id) => comp.isSelected(id))) form.paint(reload && !own);
    else return;
    if (!local) learn();
  }
  const ends = [
    comp.on('select', () => {
      values.forget();
      clearTimeout(late);
      late = setTimeout(build, PATIENCE);
      learn();
    }),
    comp.on('items', changed),
    comp.on('page', learn),
  ];
  // Who presses a field means what is picked now.
  let isNew = false; // what lies under the press
  const press = ({ clientX, clientY }) => {
    isNew = !!late;
    if (!isNew) return;
    build();
    document.elementFromPoint(clientX, clientY)?.focus({ preventScroll: true });
  };
  host.addEventListener('pointerdown', press, true);
  host.addEventListener('mousedown', (event) => isNew && event.preventDefault()); // else the keys go
  // A field that is left has its last value.
  host.addEventListener('focusout', ({ target }) => {
    if (target.matches('textarea, [type="text"]')) comp.flush();
  });
  build();
  return {
    rebuild: build,
    destroy() {
      ends.forEach((end) => end());
      clearTimeout(late);
      values.stop();
      host.remove();
    },
  };
}
