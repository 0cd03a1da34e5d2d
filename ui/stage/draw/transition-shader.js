// The program of the picture pass: one picture drawn again, moved, turned, zoomed, bent, torn or
// turned into characters, with motion blur made of samples along the way.

import { generator } from './random.js';

export const MAX_TEARS = 40;
export const MAX_TAPS = 64;

export const VERTEX = `#version 300 es
in vec2 point;
out vec2 v;
void main() {
  v = vec2(point.x * 0.5 + 0.5, 0.5 - point.y * 0.5);
  gl_Position = vec4(point, 0.0, 1.0);
}`;

/**
 * The fragment shader; `words` define what a picture needs: CODE, TORN, TEETH, SPLIT, WRAPS, PART (when the file's
 * picture is cut, or does not fill its box), BLURRED. Without a graphics card both sides of every branch are computed
 * for every pixel.
 */
export const fragmentOf = (words) => `#version 300 es
${words.map((word) => `#define ${word}\n`).join('')}precision highp float;
precision highp int;
in vec2 v;
out vec4 result;

uniform sampler2D picture;
uniform sampler2D randoms;
uniform sampler2D font;

uniform vec2 box;      // the clip's box, px
uniform vec2 frame;    // the film's frame, px
uniform mat2 toFrame;  // from the box to the frame
uniform vec2 base;     // the box's corner, from the middle of the frame
uniform vec2 texScale; // from the box to the file's picture
uniform vec2 texShift;
uniform vec2 texel;

// The first pose, and what it changes by from sample to sample: x and y in px with the bend, and the turn
// with the scale as a complex number. Nothing else is computed for each of them.
uniform vec3 place;
uniform vec3 placeStep;
uniform vec2 turn;
uniform vec2 turnStep;
uniform mat2 toPart;   // from the frame to parts of the box
uniform vec2 corner;
uniform int taps;
uniform float gap;

uniform int tearCount;
uniform vec4 tears[${MAX_TEARS}];
uniform vec2 shifts[${MAX_TEARS}];
uniform float teeth;
uniform float split;
uniform int stepNo;

uniform float amount;
uniform float cell;
uniform vec3 ink;

const vec3 LUMA = vec3(0.299, 0.587, 0.114);

float noise(float x, float y) {
  return texelFetch(randoms, ivec2(int(mod(x, 256.0)), int(mod(y, 64.0))), 0).r;
}

vec2 mirrored(vec2 u) {
  return 1.0 - abs(mod(u, 2.0) - 1.0);
}

vec4 readBox(vec2 u) {
  float dark = 1.0;
#ifdef WRAPS
  float f = fract(u.y);
  if (f < gap * 0.5 || f > 1.0 - gap * 0.5) dark = 0.06;
  u = vec2(mirrored(u).x, f);
#else
  u = mirrored(u);
#endif
#ifdef PART
  vec2 at = u * texScale + texShift;
  // Where the file does not reach, the box is black.
  vec2 outside = max(-at, at - 1.0);
  if (max(outside.x, outside.y) > 1e-4) return vec4(0.0, 0.0, 0.0, 1.0);
  vec2 low = max(texShift, vec2(0.0)) + texel * 0.5;
  vec2 high = min(texShift + texScale, vec2(1.0)) - texel * 0.5;
  u = clamp(at, low, high);
#endif
  vec4 c = textureLod(picture, u, 0.0);
  return vec4(c.rgb * dark, c.a);
}

vec2 times(vec2 a, vec2 b) {
  return vec2(a.x * b.x - a.y * b.y, a.x * b.y + a.y * b.x);
}

/** What of the box is seen at F in a pose. */
vec2 seenAt(vec2 F, vec3 at, vec2 turned) {
  vec2 d = F - at.xy;
  return toPart * times(d, turned) / (1.0 + at.z * dot(d, d)) - corner;
}

vec4 look(vec2 F, float dither) {
  vec2 from = seenAt(F, place, turn);
#ifdef BLURRED
  if (taps > 1) {
    vec4 sum = vec4(0.0);
    vec3 at = place;
    vec2 turned = turn;
    for (int i = 0; i < ${MAX_TAPS}; i++) {
      if (i >= taps) break;
      at += placeStep;
      turned = times(turned, turnStep);
      vec2 to = seenAt(F, at, turned);
      sum += readBox(mix(from, to, dither));
      from = to;
    }
    return sum / float(taps);
  }
#endif
  return readBox(from);
}

#if defined(CODE) || defined(TORN)
bool within(vec4 part, vec2 g) {
  return g.x >= part.x && g.y >= part.y && g.x < part.z && g.y < part.w;
}
#endif

#ifdef CODE
vec4 character(vec2 edge, vec2 size, vec2 place, float cx, float cy) {
  float l = 0.0;
  for (int i = 0; i < 4; i++) {
    vec2 quarter = vec2(i % 2 == 0 ? 0.25 : 0.75, i < 2 ? 0.25 : 0.75);
    l += dot(look(edge + quarter * size, 0.0).rgb, LUMA) * 0.25;
  }
  float step = float(stepNo);
  int sign = int(noise(cx * 3.0 + 17.0 * step, cy * 5.0 + cx + 3.0 * step) * 31.99);
  ivec2 dot5 = ivec2(int(place.x * 6.0), int(place.y * 8.0));
  bool lit = dot5.x < 5 && dot5.y < 7 && texelFetch(font, ivec2(sign * 5 + dot5.x, dot5.y), 0).r > 0.5;
  if (!lit || l < 0.3) return vec4(0.0, 0.0, 0.0, 1.0);
  return vec4(mix(ink * 0.42, mix(ink, vec3(1.0), 0.35), smoothstep(0.3, 0.9, l)), 1.0);
}
#endif

