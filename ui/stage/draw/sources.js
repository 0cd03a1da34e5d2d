// Which file an item plays, from where, and how loud.
import { preparedTag, resolveLut } from '../grade.js';
import { exportGain, hasKeys, itemLength, valueAt, VOLUME_MAX } from '../keyframes.js';
import { cutoutCopy } from '../model/cutout.js';
import { reversedPart } from '../model/reversed.js';
import { clamp, roundTo } from '../model/numbers.js';
import { speedOf } from '../model/time.js';
import { AUDIO } from '../sound/wav.js';
import { attr, num } from './markup.js';

/**
 * The source of a footage or sound item: {rev, clean or cut, start, speed}. `rev` and `cut` are
 * file names of a reversed and a see-through copy, `clean` the tag of a prepared copy ("" is the
 * file itself), `start` the second of that file at which the item begins.
 */
export function itemSource(item, P) {
  const speed = speedOf(item);
  const reversed = reversedPart(item);
  if (reversed) return { rev: reversed.file, start: reversed.start, speed };
  const start = item.in || 0;
  const cut = cutoutCopy(P, item);
  if (cut) return { cut: cut.file, start: Math.max(0, start - cut.from), speed };
  const media = P.media.find((one) => one.id === item.media);
  const isSound = item.kind === 'music' || item.kind === 'sfx';
  const lut = isSound ? null : resolveLut(P, item);
  const denoise = media?.kind === 'image' ? null : item.denoise;
  return { clean: preparedTag(denoise, lut?.id, lut?.strength) || '', start, speed };
}

/** The address of a source, from the caller's `asset(type, id, use)`. */
export function sourceAsset(asset, item, src, use) {
  if (src.cut) return asset('cut', `${item.media}/${src.cut}`, use);
  if (src.rev) return asset('rev', `${item.media}/${src.rev}`, use);
  if (src.clean) return asset('clean', `${item.media}/${src.clean}`, use);
  return asset('media', item.media ?? '', use); // a stored item may name none
}

/**
 * The address of an asset in the editor's page; `urls` are the page's own address functions. With the
 * `use` "picture" a video comes without its sound.
 */
export function previewAssetUrl(urls, type, id, use) {
  const part = use === 'picture' ? '/picture' : '';
  if (type === 'sfx') return urls.sfx(id);
  const slash = id.indexOf('/');
  const owner = slash < 0 ? id : id.slice(0, slash);
  const name = slash < 0 ? '' : id.slice(slash + 1);
  if (type === 'comp') return urls.comp ? urls.comp(owner, name) : '';
  if (type === 'rev' || type === 'cut') return urls.media(owner, name + part);
  if (type === 'clean') return urls.media(owner, `clean-${name}${part}`);
  return urls.media(id, `proxy${part}`);
}

/** The place of the last picture that an item shows of its file: {start, speed}, for `length` seconds. */
export const lastPlace = ({ start, speed }, length, fps) =>
  Math.max(start, start + length * speed - 0.95 / (fps > 0 ? fps : 30));

/** Whether the media time `want` lies at or past the end of a player's file. */
export const pastEnd = (el, want) => el.duration > 0 && want >= el.duration - 0.02;

const MOST_POINTS = 512; // the renderer drops every later one without a word

/** The corners of a keyed value: its keys, and the moment before a held value jumps. */
export const keyCorners = (keys) =>
  keys.flatMap((key, i) =>
    key.ease === 'hold' && keys[i + 1] ? [key.t, keys[i + 1].t - 0.001] : [key.t],
  );

/**
 * The times at which straight lines follow `valueOf(t)`, a curve that bends only between the times
 * `corners`. Where it bends there is a point every `step` seconds, or as many as `most` allows: no
 * corner is ever dropped.
 */
export function curveTimes(valueOf, corners, step, most) {
  const sorted = [...corners].sort((a, b) => a - b);
  const times = sorted.filter((t, i) => i === 0 || t - sorted[i - 1] >= 1e-4);
  const bent = times.slice(1).flatMap((b, i) => {
    const a = times[i];
    const [from, to] = [valueOf(a), valueOf(b)];
    const off = (f) => Math.abs(valueOf(a + (b - a) * f) - from - (to - from) * f) > 1e-4;
    return b - a > step && [0.25, 0.5, 0.75].some(off) ? [[a, b]] : [];
  });
  const free = most - times.length;
  const length = bent.reduce((sum, [a, b]) => sum + b - a, 0);
  const wide = free > 0 ? Math.max(step, length / free) : Infinity;
  for (const [a, b] of bent) for (let t = a + wide; t < b - 1e-4; t += wide) times.push(t);
  return times.sort((a, b) => a - b);
}

/** An item's volume keys as the renderer reads them, as shares of `gain`; null without keys. */
export function volumeAutomation(item, gain) {
  if (!hasKeys(item, 'volume')) return null;
  const valueOf = (t) => Math.max(0, valueAt(item, 'volume', t) / gain);
  const length = itemLength(item);
  const corners = [0, ...keyCorners(item.keys.volume).filter((t) => t > 0 && t < length), length];
  const points = curveTimes(valueOf, corners, 1 / 30, MOST_POINTS).map((t) => ({
    t: roundTo(t, 3),
    v: roundTo(valueOf(t), 4),
  }));
  return { version: 1, lanes: [{ target: 'volume', points }] };
}

/** How loud an item may get: its volume, or the loudest of its keys. */
export const loudest = (item, usual) =>
  hasKeys(item, 'volume')
    ? Math.max(0, ...item.keys.volume.map((key) => key.v))
    : (item.volume ?? usual);

/**
 * The attributes that give a timed tag of the film its level. It comes up and goes down as in the player,
 * or a cut in the middle of a sound would click, and for longer where it has seconds of its own for that.
 */
export function soundAttrs(item, level, { fadeIn = 0, fadeOut = 0 } = {}) {
  const keyed = level > 0 && hasKeys(item, 'volume');
  const peak = keyed ? clamp(loudest(item), 0.0001, VOLUME_MAX) : level;
  const gain = exportGain(peak);
  const [come, go] = [fadeIn, fadeOut].map((time) => num(Math.max(AUDIO.ramp, time), 3));
  let text = ` data-volume="${num(gain.volume, 3)}" data-fade-in="${come}" data-fade-out="${go}"`;
  if (gain.extraDb > 0) {
    const nodes = [{ type: 'gain', id: 'ovr-volume', params: { gain: gain.extraDb } }];
    text += ` data-fx-chain="${attr(JSON.stringify({ version: 1, nodes }))}"`;
  }
  if (keyed) text += ` data-automation="${attr(JSON.stringify(volumeAutomation(item, peak)))}"`;
  return text;
}
