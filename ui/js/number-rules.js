// Numbers as people type them and drag them. No page is needed here.

export const MINUS = '−';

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

/**
 * The number that somebody typed: "1,000,000", "1.234,5", "4,75", "−3 %"; NaN for none. `fits` tells
 * whether a number can be meant, where "1,250" may be either.
 */
export function typedNumber(text, fits = () => true) {
  const signs = text.replaceAll(MINUS, '-').replace(/[^\d.,-]/g, '');
  const marks = signs.match(/[.,]/g) ?? [];
  const groups = signs.split(/[.,]/);
  const last = marks.at(-1);
  let decimals = '';
  if (marks.indexOf(last) === marks.length - 1 && marks.length) {
    const couldGroup = last === ',' && marks.length === 1 && /^-?[1-9]\d{0,2},\d{3}$/.test(signs);
    if (!couldGroup || !fits(Number(groups.join('')))) decimals = groups.pop();
  }
  const whole = groups.join('');
  if (groups.slice(1).some((group) => group.length !== 3) || !/\d/.test(whole + decimals))
    return NaN;
  return Number(`${whole}.${decimals}`);
}
