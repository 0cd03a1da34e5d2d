// A row that picks one installed face, or the app's own font.
import { ic } from '../../icons/icons.js';
import { el } from '../dom.js';
import { declareFace, loadFonts } from './font-list.js';
import { holds, openFontPopover } from './font-popover.js';

const ROWS_MAX = 1500;
const DEFAULTS = {
  sans: { family: 'Instrument Sans', css: '"OVR Sans", "Instrument Sans", sans-serif' },
  serif: { family: 'Playfair Display', css: '"Playfair Display", serif' },
};

const styleOf = ({ style }) => (style && style !== 'Regular' ? style : '');

/** `get()` gives the chosen face or null; `onPick(ref)` gets a face, or null for the app's default. */
export function fontPickerRow({ label, role, get, onPick }) {
  const usual = DEFAULTS[role] ?? DEFAULTS.sans;
  const usualName = `App default (${usual.family})`;
  const row = el(`
    <div class="font-row">
      <span></span><button class="btn font-now" type="button" aria-haspopup="listbox"></button>
      <button class="irow-reset" type="button" title="Use the app default">${ic('rotate-ccw', 13)}</button>
    </div>`);
  const [name, button, reset] = row.children;
  name.textContent = label;
  reset.setAttribute('aria-label', `Use the app default: ${label}`);
  const drawIn = (element, ref) =>
    (element.style.fontFamily = ref ? `"${declareFace(ref)}", ${usual.css}` : usual.css);

  function sync() {
    const ref = get();
    button.textContent = ref ? [ref.family, styleOf(ref)].filter(Boolean).join(' ') : usualName;
    button.setAttribute('aria-label', `${label}: ${button.textContent}`);
    drawIn(button, ref);
    reset.disabled = !ref;
  }
  const choose = (ref) => {
    onPick(ref);
    sync();
  };

  button.addEventListener('click', () => {
    let list; // undefined while it loads, null when it cannot be had
    const now = get();
    const faces = (words) => {
      const found = [];
      for (const { family, faces: all } of list ?? []) {
        for (const ref of all) {
          if (found.length === ROWS_MAX) return found;
          if (!holds(`${family} ${ref.style}`, words)) continue;
          found.push({
            label: family,
            small: ref.style,
            value: ref,
            chosen: now?.id === ref.id,
            draw: (element) => drawIn(element, ref),
          });
        }
      }
      return found;
    };
    const popover = openFontPopover(button, {
      width: 316,
      height: 340,
      label,
      pick: choose,
      note: () => (list === null ? 'The list of fonts is not available right now.' : ''),
      groups(words) {
        if (list === undefined) return null;
        const own = !words.length || usualName.toLowerCase().includes(words.join(' '));
        const first = { label: usualName, value: null, chosen: !now, draw: (e) => drawIn(e, null) };
        return [{ rows: [...(own ? [first] : []), ...faces(words)] }];
      },
    });
    loadFonts().then((loaded) => {
      list = loaded;
      popover.paint();
    });
  });
  reset.addEventListener('click', () => choose(null));
  sync();
  return { el: row, sync };
}
