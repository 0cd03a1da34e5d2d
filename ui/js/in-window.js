/** Whether the page is in the app's own window, not in a browser. */
export const inWindow = / Ovrel\//.test(navigator.userAgent);
