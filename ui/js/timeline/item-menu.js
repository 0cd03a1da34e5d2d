// The right-click menu of timeline items, and the popovers for speed, markers and keyframes.
import {
  EASINGS,
  K,
  clipOfSound,
  easeAt,
  keyProps,
  labelColors,
  lookup,
  markersOf,
  speedOf,
} from '../adv.js';
import { compMenuRows } from '../components/comp-menu.js';
import { el } from '../dom.js';
import { canPaste, copy, paste } from '../items/clipboards.js';
import { canCopy } from '../items/item-clip-ops.js';
import { keysText } from '../keys.js';
import {
  deleteSelection,
  freezeHere,
  groupSelection,
  linkSound,
  moveClipToLayer,
  moveItemToMainLayer,
  nestSelection,
  removeMarkerById,
  reverseItem,
  setLabel,
  splitAtPlayhead,
  toggleDisabled,
  unNestItem,
  ungroupSelection,
  unlinkSound,
  updateMarker,
} from '../ops.js';
import { replaceableOf } from '../replace/replace-ops.js';
import { M } from '../stage-api.js';
import { openPopover, toast } from '../ui.js';
import { showMenu } from '../ui/point-menu.js';
import { openSpeed } from './speed.js';

const NO_SPEED = new Set(['title', 'shape', 'adjust', 'comp']);
const SEP = { sep: true };
const MARKER_BLUE = 8;
const film = ({ type }) => type === 'clip' || type === 'overlay';
const row = (label, icon, run, why, more) => ({
  label,
  icon,
  run,
  disabled: !!why,
  hint: why || '',
  ...more,
});

