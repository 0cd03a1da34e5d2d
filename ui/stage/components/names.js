// Names that keep two definitions, and two copies of one definition, apart on one page.

/** A key or an instance as it can stand in a name. */
function safe(text, letter) {
  const name = String(text ?? '')
    .replace(/[^A-Za-z0-9_-]/g, '_')
    .slice(0, 64);
  return /^[A-Za-z]/.test(name) ? name : `${letter}${name}`;
}

/** The prefixes of a definition's key and of one drawn copy. */
export function compPrefixes(key, inst) {
  const K = safe(key, 'k');
  const I = safe(inst, 'i');
  return {
    key: K,
    root: `ovrc-${K}`,
    cls: `${K}-`,
    prop: `--${K}-`,
    font: `ovrcf-${K}-`,
    id: `${I}-`,
    inst: I,
  };
}

/** Functions that give names their prefixes: {cls, prop, id, family}. */
export function prefixesOf(key, inst) {
  const names = compPrefixes(key, inst);
  return {
    cls: (name) => names.cls + name,
    prop: (name) => names.prop + name.slice(2),
    id: (name) => names.id + name,
    family: (name) => names.font + name.replaceAll(' ', '_'),
  };
}
