// Typing words anew where they stand on the picture.
import { itemNow } from './edit-line.js';
import { createPageFonts } from './page-fonts.js';
import { openTextBox } from './text-box.js';
import { WORDS, canRetype, isTextual, textResult, toLayer } from './zezed-pick.js';

/**
 * `o` as for the layer (zezed-canvas.js), with its `boxes` and its `sight`; `opens()` is called just before a
 * box opens. Answers {isOpen, holds(el), typeAt(event), close(save), destroy()}.
 */
export function createTyping(o, { boxes, sight, opens }) {
  const { comp, over, frame, frameMap } = o;
  const fonts = createPageFonts(comp);
  let text = null; // the open text box

  async function open(item, desc) {
    const { id } = item;
    const { items } = comp;
    o.pause();
    const css = await frame.computed(id);
    if (css) css.fontFamily = await fonts.familyFor(css.fontFamily);
    const map = frameMap();
    if (!css || !map || text || !comp.byId.has(id)) return;
    opens();
    boxes.hint('');
    text = openTextBox(over, {
      text: item.text ?? '',
      rect: toLayer(map, desc),
      look: css,
      k: map.ky,
      done(typed) {
        text = null;
        const words = typed === null ? null : textResult(item, typed);
        if (words === null) return;
        const it = itemNow(id, items, comp.items); // somebody else may have changed the page
        if (it) comp.edit([{ target: it.id, set: { text: words } }], 'Change text');
        else o.toast(WORDS.gone);
      },
    });
  }

  return {
    get isOpen() {
      return !!text;
    },
    holds: (el) => !!text?.el.contains(el),
    async typeAt(event) {
      if (event.button !== 0 || o.handMode()) return;
      const there = await sight.look(event, { picked: false });
      const found = there && (there.found ?? sight.behind(there));
      if (!found) return;
      const { it } = found;
      comp.setSelection([it.id]);
      if (canRetype(it)) open(it, found);
      else if (it.page) boxes.hint(WORDS.otherFile(it.page));
      else if (isTextual(it))
        boxes.hint(it.editable.includes('fontSize') ? WORDS.parts : WORDS.noText);
    },
    close: (save) => text?.close(save),
    destroy: () => fonts.destroy(),
  };
}
