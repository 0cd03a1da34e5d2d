// All built-in sounds. A group is a list of sounds [label, description, make, options]; `make` gets its own
// dice and answers [left, right]. Sound n of group g is called lib-g-nn, counted from 01: projects and
// transitions know sounds by these names, so a sound may be made better but never change its place.
import { button } from './groups/button.mjs';
import { counting } from './groups/counting.mjs';
import { data } from './groups/data.mjs';
import { everyday } from './groups/everyday.mjs';
import { game } from './groups/game.mjs';
import { glitch } from './groups/glitch.mjs';
import { impact } from './groups/impact.mjs';
import { money } from './groups/money.mjs';
import { notification } from './groups/notification.mjs';
import { paper } from './groups/paper.mjs';
import { pop } from './groups/pop.mjs';
import { power } from './groups/power.mjs';
import { riser } from './groups/riser.mjs';
import { sparkle } from './groups/sparkle.mjs';
import { swoosh } from './groups/swoosh.mjs';
import { texture } from './groups/texture.mjs';
import { transform } from './groups/transform.mjs';
import { typing } from './groups/typing.mjs';
import { voice } from './groups/voice.mjs';
import { whoosh } from './groups/whoosh.mjs';
import { writing } from './groups/writing.mjs';
import { dice } from './kit.mjs';
import { finish, fit } from './measure.mjs';

// In the order in which the editor lists them, each as loud as its `loud` says.
const GROUPS = {
  whoosh: [-14, whoosh],
  swoosh: [-14, swoosh],
  impact: [-13, impact],
  riser: [-14, riser],
  pop: [-18, pop],
  button: [-22, button],
  notification: [-17, notification],
  paper: [-18, paper],
  typing: [-22, typing],
  writing: [-20, writing],
  everyday: [-17, everyday],
  counting: [-21, counting],
  sparkle: [-17, sparkle],
  transform: [-15, transform],
  power: [-15, power],
  glitch: [-16, glitch],
  data: [-18, data],
  game: [-17, game],
  money: [-18, money],
  voice: [-16, voice],
  texture: [-18, texture],
};

const title = (name) => name[0].toUpperCase() + name.slice(1);
const seedOf = (name) => [...name].reduce((sum, c) => (sum * 31 + c.charCodeAt(0)) >>> 0, 7);

export const SOUNDS = Object.entries(GROUPS).flatMap(([group, [loud, list]]) =>
  list.map(([label, description, make, { facts, ...options } = {}], i) => {
    const name = `lib-${group}-${String(i + 1).padStart(2, '0')}`;
    return {
      name,
      group,
      label,
      description,
      category: title(group),
      make() {
        const sound = finish(make(dice(seedOf(name))), { loud, ...options });
        return facts ? fit(sound, facts) : sound;
      },
    };
  }),
);
