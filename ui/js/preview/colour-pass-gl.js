// Draws a picture with its colour work through WebGL 2, with the numbers of the film's SVG filters.
import { filterAmounts, filterParts } from '../../stage/draw/colour-filter.js';
import { gradeParts } from '../../stage/draw/colour-grade.js';
import { partsFromAttr } from '../../stage/draw/looks.js';
import * as shaders from './colour-pass-shaders.js';

const SPARE_UNIT = 7; // no pass samples it: a target made on a used unit would read itself
const WHOLE = [0, 0, 1, 1];

/** Remembers the last answers of `make` by a text. */
function remember(most, make) {
  const known = new Map();
  return (key, ...args) => {
    if (!known.has(key)) {
      if (known.size >= most) known.clear();
      known.set(key, make(key, ...args));
    }
    return known.get(key);
  };
}

/** A program of the shaders by its name, with words that are defined in it. */
function compile(gl, key) {
  const [name, ...words] = key.split(' ');
  const fragment = shaders[name].replace('\n', `\n${words.map((w) => `#define ${w}\n`).join('')}`);
  const program = gl.createProgram();
  for (const [type, text] of [
    [gl.VERTEX_SHADER, shaders.VERTEX],
    [gl.FRAGMENT_SHADER, fragment],
  ]) {
    const shader = gl.createShader(type);
    gl.shaderSource(shader, text);
    gl.compileShader(shader);
    if (!gl.getShaderParameter(shader, gl.COMPILE_STATUS))
      throw new Error(gl.getShaderInfoLog(shader));
    gl.attachShader(program, shader);
  }
  gl.linkProgram(program);
  if (!gl.getProgramParameter(program, gl.LINK_STATUS))
    throw new Error(gl.getProgramInfoLog(program));
  const uniforms = new Map();
  for (let i = 0; i < gl.getProgramParameter(program, gl.ACTIVE_UNIFORMS); i += 1) {
    const { name, type } = gl.getActiveUniform(program, i);
    uniforms.set(name.replace('[0]', ''), { type, at: gl.getUniformLocation(program, name) });
  }
  return { program, uniforms };
}

/** Programs, textures and targets of one WebGL context. */
function createContext() {
  const canvas = document.createElement('canvas');
  const gl = canvas.getContext('webgl2', {
    alpha: true,
    antialias: false,
    depth: false,
    premultipliedAlpha: false,
    preserveDrawingBuffer: true,
  });
  if (!gl) throw new Error('WebGL 2 is missing');
  const programs = remember(40, (key) => compile(gl, key));
  const targets = new Map();

  const texture = (filter) => {
    const tex = gl.createTexture();
    gl.activeTexture(gl.TEXTURE0 + SPARE_UNIT);
    gl.bindTexture(gl.TEXTURE_2D, tex);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MIN_FILTER, filter);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_MAG_FILTER, filter);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_S, gl.CLAMP_TO_EDGE);
    gl.texParameteri(gl.TEXTURE_2D, gl.TEXTURE_WRAP_T, gl.CLAMP_TO_EDGE);
    return tex;
  };

  /** A picture to draw on, the same one again for the same name and size. */
  function target(name, w, h) {
    let it = targets.get(name);
    if (!it) targets.set(name, (it = { tex: texture(gl.LINEAR), frame: gl.createFramebuffer() }));
    if (it.w !== w || it.h !== h) {
      gl.activeTexture(gl.TEXTURE0 + SPARE_UNIT);
      gl.bindTexture(gl.TEXTURE_2D, it.tex);
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA8, w, h, 0, gl.RGBA, gl.UNSIGNED_BYTE, null);
      gl.bindFramebuffer(gl.FRAMEBUFFER, it.frame);
      gl.framebufferTexture2D(gl.FRAMEBUFFER, gl.COLOR_ATTACHMENT0, gl.TEXTURE_2D, it.tex, 0);
      Object.assign(it, { w, h });
    }
    return it;
  }

  const SET = {
    [gl.FLOAT]: (at, v) => gl.uniform1fv(at, [v].flat()),
    [gl.INT_VEC2]: (at, v) => gl.uniform2iv(at, v),
    [gl.INT]: (at, v) => gl.uniform1i(at, v),
    [gl.BOOL]: (at, v) => gl.uniform1i(at, v ? 1 : 0),
    [gl.FLOAT_VEC2]: (at, v) => gl.uniform2fv(at, v),
    [gl.FLOAT_VEC3]: (at, v) => gl.uniform3fv(at, v),
    [gl.FLOAT_VEC4]: (at, v) => gl.uniform4fv(at, v),
    [gl.FLOAT_MAT3]: (at, v) => gl.uniformMatrix3fv(at, true, v),
  };

  /** Runs a program over `out` (null is the canvas); every uniform that it knows must be given. */
  function run(name, values, out) {
    const { program, uniforms } = programs(name);
    gl.useProgram(program);
    let unit = 0;
    for (const [key, { type, at }] of uniforms) {
      const value = values[key];
      if (value === undefined) throw new Error(`${name} needs ${key}`);
      if (type === gl.SAMPLER_2D) {
        gl.activeTexture(gl.TEXTURE0 + unit);
        gl.bindTexture(gl.TEXTURE_2D, value.tex);
        gl.uniform1i(at, unit);
        unit += 1;
      } else SET[type](at, value);
    }
    gl.bindFramebuffer(gl.FRAMEBUFFER, out?.frame ?? null);
    gl.viewport(0, 0, out?.w ?? canvas.width, out?.h ?? canvas.height);
    gl.drawArrays(gl.TRIANGLES, 0, 3);
    return out;
  }

  const tables = new Map();
  /** A texture of rows of [r, g, b] tables, uploaded when its key changes. */
  function table(name, key, rows) {
    let it = tables.get(name);
    if (!it) tables.set(name, (it = { tex: texture(gl.NEAREST) }));
    if (it.key !== key) {
      const size = rows[0].r.length;
      const data = new Float32Array(size * rows.length * 4);
      rows.forEach((row, y) => {
        for (let x = 0; x < size; x += 1)
          data.set([row.r[x], row.g[x], row.b[x], 1], (y * size + x) * 4);
      });
      gl.activeTexture(gl.TEXTURE0 + SPARE_UNIT);
      gl.bindTexture(gl.TEXTURE_2D, it.tex);
      gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, false);
      gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA32F, size, rows.length, 0, gl.RGBA, gl.FLOAT, data);
      it.key = key;
    }
    return it;
  }

  const film = { tex: texture(gl.LINEAR) };
  /** Takes the present picture of a video, an image or a canvas. */
  function upload(media) {
    gl.activeTexture(gl.TEXTURE0 + SPARE_UNIT);
    gl.bindTexture(gl.TEXTURE_2D, film.tex);
    gl.pixelStorei(gl.UNPACK_FLIP_Y_WEBGL, true);
    gl.pixelStorei(gl.UNPACK_PREMULTIPLY_ALPHA_WEBGL, false);
    gl.texImage2D(gl.TEXTURE_2D, 0, gl.RGBA, gl.RGBA, gl.UNSIGNED_BYTE, media);
    return film;
  }

  return { canvas, gl, run, table, target, upload };
}

