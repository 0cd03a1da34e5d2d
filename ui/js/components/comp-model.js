// The rules and words of components in the hand. No page is touched here.
export * from './words.js';
export * from './card-rules.js';
export * from './copy-rules.js';
export * from './typing-rules.js';
export * from './results.js';
