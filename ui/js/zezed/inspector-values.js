// What the picked items of a composition look like: by their own values, or by what the page makes of them.
import { mergeValue, sameColor, sameNumber } from './zezed-pick.js';

const WEIGHTS = new Map([
  [300, 'Light'],
  [400, 'Regular'],
  [500, 'Medium'],
  [600, 'Semibold'],
  [700, 'Bold'],
  [800, 'Extra bold'],
  [900, 'Black'],
]);
const FALLBACK = { opacity: 1, scale: 1, volume: 1, fontSize: 16, weight: 400 };
const HEX = /^#[0-9a-f]{6}$/i;

/**
 * `player()` answers the player, which knows the page. Answers
 * - `current(key)`: {value, mixed} of all that is picked; `weights()` and `fonts()`: what can be chosen;
 * - `ask()`: learns how the page draws what is picked; false when something else is picked by then;
 * - `facts(id)`: {look, info, then: the item at that time} of the last answer, if there is one;
 * - `forget()`, `stop()`.
 */
export function createValues(comp, player) {
  let looks = new Map(); // id to facts
  let asked = 0;

  function valueOf(it, key) {
    const own = it.style[key];
    const drawn = looks.get(it.id)?.look?.[key];
    if (key === 'color') return HEX.test(own) ? own : (drawn ?? own ?? '#FFFFFF');
    return own ?? (key === 'scale' ? null : drawn) ?? FALLBACK[key] ?? null;
  }
  const present = (key) => comp.selectedItems.map((it) => valueOf(it, key)).filter(Boolean);

  return {
    current(key) {
      const same = { color: sameColor, fontFamily: Object.is }[key] ?? sameNumber;
      return mergeValue(comp.selectedItems, (it) => valueOf(it, key), same);
    },
    weights() {
      const all = [...new Set([...WEIGHTS.keys(), ...present('weight')])].sort((a, b) => a - b);
      return all.map((weight) => [String(weight), WEIGHTS.get(weight) ?? String(weight)]);
    },
    fonts() {
      const own = present('fontFamily').filter((name) => !comp.fonts.includes(name));
      return [...new Set([...own, ...comp.fonts])].map((name) => [name, name]);
    },

    async ask() {
      const page = player();
      const picked = page ? comp.selectedItems : [];
      const mine = (asked += 1);
      const found = await Promise.all(
        picked.map(async (then) => {
          const [look, info] = await Promise.all([page.computed(then.id), page.info(then.id)]);
          return [then.id, { look, info, then }];
        }),
      );
      if (mine !== asked) return false;
      looks = new Map(found);
      return true;
    },
    facts: (id) => looks.get(id),
    forget: () => (looks = new Map()),
    stop: () => (asked = NaN),
  };
}
