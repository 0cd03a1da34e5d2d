// All built-in sounds. A group is a list of sounds [label, description, make, options]; `make` gets its own
// dice and answers [left, right]. Sound n of group g is called lib-g-nn, counted from 01: projects and
// transitions know sounds by these names, so a sound may be made better but never change its place.
import { everyday } from './groups/everyday.mjs';
import { glitch } from './groups/glitch.mjs';
import { impact } from './groups/impact.mjs';
import { paper } from './groups/paper.mjs';
import { pop } from './groups/pop.mjs';
import { power } from './groups/power.mjs';
import { riser } from './groups/riser.mjs';
import { sparkle } from './groups/sparkle.mjs';
import { swoosh } from './groups/swoosh.mjs';
import { transform } from './groups/transform.mjs';
import { whoosh } from './groups/whoosh.mjs';
import { dice } from './kit.mjs';
import { finish, fit } from './measure.mjs';

// In the order in which the editor lists them, each as loud as its `loud` says.
const GROUPS = {
  whoosh: [-14, whoosh],
  swoosh: [-14, swoosh],
  impact: [-13, impact],
  riser: [-14, riser],
  pop: [-18, pop],
  paper: [-18, paper],
  everyday: [-17, everyday],
  sparkle: [-17, sparkle],
  transform: [-15, transform],
  power: [-15, power],
  glitch: [-16, glitch],
};

const title = (name) => name[0].toUpperCase() + name.slice(1);
const seedOf = (name) => [...name].reduce((sum, c) => (sum * 31 + c.charCodeAt(0)) >>> 0, 7);

export const SOUNDS = Object.entries(GROUPS).flatMap(([group, [loud, list]]) =>
  list.map(([label, description, make, { facts, ...options } = {}], i) => {
    const name = `lib-${group}-${String(i + 1).padStart(2, '0')}`;
    return {
      ...{ name, group, label, description, category: title(group) },
      make() {
        const sound = finish(make(dice(seedOf(name))), { loud, ...options });
        return facts ? fit(sound, facts) : sound;
      },
    };
  }),
);
