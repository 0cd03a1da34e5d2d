// What is special about an item, in a fixed order: the "Item details" of a description.
import { LABEL_COLORS } from '../model/catalog.js';
import { offKeys } from '../model/drawn.js';
import { ITEM_FIELDS, SPARE_FIELDS } from '../model/item-fields.js';
import { eachItem, findNest } from '../model/items.js';
import { nestFit, nestFrame, sequenceCanvas } from '../model/nests.js';
import { roundTo } from '../model/numbers.js';
import { vfxSummary } from '../vfx.js';
import { effectKeysOf } from './paste.js';
import { gradeWords, keysWords, lutWords } from './describe-words.js';

const EDGE_DIRS = { both: ' (fade centred on the edge)', out: ' (fade outside the edge)' };

function placeDetails({ x, y, rotation, scale, opacity, crop, mask }) {
  return [
    ...Object.entries({ x, y, rotation }).map(([name, v]) => v && `${name} ${v}`),
    scale !== 1 && `scale ${scale}`,
    opacity !== 1 && `opacity ${opacity}`,
    crop && `crop l${crop.l} t${crop.t} r${crop.r} b${crop.b}`,
    mask && `mask ${mask.shape}${mask.invert ? ' inverted' : ''} feather ${mask.feather}`,
  ];
}

function cutoutDetails({ cutout }) {
  if (!cutout) return '';
  const { on, kind, edge, feather, pop } = cutout;
  return [
    `remove background ${on ? '' : '(set, off) '}${kind}`,
    edge && `edge ${edge}`,
    feather && `feather ${feather}`,
    pop && '(pop-out copy)',
  ]
    .filter(Boolean)
    .join(' ');
}

function pictureDetails(project, type, item) {
  const footage = type === 'clip' || type === 'overlay';
  const { blur, blurEdgeDir, fx } = item;
  const more = {
    blurEdge: `${EDGE_DIRS[blurEdgeDir] ?? ''}${blur ? '' : ' (blur is off)'}`,
  };
  return [
    footage && item.grade && `grade ${gradeWords(item.grade)}`,
    footage && item.lut && `look file ${lutWords(project, item.lut)}`,
    item.blend && `blend ${item.blend}`,
    // Main clips say it on their own line.
    type !== 'clip' && item.vlook && `look ${vfxSummary(item.vlook)}`,
    type !== 'clip' && item.vover && `overlay ${vfxSummary(item.vover)}`,
    ...SPARE_FIELDS.map(
      (name) =>
        item[name] && `${ITEM_FIELDS[name].label.toLowerCase()} ${item[name]}${more[name] ?? ''}`,
    ),
    item.fit && `fit ${item.fit}`,
    fx &&
      `text effects ${Object.entries(fx)
        .map(([key, v]) => `${key} ${JSON.stringify(v)}`)
        .join(', ')}`,
    cutoutDetails(item),
  ];
}

function nestDetails(project, item) {
  const nest = item.nest && findNest(project, item.nest);
  if (!nest) return '';
  const { width, height } = sequenceCanvas(project, item.nest);
  const { width: W, height: H } = project.canvas;
  const { k } = nestFrame(project, item);
  return `sequence ${item.nest} "${nest.name}" ${width}×${height} in ${W}×${H} (k ${roundTo(k, 3)}, ${nestFit(project, item)})`;
}

function details(project, type, item) {
  const off = offKeys(item);
  const parts = effectKeysOf(project, type, item.id);
  const backwards = item.reversed ? 'reversed' : 'reverse (copy not made yet)';
  return [
    ...(type === 'sound' ? [] : placeDetails(item)),
    (type === 'overlay' || type === 'sound') && item.speed !== 1 && `speed ${item.speed}`,
    item.reverse && backwards,
    item.denoise &&
      `background noise reduced (${item.denoise})${item.reverse ? ' (not while reversed)' : ''}`,
    ...pictureDetails(project, type, item),
    off.length && `effects off: ${off.join(', ')}`,
    parts.length && `parts to copy: ${parts.join(', ')}`,
    item.still && 'still',
    item.disabled && 'disabled',
    item.detached && 'own sound off',
    item.group && `group ${item.group}`,
    item.link && `link ${item.link}`,
    item.label !== undefined && `label ${item.label} ${LABEL_COLORS[item.label].name}`,
    nestDetails(project, item),
    ...keysWords(item.keys),
  ]
    .filter(Boolean)
    .join('; ');
}

/** `[{id, type, text}]` of every item that has anything to tell. */
export const itemDetails = (project) =>
  [...eachItem(project, ['clip', 'overlay', 'title', 'shape', 'sound', 'comp'])]
    .map(({ type, item }) => ({ id: item.id, type, text: details(project, type, item) }))
    .filter(({ text }) => text);
