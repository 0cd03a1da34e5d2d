/** Whether two JSON values say the same, whatever the order of their members. */
export function equal(a, b) {
  if (a === b) return true;
  if (!a || !b || typeof a !== 'object' || typeof b !== 'object') return false;
  if (Array.isArray(a) !== Array.isArray(b)) return false;
  if (Array.isArray(a)) return a.length === b.length && a.every((one, i) => equal(one, b[i]));
  const names = Object.keys(a).filter((name) => a[name] !== undefined);
  return (
    names.every((name) => equal(a[name], b[name])) &&
    names.length === Object.keys(b).filter((name) => b[name] !== undefined).length
  );
}
