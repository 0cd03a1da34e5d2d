// How the picked items come in, go out and keep moving, for the inspector.
import {
  AMOUNT_MAX,
  DUR_MAX,
  DUR_MIN,
  LOOP_SPEED_MAX,
  LOOP_SPEED_MIN,
  PRESETS,
  STAGGER_GAP_MAX,
  motionTimes,
  presetById,
  presetDefaults,
} from '../../stage/motion.js';
import { ic } from '../../icons/icons.js';
import { $, $$, el, putText } from '../dom.js';
import { durText } from '../format.js';
import { insideItem, span } from '../items/item-api.js';
import { rowFrame } from '../items/item-rows.js';
import { dirSegHtml, paintDirSeg } from '../items/title-anim-ui.js';
import { reducedMotion, tryEase } from '../keyframes/ease-try.js';
import { foldsUnder, perChange, section } from '../panel-kit.js';
import { openPopover, toast } from '../ui.js';
import { logCurve } from './bezier-model.js';
import { easeField, easeName } from './ease-field.js';
import { SIDES, clearSide, givePreset, motionAt, patchSide, readableAt } from './motion-api.js';
import { browserState, createMotionBrowser } from './motion-browser.js';
import {
  DIFFERENT,
  SIDE_WORD,
  carriers,
  commonControls,
  presetButtonText,
  targetsFor,
} from './motion-ui-model.js';

const BUSY = 'Pause the player to see the motion.';
const ONE = 'Select one item to play its motion';
const UNITS = [
  ['letter', 'Letters'],
  ['word', 'Words'],
  ['line', 'Lines'],
];
const STARTS = [
  ['start', 'Start'],
  ['centre', 'Centre'],
  ['end', 'End'],
];
const POPOVER = 330; // px

const easeOpen = { in: true, out: false }; // stays while the page runs

/**
 * Plays one side of an item in the player, which then shows the real picture again; false when the player
 * is busy.
 */
export function playMotion(S, ref, side) {
  const item = S.itemOf(ref.type, ref.id);
  const { start, dur } = span(S, ref.type, item);
  const end = start + dur;
  const { inD, outD } = motionTimes(motionAt(S, ref), dur);
  const [from, to] = {
    in: [start - 0.25, start + inD + 0.3],
    out: [end - outD - 0.3, end + 0.25],
    loop: [start, start + Math.min(3, dur)],
  }[side];
  const first = Math.max(0, from);
  const spec = { from: first, to: Math.max(to, first + 0.2), label: `${SIDE_WORD[side]} motion` };
  return tryEase(S, { project: S.project, ...spec });
}

/**
 * Plays a motion that was just chosen. The playhead leaves a moment at which the item has not come in yet, or
 * is gone already: who chose a motion goes on with something that can be seen.
 */
export function showMotion(S, ctx, ref, side) {
  if (ctx.playing?.()) return;
  if (insideItem(S, ref.type, S.itemOf(ref.type, ref.id))) S.seek(readableAt(S, ref));
  if (!reducedMotion()) playMotion(S, ref, side);
}

/** Writes the section "Motion"; nothing where no picked item can move. */
export function mountMotion(host, env) {
  const moving = carriers(env.refs);
  if (moving.length) section(host, 'Motion', { rows: (body) => motionRows(body, env, moving) });
}

function motionRows(body, env, moving) {
  const { S, refs } = env;
  const motions = perChange(S, () => moving.map((ref) => motionAt(S, ref)));
  for (const side of SIDES) block({ ...env, refs: moving, motions }, body, side);
  if (moving.length === refs.length) return;
  const line = el('<p class="col-hint"></p>');
  line.textContent = `Motion changes ${moving.length} of the ${refs.length} items: the others cannot have motion.`;
  body.append(line);
}

function block(env, host, side) {
  const { S, refs, fields, motions } = env;
  const word = SIDE_WORD[side];
  const ids = () => motions().map((motion) => motion[side]?.id ?? null);
  env.watch(() => ids().join());
  const root = el(`
    <div class="mo-block">
      <header><span>${word}</span>
        <button class="select mo-preset" type="button" aria-label="${word} motion" aria-haspopup="dialog"></button>
        <button class="ib sm" type="button" data-do="play">${ic('play', 14)}</button>
        <button class="ib sm" type="button" data-do="remove" title="Remove the ${side} motion" aria-label="Remove the ${side} motion">${ic('x', 14)}</button>
      </header>
    </div>`);
  host.append(root);
  const [preset, play, remove] = $$('button', root);
  const playable = refs.length === 1;
  play.title = playable ? `Play the ${side} motion` : ONE;
  play.setAttribute('aria-label', play.title);
  preset.addEventListener('click', () => choosePreset(env, preset, side));
  play.addEventListener('click', () => playMotion(S, refs[0], side) || toast(BUSY));
  remove.addEventListener('click', () => clearSide(S, refs, side));
  fields.push(() => {
    const now = ids();
    const any = now.some(Boolean);
    putText(preset, presetButtonText(now, PRESETS));
    play.disabled = !playable || !any;
    remove.disabled = !any;
  });
  const used = ids().filter(Boolean).map(presetById);
  if (used.length) settings(env, root, side, commonControls(used, side));
}

