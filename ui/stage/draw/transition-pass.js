// The picture pass: draws a clip's picture again on a canvas right over its media, as the shader says,
// so that everything around it (colour, crop, mask, overlay) stays as it is.
//
// A cam: `a` and `b`, the poses at both ends of the blur ({x, y (1 = the frame), scale, rotate, bend}),
// `edge` ("mirror" or "wrap" with a dark `gap`), `tears` [[x0, y0, x1, y1, dx, dy]], `teeth`, `split`,
// `step`, `seed`, and `code` {amount, colour, cell, step, seed}.

import { clamp } from '../model/numbers.js';
import { rgbOf } from './colour-grade.js';
import {
  fontBytes,
  fragmentOf,
  MAX_TAPS,
  MAX_TEARS,
  noiseBytes,
  VERTEX,
} from './transition-shader.js';

const LONGEST = 4096; // px of the canvas's longer side
const PLACE = 0; // of the corners, in every program
const kits = new WeakMap(); // document -> its WebGL program, or null when it has none

function compile(gl, words) {
  const program = gl.createProgram();
  for (const [type, text] of [
    [gl.VERTEX_SHADER, VERTEX],
    [gl.FRAGMENT_SHADER, fragmentOf(words)],
  ]) {
    const shader = gl.createShader(type);
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS) && !gl.isContextLost())
      throw new Error(`transition pass: ${gl.getShaderInfoLog(shader)}`);
    gl.attachShader(program, shader);
  }
  gl.bindAttribLocation(program, PLACE, 'point');
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS) && !gl.isContextLost())
    throw new Error(`transition pass: ${gl.getProgramInfoLog(program)}`);
  gl.useProgram(program);
  const places = new Map();
  const count = gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS) ?? 0;
  for (let i = 0; i < count; i++) {
    const { name } = gl.getActiveUniform(program, i);
    places.set(name.replace('[0]', ''), gl.getUniformLocation(program, name));
  }
  const at = (name) => places.get(name) ?? null;
  gl.uniform1i(at('picture'), 0);
  gl.uniform1i(at('randoms'), 1);
  gl.uniform1i(at('font'), 2);
  return { program, at };
}

/** What the shader has to hold for a cam, when the file lies in its box as `fit` says. */
function wordsOf({ code, tears, teeth, split, edge, b }, { scale, shift }) {
  const isWhole = scale.every((v) => Math.abs(v - 1) < 1e-6) && shift.every((v) => !v);
  const words = {
    CODE: code,
    TORN: !code && tears?.length,
    TEETH: !code && teeth > 0,
    SPLIT: !code && split > 0,
    WRAPS: edge === 'wrap',
    PART: !isWhole,
    BLURRED: b,
  };
  return Object.keys(words).filter((word) => words[word]);
}

/** Takes the program that draws `cam`; answers where its uniforms are. */
function useFor({ gl, programs }, cam, fit) {
  const words = wordsOf(cam, fit);
  const key = words.join();
  if (!programs.has(key)) programs.set(key, compile(gl, words));
  const { program, at } = programs.get(key);
  gl.useProgram(program);
  return at;
}

function bytesTexture(gl, unit, width, height, bytes) {
  gl.activeTexture(gl.TEXTURE0 + unit);
  gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
  gl.pixelStorei(gl.UNPACK_ALIGNMENT, 1);
  gl.texImage2D(gl.TEXTURE_2D, 0, gl.R8, width, height, 0, gl.RED, gl.UNSIGNED_BYTE, bytes);
}

