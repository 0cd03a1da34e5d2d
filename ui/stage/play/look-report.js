// What the preview has drawn of looks and overlays, for checks in the real window. Reads only.

const isVisible = (el, root) => {
  if (el.checkVisibility)
    return el.checkVisibility({ visibilityProperty: true, checkVisibilityCSS: true });
  const { getComputedStyle } = el.ownerDocument.defaultView;
  for (let up = el; up && up !== root; up = up.parentElement) {
    const { display, visibility } = getComputedStyle(up);
    if (display === 'none' || visibility === 'hidden') return false;
  }
  return true;
};

/** The look in an attribute; an overlay alone has none. */
const lookOf = (text) => {
  try {
    return JSON.parse(text).look ?? { id: 'none' };
  } catch {
    return null;
  }
};

/** What lies over a box stands right behind it. */
const layersOf = (box) => box.parentElement.querySelector(':scope > .ovrf-a');

const numbersOf = (look) =>
  Object.fromEntries(
    Object.entries(look ?? {}).filter(([name, v]) => typeof v === 'number' && name !== 'seed'),
  );

/** One entry per look, adjustment layer and painted overlay under `root`; `lastDraw(el)` is a note. */
export function lookDebug(root, lastDraw = () => '') {
  const all = (selector) => [...root.querySelectorAll(selector)];
  const stateOf = (canvas) =>
    canvas
      ? { canvasDisplay: canvas.style.display || 'block', canvasVisible: isVisible(canvas, root) }
      : { canvasDisplay: 'no GL canvas', canvasVisible: false };
  const videoOpacity = (box) => {
    const video = box?.querySelector('video, img');
    return video ? root.ownerDocument.defaultView.getComputedStyle(video).opacity : '';
  };

  const looks = all('[data-ovrl]').map((box) => {
    const look = lookOf(box.getAttribute('data-ovrl'));
    const overlay = layersOf(box)?.querySelector('canvas.ovrv-c');
    return {
      id: box.getAttribute('data-ovrlid') ?? '',
      look: look?.id ?? 'unreadable',
      overlay: overlay?.dataset.drawn || '(not drawn yet)',
      ...stateOf(box.querySelector('canvas.ovrf-gl')),
      videoOpacity: videoOpacity(box),
      lastDraw: lastDraw(box) || 'not drawn yet',
      values: numbersOf(look),
    };
  });
  const adjusted = all('.ovr-adjw[data-ovra]').flatMap((wrapper) => {
    const text = wrapper.getAttribute('data-ovra').split('|')[3];
    if (!text) return [];
    const boxes = [...wrapper.querySelectorAll('[data-ovrf]')];
    const states = boxes.map((box) =>
      box.querySelector('canvas.ovrf-gl') ? lastDraw(box) || 'not drawn yet' : 'no GL canvas below',
    );
    return [
      {
        id: `adjustment layers on ${wrapper.getAttribute('data-ovr-adj') ?? wrapper.getAttribute('data-ovr-nadj')}`,
        look: lookOf(text)?.id ?? 'unreadable',
        lastDraw: states.join(', ') || 'nothing below it',
      },
    ];
  });
  const painted = all('canvas.ovrv-c, canvas.ovr-burn').map((canvas) => {
    const burn = canvas.classList.contains('ovr-burn');
    const layers = canvas.parentElement;
    const adjust = layers.getAttribute('data-j');
    const box = adjust ? null : layers.parentElement.querySelector(':scope > [data-ovrlid]');
    return {
      id: burn ? 'film-burn' : (box?.getAttribute('data-ovrlid') ?? `adjust ${adjust}`),
      overlay: canvas.dataset.drawn ?? '',
      display: canvas.style.display || 'block',
      visible: isVisible(canvas, root),
      videoOpacity: videoOpacity(box),
      lastDraw: canvas.dataset.drawn ? 'ok' : 'not drawn yet (outside its time?)',
      opacity: canvas.style.opacity || '1',
    };
  });
  return [...looks, ...adjusted, ...painted];
}
