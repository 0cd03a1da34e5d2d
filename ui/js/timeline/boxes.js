// What is drawn on every row, made once per change of the project. No page needed.
import { soundsOn } from '../../stage/model/layers.js';
import { motionOf } from '../../stage/motion.js';
import { K, LISTS, labelOf, listFor, speedOf } from '../adv.js';
import { groups, plainText } from '../captions/caption-edit.js';
import { blockInfo } from '../components/comp-model.js';
import { effectMark } from '../cutout-model.js';
import { SHAPE_NAMES } from '../effects/fx-clipboard.js';
import { secs } from '../format.js';
import { sizeText } from '../sequences.js';
import { M } from '../stage-api.js';
import { soundsByTrack } from '../tl-plan.js';
import { cutInto } from '../transitions/transition-model.js';
import { MOTION_TYPES } from '../../stage/model/catalog.js';

const EMPTY = 0.0005; // seconds of empty time that are none
const PLAIN = new Set(['title', 'shape', 'adjust', 'comp', 'caption']);

const nestName = (S, id) => S.root.nests?.[id]?.name ?? 'Sequence';
const sfxName = (S, item) =>
  S.sfx?.find?.(({ name }) => name === item.sfx)?.label ??
  S.media(item.media)?.name ??
  'Sound effect';
const firstLine = (text) =>
  String(text ?? '')
    .trim()
    .split('\n')[0];

/**
 * A box and its place. What it shows is worked out when somebody looks at it, which is when it comes into
 * view: a film has thousands.
 */
