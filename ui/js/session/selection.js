import { closure, findItem, listFor } from '../adv/items.js';
import { Emitter } from '../emitter.js';
import { M } from '../stage-api.js';
import { lockMessage, mainTrackOf, trackIdOf } from '../tracks.js';

const sameThing = (a, b) => a?.type === b?.type && a?.id === b?.id;

/** What is picked in a session: one thing in `sel`, or several items in `multi`. */
export class Selection extends Emitter {
  sel = null;
  multi = [];
  #captionTracks = { rev: -1, byId: new Map() };

  /** The picked items; a picked transition is no item and stands in `sel` only. */
  get selection() {
    if (this.multi.length) return [...this.multi];
    return this.sel && this.sel.type !== 'transition' ? [this.sel] : [];
  }

  get selected() {
    return this.sel ? this.itemOf(this.sel.type, this.sel.id) : null;
  }

  itemOf(type, id) {
    return findItem(this.project, type, id);
  }

  selectionItems() {
    return this.selection.map(({ type, id }) => ({ type, id, item: this.itemOf(type, id) }));
  }

  /** The layer of an item, a caption or a transition. */
  trackOf(type, id) {
    const p = this.project;
    if (type === 'clip' || type === 'transition') return mainTrackOf(p, 'video')?.id ?? 'V1';
    if (type !== 'caption') return trackIdOf(p, type, this.itemOf(type, id));
    const layers = (p.tracks ?? []).filter((track) => track.kind === 'captions');
    const home = (layers.find((track) => track.id === 'C') ?? layers[0])?.id ?? 'C';
    if (layers.length < 2) return home;
    if (this.#captionTracks.rev !== this.rev) {
      const byId = new Map(M.captionGroups(p).map((group) => [group.id, group.track]));
      this.#captionTracks = { rev: this.rev, byId };
    }
    return this.#captionTracks.byId.get(id) ?? home;
  }

  isLocked(type, id) {
    const layer = this.trackOf(type, id);
    return !!(this.project.tracks ?? []).find((track) => track.id === layer)?.locked;
  }

  isSelected(type, id) {
    const thing = { type, id };
    return this.multi.length
      ? this.multi.some((other) => sameThing(other, thing))
      : sameThing(this.sel, thing);
  }

  #set(list, sel = list.at(-1) ?? null) {
    this.multi = list.length > 1 ? list : [];
    this.sel = sel;
    this.emit('select', this.sel);
  }

  select(type, id) {
    if (!type || !id) return this.clearSelection();
    if (this.isLocked(type, id)) {
      this.tell(lockMessage(this.project, this.trackOf(type, id)));
      return;
    }
    const thing = { type, id };
    if (!this.multi.length && sameThing(this.sel, thing)) return;
    this.#set([], thing);
  }

  clearSelection() {
    if (this.sel || this.multi.length) this.#set([]);
  }

  selectMany(list) {
    const things = new Map();
    for (const { type, id } of list) {
      if (!this.isLocked(type, id)) things.set(`${type} ${id}`, { type, id });
    }
    const picked = [...things.values()];
    if (picked.length > 1) this.#set(picked);
    else if (picked.length) this.select(picked[0].type, picked[0].id);
    else this.clearSelection();
  }

  toggleInSelection(type, id) {
    const rest = this.selection.filter((other) => !sameThing(other, { type, id }));
    if (rest.length < this.selection.length) this.selectMany(rest);
    else if (this.isLocked(type, id)) this.select(type, id);
    else this.selectMany([...rest, { type, id }]);
  }

  /** Picks an item with everything that moves with it. */
  selectWithGroup(type, id) {
    const all = closure(this.project, type, id);
    if (all.length > 1) this.selectMany(all);
    else this.select(type, id);
  }

  /** Calls `fn` whenever the project or the selection changes. */
  subscribe(fn) {
    const ends = [this.on('change', fn), this.on('select', fn)];
    return () => ends.forEach((end) => end());
  }

  #present({ type, id }) {
    if (this.isLocked(type, id)) return false;
    if (type === 'caption') return true;
    if (type !== 'transition') return !!this.itemOf(type, id);
    // A transition is named by the clip it leads into; without a clip right before it there is no cut.
    const at = listFor(this.project, 'clip').findIndex((clip) => clip.id === id);
    return at > 0 && !(this.project.clips[at].gap > 0.0005);
  }

  /** Drops what is gone or locked from the selection. */
  fixSelection() {
    if (this.multi.length) {
      const left = this.multi.filter((thing) => this.#present(thing));
      if (left.length < this.multi.length) this.#set(left);
    } else if (this.sel && !this.#present(this.sel)) this.clearSelection();
  }
}
