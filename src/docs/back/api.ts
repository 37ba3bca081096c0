export { exportDoc } from './export.js';
export { readTextFile } from './read_text.js';
