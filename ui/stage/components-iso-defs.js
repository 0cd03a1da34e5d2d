// The definitions of the ready-made components with solids.
export { ISO_BUILTINS, ISO_GROUP } from './components/ready/solids.js';
