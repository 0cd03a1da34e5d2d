// How the picked items come in, go out and keep moving, for the inspector.
import { MOTION_TYPES } from '../../stage/model/catalog.js';
import { PRESETS, motionOf, presetDefaults } from '../../stage/motion.js';
import { findItem } from '../items/item-api.js';
import { itemRows } from '../items/item-rows.js';
import { section, tryEdit } from '../panel-kit.js';
import { M } from '../stage-api.js';

const SIDES = [
  ['in', 'Comes in'],
  ['out', 'Goes out'],
  ['loop', 'All the time'],
];

/** The picked items that can move. */
export const movingRefs = (refs) => refs.filter(({ type }) => MOTION_TYPES.includes(type));

/** Writes the section "Motion"; nothing where no picked item can move. `fields` takes what repaints. */
export function mountMotion(host, { S, refs, fields, rows = itemRows(S) }) {
  const moving = movingRefs(refs);
  if (!moving.length) return;
  const { body } = section(host, 'Motion');
  const words = moving.every(({ type }) => type === 'title');
  const idOf = ({ type, id }, side) =>
    motionOf(findItem(S.project, type, id) ?? {})?.[side]?.id ?? '';
  for (const [side, label] of SIDES) {
    const list = PRESETS.filter((preset) => preset.sides.includes(side) && (words || !preset.text));
    fields.push(
      rows.select(body, {
        ...{
          label,
          usual: '',
          options: [['', 'None'], ...list.map(({ id, label: l }) => [id, l])],
        },
        current() {
          const ids = new Set(moving.map((ref) => idOf(ref, side)));
          return ids.size > 1 ? null : [...ids][0];
        },
        write(preset) {
          const motion = preset ? presetDefaults(preset, side) : null;
          tryEdit(S, 'Change motion', (project) => M.setMotion(project, moving, side, motion), {
            src: 'insp',
          });
        },
      }),
    );
  }
  if (moving.length === refs.length) return;
  const line = document.createElement('p');
  line.className = 'col-hint';
  line.textContent = `Motion changes ${moving.length} of the ${refs.length} items: the others cannot have motion.`;
  body.append(line);
}
