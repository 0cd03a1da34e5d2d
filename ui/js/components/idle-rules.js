// Settings of ready-made components that change nothing at the moment, because of another one.
import { liveInfo } from '../../stage/components/live.js';
import { barsOf } from '../../stage/components/solids/pieces.js';

const off = (id) => (v) => v[id] === false;
const other = (id, value) => (v) => id in v && v[id] !== value;

/** [when, which]; a piece has each id with one meaning only. */
const IDLE = [
  [(v) => v.shape === 'cube', ['w', 'd', 'h']],
  [off('badge'), ['value', 'unit', 'decimals', 'sep']],
  [off('total'), ['totalLabel', 'each', 'unit', 'decimals']],
  [off('ratio'), ['ratioText']],
  [off('values'), ['unit', 'decimals', 'sep']],
  [(v) => v.highlight >= 1 && v.highlight <= barsOf(v.data).length, ['colours']],
  [other('preset', 'custom'), ['list']],
  [other('camera', 'own'), ['yaw', 'pitch']],
  [other('palette', 'custom'), ['colour']],
  [off('card'), ['radius', 'cardc']],
  [off('box'), ['radius', 'cardc']],
  [off('bar'), ['ends', 'accent', 'accent2', 'track']],
  [off('brackets'), ['length']],
  [off('rec'), ['recText', 'blink', 'recc']],
  [off('battery'), ['level']],
  [off('jitter'), ['jit']],
  [off('cross'), ['crossSize']],
];

/** The ids of a component's settings that do nothing while the others have these values. */
export function idleSettings(def, values) {
  if (!liveInfo(def)) return new Set();
  return new Set(IDLE.flatMap(([when, ids]) => (when(values) ? ids : [])));
}
