// What the project model needs to know of components, without the engine that draws them.
import { clampNum, isPlain, roundTo } from '../model/numbers.js';

const KB = 1024;
const MB = 1024 * KB;

/** Limits of a component's definition and of the items that show it; sizes in bytes. */
export const LIMITS = Object.freeze({
  htmlBytes: 48 * KB,
  cssBytes: 32 * KB,
  motionBytes: 32 * KB,
  jsonBytes: 64 * KB,
  controls: 40,
  steps: 300,
  elements: 600,
  filterPiecesWarn: 60,
  pictures: 24,
  pictureBytes: 8 * MB,
  picturesBytes: 40 * MB,
  fonts: 4,
  fontBytes: 4 * MB,
  sizeFrames: 4,
  defsPerProject: 64,
  textMax: 1000,
  textMaxDefault: 80,
  textLines: 60,
  nameMax: 80,
  labelMax: 60,
  idMax: 40,
  classesPerElement: 20,
  depth: 48,
  layers: 4,
  choiceOptions: 12,
  minLength: 0.2,
  maxLength: 600,
  phaseMax: 30,
  speedMin: 0.25,
  speedMax: 4,
  stepTimeMax: 600,
  staggerMax: 10,
  motionStringMax: 200,
  numberAbsMax: 1_000_000_000,
});

export const COMP_KEY_RE = /^k-[a-z0-9]{2,32}$/;
export const isCompKey = (key) => typeof key === 'string' && COMP_KEY_RE.test(key);

export const CONTROL_ID_RE = /^[A-Za-z][A-Za-z0-9_-]{0,39}$/;
const VALUE_JSON_MAX = 2000;

function storedValue(v) {
  if (typeof v === 'string' || typeof v === 'boolean') return v;
  if (typeof v === 'number') return Number.isFinite(v) ? v : undefined;
  if (!isPlain(v)) return undefined;
  const json = JSON.stringify(v);
  return json.length <= VALUE_JSON_MAX ? JSON.parse(json) : undefined;
}

/** An item's values as far as they can be kept without knowing its definition. */
export function storedValues(values) {
  if (!isPlain(values)) return {};
  const kept = Object.entries(values)
    .filter(([id]) => CONTROL_ID_RE.test(id))
    .map(([id, v]) => [id, storedValue(v)])
    .filter(([, v]) => v !== undefined);
  return Object.fromEntries(kept.slice(0, LIMITS.controls));
}

/** The speeds of an item's in and out parts; null when both are the design's own. */
export function storedTiming(timing) {
  const speed = (v) => roundTo(clampNum(v, LIMITS.speedMin, LIMITS.speedMax, 1), 4);
  const out = { in: speed(timing?.in), out: speed(timing?.out) };
  return out.in === 1 && out.out === 1 ? null : out;
}

export const COMP_TEXT = Object.freeze({
  missing: 'The component of this item is missing.',
  problem: 'This component has a problem',
  split: 'A component can not be split. Trim it, or copy it and trim the copy.',
  main: 'A component can not go onto the main video layer.',
  speed: 'A component has no speed. Change how fast it comes in and goes out with its timing.',
  transition:
    'Items on video layers have no transitions. A component comes in and goes out with its own motion.',
});