const filterOf = remember(100, (key) => {
  const [id, strength] = key.split(':');
  const parts = filterParts(id, Math.round(Number(strength) * 100) / 100);
  return { ...parts, ...filterAmounts(parts) };
});
const gradeOf = remember(100, (text) => gradeParts(text ? JSON.parse(text) : null));
const lookOf = remember(200, partsFromAttr);

/** The name of the program that does what a grade and a filter need, and nothing else. */
function colourKey(g, f) {
  const words = {
    BASIC: g.useTables,
    TUNED: g.useMatrix,
    CURVED: g.useCurves,
    GROUPED: g.hsl.length,
    VIBRANT: g.vibrance,
    SHARP: f.sharpen > 0,
    MAPPED: f.useTables,
  };
  return ['COLOUR', ...Object.keys(words).filter((word) => words[word])].join(' ');
}

/** The weights of a Gaussian blur by their distance, 1 together. */
function weightsOf(sigma, radius) {
  const all = Array.from({ length: radius + 1 }, (_, i) =>
    i ? Math.exp((-0.5 * i * i) / (sigma * sigma)) : 1,
  );
  const total = 2 * all.reduce((sum, w) => sum + w) - 1;
  return all.map((w) => w / total);
}

/** A drawer of boxes; throws when there is no WebGL 2. */
export function createColourGl() {
  const { canvas, gl, run, table, target, upload } = createContext();

  // Blurs by sigmas in px of `picture`, or of its `lights`, at a size at which few samples are enough.
  function blur(picture, name, sigmas, { own, rect = WHOLE, least = 1, lights }) {
    const full = [picture.w, picture.h];
    const skip = sigmas.map((sigma) => Math.max(least, Math.floor(sigma / 3)));
    const size = full.map((px, i) => Math.max(8, Math.ceil(px / skip[i])));
    const isSmall = !!lights || size.some((px, i) => px < full[i]);
    const reads = size.map((px, i) => Math.ceil(full[i] / px / 2));
    const pixel = size.map((px) => 1 / px);
    const words = own ? ' OWN' : '';
    const values = {
      low: size.map((px, i) => Math.max(0, rect[i] * px)),
      high: size.map((px, i) => Math.min(px, rect[i + 2] * px)),
    };
    const pass = (from, side, more) => {
      const sigma = Math.max(own ? 0.3 : 0, (sigmas[side] * size[side]) / full[side]);
      const radius = sigmas[side] > 0 ? Math.min(shaders.FARTHEST, Math.ceil(3 * sigma)) : 0;
      const way = side ? [0, 1] : [1, 0];
      const given = { ...values, picture: from, way, radius, weights: weightsOf(sigma, radius) };
      return run(`BLUR${words}${more}`, given, target(`${name}${side}`, ...size));
    };
    // Half a pixel further in, nothing of what lies outside is mixed in.
    const inner = rect.map((v, i) => v + ((i < 2 ? 1 : -1) * 0.5) / full[i % 2]);
    const shrink = () => {
      const given = { picture, rect: inner, pixel, reads, ...lights };
      return run(lights ? 'SMALL LIGHTS' : 'SMALL', given, target(`${name}1`, ...size));
    };
    const small = isSmall ? shrink() : picture;
    return pass(pass(small, 0, isSmall ? '' : ' STRAIGHT'), 1, '');
  }

  /**
   * One round of colour work: `from` is {tex, place, rect, keepAlpha}, `work` {filter, grade, look,
   * sigma, across, down}, `box` the sizes. Answers the finished picture, or draws it on the canvas.
   */
  function round(from, work, box, last) {
    const { w, h, k, pad, W, H } = box;
    const f = filterOf(work.filter);
    const g = gradeOf(work.grade);
    const look = work.look ? lookOf(work.look) : null;
    const blurred = work.sigma > 0 || work.across > 0 || work.down > 0 || !!box.spill;
    const keepAlpha = from.keepAlpha || blurred;
    const source = { source: from, place: from.place, rect: from.rect, keepAlpha };

    // Every step draws on the other one of two pictures; the last one may be the canvas.
    const steps = [
      (out) =>
        run(
          colourKey(g, f),
          {
            ...source,
            gradeTable: table('grade', work.grade, [g.tables, g.curves]),
            filterTable: table('filter', work.filter, [f.tables]),
            gradeMatrix: g.matrix.flat(),
            matrix: f.matrix.flat(),
            groups: g.hsl.length,
            plusRows: g.hsl.flatMap((group) => group.plus.flat()),
            minusRows: g.hsl.flatMap((group) => group.minus.flat()),
            changeRows: g.hsl.flatMap((group) => group.change.flat()),
            vibrance: g.vibrance,
            sharpen: f.sharpen,
            pixel: [k / w, k / h],
          },
          out,
        ),
    ];
    if (f.soft > 0 || f.glowSlope > 0)
      steps.push((out, picture) => {
        const values = { ...source, picture, amount: f.soft };
        if (f.soft > 0) {
          const sigma = f.softBlur * k;
          values.blurred = blur(picture, 'soft', [sigma, sigma], { least: 2 });
        }
        if (f.glowSlope > 0) {
          const sigma = f.glowBlur * k;
          const lights = { slope: f.glowSlope, cut: f.glowCut };
          values.light = blur(picture, 'glow', [sigma, sigma], { least: 4, lights });
        }
        const words = [f.soft > 0 && ' SOFT', f.glowSlope > 0 && ' GLOW'];
        return run(`HAZE${words.filter(Boolean).join('')}`, values, out);
      });
    if (look) steps.push((out, picture) => drawLook(out, picture, look, { w, h, k, pad, W, H }));
    if (blurred) steps.push((out, picture) => drawBlur(out, picture, work, box));

    let picture = null;
    steps.forEach((step, i) => {
      const end = i === steps.length - 1;
      const name = end ? `round${box.turn % 2}` : `step${i % 2}`;
      picture = step(end && last ? null : target(name, w, h), picture);
    });
    return picture;
  }

  function drawLook(out, picture, look, { w, h, k, pad, W, H }) {
    const program = `LOOK ${look.id.toUpperCase()}`.trim();
    const values = {
      ...look,
      picture,
      glow: picture,
      size: [W, H],
      origin: [pad, pad],
      full: [w / k, h / k],
      amount: look.mix,
      screen: [look.ox, look.oy],
      count: look.colours?.length,
      colours: look.colours?.flat(),
    };
    if (look.bloom > 0) {
      const light = run(`${program} LIGHTS`, values, target('light', w, h));
      const sigma = Math.max(2, look.sigma * k);
      values.glow = blur(light, 'glow', [sigma, sigma], { least: 4 });
    }
    return run(program, values, out);
  }

  function drawBlur(out, picture, work, { w, h, k, spill, drawn }) {
    const own = { own: true, rect: drawn };
    const sigma = Math.max(0.01, work.sigma * k);
    const sigmas = spill
      ? [sigma, sigma]
      : [Math.hypot(work.sigma, work.across) * k, Math.hypot(work.sigma, work.down) * k];
    const near = blur(picture, 'near', sigmas, own);
    const more = spill ? Math.max(sigma, spill.s2 * k) : 0;
    const wide = spill ? blur(picture, 'wide', [more, more], own) : near;
    const values = { near, wide, spill: !!spill, rect: drawn, full: [w, h], sigmas: [sigma, more] };
    return run('BLURRED', values, out);
  }

  /**
   * Draws `media` as a box of W × H px shows it, with k picture pixels a px, and answers the canvas
   * with it. `view` is the media's place in the box {x, y, w, h}, `natural` its own size, `spill` the
   * room of a soft edge, `works` the colour works one after the other.
   */
  return function draw({ media, natural, alpha, W, H, k, view, spill, works }) {
    const pad = spill?.pad ?? 0;
    const [fullW, fullH] = [W + 2 * pad, H + 2 * pad];
    const [w, h] = [fullW, fullH].map((px) => Math.max(1, Math.round(px * k)));
    if (canvas.width !== w || canvas.height !== h) Object.assign(canvas, { width: w, height: h });
    gl.disable(gl.BLEND);

    // The box over the file: the file covers the media's place, centred.
    const cover = Math.max(view.w / natural.w, view.h / natural.h);
    const along = (full, from, size, file) => {
      const scale = full / (cover * file);
      return [0.5 - (from + size / 2) / (cover * file), scale];
    };
    const [ox, sx] = along(fullW, view.x + pad, view.w, natural.w);
    // Rows count upwards here.
    const [oy, sy] = along(fullH, fullH - (view.y + pad) - view.h, view.h, natural.h);
    const part = spill ?? { x: 0, y: 0, w: W, h: H };
    const drawn = [
      (part.x + pad) / fullW,
      1 - (part.y + part.h + pad) / fullH,
      (part.x + part.w + pad) / fullW,
      1 - (part.y + pad) / fullH,
    ];
    let from = { ...upload(media), place: [ox, oy, sx, sy], rect: drawn, keepAlpha: alpha };
    works.forEach((work, turn) => {
      const box = {
        w,
        h,
        k,
        pad,
        W,
        H,
        turn,
        drawn: turn ? WHOLE : drawn,
        spill: turn ? null : spill,
      };
      const picture = round(from, work, box, turn === works.length - 1);
      from = { ...picture, place: WHOLE, rect: WHOLE, keepAlpha: true };
    });
    return canvas;
  };
}
