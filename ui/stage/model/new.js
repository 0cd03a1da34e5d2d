import { captionDefaults } from './captions-settings.js';
import { uid } from './ids.js';
import { PROJECT_VERSION } from './limits.js';
import { defaultTracks } from './tracks.js';

/** The current time as a project stores it. */
export const stamp = () => new Date().toISOString().replace(/\.\d+Z$/, 'Z');

export function newProject(name = 'Untitled') {
  const now = stamp();
  return {
    version: PROJECT_VERSION,
    id: uid('p-'),
    name,
    created: now,
    modified: now,
    canvas: { width: 1080, height: 1920, fps: 30 },
    media: [],
    clips: [],
    captions: captionDefaults(),
    titles: [],
    overlays: [],
    audio: [],
    tracks: defaultTracks(),
    look: { fit: 'fit' },
  };
}
