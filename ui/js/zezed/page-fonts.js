// The fonts of a composition, for what is typed over its picture. They have names of their own here: the
// editor may use others by the same names.
import { api } from '../api.js';

const OWN = 'composition ';

/** Loads them once; answers {familyFor(css), destroy()}. */
export function createPageFonts(comp) {
  const known = new Map(); // family in small letters to the faces that were loaded
  let loading = null;

  async function load() {
    for (const face of await api('hf.fonts', { id: comp.id })) {
      const family = face['font-family'] ?? '';
      if (!family || !face.src) continue;
      const about = { weight: face['font-weight'], style: face['font-style'] };
      if (face['unicode-range']) about.unicodeRange = face['unicode-range'];
      try {
        const font = new FontFace(OWN + family, `url("${face.src}")`, about);
        document.fonts.add(font);
        known.set(family.toLowerCase(), [...(known.get(family.toLowerCase()) ?? []), font]);
      } catch {
        // One that the browser cannot read stays out of the text box, too.
      }
    }
  }

  return {
    /** The value of `font-family` that stands for the page's own. */
    async familyFor(css) {
      await (loading ??= load().catch(() => (loading = null)));
      const family = css
        .split(',')
        .map((name) => name.trim().replace(/^["']|["']$/g, ''))
        .map((name) => (known.has(name.toLowerCase()) ? `"${OWN}${name}"` : `"${name}"`))
        .map((name) => name.replace(/^"(serif|sans-serif|monospace|system-ui)"$/, '$1'))
        .join(', ');
      await document.fonts.load(`20px ${family}`).catch(() => {});
      return family;
    },
    destroy() {
      for (const font of [...known.values()].flat()) document.fonts.delete(font);
    },
  };
}
