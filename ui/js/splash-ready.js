// A plain script, loaded before the module: the app may say earlier that the editor is ready.
window.__splashReady = () => {
  window.__splashReadyAt ??= performance.now();
};
