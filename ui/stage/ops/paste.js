// The operation that copies the effects of one item onto others.
import { fail } from './args.js';

export const pasteOp = () => fail('Copying effects is not available yet in this version of Ovrel.');

/** The keys of the parts that can be copied from an item. */
export const effectKeysOf = () => [];
