// Remove background and its pop-out copies as the page sees them. Everything here works without a page.
export * from './cutout/groups.js';
export * from './cutout/pop-out.js';
export * from './cutout/words.js';
export * from './cutout/work.js';
