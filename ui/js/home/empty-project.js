// A new project that starts without a file.
import { FPS, SHAPES } from '../defaults.js';

const NAMES = ['Vertical 9:16', 'Landscape 16:9', 'Square 1:1', 'Portrait 4:5'];

export const EMPTY_SHAPES = SHAPES.slice(0, 4).map(({ id, width, height }, i) => ({
  id,
  width,
  height,
  label: NAMES[i],
  size: `${width} × ${height}`,
}));
export const EMPTY_SHAPE_DEFAULT = '9:16';
export const EMPTY_NAME_DEFAULT = 'Untitled project';

export function emptyProjectSpec(name, shapeId, fps) {
  const { width, height } = EMPTY_SHAPES.find((shape) => shape.id === shapeId) ?? EMPTY_SHAPES[0];
  return {
    name: String(name ?? '').trim() || EMPTY_NAME_DEFAULT,
    canvas: { width, height, fps: FPS.includes(fps) ? fps : 30 },
  };
}

/** Gives a project the chosen frame; the first video added later does not change it. */
export function applyEmptySpec(project, spec) {
  project.canvas = { ...project.canvas, ...spec.canvas };
  project.canvasFixed = true;
}
