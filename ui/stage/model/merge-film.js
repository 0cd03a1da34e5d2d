// Joining two versions of a project: what one side took out of the film is taken out of all versions, and what the other
// side put over a word goes with it. So all that is told in seconds of the film can be compared.
import { besideCutSounds } from '../transition-sound.js';
import { endWithFilm, followCuts, soundsInFilm } from './after-cuts.js';
import { captionsOf, typedWords } from './captions-stored.js';
import { keepEdges } from './edges.js';
import { idAcross } from './ids.js';
import { LAYER_TYPES, dropItems, eachItem, itemsOf } from './items.js';
import { clipStarts, clipsWithout, storeClips } from './main-clips.js';
import { roundMs } from './numbers.js';
import { openNest } from './sequences.js';
import { completeLayers } from './settle.js';
import { equal } from './three-way.js';
import { mainLayout } from './time.js';
import { sequencesOf } from './usage.js';

const ROUNDED = 0.005; // seconds that the rounding of a few cuts adds up to

/** Takes items out of a sequence. With `along`, what lies on the other layers comes along, as when pauses are cut. */
function takeOut(project, ids, along = true) {
  const out = itemsOf(project, 'clip').filter(({ id }) => ids.has(id));
  const links = new Set(out.flatMap(({ link }) => link ?? []));
  const laid = mainLayout(project).clips;
  const songs = soundsInFilm(project);
  keepEdges(project, ids);
  dropItems(project, (item) => ids.has(item.id) || links.has(item.link));
  if (!out.length) return;
  besideCutSounds(project, () => {
    storeClips(project, clipsWithout(project, ids, { closeUp: true }));
    if (along) endWithFilm(project, songs, followCuts(project, laid));
  });
}

/** The ids of the main clips that a side took out. */
function takenOut(was, side) {
  const left = new Set(side.clips.map(({ id }) => id));
  return new Set(was.clips.map(({ id }) => id).filter((id) => !left.has(id)));
}

/**
 * The main clips that a side took out as a whole, and that the other one left as they were, with what is linked to them.
 */
function wholesOut(was, sides, isChanged) {
  const byId = (timeline) => new Map([...eachItem(timeline)].map(({ item }) => [item.id, item]));
  const now = sides.map(byId);
  const all = [...byId(was).values()];
  return itemsOf(was, 'clip').filter((clip) => {
    const left = now.filter((side) => side.has(clip.id) || side.has(idAcross(clip.id)));
    const isSame = (one) =>
      left.every((side) => side.has(one.id) && !isChanged(one, side.get(one.id)));
    const isPart = (one) => one === clip || (clip.link && one.link === clip.link);
    return left.length < 2 && all.filter(isPart).every(isSame);
  });
}

// ------------------------------------------------------------ what has a place in the film

/**
 * All that is told in seconds of the film, by id: {at, rest, from, put}. `at` are its moments, `rest` what goes with them,
 * `from` where it begins, and `put(at, rest)` puts it elsewhere.
 */
function thingsIn(timeline) {
  const links = new Set(itemsOf(timeline, 'clip').map(({ link }) => link));
  const items = [...eachItem(timeline, LAYER_TYPES)].map(({ item }) => item);
  const { markers, renderRange } = timeline;
  return new Map([
    ...items
      .filter(({ link }) => !link || !links.has(link))
      .map((item) => {
        const { id, start, duration, track } = item;
        const rest = 'in' in item ? { in: item.in, track } : { track };
        const put = ([a, b], more) =>
          Object.assign(item, { start: a, duration: roundMs(b - a) }, more);
        return [id, { at: [start, start + duration], rest, put }];
      }),
    ...captionsOf(typedWords(timeline)).flatMap(({ words }) =>
      words.map((word) => {
        const put = ([start, end]) => Object.assign(word, { start, end });
        return [word.id, { at: [word.start, word.end], from: words[0].start, put }];
      }),
    ),
    ...(markers ?? []).map((marker) => [
      marker.id,
      { at: [marker.t], put: ([t]) => (marker.t = t) },
    ]),
    ...Object.entries(renderRange ?? {}).map(([end, t]) => [
      end,
      { at: [t], put: ([to]) => (renderRange[end] = to) },
    ]),
  ]);
}

/** Whether a thing is where another version has it, there moved by `shift(t)`. */
const isAt = (one, other, shift = () => 0) =>
  equal(one.rest, other.rest) &&
  one.at.every((t, i) => Math.abs(t - other.at[i] - shift(other.at[i])) <= ROUNDED);

/** How far the main clip at a moment of one version of the film is moved in another one. */
function shiftOf(from, to) {
  const starts = clipStarts(mainLayout(to));
  const known = mainLayout(from).clips.filter(({ clip }) => starts.has(clip.id));
  return (t) => {
    const at = known.findLast(({ start }) => start <= t + ROUNDED);
    return at ? starts.get(at.clip.id) - at.start : 0;
  };
}

// What a side did to the place of a thing: nothing, it only came along with the main clips, it was left where it was when
// these moved, or it was put elsewhere. The highest counts.
const [NOTHING, CAME, STAYED, PUT] = [0, 1, 2, 3];

