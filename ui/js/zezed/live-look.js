// What a change of an item's look does to the page that is shown, until the new one is loaded.

const px = (v) => `${v}px`;
const CSS = {
  fontSize: ['font-size', px],
  color: ['color', String],
  weight: ['font-weight', String],
  italic: ['font-style', (on) => (on ? 'italic' : 'normal')],
  uppercase: ['text-transform', (on) => (on ? 'uppercase' : 'none')],
  fontFamily: ['font-family', (name) => `'${name.replaceAll("'", '')}', sans-serif`],
  scale: ['scale', String],
};

/** The styles [{id, css}] for the page (frame-client.js) that stand for edits; null takes one away. */
export function liveLook(edits) {
  return edits
    .map(({ target, set }) => {
      const known = Object.entries(set).filter(([key]) => Object.hasOwn(CSS, key));
      const css = known.map(([key, v]) => [CSS[key][0], v === null ? '' : CSS[key][1](v)]);
      return { id: target, css: Object.fromEntries(css) };
    })
    .filter(({ css }) => Object.keys(css).length);
}
