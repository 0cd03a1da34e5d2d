// Problems of components: the definitions that a project holds and the items that show them.
import { COMP_TEXT, isCompKey, LIMITS } from '../components/basics.js';
import { isPlain } from '../model/numbers.js';
import { overlaps } from '../model/sounds.js';
import { componentState } from './components.js';
import { given, isNumber, report, written } from './report.js';

function checkDefinitions(add, defs) {
  const keys = Object.keys(defs);
  add.when(
    keys.length > LIMITS.defsPerProject,
    'compDefs',
    'A project can hold 64 components at most.',
  );
  for (const key of keys) {
    const where = `compDefs.${key}`;
    add.when(
      !isCompKey(key),
      where,
      'A component key is "k-" and 2 to 32 lower-case letters or digits.',
    );
    const { ok, name, problem } = componentState(defs[key], key);
    add.when(!ok, where, `The component "${name}" has a problem: ${problem}`);
  }
}

function checkTiming(add, timing, where) {
  if (!isPlain(timing)) {
    add(where, '"timing" must be {"in": speed, "out": speed}.');
    return;
  }
  for (const [k, v] of Object.entries(timing)) {
    if (k !== 'in' && k !== 'out')
      add(where, `timing has no setting "${k}" (only "in" and "out").`);
    else
      add.when(
        !isNumber(v, LIMITS.speedMin, LIMITS.speedMax),
        where,
        `timing.${k} is a speed from 0.25 to 4.`,
      );
  }
}

function checkItem(add, item, where, defs, tracks) {
  if (!item.def) add(where, 'A component item needs "def" (the key of its component).');
  else if (!Object.hasOwn(defs, item.def)) add(where, `${COMP_TEXT.missing} ("${item.def}")`);
  else {
    const { ok, name } = componentState(defs[item.def], item.def);
    add.when(!ok, where, `Its component "${name}" has a problem, so it can not be drawn.`);
  }
  add.when(
    given(item.duration) && !isNumber(item.duration, LIMITS.minLength),
    where,
    'A component is at least 0.2 s long.',
  );
  add.when(
    given(item.start) && !isNumber(item.start, 0),
    where,
    'A component item needs a start of 0 or more seconds.',
  );
  add.when(
    given(item.values) && !isPlain(item.values),
    where,
    '"values" must be an object {controlId: value}.',
  );
  if (given(item.timing)) checkTiming(add, item.timing, where);
  add.when(given(item.crop), where, 'A component can not be cropped. Use a mask.');
  add.when(given(item.transition), where, COMP_TEXT.transition);
  if (!Array.isArray(tracks) || !given(item.track)) return;
  const track = tracks.find((entry) => entry?.id === item.track);
  if (!track) add(where, `Component is on layer "${item.track}", which does not exist.`);
  else
    add.when(
      track.kind !== 'video' || track.main,
      where,
      `Component is on layer "${item.track}", which is not a free video layer (not the main one).`,
    );
}

const LYING = ['overlays', 'shapes', 'adjust', 'comps'];

function checkOverlaps(add, holder, prefix) {
  const items = LYING.flatMap((list) =>
    written(holder, list, prefix).map((entry) => ({ ...entry, comp: list === 'comps' })),
  ).sort((a, b) => a.item.start - b.item.start);
  items.forEach((a, i) => {
    for (const b of items.slice(i + 1)) {
      if (!(a.comp || b.comp) || a.item.track !== b.item.track) continue;
      const [one, two] = [a.item, b.item];
      add.when(
        overlaps(one.start, one.start + one.duration, two.start, two.start + two.duration),
        b.where,
        `Items on ${one.track}: ${one.id} and ${two.id} overlap.`,
      );
    }
  });
}

export function componentProblems(raw) {
  const { problems, add } = report();
  const defs = isPlain(raw.compDefs) ? raw.compDefs : {};
  add.when(
    given(raw.compDefs) && !isPlain(raw.compDefs),
    'compDefs',
    '"compDefs" must be an object {key: definition}.',
  );
  checkDefinitions(add, defs);
  const holders = [['', raw], ...Object.entries(isPlain(raw.nests) ? raw.nests : {})];
  for (const [id, holder] of holders) {
    if (!given(holder?.comps)) continue;
    const prefix = id && `nests.${id} `;
    if (!Array.isArray(holder.comps)) {
      add(`${prefix}comps`, 'Components (comps) must be a list.');
      continue;
    }
    holder.comps.forEach((item, i) =>
      add.when(!isPlain(item), `${prefix}comps[${i}]`, 'A component item must be an object.'),
    );
    for (const { item, where } of written(holder, 'comps', prefix))
      checkItem(add, item, where, defs, holder.tracks);
    if (holder.comps.length) checkOverlaps(add, holder, prefix);
  }
  return problems;
}
