// A small room of solids, drawn as SVG: cameras, shapes, light and what stands before what.
export * from './components/solids/space.js';
export * from './components/solids/shapes.js';
export * from './components/solids/paint.js';
