// What the page shares with the renderer: the project model, and scripts that are loaded once and when
// they are needed.
import { gsapUrl } from './api.js';

export * as M from '../stage/model.js';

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
