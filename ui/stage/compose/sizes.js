// How large the files of a page are drawn.

/**
 * How often a picture can be halved while it stays as large as it is drawn; `scale` is page pixels
 * per pixel of the file.
 */
export const sizeClass = (scale) =>
  scale > 0 ? Math.max(0, Math.floor(Math.log2(1 / scale) + 1e-9)) : 0;

/**
 * The renderer reads a file once, at one size, for all that show it. Uses that are much smaller than
 * the largest get a name of their own: a list of names for `uses`, a list of {name, scale}.
 */
export function sizeClassNames(uses) {
  const best = new Map();
  for (const { name, scale } of uses)
    best.set(name, Math.min(best.get(name) ?? Infinity, sizeClass(scale)));
  return uses.map(({ name, scale }) => {
    const size = sizeClass(scale);
    if (size === best.get(name)) return name;
    const dot = name.lastIndexOf('.');
    const end = dot > name.lastIndexOf('/') ? dot : name.length;
    return `${name.slice(0, end)}~h${size}${name.slice(end)}`;
  });
}

/** The long side, in pixels of the page, at which each media is drawn at most: {id: pixels}. */
export function sizeNeeds(project, uses) {
  const needs = {};
  for (const { media: id, scale } of uses) {
    const media = project.media.find((one) => one.id === id);
    const long = Math.max(Number(media?.width) || 0, Number(media?.height) || 0);
    if (!(long > 0)) continue;
    const need = scale > 0 ? Math.min(long, Math.ceil(scale * long)) : long;
    needs[id] = Math.max(needs[id] ?? 0, need);
  }
  return needs;
}

/** The long side of the editor's preview copies. */
export const PREVIEW = 960;

/**
 * Whether preview copies will do for still pictures of that width: a test for media ids. A frame of a
 * large original takes many seconds to read; for a small picture, half its sharpness is enough.
 */
export const previewWillDo = (project, sizes, width) => {
  const enough = width <= PREVIEW ? 2 * PREVIEW : PREVIEW;
  return (id) => (sizes[id] * width) / project.canvas.width <= enough;
};
