// How Motion shows on the timeline: a flag at each end of an item, as long as it comes in or goes out.
import { DUR_MAX, DUR_MIN } from '../../stage/motion.js';

const LEAST = 6; // px
const MOST = 0.9; // of the item, both flags together

/** Pixels {in, out} of the flags of an item `itemLen` seconds long. */
export function flagWidths(motion, itemLen, pps) {
  const width = (side) => (side ? Math.max(LEAST, side.dur * pps) : 0);
  const widths = [width(motion.in), width(motion.out)];
  const room = itemLen * pps * MOST;
  const sum = widths[0] + widths[1];
  const k = sum > room ? room / sum : 1;
  const [a, b] = widths.map((w) => Math.round(w * k * 10) / 10);
  return { in: a, out: b };
}

/** The length of a side after its flag's inner edge was dragged by `dx` px. */
export function flagDrag(side, startDur, dx, pps, otherDur, itemLen) {
  const wanted = startDur + ((side === 'in' ? 1 : -1) * dx) / pps;
  const most = Math.min(DUR_MAX, Math.max(DUR_MIN, itemLen - otherDur));
  return Math.round(Math.min(Math.max(wanted, DUR_MIN), most) * 100) / 100;
}
