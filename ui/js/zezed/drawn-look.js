// How the page of a composition draws an item, in the fields of the item's `style`.

const HEX = (v) => Math.round(v).toString(16).padStart(2, '0');
const hexOf = (css) => {
  const [r, g, b] = (/^rgba?\(([^)]+)\)/.exec(css)?.[1] ?? '').split(/[\s,/]+/).map(Number);
  return [r, g, b].every(Number.isFinite)
    ? `#${[r, g, b].map(HEX).join('')}`.toUpperCase()
    : '#FFFFFF';
};

/** `frame` is the client of the page; null when there is nothing to tell. */
export async function drawnLook(frame, id) {
  const look = await frame.computed(id);
  if (!look) return null;
  const family = /^\s*(?:"([^"]*)"|'([^']*)'|([^,]*))/.exec(look.fontFamily) ?? [];
  return {
    fontSize: parseFloat(look.fontSize) || 0,
    color: hexOf(look.color),
    weight: Number(look.fontWeight) || 400,
    italic: look.fontStyle !== 'normal' && look.fontStyle !== '',
    uppercase: look.textTransform === 'uppercase',
    fontFamily: (family[1] ?? family[2] ?? family[3] ?? '').trim(),
    opacity: Number(look.opacity) || 0,
    scale: 1,
  };
}
