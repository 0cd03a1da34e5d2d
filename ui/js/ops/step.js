import { editTracks, refused } from '../tracks.js';
import { toast } from '../ui.js';

/** One step; a refusal of the model is shown as a toast and answers false. */
export const step = (S, label, fn, opts) => editTracks(S, label, fn, opts, toast);

/** The same for a change that waits until `ready` has come, as the session's `editLater` does. */
export const stepLater = (S, ready, label, fn, opts) =>
  S.editLater(ready, label, fn, opts).catch((error) => refused(error, toast));
