// The scripts that the page shares with the renderer, each loaded once and when it is needed.
import { gsapUrl } from './api.js';

/** The project model (`stage/model.js`), there once `loadModel()` has resolved. */
export let M = null;

const loads = new Map();

/** Runs `load` once; a failure is forgotten, so that the next call tries again. */
function once(name, load) {
  if (!loads.has(name)) {
    const loading = load();
    loading.catch(() => loads.delete(name));
    loads.set(name, loading);
  }
  return loads.get(name);
}

export const loadModel = () => once('model', async () => (M = await import('../stage/model.js')));
export const loadStage = () => once('stage', () => import('../stage/stage.js'));
export const loadFilters = () => once('filters', () => import('../stage/filters.js'));

/** The preview's sound engine, or null: the preview then plays the sound of its media elements. */
export const loadAudioEngine = () =>
  once('audio', () =>
    import('../stage/audio-engine.js').catch((error) => {
      console.error(error);
      return null;
    }),
  );

/** The animation library object. */
export const ensureGsap = () =>
  once('gsap', async () => {
    if (window.gsap) return window.gsap;
    const script = document.createElement('script');
    script.src = gsapUrl();
    await new Promise((resolve, reject) => {
      script.onload = resolve;
      script.onerror = () => reject(new Error('gsap'));
      document.head.append(script);
    }).catch((error) => {
      script.remove();
      throw error;
    });
    return window.gsap;
  });