function makeKit(doc) {
  const canvas = doc.createElement('canvas');
  const gl = canvas.getContext('webgl2', {
    alpha: true,
    antialias: false,
    depth: false,
    stencil: false,
    premultipliedAlpha: true,
    preserveDrawingBuffer: true,
  });
  if (!gl) return null;
  gl.bindBuffer(gl.ARRAY_BUFFER, gl.createBuffer());
  gl.bufferData(gl.ARRAY_BUFFER, new Float32Array([-1, -1, 3, -1, -1, 3]), gl.STATIC_DRAW);
  gl.enableVertexAttribArray(PLACE);
  gl.vertexAttribPointer(PLACE, 2, gl.FLOAT, false, 0, 0);
  for (const [unit, filter] of [gl.LINEAR, gl.NEAREST, gl.NEAREST].entries()) {
    gl.activeTexture(gl.TEXTURE0 + unit);
    gl.bindTexture(gl.TEXTURE_2D, gl.createTexture());
    for (const [key, value] of [
      [gl.TEXTURE_MIN_FILTER, filter],
      [gl.TEXTURE_MAG_FILTER, filter],
      [gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE],
      [gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE],
    ])
      gl.texParameteri(gl.TEXTURE_2D, key, value);
  }
  bytesTexture(gl, 2, 160, 7, fontBytes());
  return { canvas, gl, programs: new Map(), seed: null };
}

function kitOf(doc) {
  let kit = kits.get(doc);
  if (kit === undefined || kit?.gl.isContextLost()) {
    kit = makeKit(doc);
    kits.set(doc, kit);
  }
  return kit;
}

/** Whether transitions of this document can use the pass. */
export const hasPassKit = (doc) => kitOf(doc) !== null;

const FRAME_CLASS = '__render_frame__'; // a picture that the renderer puts in a video's place

const isShown = (el) => {
  const style = el.ownerDocument.defaultView.getComputedStyle(el);
  return style.visibility !== 'hidden' && style.display !== 'none';
};

/** The clip's picture as it stands now: {el, width, height, drawn}; null while there is none. */
function sourceOf(host, out) {
  const all = [...host.querySelectorAll('img, video, canvas, [data-standin]')];
  const own = all.filter((el) => el !== out);
  const sized = (el, width, height, drawn = false) =>
    width > 0 && height > 0 ? { el, width, height, drawn } : null;
  const still = own.find(
    (el) => el.classList.contains(FRAME_CLASS) && el.complete && el.naturalWidth && isShown(el),
  );
  if (still) return sized(still, still.naturalWidth, still.naturalHeight);
  const coloured = own.find(
    (el) => el.classList.contains('ovrf-gl') && el.width > 1 && isShown(el),
  );
  if (coloured) return sized(coloured, coloured.width, coloured.height, true);
  for (const el of own) {
    const { tagName } = el;
    let found = null;
    if (tagName === 'IMG' && !el.classList.contains(FRAME_CLASS) && el.complete)
      found = sized(el, el.naturalWidth, el.naturalHeight);
    else if (tagName === 'VIDEO' && el.readyState >= 2)
      found = sized(el, el.videoWidth, el.videoHeight);
    else if (tagName === 'CANVAS' && el.hasAttribute('data-standin'))
      found = sized(el, el.width, el.height, true);
    if (found) return found;
  }
  return null;
}

/** How the file lies in the host: object-fit cover inside the media's own box. */
function fitOf(source, host) {
  const box = [host.clientWidth, host.clientHeight];
  if (source.drawn) return { scale: [1, 1], shift: [0, 0] };
  const { el } = source;
  const media = [el.offsetWidth || box[0], el.offsetHeight || box[1]];
  const at = [el.offsetLeft, el.offsetTop];
  const natural = [source.width, source.height];
  const k = Math.max(media[0] / natural[0], media[1] / natural[1]);
  const drawn = natural.map((v) => v * k);
  return {
    scale: drawn.map((v, i) => box[i] / v),
    shift: drawn.map((v, i) => ((v - media[i]) / 2 - at[i]) / v),
  };
}

/** Where the host lies in the frame: a matrix [a, b, c, d] and its corner from the frame's middle. */
function placeOf(host, stop, W, H) {
  const view = host.ownerDocument.defaultView;
  let place = new view.DOMMatrix();
  for (
    let el = host;
    el && el !== stop && !el.classList.contains('ovr-fx');
    el = el.parentElement
  ) {
    const style = view.getComputedStyle(el);
    const [ox, oy] = style.transformOrigin.split(' ').map(parseFloat);
    const own = new view.DOMMatrix(style.transform === 'none' ? '' : style.transform);
    const around = new view.DOMMatrix()
      .translate(el.offsetLeft + ox, el.offsetTop + oy)
      .multiply(own)
      .translate(-ox, -oy);
    place = around.multiply(place);
  }
  const { a, b, c, d, e, f } = place;
  const det = a * d - b * c || 1;
  return {
    to: [a, b, c, d],
    back: [d / det, -b / det, -c / det, a / det],
    base: [e - W / 2, f - H / 2],
  };
}