void main() {
  vec2 F = toFrame * (v * box) + base;
  vec2 g = F / frame + 0.5;
  float dither = 0.5;
  if (taps >= 6) dither = fract(52.9829189 * fract(dot(floor(gl_FragCoord.xy), vec2(0.06711056, 0.00583715))));
  float step = float(stepNo);

#ifdef CODE
  vec2 size = vec2(0.62, 1.0) * cell * frame.y;
  vec2 at = (F + frame * 0.5) / size;
  float cx = floor(at.x);
  float cy = floor(at.y);
  float chance = noise(cx * 7.0 + cy * 31.0 + 13.0 * step, cy + 5.0 * step);
  bool black = amount >= 1.0 || chance < amount;
  for (int i = 0; i < ${MAX_TEARS}; i++) {
    if (i >= tearCount) break;
    if (!within(tears[i], g)) continue;
    if (shifts[i].x > 8.0) black = true;
    else F += shifts[i] * frame;
  }
  vec2 edge = vec2(cx, cy) * size - frame * 0.5;
  result = black ? character(edge, size, fract(at), cx, cy) : look(F, dither);
#else
#ifdef TORN
  for (int i = ${MAX_TEARS} - 1; i >= 0; i--) {
    if (i >= tearCount || !within(tears[i], g)) continue;
    F += shifts[i] * frame;
    break;
  }
#endif
  vec4 c = look(F, dither);
#ifdef TEETH
  float column = floor(330.0 * g.x);
  float h = noise(column, 3.0 * step + 1.0);
  if (noise(floor(column / 24.0), 5.0 * step + 2.0) > 0.45) {
    vec4 lower = look(F + vec2(0.0, h * h * teeth * frame.y), dither);
    if (dot(lower.rgb, LUMA) > dot(c.rgb, LUMA) + 0.22) c = lower;
  }
#endif
#ifdef SPLIT
  vec2 aside = vec2(0.03 * split * frame.x, 0.0);
  c.r = look(F + aside, dither).r;
  c.b = look(F - aside, dither).b;
#endif
  result = c;
#endif
}`;

// 32 characters of 5 by 7 dots: seven rows each, the highest of 5 bits on the left.
// prettier-ignore
const GLYPHS = [
  [14, 17, 19, 21, 25, 17, 14], [4, 12, 4, 4, 4, 4, 14], [14, 17, 1, 6, 8, 16, 31],
  [30, 1, 1, 14, 1, 1, 30], [2, 6, 10, 18, 31, 2, 2], [31, 16, 30, 1, 1, 17, 14],
  [6, 8, 16, 30, 17, 17, 14], [31, 1, 2, 4, 8, 8, 8], [14, 17, 17, 14, 17, 17, 14],
  [14, 17, 17, 15, 1, 2, 12], [14, 17, 17, 31, 17, 17, 17], [15, 16, 16, 16, 16, 16, 15],
  [31, 16, 16, 30, 16, 16, 31], [31, 16, 16, 30, 16, 16, 16], [17, 17, 17, 31, 17, 17, 17],
  [17, 18, 20, 24, 20, 18, 17], [17, 27, 21, 21, 17, 17, 17], [17, 25, 21, 19, 17, 17, 17],
  [30, 17, 17, 30, 20, 18, 17], [31, 4, 4, 4, 4, 4, 4], [17, 17, 10, 4, 10, 17, 17],
  [31, 1, 2, 4, 8, 16, 31], [0, 4, 4, 31, 4, 4, 0], [0, 0, 31, 0, 31, 0, 0],
  [10, 10, 31, 10, 31, 10, 10], [1, 2, 4, 8, 16, 8, 4], [24, 25, 2, 4, 8, 19, 3],
  [0, 21, 14, 31, 14, 21, 0], [4, 4, 4, 4, 4, 0, 4], [12, 8, 8, 8, 8, 8, 12],
  [0, 4, 0, 0, 4, 4, 8], [2, 4, 8, 16, 8, 4, 2],
];

/** The font as one picture of 160 by 7 bytes. */
export function fontBytes() {
  const bytes = new Uint8Array(160 * 7);
  GLYPHS.forEach((rows, i) =>
    rows.forEach((row, y) => {
      for (let x = 0; x < 5; x++) if ((row >> (4 - x)) & 1) bytes[y * 160 + i * 5 + x] = 255;
    }),
  );
  return bytes;
}

/** The random numbers of a seed, 256 by 64 bytes; the shader makes none of its own. */
export function noiseBytes(seed) {
  const next = generator(Math.imul(seed + 11, 0x9e3779b1) ^ 0x5bd1e995);
  return Uint8Array.from({ length: 256 * 64 }, () => (next() * 2 ** 32) & 255);
}
