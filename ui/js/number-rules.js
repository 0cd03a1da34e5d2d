// Numbers as people drag them. No page is needed here.

/**
 * An uneven slider {toPos, fromPos} for a range of very many steps, also around 0: every number is within
 * reach, and those that it gives have two digits. Below `unit` it is even.
 */
export function wideCurve(min, max, unit) {
  const sizeOf = (v) => Math.sign(v) * Math.log1p(Math.abs(v) / unit);
  const [from, to] = [min, max].map(sizeOf);
  return {
    toPos: (v) => (sizeOf(v) - from) / (to - from),
    fromPos(p) {
      if (p <= 0 || p >= 1) return p <= 0 ? min : max;
      const size = from + p * (to - from);
      const v = Math.sign(size) * unit * Math.expm1(Math.abs(size));
      const place = Math.max(unit, 10 ** (Math.floor(Math.log10(Math.abs(v) || unit)) - 1));
      return Math.round(v / place) * place;
    },
  };
}
