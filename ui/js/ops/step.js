import { editTracks } from '../tracks.js';
import { toast } from '../ui.js';

/** One step; a refusal of the model is shown as a toast and answers false. */
export const step = (S, label, fn, opts) => editTracks(S, label, fn, opts, toast);

export const ms = (t) => Math.round(t * 1000) / 1000;
export const plural = (n, one, many = `${one}s`) => `${n} ${n === 1 ? one : many}`;
