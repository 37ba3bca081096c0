export { openInstaller } from './installer.js';
export { openUpdates, type Updates } from './updates.js';