/** All things of a side, and what it did to each; `cut` is the old film without what that side took out. */
function placedBy(side, was, cut) {
  const [old, came] = [was, cut].map(thingsIn);
  const shift = shiftOf(cut, side);
  return new Map(
    [...thingsIn(side)].map(([id, one]) => {
      const places = [old, came].map((all) => all.get(id)).filter(Boolean);
      const isAlong = came.has(id) && isAt(one, came.get(id), shift);
      // Some clips may have been deleted, and others cut as pauses.
      const isBetween = (t, i) => {
        const times = places.flatMap(({ at }) => [at[i], at[i] + shift(at[i])]);
        return t >= Math.min(...times) - ROUNDED && t <= Math.max(...times) + ROUNDED;
      };
      const isStill = places.some(({ rest }) => equal(one.rest, rest)) && one.at.every(isBetween);
      return [id, { ...one, did: isAlong ? CAME : isStill ? STAYED : PUT }];
    }),
  );
}

/**
 * Whether what lies on the other layers came along with what a side took out, as when pauses are cut. Who trims or deletes
 * a clip leaves all else at its second.
 */
function cameAlong(side, was, cut) {
  const [old, came, now] = [was, cut, side].map(thingsIn);
  const shift = shiftOf(cut, side);
  const isIn = (all, id, one, by) => all.has(id) && isAt(one, all.get(id), by);
  const telling = [...now].filter(([id]) => old.has(id) && !isIn(came, id, old.get(id)));
  const count = (all, by) => telling.filter(([id, one]) => isIn(all, id, one, by)).length;
  const stayed = count(old);
  return !stayed || count(came, shift) > stayed; // music may be trimmed with a clip
}

/**
 * What one side put somewhere goes along with the main clip there, and what neither did stays over its words; what is
 * where it was in both versions stays there. `old` has all things as they were, `placed` what each side did to them.
 */
function joinPlaces(old, was, sides, film, placed) {
  const base = thingsIn(was);
  const now = sides.map(thingsIn);
  const shifts = sides.map((side) => shiftOf(side, film));
  // A clip that a side took out is back where the other one changed it: what lay over the film was not moved by that.
  const isBack = sides.map((side) => {
    const out = takenOut(was, side);
    return film.clips.some((clip) => out.has(clip.id));
  });
  for (const id of new Set(now.flatMap((all) => [...all.keys()]))) {
    const things = now.map((all) => all.get(id));
    const before = placed.map((all) => all.get(id));
    const isLeft = before.every((one) => one && old.has(id) && isAt(one, old.get(id)));
    if (isLeft || (before.every((one) => one && one.did !== CAME) && isAt(...before))) {
      for (const one of things) one?.put(before[0].at, before[0].rest);
      continue;
    }
    const to = base.get(id);
    const isStill = (one) => !one || (to && isAt(one, to));
    const isUntouched = (i) =>
      isBack[i] && to && before[i] && old.has(id) && isAt(before[i], old.get(id));
    const did = things.map((one, i) =>
      isStill(one) || isUntouched(i) ? NOTHING : (before[i]?.did ?? CAME),
    );
    const i = did[0] >= did[1] ? 0 : 1;
    const [one, other] = [things[i], things[1 - i]];
    if (did[1 - i] === PUT) continue; // both did
    if (did[i] !== NOTHING) {
      const goes = did[i] === PUT || !isBack[i];
      const by = goes ? Math.max(-one.at[0], shifts[i](one.from ?? one.at[0])) : 0;
      one.put(
        one.at.map((t) => roundMs(t + by)),
        one.rest,
      );
    } else if (to) one?.put(to.at, to.rest);
    if (to) other?.put(to.at, to.rest);
  }
}

/**
 * Takes what one side cut out of the main clips, with all else coming along, out of all three versions, so that what lies
 * on the other layers stands in the same film: `gone` has the ids of pieces by sequence, and whole clips go unless the
 * other side changed them, as `isChanged` says. `joinFilm(id, versions)` answers the joined main clips of a sequence.
 */
export function takeOutAlike(sides, gone, isChanged, joinFilm) {
  for (const { id } of sequencesOf(sides[0])) {
    if (!gone.get(id).length) continue;
    const open = (side) => openNest(side, id === 'main' ? [] : [id]);
    const [was, ...now] = sides.map(open);
    for (const timeline of [was, ...now]) completeLayers(timeline);
    const taken = now.map((side) => takenOut(was, side));
    const cuts = now.map((side, i) => {
      if (!taken[i].size) return was;
      const cut = open(structuredClone(sides[0]));
      takeOut(cut, taken[i]);
      return cameAlong(side, was, cut) ? cut : was;
    });
    const along = taken.filter((one, i) => cuts[i] !== was);
    const ids = new Set(
      [...gone.get(id), ...wholesOut(was, now, isChanged).map((clip) => clip.id)].filter((one) =>
        along.some((side) => side.has(one)),
      ),
    );
    if (ids.size) {
      const old = thingsIn(was);
      const placed = now.map((side, i) => placedBy(side, was, cuts[i]));
      for (const timeline of [was, ...now]) takeOut(timeline, ids);
      joinPlaces(old, was, now, joinFilm(id, [was, ...now]), placed);
    }
    for (const timeline of [was, ...now]) takeOut(timeline, new Set(gone.get(id)), false);
  }
}
