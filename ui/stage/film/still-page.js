// What runs in a page that shows still pictures of a film. These functions are sent there as text, so
// they use nothing from outside of them.

/**
 * Shows the film `at` a second, its last picture at its end; answers the videos that are seen then, as {id,
 * file, at (its own second), speed}.
 */
export function showMoment(at) {
  // What draws with a picture would do it again with that of another moment.
  for (const old of document.querySelectorAll('.__render_frame__')) old.remove();
  const t = Math.min(at, Number(document.getElementById('root').dataset.duration) - 0.001);
  window.over.show(t);
  return [...document.querySelectorAll('video[data-file]')]
    .map((el) => {
      const { start, duration, mediaStart, file } = el.dataset;
      const speed = Number(el.dataset.playbackRate ?? 1);
      const passed = t - Number(start);
      const isOn = passed >= -1e-5 && passed < Number(duration) - 1e-5;
      const second = Number(mediaStart) + Math.max(0, passed) * speed;
      return isOn && el.checkVisibility() && { id: el.id, file, at: second, speed };
    })
    .filter(Boolean);
}

/** Puts pictures {id, url} in the place of the videos that are seen. */
export async function putPictures(frames) {
  for (const video of document.querySelectorAll('video')) video.style.visibility = 'hidden';
  const pictures = frames.map(({ id, url }) => {
    const video = document.getElementById(id);
    const img = document.createElement('img');
    img.className = '__render_frame__'; // that of the renderer's, which the stage knows
    img.style.cssText = video.style.cssText;
    img.src = url;
    video.after(img);
    return img;
  });
  await Promise.all(pictures.map((img) => img.decode()));
  for (const img of pictures) img.style.visibility = 'visible'; // all at once: the stage draws once
  await new Promise((done) => setTimeout(done)); // what draws with them has heard of them
}
