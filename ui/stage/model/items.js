// The kinds of items on a timeline and the lists that they live in.

/** `kind` is the kind of layer, `prefix` the first letter of a new id. */
export const ITEM = {
  clip: { list: 'clips', kind: 'video', prefix: 'c', visual: true },
  overlay: { list: 'overlays', kind: 'video', prefix: 'o', visual: true },
  title: { list: 'titles', kind: 'text', prefix: 't', visual: true },
  shape: { list: 'shapes', kind: 'video', prefix: 's', visual: true },
  sound: { list: 'audio', kind: 'audio', prefix: 'a', visual: false },
  adjust: { list: 'adjust', kind: 'video', prefix: 'j', visual: false },
  comp: { list: 'comps', kind: 'video', prefix: 'm', visual: true },
};
export const ITEM_TYPES = Object.keys(ITEM);

/** Every kind but the main clips, which have no start of their own. */
export const LAYER_TYPES = ITEM_TYPES.filter((type) => type !== 'clip');

/** What a new item starts with where a person can move, size and turn it. */
export const VISUAL_DEFAULTS = { x: 0, y: 0, scale: 1, rotation: 0, opacity: 1 };

/** What every new main clip starts with. */
export const CLIP_DEFAULTS = {
  speed: 1,
  volume: 1,
  scale: 1,
  x: 0,
  y: 0,
  rotation: 0,
  opacity: 1,
  transition: null,
  effect: null,
};

/** The items of one kind; a project may lack the list. */
export const itemsOf = (project, type) => {
  const list = project[ITEM[type].list];
  return Array.isArray(list) ? list : [];
};

/** Every item of a sequence with its kind, in the order in which ids are looked up. */
export function* eachItem(project, types = ITEM_TYPES) {
  for (const type of types) for (const item of itemsOf(project, type)) yield { type, item };
}

/** Where the item with that id is: `{type, item, list}`, or null. */
export function findItem(project, id) {
  for (const type of ITEM_TYPES) {
    const list = itemsOf(project, type);
    const item = list.find((entry) => entry.id === id);
    if (item) return { type, item, list };
  }
  return null;
}

/** The same for every id at once; for whoever looks up more than a few. */
export function itemIndex(project) {
  const index = new Map();
  for (const type of ITEM_TYPES) {
    const list = itemsOf(project, type);
    for (const item of list) if (!index.has(item.id)) index.set(item.id, { type, item, list });
  }
  return index;
}

/** Takes items other than main clips off the timeline: those for which `test` holds. */
export function dropItems(project, test) {
  for (const type of LAYER_TYPES)
    if (itemsOf(project, type).some(test))
      project[ITEM[type].list] = itemsOf(project, type).filter((item) => !test(item));
}

const mediaOf = (project) => (Array.isArray(project.media) ? project.media : []);

export const findMedia = (project, id) => mediaOf(project).find((m) => m?.id === id) ?? null;

/** A project's files by id. */
export const mediaIndex = (project) => new Map(mediaOf(project).map((m) => [m?.id, m]));

/** The record of a sequence inside the project, or null; never an inherited member. */
export const findNest = (project, id) =>
  project.nests && Object.hasOwn(project.nests, id) ? project.nests[id] : null;
