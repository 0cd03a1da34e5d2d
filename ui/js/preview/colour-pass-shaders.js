// The programs of the preview's colour pass. They compute what the film's SVG filters compute, from
// the same numbers. Pictures stand with their first row at the top of the box, so y counts upwards.

export const VERTEX = `#version 300 es
out vec2 uv;
void main() {
  uv = vec2(gl_VertexID & 1, gl_VertexID >> 1) * 2.0;
  gl_Position = vec4(uv * 2.0 - 1.0, 0.0, 1.0);
}`;

const HEAD = `#version 300 es
precision highp float;
precision highp sampler2D;
in vec2 uv;
out vec4 result;
const vec3 LUMA = vec3(0.2126, 0.7152, 0.0722);
`;

// What is drawn: a media file or the picture of the pass before. `place` puts the box over it
// (offset, then scale), `rect` is the part of the box that it fills.
const SOURCE = `
uniform sampler2D source;
uniform vec4 place;
uniform vec4 rect;
uniform bool keepAlpha;
bool filled(vec2 at) {
  return all(greaterThanEqual(at, rect.xy)) && all(lessThanEqual(at, rect.zw));
}
vec4 pictureAt(vec2 at) {
  vec4 c = texture(source, place.xy + clamp(at, rect.xy, rect.zw) * place.zw);
  return keepAlpha ? c : vec4(c.rgb, 1.0);
}
`;

/**
 * Grade, sharpening, colour matrix and curves, each only where it is defined: without a graphics card
 * both sides of every branch are computed for every pixel.
 */
export const COLOUR = `${HEAD}${SOURCE}
uniform sampler2D gradeTable; // 65 entries: the basic curves, and below them the person's own
uniform sampler2D filterTable; // 33 entries
uniform mat3 gradeMatrix, matrix;
uniform int groups;
uniform mat3 plusRows[3], minusRows[3], changeRows[3];
uniform float vibrance, sharpen;
uniform vec2 pixel;

vec3 through(sampler2D table, int row, float last, vec3 c) {
  vec3 at = clamp(c, 0.0, 1.0) * last;
  vec3 low = min(floor(at), last - 1.0);
  vec3 a = vec3(texelFetch(table, ivec2(low.r, row), 0).r, texelFetch(table, ivec2(low.g, row), 0).g, texelFetch(table, ivec2(low.b, row), 0).b);
  vec3 b = vec3(texelFetch(table, ivec2(low.r + 1.0, row), 0).r, texelFetch(table, ivec2(low.g + 1.0, row), 0).g, texelFetch(table, ivec2(low.b + 1.0, row), 0).b);
  return mix(a, b, at - low);
}

vec3 graded(vec3 c) {
#ifdef BASIC
  c = through(gradeTable, 0, 64.0, c);
#endif
#ifdef TUNED
  c = clamp(gradeMatrix * c, 0.0, 1.0);
#endif
#ifdef CURVED
  c = through(gradeTable, 1, 64.0, c);
#endif
#ifdef GROUPED
  vec3 entered = c;
  for (int i = 0; i < groups; i++) {
    vec3 shares = clamp(min(plusRows[i] * entered, minusRows[i] * entered), 0.0, 1.0);
    c = clamp(c + clamp(changeRows[i] * shares, -1.0, 1.0), 0.0, 1.0);
  }
#endif
#ifdef VIBRANT
  float colourful = (abs(c.r - c.g) + abs(c.g - c.b) + abs(c.b - c.r)) / 2.0;
  c = clamp(c + vibrance * (1.0 - colourful) * (c - (c.r + c.g + c.b) / 3.0), 0.0, 1.0);
#endif
  return c;
}

vec3 at(vec2 offset) { return graded(pictureAt(uv + offset * pixel).rgb); }

void main() {
  vec4 here = pictureAt(uv);
  vec3 c = graded(here.rgb);
#ifdef SHARP
  c = clamp((1.0 + 4.0 * sharpen) * c - sharpen * (at(vec2(1, 0)) + at(vec2(-1, 0)) + at(vec2(0, 1)) + at(vec2(0, -1))), 0.0, 1.0);
#endif
  c = clamp(matrix * c, 0.0, 1.0);
#ifdef MAPPED
  c = through(filterTable, 0, 32.0, c);
#endif
  result = filled(uv) ? vec4(c, here.a) : vec4(0.0);
}`;

