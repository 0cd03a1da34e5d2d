// A number that may have keyframes: its row with the diamond, the arrows to the keyframes beside the
// playhead, and how it moves on from the one under it.
import { nearestFrame } from '../../stage/model/frames.js';
import { ic } from '../../icons/icons.js';
import { el, putHidden } from '../dom.js';
import {
  K,
  findItem,
  hasKeys,
  keyAt,
  keyTimesOf,
  localTime,
  setPlain,
  span,
  val,
  write,
} from '../items/item-api.js';
import { itemRows } from '../items/item-rows.js';
import { showMenu } from '../ui/point-menu.js';
import { easeSection } from './ease-section.js';

/**
 * Adds the row of a property to `host`. `env` has the session `S`, `fields` (a list that takes functions
 * which repaint) and, where it has some already, the panel's `rows`.
 *
 * `o`: `type` and `id` of the item, or `refs` [{type, id}] for several, which then share the value and
 * have no diamond; `prop`, which may also be one that takes no keyframes; the options of the number field; `usual`, which a reset brings back;
 * `pre(item, project)`, which may refuse a change with a sentence; `put(project, item, v)`, where a value
 * without keyframes has a setter of its own. Answers {el, nf, update}.
 */
export function kfNumber(env, host, o) {
  const { S, fields, rows = itemRows(S) } = env;
  const { type, id, prop, label, pre, put, refs = [{ type, id }], ...range } = o;
  const name = label.toLowerCase();
  const fps = () => S.fps ?? 30;
  const only = refs.length === 1 && K.KEY_PROPS.includes(prop) ? refs[0] : null;
  const itemOf = (ref) => findItem(S.project, ref.type, ref.id);
  const timeIn = (ref, item) => localTime(S, ref.type, item);

  // The panel may be told of a change that took the item away before it is built anew.
  const current = () => {
    const values = refs
      .map((ref) => [ref, itemOf(ref)])
      .filter(([, item]) => item)
      .map(([ref, item]) => val(item, prop, timeIn(ref, item)));
    return values.every((v) => v === values[0]) ? values[0] : null;
  };
  const edit = (what, change, opts) => {
    const all = (project) => {
      for (const ref of refs) {
        const item = findItem(project, ref.type, ref.id);
        if (item) change(item, timeIn(ref, item), project);
      }
    };
    try {
      S.edit(what, all, { src: 'insp', ...opts });
      return true;
    } catch (error) {
      // While a person drags over a place that is taken, the item stays before it.
      if (!opts?.live) S.tell(error.message || 'This did not work.');
      return false;
    }
  };
  const change = (v, live) => {
    const done = edit(
      `Change ${name}`,
      (item, t, project) => {
        pre?.(item, project);
        if (put && !hasKeys(item, prop)) put(project, item, v);
        else write(item, prop, v, t, fps());
      },
      { live: !!live, key: `insp:${refs.map((ref) => ref.id).join()}:${prop}` },
    );
    if (!done && !live) update();
  };
  const putPlain = (project, item, v) => (put ? put(project, item, v) : setPlain(item, prop, v));
  /** Takes the keyframes away; every item keeps `v`, or the value that shows. */
  const clear = (what, v) =>
    edit(what, (item, t, project) => {
      const now = v ?? val(item, prop, t);
      for (const key of keyTimesOf(item, prop)) K.removeKey(item, prop, key);
      putPlain(project, item, now);
    });

  const update = rows.number(host, {
    ...range,
    label,
    current,
    write: change,
    reset: (usual) => clear(`Reset ${name}`, usual),
    dblReset: change, // keyframes stay
  });
  const { row, field } = update;
  if (only) {
    const keys = keyControls(S, only, { prop, label, fps, edit, clear });
    row.lead.append(keys.diamond);
    field.el.append(keys.arrows);
    const eases = easeSection(S, only, { prop, after: row.el, fps, edit, clearAll: keys.clearAll });
    const paint = () => {
      update();
      field.el.classList.toggle('keyed', keys.update());
      eases();
    };
    paint();
    fields.push(paint);
    return { el: row.el, nf: field, update: paint };
  }
  fields.push(update);
  return { el: row.el, nf: field, update };
}

/** The diamond and the arrows of one property; `update()` answers whether it has keyframes. */
function keyControls(S, ref, { prop, label, fps, edit, clear }) {
  const diamond = el('<button class="kf" type="button"></button>');
  const arrows = el(`
    <span class="kf-arrows" hidden>
      <button type="button" title="Previous keyframe" aria-label="Previous keyframe">${ic('chevron-left', 13)}</button>
      <button type="button" title="Next keyframe" aria-label="Next keyframe">${ic('chevron-right', 13)}</button>
    </span>`);
  const item = () => findItem(S.project, ref.type, ref.id);
  const now = () => localTime(S, ref.type, item());
  const here = () => keyAt(item(), prop, now(), fps());
  const name = label.toLowerCase();

  const toggle = () =>
    edit(`Keyframe ${name}`, (one, t) => {
      const key = keyAt(one, prop, t, fps());
      if (key) K.removeKey(one, prop, key.t);
      else K.setKey(one, prop, t, val(one, prop, t));
    });
  const clearAll = () => clear(`Remove keyframes of ${name}`);
  diamond.addEventListener('click', toggle);
  diamond.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    showMenu(event.clientX, event.clientY, [
      { label: here() ? 'Remove keyframe here' : 'Add keyframe here', run: toggle },
      { label: 'Remove all keyframes', disabled: !hasKeys(item(), prop), run: clearAll },
    ]);
  });

  const near = (way) => {
    const { start } = span(S, ref.type, item());
    const frame = (t) => nearestFrame(t, fps());
    const times = keyTimesOf(item(), prop)
      .map((t) => start + t)
      .filter((t) => (frame(t) - frame(S.time)) * way > 0);
    return way > 0 ? times[0] : times.at(-1);
  };
  const steps = [...arrows.children].map((button, i) => ({ button, way: i ? 1 : -1 }));
  for (const { button, way } of steps)
    button.addEventListener('click', () => S.seekNear(near(way)));

  return {
    diamond,
    arrows,
    clearAll,
    update() {
      const one = item();
      const keyed = !!one && hasKeys(one, prop);
      const on = keyed && !!here();
      const state = on ? 'on' : keyed ? 'some' : 'none';
      if (diamond.dataset.s !== state) {
        diamond.dataset.s = state;
        diamond.title = on ? 'Remove the keyframe here' : 'Add a keyframe here';
        diamond.setAttribute('aria-label', `${diamond.title}: ${label}`);
        diamond.setAttribute('aria-pressed', String(on));
      }
      putHidden(arrows, !keyed);
      if (keyed) for (const { button, way } of steps) button.disabled = near(way) === undefined;
      return keyed;
    },
  };
}
