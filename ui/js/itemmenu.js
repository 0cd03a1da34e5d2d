// The menus that open at a point of the timeline.
export { showMenu } from './ui/point-menu.js';
export { createItemMenu } from './timeline/item-menu.js';