/**
 * The part `rect` of a picture made smaller: the mean of what lies under each pixel, with premultiplied
 * colours. With `LIGHTS` its bright parts only: times `slope` plus `cut`.
 */
export const SMALL = `${HEAD}
uniform sampler2D picture;
uniform vec4 rect;
uniform vec2 pixel; // the size of a new one
uniform ivec2 reads; // a read is the mean of up to 2 × 2 old ones
uniform float slope, cut;
void main() {
  vec4 sum = vec4(0.0);
  for (int y = 0; y < reads.y; y++)
    for (int x = 0; x < reads.x; x++) {
      vec2 at = uv + ((vec2(x, y) + 0.5) / vec2(reads) - 0.5) * pixel;
      vec4 c = texture(picture, clamp(at, rect.xy, rect.zw));
#ifdef LIGHTS
      c.rgb = clamp(c.rgb * slope + cut, 0.0, 1.0);
#endif
      sum += vec4(c.rgb * c.a, c.a);
    }
  result = sum / float(reads.x * reads.y);
}`;

/** How far a blur reads to each side at most, in pixels. */
export const FARTHEST = 64;

/**
 * One direction of a Gaussian blur over a picture of the same size; the result has premultiplied colours,
 * as the picture has unless it is `STRAIGHT`. What lies outside of `low` to `high`, in pixels, counts as
 * nothing, or is left out when `OWN` is defined. The weights of a pixel and its neighbours add up to 1.
 */
export const BLUR = `${HEAD}
uniform sampler2D picture;
uniform ivec2 way;
uniform vec2 low, high;
uniform int radius;
uniform float weights[${FARTHEST + 1}];
void main() {
  ivec2 here = ivec2(gl_FragCoord.xy);
  ivec2 from = clamp(here, ivec2(low), ivec2(ceil(high)) - 1) * (1 - way);
  int at = here.x * way.x + here.y * way.y;
  float start = dot(low, vec2(way));
  float end = dot(high, vec2(way));
  int last = min(at + radius, int(ceil(end)) - 1);
  vec4 sum = vec4(0.0);
  float total = 0.0;
  for (int i = max(at - radius, int(start)); i <= last; i++) {
    float w = weights[abs(i - at)];
#ifdef OWN
    w *= min(float(i) + 1.0, end) - max(float(i), start);
#endif
    vec4 c = texelFetch(picture, from + i * way, 0);
#ifdef STRAIGHT
    c.rgb *= c.a;
#endif
    sum += w * c;
    total += w;
  }
#ifdef OWN
  sum /= max(total, 1e-5);
#endif
  result = sum;
}`;

/**
 * `SOFT` focus: a part of the blur over the picture, and that over the untouched one. `GLOW`: blurred light
 * is added.
 */
export const HAZE = `${HEAD}${SOURCE}
uniform sampler2D picture, blurred, light;
uniform float amount;
void main() {
  vec4 c = texture(picture, uv);
#ifdef SOFT
  vec4 mixed = mix(vec4(c.rgb * c.a, c.a), texture(blurred, uv), amount);
  vec4 under = filled(uv) ? pictureAt(uv) : vec4(0.0);
  vec4 c2 = mixed + vec4(under.rgb * under.a, under.a) * (1.0 - mixed.a);
  c = vec4(c2.rgb / max(c2.a, 1e-5), c2.a);
#endif
#ifdef GLOW
  vec3 more = texture(light, uv).rgb;
  c.rgb += more - c.rgb * more;
#endif
  result = c;
}`;

/**
 * One look: `HALFTONE`, `CRT` or `DUOTONE` is defined, or none to move the picture only. `size` is the box
 * in px, `origin` its place in what is drawn. With `LIGHTS` the result is what of a CRT picture glows.
 */
