// The ways in which an item is changed on the picture, and the buttons that choose among them.
import { ic } from '../../icons/icons.js';
import { el } from '../dom.js';

const MODES = [
  { id: 'transform', label: 'Move', title: 'Move, size and turn the item', icon: 'arrows-move' },
  { id: 'crop', label: 'Crop', title: 'Cut the sides off a picture', icon: 'crop' },
  { id: 'mask', label: 'Mask', title: 'Show only part of the item', icon: 'mask' },
];
const CANNOT = 'This item cannot be changed this way';

// A sequence on a video layer has no crop.
const CAN = {
  transform: () => true,
  crop: ({ type, item }) => type === 'clip' || (type === 'overlay' && !item.nest),
  mask: () => true,
};

/**
 * `onChange(mode)` follows each choice; `found` is a picked item, or null. Answers
 * - `el`: the buttons; `chosen`: the mode; `of(found)`: the one in which that item can be changed;
 * - `choose(mode, forItem)`: `forItem` is the id of the item that is about to be changed so;
 * - `keepFor(found)`: goes back to moving when that is another one;
 * - `paint(found)`.
 */
export function createModes(onChange) {
  const root = el('<div class="ch-modes" role="group" aria-label="Change on the picture"></div>');
  for (const { id, label, icon } of MODES)
    root.append(
      el(
        `<button class="ib" type="button" data-mode="${id}" aria-label="${label}">${ic(icon, 16)}</button>`,
      ),
    );
  let chosen = 'transform';
  let chosenFor = ''; // the id of the item that the mode is for; any other one is moved again

  const of = (found) => (found && !CAN[chosen](found) ? 'transform' : chosen);

  function choose(mode, forItem = '') {
    chosenFor = forItem;
    if (!CAN[mode] || mode === chosen) return;
    chosen = mode;
    onChange(mode);
  }

  root.addEventListener('click', (event) => {
    const button = event.target.closest('[data-mode]');
    if (button) choose(button.dataset.mode);
  });

  return {
    el: root,
    get chosen() {
      return chosen;
    },
    of,
    choose,
    keepFor(found) {
      if (chosenFor && found && found.id !== chosenFor) choose('transform');
    },
    paint(found) {
      const mode = of(found);
      for (const button of root.children) {
        const { id, label, title } = MODES.find((one) => one.id === button.dataset.mode);
        const able = !found || CAN[id](found);
        button.disabled = !found || !able;
        button.title = able ? `${label}: ${title}` : CANNOT;
        button.setAttribute('aria-pressed', String(!!found && id === mode));
      }
    },
  };
}
