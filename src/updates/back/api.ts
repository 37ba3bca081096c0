export { openInstaller } from './installer.js';
export { openUpdates } from './updates.js';
