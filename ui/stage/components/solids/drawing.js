// The scenes of solids by their live kinds.
import { isocompare } from './compare.js';
import { isobars, isoblock, isoflow, isostack } from './pieces.js';
import { isocallout, isotitle } from './pointers.js';

export const SCENES = { isoblock, isostack, isocompare, isobars, isoflow, isocallout, isotitle };