/** `tl` is the timeline, for the places of its items. */
export function createItemMenu(S, ctx, tl) {
  let popover = null;
  const media = (item) => S.media(item.media);
  const picture = (item) => media(item)?.kind === 'image' || item.still;
  const hasSound = (item) => {
    const file = media(item);
    return !!file && file.kind !== 'image' && file.hasAudio !== false;
  };

  // --- the rows ------------------------------------------------------------------------------------------
  // What such items can never do has no row; what they cannot do right now has a grey one that says why.

  function speedRows(items, at) {
    const able = items.filter(({ type, item }) => !NO_SPEED.has(type) && !item.nest);
    return able.length ? [row('Speed…', 'gauge', () => openSpeed(S, able, at))] : [];
  }

  function filmRows(items) {
    const [one] = items;
    const able = items.filter((it) => film(it) && !picture(it.item) && !it.item.nest);
    const back = able.length > 0 && able.every(({ item }) => item.reverse);
    const inside = (it) => {
      const { start, end } = tl.placeOf(it.id);
      return S.time > start + 0.05 && S.time < end - 0.05;
    };
    const single = items.length === 1 && film(one) && !picture(one.item);
    const source = items.length === 1 && media(one.item) ? one.item : null;
    const rows = [];
    if (able.length)
      rows.push(
        row(back ? 'Play forwards again' : 'Reverse', 'rewind', () =>
          able.forEach(({ type, id }) => reverseItem(S, ctx.copies, type, id)),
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

  function soundRows(items) {
    const clips = items.filter(film);
    const sounds = items.filter(({ type }) => type === 'audio');
    const linked = items.filter(({ item }) => item.link);
    const pair = items.length === 2 && clips.length === 1 && sounds.length === 1;
    const same = pair && clips[0].item.media === sounds[0].item.media;
    const apart = same && !(clips[0].item.link && clips[0].item.link === sounds[0].item.link);
    if (apart) return [row('Link sound', 'link', () => linkSound(S, clips[0].id, sounds[0].id))];
    const [one] = clips;
    if (!linked.length)
      return items.length === 1 && one && !one.item.detached && hasSound(one.item)
        ? [row('Unlink sound', 'unlink', () => unlinkSound(S, one))]
        : [];
    const owner = linked.find(film) ?? clipOfSound(S.project, linked[0].item) ?? linked[0];
    const back = () => linkSound(S, one.id, sounds[0].id, true);
    return [
      row('Unlink sound', 'unlink', () => unlinkSound(S, { id: owner.id })),
      ...(same ? [row('Put the sound back into the clip', 'undo-2', back)] : []),
    ];
  }

  function groupRows(items) {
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

  function labelRow(items) {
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

  function sequenceRows(items) {
    const nest = row('Nest into a new sequence', 'layers', () => nestSelection(S, items));
    if (items.length > 1 || !items[0].item.nest) return [nest];
    return [
      nest,
      row('Open sequence', 'folder-open', () => S.openNest(items[0].id)),
      row('Take apart', 'ungroup', () => unNestItem(S, items[0].id)),
    ];
  }

  function layerRows(items) {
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

  function cutRows(items) {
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
      deleteRow(items.length, 'items'),
    ];
  }

  const deleteRow = (n, words) =>
    row(n > 1 ? `Delete ${n} ${words}` : 'Delete', 'trash', () => deleteSelection(S), '', {
      kbd: keysText('delete'),
      danger: true,
    });

  function build(under, at) {
    const items = S.selectionItems().filter(({ type, item }) => type !== 'caption' && item);
    const n = items.length;
    if (!n) return [];
    const comps = items.every(({ type }) => type === 'comp');
    const off = items.every(({ item }) => item.disabled);
    const shared = [
      ...ctx.itemRows.flatMap((rows) => rows(items, under)),
      SEP,
      row(off ? 'Enable' : 'Disable', off ? 'eye' : 'eye-off', () => toggleDisabled(S, items)),
      SEP,
      ...groupRows(items),
    ];
    if (comps)
      return [
        ...compMenuRows(S, items),
        ...shared,
        SEP,
        labelRow(items),
        SEP,
        deleteRow(n, 'components'),
      ];
    return [
      ...speedRows(items, at),
      ...filmRows(items),
      row(
        n > 1 ? `Copy ${n} items` : 'Copy',
        'copy',
        () => copy(S),
        canCopy(S) ? '' : 'Select something first.',
        { kbd: keysText('copy') },
      ),
      row(
        'Paste at the playhead',
        'clipboard',
        () => paste(S),
        canPaste() ? '' : 'Copy something first.',
        { kbd: keysText('paste') },
      ),
      ...shared,
      ...soundRows(items),
      SEP,
      labelRow(items),
      ...sequenceRows(items),
      ...layerRows(items),
      ...cutRows(items),
    ];
  }

  // --- markers and keyframes -----------------------------------------------------------------------------

  function openMarker(id, anchor) {
    const marker = markersOf(S.project).find((one) => one.id === id);
    if (!marker) return;
    const box = el(`
      <div class="mk-pop">
        <label class="field"><span>Marker name</span>
          <input class="input" maxlength="60" placeholder="For example: Hook ends" /></label>
        <div class="field"><span>Colour</span><div class="mk-colors" role="radiogroup" aria-label="Colour"></div></div>
        <div class="capedit-foot">
          <button class="btn sm ghost" type="button">Delete</button>
          <button class="btn sm primary" type="button">Done</button>
        </div>
      </div>`);
    const input = box.querySelector('input');
    const colors = box.querySelector('.mk-colors');
    const [remove, done] = box.querySelectorAll('.capedit-foot button');
    input.value = marker.name ?? '';
    let label = marker.label ?? MARKER_BLUE;
    let gone = false;
    const paint = () =>
      [...colors.children].forEach((node, i) =>
        node.setAttribute('aria-checked', String(i === label)),
      );
    for (const { index, name, color } of labelColors()) {
      const swatch = el('<button class="swatch" type="button" role="radio"></button>');
      swatch.style.setProperty('--c', color);
      swatch.title = name;
      swatch.setAttribute('aria-label', name);
      swatch.addEventListener('click', () => {
        label = index;
        paint();
      });
      colors.append(swatch);
    }
    paint();
    popover = openPopover(anchor, box, {
      width: 250,
      label: 'Marker',
      onClose() {
        const name = input.value.trim();
        const changed = name !== (marker.name ?? '') || label !== (marker.label ?? MARKER_BLUE);
        if (!gone && changed) updateMarker(S, id, { name, label });
      },
    });
    remove.addEventListener('click', () => {
      gone = true;
      popover.close();
      removeMarkerById(S, id);
    });
    done.addEventListener('click', () => popover.close());
    input.addEventListener('keydown', (event) => {
      if (event.key === 'Enter') popover.close();
    });
    setTimeout(() => input.select(), 20);
  }

  function openKey(x, y, type, id, t) {
    const { item } = lookup(S.project, id);
    const now = K.easeId?.(easeAt(item, t)) ?? easeAt(item, t);
    const at = (fn) => (it) => {
      for (const prop of keyProps(it)) fn(it, prop);
    };
    const ease = (value) =>
      S.updateItem(
        type,
        id,
        at((it, prop) => K.setEase(it, prop, t, value)),
        {
          label: 'Change easing',
        },
      );
    showMenu(x, y, [
      { title: 'Easing' },
      ...EASINGS.map((one) => ({
        label: one.name,
        checked: one.id === now,
        run: () => ease(one.id),
      })),
      ...(ctx.curveRows?.({ type, id, t, x, y, ease }) ?? []),
      SEP,
      { label: 'Go to this keyframe', run: () => S.seekStart(tl.startOf(type, id) + t) },
      {
        label: 'Delete keyframe',
        icon: 'trash',
        run: () =>
          S.updateItem(
            type,
            id,
            at((it, prop) => K.removeKey(it, prop, t)),
            {
              label: 'Delete keyframe',
            },
          ),
      },
    ]);
  }

  return {
    build,
    open(x, y, under) {
      const rows = build(under, { x, y });
      if (rows.length) popover = showMenu(x, y, rows);
      else toast('Select something first.');
    },
    openSpeed: (list, at) => openSpeed(S, list, at),
    openMarker,
    openKey,
    close: () => popover?.close(),
  };
}