function choosePreset(env, anchor, side) {
  const { S, ctx, refs, motions } = env;
  let popover = null;
  const browser = createMotionBrowser({
    ctx,
    state: browserState(side),
    fixedSide: side,
    current() {
      const ids = new Set(motions().map((motion) => motion[side]?.id ?? null));
      return ids.size === 1 ? { id: [...ids][0] } : {};
    },
    onPick(preset, _, dir, fromDir) {
      if (fromDir) {
        const { ok } = targetsFor(refs, preset);
        return void patchSide(S, ok, side, { dir }, { label: 'Change direction' });
      }
      popover.close();
      if (!preset) clearSide(S, refs, side);
      else if (givePreset(S, refs, preset, side, dir))
        showMotion(S, ctx, targetsFor(refs, preset).ok[0], side);
    },
  });
  popover = openPopover(anchor, browser.el, {
    width: POPOVER,
    className: 'mo-pop',
    label: `${SIDE_WORD[side]} motion`,
    onClose: browser.destroy,
  });
  $('input', browser.el).focus();
}

/** The rows of one side, for what all its presets have. */
function settings(env, host, side, has) {
  const { S, refs, rows, fields, ends, motions } = env;
  const loop = side === 'loop';
  const sides = () => motions().flatMap((motion) => motion[side] ?? []);
  /** The value that all sides share, or null. */
  const shared = (read) => {
    const values = sides().map(read);
    const first = JSON.stringify(values[0]);
    const same = values.every((v) => v === values[0] || JSON.stringify(v) === first);
    return same ? (values[0] ?? null) : null;
  };
  const patch = (what, change, opts) =>
    patchSide(S, refs, side, change, {
      key: `mo:${refs.map(({ id }) => id)}:${side}:${what}`,
      ...opts,
    });
  const usual = (key) => {
    const id = shared((one) => one.id);
    return id ? presetDefaults(id, side)[key] : undefined;
  };
  const number = (key, o) =>
    fields.push(
      rows.number(host, {
        txLabel: 'Change motion',
        usual: usual(key),
        ...o,
        current: () => shared((one) => one[key]),
        write: (v, live) => patch(key, { [key]: v }, { live: !!live }),
      }),
    );

  if (has.dir) {
    const row = rowFrame(host, {});
    row.body.innerHTML = `<div class="row-select tr-row"><span>Direction</span>${dirSegHtml(side === 'out')}</div>`;
    row.body.addEventListener('click', ({ target }) => {
      const dir = target.closest('.dir')?.dataset.dir;
      if (dir) patch('dir', { dir });
    });
    const dirOf = (one) => one.dir;
    fields.push(() => paintDirSeg(row.body, shared(dirOf)));
  }
  if (loop)
    number('speed', {
      label: 'Speed',
      min: LOOP_SPEED_MIN,
      max: LOOP_SPEED_MAX,
      step: 0.05,
      dec: 2,
      unit: ' /s',
      title: 'How often it moves in a second.',
      curve: logCurve(LOOP_SPEED_MIN, LOOP_SPEED_MAX),
    });
  else {
    number('dur', {
      label: 'Speed',
      min: DUR_MIN,
      max: DUR_MAX,
      step: 0.01,
      dec: 2,
      unit: ' s',
      curve: logCurve(DUR_MIN, DUR_MAX),
    });
    const line = el('<p class="col-hint mo-dur"></p>');
    host.append(line);
    fields.push(() => {
      const dur = shared((one) => one.dur);
      putText(line, dur === null ? DIFFERENT : durText(dur, S.fps));
    });
  }
  if (has.amount)
    number('amount', {
      label: 'Strength',
      min: loop ? -AMOUNT_MAX : 0,
      max: AMOUNT_MAX,
      step: 0.05,
      mul: 100,
      unit: '%',
    });
  if (has.stagger) {
    const stagger = (key) => ({
      current: () => shared((one) => one.stagger[key]),
      write: (v, live) =>
        patch(key, (now) => ({ stagger: { ...now.stagger, [key]: v } }), { live: !!live }),
    });
    fields.push(rows.select(host, { label: 'Unit', options: UNITS, ...stagger('unit') }));
    const gap = stagger('gap');
    fields.push(
      rows.number(host, {
        label: 'Gap',
        min: 0,
        max: STAGGER_GAP_MAX,
        step: 0.01,
        dec: 2,
        unit: ' s',
        ...gap,
        title: 'The time from one letter, word or line to the next.',
      }),
    );
    const auto = el(
      '<button class="btn sm ghost" type="button" title="The motion spaces them itself">Auto</button>',
    );
    auto.addEventListener('click', () => gap.write(null));
    host.lastElementChild.append(auto);
    fields.push(() =>
      auto.setAttribute('aria-pressed', String(sides().every((one) => one.stagger.gap === null))),
    );
    fields.push(rows.select(host, { label: 'From', options: STARTS, ...stagger('from') }));
  }
  if (has.ease) easing({ S, host, side, fields, ends }, shared, patch);
}

function easing({ S, host, side, fields, ends }, shared, patch) {
  const head = el(
    `<button class="mo-fold" type="button">${ic('chevron-right', 14)}<span>Easing</span><small class="ellipsis"></small></button>`,
  );
  const body = el('<div class="mo-easing"></div>');
  host.append(head, body);
  const getSpec = () => shared((one) => one.ease);
  foldsUnder(head, body, easeOpen, side, () => {
    const field = easeField(S, {
      getSpec,
      label: 'Change easing',
      getDur: () => shared((one) => one.dur),
      write: (ease, live) => patch('ease', { ease }, { live: !!live, label: 'Change easing' }),
    });
    body.append(...field.parts);
    ends.push(field.destroy);
    fields.push(field.update);
  });
  fields.push(() => putText(head.lastElementChild, easeName(getSpec())));
}
