// Putting another file in the place of picked items.
import { clipReplacedText } from './replace-model.js';
import { M } from './stage-api.js';
import { editTracks } from './tracks.js';
import { toast } from './ui.js';

const LABEL = 'Replace clip';

/** The picked clips, pictures and sounds that play a file: [{type, id, item}]. */
export const replaceableOf = (list) =>
  list.filter(
    ({ type, item }) =>
      ['clip', 'overlay', 'audio'].includes(type) &&
      item?.media &&
      !item.nest &&
      item.kind !== 'sfx',
  );

/** Gives the items {type, id, item} the file `media`, as one undo step. */
export function applyToItems(S, ctx, list, media) {
  const items = replaceableOf(list);
  if (!items.length) {
    toast('Select a clip, picture or sound first.');
    return false;
  }
  ctx.pause?.();
  const file = S.media(media.id) ?? media;
  const from = file.kind !== 'image' && file.sourceIn > 0 ? file.sourceIn : 0;
  const ids = items.map(({ id }) => id);
  let r = null;
  const change = (project) => (r = M.replaceItemMedia(project, ids, file, { in: from }));
  if (!editTracks(S, LABEL, change, undefined, toast)) return false;
  const sounds = items.every(({ type }) => type === 'audio');
  const kind = sounds ? 'audio' : file.kind === 'image' ? 'image' : 'video';
  const undo = () => {
    if (S.lastUndoLabel === LABEL) S.undo();
    else toast('Use Undo in the timeline bar to step back.');
  };
  toast([clipReplacedText(items.length, [kind], file.name), ...r.notes].join(' '), {
    kind: 'ok',
    timeout: 12000,
    action: { label: 'Undo', run: undo },
  });
  return true;
}
