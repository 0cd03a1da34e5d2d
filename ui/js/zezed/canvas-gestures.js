// What a press on the picture becomes: a click, a move of what is picked, or a box that picks.
import { startDrag } from '../drag.js';
import {
  WORDS,
  canRetype,
  containsPoint,
  marqueeHits,
  nextSelection,
  rectFrom,
  toPicture,
  unionRect,
} from './zezed-pick.js';

const START = 3; // px that make a press a drag

/**
 * `o` as for the layer (zezed-canvas.js). `env`: its `boxes`, its `sight`, the `frames` of the picks and their
 * `moves`. Answers {kind, follow(event)}; `kind` is "move" or "box" while a press is followed, else empty.
 */
export function createGestures(o, { boxes, sight, frames, moves }) {
  const { comp, over, frameMap } = o;
  let kind = '';
  let told = false; // the hint about typing
  let presses = 0;

  function clickEmpty(there, adds) {
    const back = sight.behind(there);
    if (back) comp.setSelection(nextSelection(comp.sels, [back.id], adds ? 'toggle' : 'set'));
    else if (!adds) comp.setSelection([]);
  }

  /** A drag of all that is picked. `adds`: the press also picks; `was`: it was picked before. */
  async function moveGesture(there, { adds, was }) {
    const { found, top, descs, cands } = there;
    kind = 'move';
    over.dataset.hover = 'move'; // its pointer stays
    frames.show(descs);
    const drag = await moves.begin(frames.items(), descs, cands);
    return {
      move(at) {
        const { guides, ...by } = drag.move(at);
        frames.draw(by);
        boxes.guides(guides, frameMap(), comp.canvas);
      },
      drop: drag.drop,
      cancel() {
        drag.cancel();
        frames.draw();
      },
      click() {
        drag.cancel();
        if (!found) return clickEmpty(there, adds);
        // On what is picked already, a click reaches the thing that lies on top of it.
        if (!adds) comp.setSelection([(top ?? found).id]);
        else if (was) comp.toggle(found.id);
        if (!told && canRetype(comp.selected ?? { editable: [] })) {
          told = true;
          boxes.hint(WORDS.textHint);
        }
      },
    };
  }

  /** A box that picks what it meets. */
  function boxGesture(there, { adds }) {
    const { cands, point: from } = there;
    kind = 'box';
    const before = comp.sels;
    let hits = [];
    return {
      move(at) {
        const map = frameMap();
        const rect = rectFrom(from, toPicture(map, at.x, at.y));
        hits = marqueeHits(cands, rect);
        boxes.marquee(rect, map);
        boxes.taken(
          cands.filter(({ id }) => hits.includes(id)),
          map,
        );
      },
      drop: () => comp.setSelection(nextSelection(before, hits, adds ? 'add' : 'set')),
      cancel() {},
      click: () => clickEmpty(there, adds),
    };
  }

  async function begin(event, adds) {
    const there = await sight.look(event);
    if (!there) return null;
    const { found, descs, point: at } = there;
    if (found) {
      const was = comp.isSelected(found.id);
      if (!was) comp.setSelection(nextSelection(comp.sels, [found.id], adds ? 'add' : 'set'));
      return moveGesture(there, { adds, was });
    }
    const around = unionRect(descs.filter(({ id }) => comp.isSelected(id)));
    if (around && !adds && containsPoint(around, at.x, at.y)) {
      return moveGesture(there, { adds: false, was: true });
    }
    return boxGesture(there, { adds });
  }

  function follow(event) {
    const mine = (presses += 1);
    const adds = event.shiftKey || event.metaKey || event.ctrlKey;
    let live = null;
    let at = null;
    let open = true;
    const ready = begin(event, adds).then((made) => {
      if (!open) return made;
      live = made;
      if (at) live?.move(at);
      return made;
    });
    const tidy = () => {
      if (mine !== presses) return; // the next press is followed already
      kind = '';
      boxes.marquee(null);
      boxes.guides([]);
      frames.schedule();
    };
    startDrag(
      event,
      {
        start() {
          o.pause();
          boxes.hint('');
        },
        move(now) {
          at = now;
          live?.move(now);
        },
        // A release that comes before the page has answered is a click.
        drop: () => (live ? live.drop() : ready.then((made) => made?.click())),
        cancel: () => ready.then((made) => made?.cancel()),
        click: () => ready.then((made) => made?.click()),
        finish() {
          open = false;
          if (live) tidy();
          else ready.then(tidy);
        },
      },
      { threshold: START },
    );
  }

  return {
    get kind() {
      return kind;
    },
    follow,
  };
}
