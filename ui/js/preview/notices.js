// Notices and job cards stand over the lower edge of the player's picture, where no tab is under them.

const MARGIN = 12; // px

/** Keeps them over `area`; answers the function that gives them their usual place back. */
export function holdNotices(area) {
  const { style } = document.documentElement;
  const place = () => {
    const box = area.getBoundingClientRect();
    style.setProperty('--stack-x', `${box.left + box.width / 2}px`);
    style.setProperty('--stack-bottom', `${innerHeight - box.bottom + MARGIN}px`);
    style.setProperty('--stack-width', `${box.width - 2 * MARGIN}px`);
  };
  const observer = new ResizeObserver(place);
  observer.observe(area);
  window.addEventListener('resize', place);
  return () => {
    observer.disconnect();
    window.removeEventListener('resize', place);
    for (const name of ['x', 'bottom', 'width']) style.removeProperty(`--stack-${name}`);
  };
}
