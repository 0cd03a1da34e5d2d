// What the export dialog knows about a project before it asks anything.
import { findNest } from '../../stage/model/items.js';
import { count, dirName } from '../format.js';
import { isMissing } from '../project-panel/media-status.js';
import { fpsText, sizeText } from '../sequences.js';
import { isSfxSound } from '../sounds/sound-packs-model.js';
import { M } from '../stage-api.js';

const NEST_DEPTH = 4;

/** A name that every file system takes. */
export const cleanFileName = (name) =>
  String(name ?? '')
    .replace(/[\\/:*?"<>|]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim() || 'Video';

export const fileNameOf = (root, id) =>
  cleanFileName(
    id === 'main' ? root.name : `${root.name} - ${findNest(root, id)?.name || 'Sequence'}`,
  );

/** The first media file that a sequence shows, for its picture; "" when there is none. */
export function firstMedia(root, project) {
  let clip = project.clips?.[0];
  for (let i = 0; i < NEST_DEPTH && clip?.nest; i++) clip = findNest(root, clip.nest)?.clips?.[0];
  return clip?.media ?? '';
}

const even = (v) => Math.round(v / 2) * 2;

/** The picture size that an export makes. */
export function pictureSize({ width, height }, resolution) {
  const short = Math.min(width, height);
  const scaled = (to) => ({
    width: even((width * to) / short),
    height: even((height * to) / short),
  });
  if (resolution === '720p' && short > 720) return scaled(720);
  return resolution === '4k' && short < 2160 ? scaled(2160) : { width, height };
}

export function soundText(project) {
  const effects = project.audio.filter(isSfxSound).length;
  const music = project.audio.length - effects;
  const parts = [
    M.linkedSounds(project).some(({ muted }) => !muted) && 'Sound of the video',
    music && `${music} music`,
    effects && count(effects, 'sound effect', 'sound effects'),
  ];
  return parts.filter(Boolean).join(', ') || 'None';
}

export const frameText = ({ width, height, fps }) => `${sizeText(width, height)}, ${fpsText(fps)}`;

/** Why a sequence cannot be exported, or "". `tools` is the sentence about missing tools. */
export function blockOf(root, project, { id, length, tools }) {
  if (!(length > 0)) {
    return id === 'main'
      ? 'The timeline is empty. Add text, a shape or a file first.'
      : 'This sequence is empty. Put something in it first.';
  }
  const known = new Set(root.media.map((media) => media.id));
  const lost = project.clips.filter((clip) => !clip.nest && !known.has(clip.media)).length;
  if (lost) return `${count(lost, 'clip uses', 'clips use')} a file that is missing.`;
  const items = [...project.clips, ...project.overlays, ...project.audio];
  const gone = items.filter((item) => item.media && isMissing(item.media)).length;
  if (gone) {
    return `${count(gone, 'item uses a file that is', 'items use files that are')} not on your computer any more. Right-click the file in Project and choose Locate file.`;
  }
  return tools;
}

/** What the layers leave out of the file, or "". */
export function layerNote(project, format) {
  const tracks = project.tracks ?? [];
  const solo = tracks.some((track) => track.kind === 'audio' && track.solo);
  const silent = (track) => track.muted || (solo && track.kind === 'audio' && !track.solo);
  const unheard = tracks.filter((track) => {
    if (silent(track)) return true;
    return track.hidden && (format === 'mp4' || (track.kind === 'video' && !track.main));
  }).length;
  if (!unheard) return '';
  const what = format === 'mp4' ? 'video' : 'sound';
  const note = `${count(unheard, 'layer is', 'layers are')} muted or hidden and will not be in the ${what}.`;
  return solo ? `${note} Solo is on, so only the solo layers are heard.` : note;
}

/** {project, length, canvas} of a sequence. */
export function sequenceFacts(root, row) {
  const project = row.main ? root : (M.sequenceProject(root, row.id) ?? root);
  return { project, length: row.duration, canvas: M.sequenceCanvas(root, row.id) };
}

/**
 * Where the file goes, as options of the request. The save panel asked about the one path that it
 * gave; any other name must not replace a file. Without a place the program names the file itself,
 * in `exports`, the project's folder for them, unless the person typed a name.
 */
export function outputOptions({ path, name, named, format }, exports) {
  if (!path && !(named && exports)) return { outPath: '' };
  const outPath = `${path ? dirName(path) : exports}/${cleanFileName(name)}.${format}`;
  return outPath === path ? { outPath } : { outPath, replace: false };
}
