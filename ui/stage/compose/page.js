// The text of a page that the renderer draws.
import { attr, num } from '../draw/markup.js';
import { cutTime } from '../draw/times.js';
import { masterFxChain } from '../keyframes.js';

// The renderer reads every script through for advice, which takes seconds, but no minified one.
const UNREAD = '?.min.js';

/** A value as a script of the page may hold it: nothing in it can end the script. */
const inScript = (value) =>
  JSON.stringify(value).replace(
    /[<>\u2028\u2029]/g,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, '0')}`,
  );

/**
 * `size` is {width, height, scale}: the page's own pixels, and how much smaller than the canvas it
 * is. `handed` is for a page whose elements people change.
 */
export function pageHtml({ project, canvas, duration, size, markup, css, handed }) {
  const [width, height] = [num(size.width), num(size.height)];
  const { fps } = canvas;
  const small = size.scale === 1 ? '' : ` transform: scale(${size.scale}); transform-origin: 0 0;`;
  const title = String(project.name || 'Video').replace(/[<>&"]/g, '');
  const only = handed ? `, ${inScript({ handed })}` : '';
  const length = num(cutTime(duration, fps, true), 6);
  return `<!DOCTYPE html>
<html lang="en">
<head>
<meta charset="UTF-8">
<meta name="viewport" content="width=${width}, height=${height}">
<title>${title}</title>
<script src="lib/gsap.min.js"></script>
<script src="lib/ovr-stage.js${UNREAD}"></script>
<style>
html, body { margin: 0; padding: 0; width: ${width}px; height: ${height}px; overflow: hidden; background: #000; }
#root { width: ${num(canvas.width)}px; height: ${num(canvas.height)}px;${small} }
${css}
</style>
</head>
<body>
<div id="root" class="ovr-canvas" data-composition-id="main" data-start="0" data-duration="${length}" data-width="${width}" data-height="${height}" data-fps="${num(fps)}" data-fx-chain="${attr(masterFxChain())}">${markup}</div>
<script>
window.__timelines = {}; // checks of the page look for it here
window.OVRStage.mountRender(${inScript(project)}${only});
</script>
</body>
</html>
`;
}

/** What the renderer reads beside the page. */
export const rendererSettings = () => {
  const paths = {
    blocks: 'compositions',
    components: 'compositions/components',
    assets: 'assets',
  };
  return `${JSON.stringify({ paths, media: { autoProxy: true } }, null, 2)}\n`;
};
