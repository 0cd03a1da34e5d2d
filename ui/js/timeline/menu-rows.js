// The rows in the menu of timeline items. What such items can never do has no row; what they cannot do right
// now has a grey one that says why. `items` are the picked ones, `tl` is the timeline, for their places.
import { K, clipOfSound, labelColors, speedOf } from '../adv.js';
import { keysText } from '../keys.js';
import {
  deleteSelection,
  freezeHere,
  groupSelection,
  linkSound,
  moveClipToLayer,
  moveItemToMainLayer,
  nestSelection,
  reverseItems,
  setLabel,
  splitAtPlayhead,
  unNestItem,
  ungroupSelection,
  unlinkSound,
} from '../ops.js';
import { replaceableOf } from '../replace/replace-ops.js';
import { M } from '../stage-api.js';
import { openSpeed } from './speed.js';

const NO_SPEED = new Set(['title', 'shape', 'adjust', 'comp']);
export const SEP = { sep: true };
const film = ({ type }) => type === 'clip' || type === 'overlay';
export const row = (label, icon, run, why, more) => ({
  label,
  icon,
  run,
  disabled: !!why,
  hint: why || '',
  ...more,
});
const fileOf = (S, item) => S.media(item.media);
const isPicture = (S, item) => fileOf(S, item)?.kind === 'image' || item.still;
const hasSound = (S, item) => {
  const file = fileOf(S, item);
  return !!file && file.kind !== 'image' && file.hasAudio !== false;
};

export function speedRows(S, items, at) {
  const able = items.filter(({ type, item }) => !NO_SPEED.has(type) && !item.nest);
  return able.length ? [row('Speed…', 'gauge', () => openSpeed(S, able, at))] : [];
}

export function filmRows(S, ctx, tl, items) {
  const [one] = items;
  const able = items.filter((it) => film(it) && !isPicture(S, it.item) && !it.item.nest);
  const back = able.length > 0 && able.every(({ item }) => item.reverse);
  const inside = (it) => {
    const { start, end } = tl.placeOf(it.id);
    return S.time > start + 0.05 && S.time < end - 0.05;
  };
  const single = items.length === 1 && able.length === 1;
  const source = items.length === 1 && fileOf(S, one.item) ? one.item : null;
  const rows = [];
  if (able.length)
    rows.push(
      row(back ? 'Play forwards again' : 'Reverse', 'rewind', () =>
        reverseItems(S, ctx.copies, able),
      ),
    );
  if (single)
    rows.push(
      row(
        'Freeze frame here',
        'snowflake',
        () => freezeHere(S, one.type, one.id),
        inside(one) ? '' : 'Move the playhead onto the clip.',
      ),
    );
  if (source && ctx.hasPanel?.('source'))
    rows.push(
      row('Show in Source', 'film', () => {
        const length = K.itemLength(source) * speedOf(source);
        const range = { in: source.in ?? 0, out: source.out ?? (source.in ?? 0) + length };
        window.dispatchEvent(
          new CustomEvent('ovr-source-open', { detail: { mediaId: source.media, range } }),
        );
      }),
    );
  if (replaceableOf(items).length)
    rows.push(row('Replace clip…', 'refresh', () => ctx.openReplaceClip(items)));
  return rows;
}

export function soundRows(S, items) {
  const clips = items.filter(film);
  const sounds = items.filter(({ type }) => type === 'audio');
  const linked = items.filter(({ item }) => item.link);
  const pair = items.length === 2 && clips.length === 1 && sounds.length === 1;
  const same = pair && clips[0].item.media === sounds[0].item.media;
  const apart = same && !(clips[0].item.link && clips[0].item.link === sounds[0].item.link);
  if (apart) return [row('Link sound', 'link', () => linkSound(S, clips[0].id, sounds[0].id))];
  const [one] = clips;
  if (!linked.length)
    return items.length === 1 && one && !one.item.detached && hasSound(S, one.item)
      ? [row('Unlink sound', 'unlink', () => unlinkSound(S, one))]
      : [];
  const owner = linked.find(film) ?? clipOfSound(S.project, linked[0].item) ?? linked[0];
  const back = () => linkSound(S, one.id, sounds[0].id, true);
  return [
    row('Unlink sound', 'unlink', () => unlinkSound(S, { id: owner.id })),
    ...(same ? [row('Put the sound back into the clip', 'undo-2', back)] : []),
  ];
}

export function groupRows(S, items) {
  const groups = new Set(items.map(({ item }) => item.group));
  const whole = groups.size === 1 && !groups.has(undefined);
  const group = () => groupSelection(S, items);
  const ungroup = () => ungroupSelection(S, items);
  const rows = [];
  if (items.length > 1 && !whole)
    rows.push(row('Group', 'group', group, '', { kbd: keysText('group') }));
  if (items.some(({ item }) => item.group))
    rows.push(row('Ungroup', 'ungroup', ungroup, '', { kbd: keysText('ungroup') }));
  return rows;
}

export function labelRow(S, items) {
  const shared = new Set(items.map(({ item }) => item.label));
  return {
    label: 'Label',
    icon: 'tag',
    swatches: labelColors().map(({ index, name, color }) => ({
      name,
      color,
      on: shared.size === 1 && shared.has(index),
      run: () => setLabel(S, items, index),
    })),
    noneLabel: 'None',
    onNone: () => setLabel(S, items, null),
  };
}

export function sequenceRows(S, items) {
  const nest = row('Nest into a new sequence', 'layers', () => nestSelection(S, items));
  if (items.length > 1 || !items[0].item.nest) return [nest];
  return [
    nest,
    row('Open sequence', 'folder-open', () => S.openNest(items[0].id)),
    row('Take apart', 'ungroup', () => unNestItem(S, items[0].id)),
  ];
}

export function layerRows(S, items) {
  const ids = items.map(({ id }) => id);
  if (items.every(({ type }) => type === 'clip')) {
    const others = M.tracksOfKind(S.project, 'video').filter((track) => !track.main);
    return [
      SEP,
      {
        ...row(
          'Move to layer',
          'layers-2',
          null,
          others.length ? '' : 'There is no other video layer. Add one first.',
        ),
        sub: others.map((track) => ({
          label: M.trackLabel(track),
          run: () => moveClipToLayer(S, ids, track.id),
        })),
      },
    ];
  }
  if (items.every(({ type, item }) => type === 'overlay' && !item.nest))
    return [SEP, row('Move to main video layer', 'layers-2', () => moveItemToMainLayer(S, ids))];
  return [];
}

export function cutRows(S, tl, items) {
  const covers = items.some(({ id }) => {
    const { start, end } = tl.placeOf(id);
    return S.time > start + 0.05 && S.time < end - 0.05;
  });
  const why = covers ? '' : 'Move the playhead onto it.';
  const split = (label, command, opts) =>
    row(label, command === 'split' ? 'scissors' : '', () => splitAtPlayhead(S, opts), why, {
      kbd: keysText(command),
    });
  return [
    SEP,
    split('Split at playhead', 'split'),
    split('Split and remove the left part', 'trim-left', { remove: 'left' }),
    split('Split and remove the right part', 'trim-right', { remove: 'right' }),
    deleteRow(S, items.length, 'items'),
  ];
}

export const deleteRow = (S, n, words) =>
  row(n > 1 ? `Delete ${n} ${words}` : 'Delete', 'trash', () => deleteSelection(S), '', {
    kbd: keysText('delete'),
    danger: true,
  });
