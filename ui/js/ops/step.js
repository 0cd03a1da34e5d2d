import { editTracks } from '../tracks.js';
import { toast } from '../ui.js';

/** One step; a refusal of the model is shown as a toast and answers false. */
export const step = (S, label, fn, opts) => editTracks(S, label, fn, opts, toast);
