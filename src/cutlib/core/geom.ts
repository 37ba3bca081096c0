/** The geometry that texts, motifs and templates are drawn with. All sizes are in mm. */
export * from './geom/curves.js';
export * from './geom/figures.js';
export { path } from './geom/path_data.js';
export * from './geom/rings.js';
export * from './geom/shape.js';
export { K, TOL, type Shape } from './geom/clip.js';
