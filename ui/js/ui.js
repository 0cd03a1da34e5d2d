// Everything that lies over a screen: toasts, dialogs, popovers and menus.
export { toast } from './ui/toast.js';
export { openDialog, confirmDialog, promptDialog } from './ui/dialog.js';
export { openPopover, closePopover } from './ui/popover.js';
export { openMenu, menuRow, menuKeys } from './ui/menu.js';
export { pushOverlay, hasOverlay, hasDialog, closeTopOverlay, overlayOpen } from './ui/overlays.js';
