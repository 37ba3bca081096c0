export { applyStaged, type Applied } from './apply.js';
export { check, decline } from './import_offer.js';
export { setupPaths, type StorePaths } from './paths.js';
export { quietStart } from './quiet_start.js';
export { stage, unstage } from './stage.js';