class Box {
  #show;
  #shown = null;
  constructor(what, type, id, start, end, show) {
    this.key = what === 'item' ? `${type} ${id}` : `${what} ${id}`;
    this.what = what;
    this.type = type;
    this.id = id;
    this.start = start;
    this.end = end;
    this.#show = show;
  }
  get shown() {
    return (this.#shown ??= this.#show());
  }
}
const SHOWN = ['labels', 'marks', 'keys', 'strip', 'tint', 'off', 'frame', 'flags', 'cut'];
for (const name of [...SHOWN, 'icon', 'title', 'broken', 'ways'])
  Object.defineProperty(Box.prototype, name, {
    get() {
      return this.shown[name];
    },
  });

const blocks = new WeakMap(); // component item to {sig, def, info}

/** What the block of a component says; worked out again only when the component changed. */
function componentOf(S, item) {
  const { def } = M.compState(S.project, item.def);
  const sig = JSON.stringify([item.def, item.duration, item.values, item.timing]);
  const known = blocks.get(item);
  if (def && known?.def === def && known.sig === sig) return known.info;
  const info = blockInfo(S.project, item);
  blocks.set(item, { sig, def, info });
  return info;
}

/** What only components have: an icon, where they have come in and begin to go, and what is wrong. */
function componentMarks(S, item) {
  const { ok, title, inPct, outPct } = componentOf(S, item);
  return { icon: 'boxes', title, broken: !ok, ways: { in: inPct, out: outPct } };
}

/** The texts of an item, longest first: [least width in px, text]. */
function labelsOf(S, type, item) {
  if (item.nest) return [[40, nestName(S, item.nest)]];
  switch (type) {
    case 'title':
      return [[0, firstLine(item.text) || 'Text']];
    case 'shape':
      return [[0, SHAPE_NAMES[item.shape ?? item.kind] ?? 'Shape']];
    case 'adjust': {
      const strength = item.strength ?? 1;
      return [[0, `Adjustment${strength < 0.995 ? ` ${Math.round(strength * 100)}%` : ''}`]];
    }
    case 'comp': {
      const { label, name } = componentOf(S, item);
      return [
        [110, label],
        [0, name],
      ];
    }
    case 'audio':
      if (item.kind === 'sfx') return [[0, sfxName(S, item)]];
      return [[0, S.media(item.media)?.name ?? 'Music']];
    default:
      return [[30, S.media(item.media)?.name ?? 'Missing file']];
  }
}

/** The small marks of an item: [icon or text, tooltip, whether it is switched off]. */
function marksOf(S, type, item) {
  const marks = [];
  if (item.link) marks.push(['link', 'Linked: it moves and trims with its partner']);
  if (item.nest) marks.push(['layers', 'A sequence: several items shown as one']);
  if (item.reverse) marks.push(['rewind', 'Plays backwards']);
  if (item.still) marks.push(['snowflake', 'A frozen frame']);
  const cutout = effectMark(item);
  if (cutout) marks.push(['user', cutout.title, cutout.off]);
  const speed = speedOf(item);
  if (!PLAIN.has(type) && speed !== 1) marks.push([`${+speed.toFixed(2)}×`, 'Speed']);
  return marks;
}

/** The size of a shown sequence when its frame is another than that of the one on show. */
function ownFrame(S, item) {
  if (!item.nest) return null;
  const own = M.sequenceCanvas(S.root, item.nest);
  const here = S.project.canvas;
  const same = !own || (own.width === here.width && own.height === here.height);
  return same ? null : sizeText(own.width, own.height);
}

/** How long an item comes in and goes out: {in, out}, or null. */
function flagsOf(type, item) {
  if (!MOTION_TYPES.includes(type)) return null;
  const motion = motionOf(item);
  return motion.in || motion.out ? { in: motion.in, out: motion.out } : null;
}

/** Which pictures or waves are drawn in a box. */
function stripOf(S, type, item) {
  if (PLAIN.has(type)) return null;
  const source = { in: item.in ?? 0, speed: speedOf(item), back: !!item.reverse };
  if (item.nest) return { kind: 'nest', nest: item.nest, ...source };
  const media = S.media(item.media);
  if (type === 'audio') return media ? { kind: 'wave', media: media.id, ...source } : null;
  if (!media) return null;
  return { kind: media.kind === 'image' ? 'image' : 'thumbs', media: media.id, ...source };
}

const itemBox = (S, type, item, start, end, more) =>
  new Box('item', type, item.id, start, end, () => ({
    labels: labelsOf(S, type, item),
    marks: marksOf(S, type, item),
    strip: stripOf(S, type, item),
    tint: labelOf(item),
    keys: K.keyTimes(item),
    off: !!item.disabled,
    frame: ownFrame(S, item),
    flags: flagsOf(type, item),
    ...(type === 'comp' ? componentMarks(S, item) : null),
    ...more?.(),
  }));

/** The mark of the cut into a clip, as long as its transition. */
function cutBox(clips, i) {
  const { clip, start, gap } = clips[i];
  if (!i || gap > EMPTY) return null;
  if (!clip.transition)
    return new Box('cut', 'transition', clip.id, start, start, () => ({ cut: cutInto(clips, i) }));
  const cut = cutInto(clips, i);
  const { pre, post } = cut.span;
  return new Box('cut', 'transition', clip.id, start - pre, start + post, () => ({ cut }));
}

function mainBoxes(S) {
  const boxes = [];
  const { clips } = S.layout;
  clips.forEach(({ clip, start, end, gap }, i) => {
    const n = i + 1;
    if (gap > EMPTY) {
      const title = () => ({ title: `Empty time: ${secs(gap)}` });
      boxes.push(new Box('gap', undefined, clip.id, start - gap, start, title));
    }
    const labels = [
      [70, `Clip ${n} · ${secs(end - start)}`],
      [30, String(n)],
    ];
    boxes.push(itemBox(S, 'clip', clip, start, end, () => (clip.nest ? null : { labels })));
  });
  return [...boxes, ...clips.map((_, i) => cutBox(clips, i)).filter(Boolean)];
}

const captionBox = (group) =>
  new Box('item', 'caption', group.id, group.start, group.end, () => ({
    labels: [[22, plainText(group)]],
    marks: group.edited ? [['pencil', 'Changed by hand']] : [],
    keys: [],
  }));

const captions = new WeakMap(); // list of captions → layer id → boxes; most edits leave the list as it is

function captionBoxes(S, { id }) {
  const all = groups(S);
  if (!captions.has(all)) captions.set(all, new Map());
  const boxes = captions.get(all);
  if (!boxes.has(id)) boxes.set(id, all.filter(({ track }) => track === id).map(captionBox));
  return boxes.get(id);
}

/** The sound of a video; `of` says which kind of item the video is. */
function soundBox(S, room) {
  const box = new Box('item', 'lsound', room.id, room.start, room.start + room.duration, () => ({
    labels: [[40, room.nest ? nestName(S, room.nest) : (S.media(room.media)?.name ?? '')]],
    marks: [],
    keys: [],
    strip: room.media && {
      kind: 'wave',
      media: room.media,
      in: room.in,
      speed: (room.out - room.in) / room.duration || 1,
    },
    off: room.muted,
  }));
  return Object.assign(box, { of: room.type });
}

/**
 * The boxes of every layer of the open sequence, by its id, in order of their start. `before`: what was
 * answered last, when captions are known to stand where they stood.
 */
export function boxesByTrack(S, before) {
  const { project } = S;
  const isOn = soundsOn(project);
  const all = new Map(project.tracks.map((track) => [track.id, []]));
  for (const type of Object.keys(LISTS)) {
    if (type === 'clip') continue;
    for (const item of listFor(project, type)) {
      const end = item.start + item.duration;
      const silent = () => (type === 'audio' && !isOn(item) ? { off: true } : null);
      all.get(item.track)?.push(itemBox(S, type, item, item.start, end, silent));
    }
  }
  const sounds = soundsByTrack(project);
  for (const track of project.tracks) {
    const own = all.get(track.id);
    if (track.kind === 'video' && track.main) own.push(...mainBoxes(S));
    else if (track.kind === 'captions')
      own.push(...(before?.get(track.id) ?? captionBoxes(S, track)));
    else if (track.kind === 'audio')
      own.push(...(sounds.get(track.id) ?? []).map((room) => soundBox(S, room)));
    own.sort((a, b) => a.start - b.start);
  }
  return all;
}
