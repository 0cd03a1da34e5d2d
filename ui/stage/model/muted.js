// Muted layers, and what stays silent when it is no longer on one.
import { eachItem } from './items.js';
import { mainTrack, partnerMaps, trackById } from './layers.js';

const SOUNDING = ['clip', 'overlay', 'sound'];

/** Answers for items, as long as the layers stay as they are, which audio layer carries their sound. */
function carrierTest(project) {
  const partners = partnerMaps(project).audio;
  const main = mainTrack(project, 'video')?.id;
  return ({ track = main }) => trackById(project, partners.get(track) ?? track);
}

/** Answers for items, as long as the layers stay as they are, whether the layer that carries their sound is muted. */
export function mutedTest(project) {
  const carrierOf = carrierTest(project);
  return (item) => !!carrierOf(item)?.muted;
}

/** Makes an item silent by itself: a sound is switched off, a video gets volume 0. */
export function silence(type, item) {
  if (type === 'sound') item.disabled = true;
  else if (!item.detached) {
    item.volume = 0;
    if (item.keys) delete item.keys.volume;
  }
}

/** Keeps items silent of which `isOwn` says so: by themselves where no muted layer does it. */
export function keepSilent(project, isOwn) {
  const isMuted = mutedTest(project);
  for (const { type, item } of eachItem(project, SOUNDING))
    if (isOwn(item) && !isMuted(item)) silence(type, item);
}

/** Takes the mute off the layer on which the items lie of which `isOwn` says so; what else it kept silent stays so. */
export function keepHeard(project, isOwn) {
  const carrierOf = carrierTest(project);
  const items = [...eachItem(project, SOUNDING)].map(({ item }) => item);
  const layer = carrierOf(items.find(isOwn) ?? {});
  if (!layer?.muted) return;
  const others = new Set(items.filter((item) => carrierOf(item) === layer && !isOwn(item)));
  delete layer.muted;
  keepSilent(project, (item) => others.has(item));
}
