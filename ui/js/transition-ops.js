// What a person does with the transitions of the main video layer.
import { refuse } from '../stage/model/refuse.js';
import { changeTransition } from '../stage/transition-sound.js';
import { step } from './ops/step.js';
import { M } from './stage-api.js';
import { mainLock } from './tracks.js';

const LOCKED = 'This layer is locked. Unlock it to change the transition.';

/** Takes the transition into a clip away, with the sound that came with it. */
export const removeCut = (S, id) =>
  step(
    S,
    'Remove transition',
    (project) => {
      if (mainLock(project)) refuse(LOCKED);
      const clip = project.clips.find((one) => one.id === id);
      if (clip) changeTransition(M, project, clip, () => (clip.transition = null), '');
    },
    { src: 'insp' },
  );