const poseOf = ({ x = 0, y = 0, scale = 1, rotate = 0, bend = 0 } = {}) => {
  return { x, y, scale, turn: (rotate * Math.PI) / 180, bend };
};

/** The farthest that a point of the frame moves between two poses, in frame px. */
export function camReach(a, b, W, H) {
  const far = Math.max(W, H) / 2;
  const moved = (pose, x, y) => {
    const { scale, turn, bend, ...at } = poseOf(pose);
    const k = scale * (1 + 0.62 * bend * (Math.hypot(x, y) / far) ** 2);
    const [c, s] = [Math.cos(turn) * k, Math.sin(turn) * k];
    return [at.x * W + c * x - s * y, at.y * H + s * x + c * y];
  };
  const points = [-1, 1].flatMap((x) => [-1, 1].map((y) => [(x * W) / 2, (y * H) / 2]));
  points.push([0, 0], [W / 2, 0], [0, H / 2]);
  const distances = points.map(([x, y]) => {
    const [from, to] = [moved(a, x, y), moved(b, x, y)];
    return Math.hypot(to[0] - from[0], to[1] - from[1]);
  });
  return Math.max(...distances);
}

/** How many samples a move takes when a frame px is q canvas px. */
export function camTaps(reach, q) {
  return reach * q < 1 ? 1 : clamp(Math.ceil((reach * q) / 3), 6, MAX_TAPS);
}

/** The share of its full size at which `root` is drawn: 1, unless it is a player's and plays. */
export const detailOf = (root) => root?.ovrDetail ?? 1;

/** How large a px of `root` is seen, in px of the screen. */
export const seenScale = (root) =>
  (root.getBoundingClientRect().width * (root.ownerDocument.defaultView.devicePixelRatio || 1)) /
  (root.offsetWidth || 1);

/** Canvas px per frame px. */
function resolution(out, host, stop) {
  const root = host.closest('.ovr-canvas') ?? stop;
  const shown = seenScale(root);
  const wanted = out.hasAttribute('data-fixed')
    ? Math.max(1, shown)
    : clamp(Math.ceil(4 * shown) / 4, 0.25, 2) * detailOf(root);
  return Math.min(LONGEST / Math.max(host.clientWidth, host.clientHeight), wanted);
}

const show = (out, on) => (out.style.display = on ? 'block' : 'none');

/**
 * Draws the picture inside `host` on `out` as `cam` says. `stop` is the clip's box, W and H the
 * frame. False, with the canvas hidden, when there is nothing to draw with: the picture then shows as
 * it is.
 */
export function drawPass(out, host, stop, cam, W, H) {
  const source = sourceOf(host, out);
  const kit = source && kitOf(host.ownerDocument);
  if (!kit || !host.clientWidth || !host.clientHeight) return show(out, false) && false;
  const { gl, canvas } = kit;

  const seed = cam.seed ?? cam.code?.seed ?? 1;
  if (kit.seed !== seed) {
    bytesTexture(gl, 1, 256, 64, noiseBytes(seed));
    kit.seed = seed;
  }
  gl.activeTexture(gl.TEXTURE0);
  gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, true);
  try {
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, source.el);
  } catch {
    return show(out, false) && false; // a picture from elsewhere may not be read
  }

  const q = resolution(out, host, stop);
  const size = [host.clientWidth, host.clientHeight];
  const [width, height] = size.map((v) => Math.max(1, Math.round(v * q)));
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
  gl.viewport(0, 0, width, height);
  const fit = fitOf(source, host);
  const at = useFor(kit, cam, fit);
  const place = placeOf(host, stop, W, H);
  setUniforms(gl, at, cam, { size, q, source, fit, place, W, H });
  gl.clearColor(0, 0, 0, 0);
  gl.clear(gl.COLOR_BUFFER_BIT);
  gl.drawArrays(gl.TRIANGLES, 0, 3);
  if (gl.isContextLost()) return show(out, false) && false;

  if (out.width !== width || out.height !== height) Object.assign(out, { width, height });
  const ink = out.getContext('2d');
  ink.clearRect(0, 0, width, height);
  ink.drawImage(canvas, 0, 0);
  show(out, true);
  // The still frame under a cut-out picture would show through its holes.
  const { el } = source;
  const isStill = el.classList.contains(FRAME_CLASS) && host.closest('[data-ovr-holes]');
  if (isStill && el.style.opacity !== '0') el.style.opacity = '0';
  return true;
}

