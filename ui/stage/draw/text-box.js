// Where a drawn text lies: the box that its mask and its handles are shares of.

/**
 * The box of the text in a title's element, in px from the element's left end and from its middle line:
 * {x, y, w, h}; null while it is not shown.
 */
export function textBox(title) {
  const text = title?.firstElementChild;
  if (!text?.offsetWidth) return null;
  const { offsetLeft, offsetWidth, offsetHeight: h } = text;
  const lines = [...text.querySelectorAll('.ovr-tlb')].filter((line) => line.offsetWidth);
  const whole = title.classList.contains('ovr-title--lower-third') || !lines.length;
  const left = whole ? 0 : Math.min(...lines.map((line) => line.offsetLeft));
  const right = whole
    ? offsetWidth
    : Math.max(...lines.map((line) => line.offsetLeft + line.offsetWidth));
  return { x: offsetLeft + left, y: -h / 2, w: right - left, h };
}
