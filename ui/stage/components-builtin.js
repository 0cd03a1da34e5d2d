// The ready-made components. Not for what draws a film: a project holds its own copies.
export {
  BUILTIN_GROUPS,
  BUILTINS,
  builtinCards,
  builtinDef,
  builtinInput,
  builtinKeys,
  isBuiltinKey,
  newerCopy,
} from './components/ready-made.js';
export { ISO_BUILTINS, ISO_GROUP } from './components/ready/solids.js';
