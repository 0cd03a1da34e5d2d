// What is picked, and the picture at the playhead, after a film was cut elsewhere than there, or that was undone.
import { isSameTime } from '../../stage/model/frames.js';
import { piecesOf, spanOf } from '../../stage/model/merge-places.js';
import { clipGap, frameTime, speedOf } from '../../stage/model/time.js';
import { listFor } from '../adv/items.js';
import { M } from '../stage-api.js';

const CUT = ['clip', 'overlay', 'audio']; // what a cut leaves in pieces with ids of their own

const spansOf = (project, type) => listFor(project, type).map((item) => spanOf({ ...item }));

/** Answers what an item of the `old` ones is among those of `now`, by its id: itself, its pieces, or what it is a piece of. */
function meet(old, now) {
  const found = new Map(old.map(({ item }) => [item.id, new Map()]));
  const pieces = (all, others) => {
    const wholes = all.filter(({ item }) => item.media || item.nest); // the effects of the library have no file
    const ids = new Set(wholes.map(({ item }) => item.id));
    const items = others.map(({ item }) => item);
    return [...piecesOf(wholes, items, ({ id }) => !ids.has(id))];
  };
  for (const [whole, parts] of pieces(old, now))
    for (const part of parts) found.get(whole.item.id).set(part.item.id, part);
  for (const [whole, parts] of pieces(now, old))
    for (const part of parts) found.get(part.item.id).set(whole.item.id, whole);
  return (id) => [...(found.get(id)?.values() ?? [])].sort((a, b) => a.in - b.in);
}

/** Notes a film before it changes; the answer finds in the changed one what was there. */
export function noteFilm(project) {
  const old = Object.fromEntries(CUT.map((type) => [type, spansOf(project, type)]));
  const { mainEnd, clips } = M.layout(project);
  const laid = clips.map(({ start, end }, i) => ({ start, end, span: old.clip[i] }));
  const meetIn = (now, type) => meet(old[type], spansOf(now, type));

  return {
    /** What picked things {type, id} are now. */
    picked(now, things) {
      const finds = {};
      return things.flatMap((thing) => {
        const { type, id } = thing;
        const found = old[type] ? (finds[type] ??= meetIn(now, type))(id) : [];
        if (!found.length || (found.length === 1 && found[0].item.id === id)) return [thing];
        return found.map(({ item }) => ({ type, id: item.id }));
      });
    },

    /** From when on the picture at `t`, or the frame nearest to it, is shown now; one that was cut out is where the cut is. */
    time(now, t) {
      const film = M.layout(now);
      const starts = new Map(film.clips.map(({ clip, start }) => [clip.id, start]));
      const find = meetIn(now, 'clip');
      for (const { start, end, span } of laid) {
        if (end < t || isSameTime(end, t)) continue;
        const speed = speedOf(span.item);
        const second = span.in + (t - start) * speed;
        const one = find(span.item.id).find(({ out }) => out > second);
        if (!one) continue;
        // It may be in the empty time before the clip.
        const since = Math.max(-clipGap(one.item), (second - one.in) / speedOf(one.item));
        const from = starts.get(one.item.id);
        if (isSameTime(from + since, t)) return t;
        return from + Math.max(Math.min(since, 0), since - frameTime(now) / 2);
      }
      return Math.min(film.duration, film.mainEnd + Math.max(0, t - mainEnd));
    },
  };
}