function setUniforms(gl, at, cam, { size, q, source, fit, place, W, H }) {
  const a = poseOf(cam.a);
  const b = poseOf(cam.b ?? cam.a);
  const taps = cam.b ? camTaps(camReach(cam.a, cam.b, W, H), q) : 1;
  const into = place.back.map((v, i) => v / size[i % 2]);
  const [x, y] = place.base;
  const bend = (pose) => (0.62 * pose.bend) / (Math.max(W, H) / 2) ** 2;
  const change = (from, to) => (to - from) / taps;
  const turned = (turn, scale) => [Math.cos(turn) / scale, -Math.sin(turn) / scale];
  const tears = (cam.tears ?? []).slice(0, MAX_TEARS);
  const step = cam.step ?? cam.code?.step ?? 0;
  gl.uniform2fv(at('box'), size);
  gl.uniform2f(at('frame'), W, H);
  gl.uniform2fv(at('texScale'), fit.scale);
  gl.uniform2fv(at('texShift'), fit.shift);
  gl.uniform2f(at('texel'), 1 / source.width, 1 / source.height);
  gl.uniformMatrix2fv(at('toFrame'), false, place.to);
  gl.uniform2fv(at('base'), place.base);
  gl.uniform3f(at('place'), a.x * W, a.y * H, bend(a));
  gl.uniform3f(
    at('placeStep'),
    change(a.x, b.x) * W,
    change(a.y, b.y) * H,
    change(bend(a), bend(b)),
  );
  gl.uniform2fv(at('turn'), turned(a.turn, a.scale));
  gl.uniform2fv(at('turnStep'), turned(change(a.turn, b.turn), (b.scale / a.scale) ** (1 / taps)));
  gl.uniformMatrix2fv(at('toPart'), false, into);
  gl.uniform2f(at('corner'), into[0] * x + into[2] * y, into[1] * x + into[3] * y);
  gl.uniform1i(at('taps'), taps);
  gl.uniform1f(at('gap'), cam.gap ?? 0);
  gl.uniform1i(at('tearCount'), tears.length);
  if (tears.length) {
    gl.uniform4fv(
      at('tears'),
      tears.flatMap((tear) => tear.slice(0, 4)),
    );
    gl.uniform2fv(
      at('shifts'),
      tears.flatMap((tear) => tear.slice(4)),
    );
  }
  gl.uniform1f(at('teeth'), cam.teeth ?? 0);
  gl.uniform1f(at('split'), cam.split ?? 0);
  gl.uniform1i(at('stepNo'), ((step % 997) + 997) % 997);
  gl.uniform1f(at('amount'), cam.code?.amount ?? 0);
  gl.uniform1f(at('cell'), Math.max(0.004, cam.code?.cell ?? 0.02));
  gl.uniform3fv(at('ink'), rgbOf(cam.code?.colour ?? '#FFFFFF'));
}

const watched = new WeakMap(); // root -> what to draw again

/**
 * The renderer puts a film's pictures into the page after the timeline was set: calls `draw` whenever
 * a shown one has changed.
 */
export function watchFrames(root, draw) {
  if (watched.has(root)) {
    watched.get(root).push(draw);
    return;
  }
  const draws = [draw];
  watched.set(root, draws);
  const { MutationObserver } = root.ownerDocument.defaultView;
  const observer = new MutationObserver((changes) => {
    const fresh = changes.some(
      ({ target }) => target.classList?.contains(FRAME_CLASS) && isShown(target),
    );
    if (fresh) for (const one of draws) one();
  });
  observer.observe(root, { subtree: true, attributes: true, attributeFilter: ['style', 'src'] });
}