export const LOOK = `${HEAD}
uniform sampler2D picture, glow;
uniform vec2 size, origin, full, weave;
uniform float amount;

vec2 uvOf(vec2 px) { return vec2(px.x + origin.x, full.y - px.y - origin.y) / full; }
bool within(vec2 px) { return all(greaterThanEqual(px, vec2(0.0))) && all(lessThanEqual(px, size)); }
vec4 read(vec2 px, vec2 move) {
  vec2 from = px - move;
  return texture(picture, uvOf(within(from) ? from : px));
}

#if defined(HALFTONE)
uniform float P, angle, G, k;
uniform vec2 screen;
uniform vec3 ink, paper;
vec3 changed(vec3 c, vec2 px) {
  vec2 p = (px - screen) / P;
  vec2 cell = vec2(p.x * cos(angle) + p.y * sin(angle), p.y * cos(angle) - p.x * sin(angle));
  float dots = clamp(1.0 - length(fract(cell) - 0.5) * 1.41421356, 0.0, 1.0);
  float dark = clamp(0.5 + k * (0.5 - dot(LUMA, c)), 0.0, 1.0);
  return mix(paper, ink, clamp(G * (dark + dots - 1.0) + 0.5, 0.0, 1.0));
}
#elif defined(CRT)
uniform bool vertical;
uniform float S, F, phi, bloom, dim, gain;
uniform vec3 slopes, cuts;
vec3 lit(vec3 c) { return clamp(phi * (slopes * c + cuts), 0.0, 1.0); }
#if defined(LIGHTS)
vec3 changed(vec3 c, vec2 px) { return clamp(2.5 * bloom * (lit(c) - 0.6), 0.0, 1.0); }
#else
vec3 changed(vec3 c, vec2 px) {
  float e = clamp((abs(2.0 * px.x / size.x - 1.0) - 0.4) / 0.6, 0.0, 1.0);
  if (F > 0.0 && px.x > F && px.x < size.x - F) {
    c.r = mix(c.r, read(px, weave + vec2(F, 0.0)).r, e);
    c.b = mix(c.b, read(px, weave - vec2(F, 0.0)).b, e);
  }
  c = lit(c);
  if (bloom > 0.0) c = min(c + texture(glow, uv).rgb, 1.0);
  int third = min(2, int(fract((vertical ? px.x : px.y) / S) * 3.0));
  vec3 mask = vec3(third == 0 ? 1.0 : dim, third == 1 ? 1.0 : dim, third == 2 ? 1.0 : dim);
  return clamp(c * mask * gain, 0.0, 1.0);
}
#endif
#elif defined(DUOTONE)
uniform vec3 colours[3];
uniform int count;
vec3 changed(vec3 c, vec2 px) {
  float at = clamp(dot(LUMA, c), 0.0, 1.0) * float(count - 1);
  return at < 1.0 ? mix(colours[0], colours[1], at) : mix(colours[1], colours[2], at - 1.0);
}
#else
vec3 changed(vec3 c, vec2 px) { return c; }
#endif

void main() {
  vec2 px = vec2(uv.x, 1.0 - uv.y) * full - origin;
  vec4 c = read(px, weave);
#ifdef LIGHTS
  result = vec4(changed(c.rgb, px), c.a);
#else
  result = vec4(mix(c.rgb, changed(c.rgb, px), amount), c.a);
#endif
}`;

/**
 * The end of a blur: premultiplied colours back to plain ones. With `spill` set the picture fades
 * outside of `rect` from its own blur into the wider one.
 */
export const BLURRED = `${HEAD}
uniform sampler2D near, wide;
uniform bool spill;
uniform vec4 rect;
uniform vec2 full, sigmas;
float erf(float x) {
  float t = 1.0 / (1.0 + 0.3275911 * abs(x));
  float y = 1.0 - ((((1.061405429 * t - 1.453152027) * t + 1.421413741) * t - 0.284496736) * t + 0.254829592) * t * exp(-x * x);
  return x < 0.0 ? -y : y;
}
// How much of a Gaussian around this pixel lies inside the rectangle, four times over.
float weight(float sigma) {
  vec2 s = vec2(max(sigma, 0.01) * 1.41421356);
  vec2 low = (uv - rect.xy) * full / s;
  vec2 high = (rect.zw - uv) * full / s;
  return min(1.0, (erf(low.x) + erf(high.x)) * (erf(low.y) + erf(high.y)));
}
void main() {
  vec4 c = texture(near, uv);
  if (spill) {
    c *= weight(sigmas.x);
    c += texture(wide, uv) * weight(sigmas.y) * (1.0 - c.a);
  }
  result = vec4(c.rgb / max(c.a, 1e-5), c.a);
}`;
