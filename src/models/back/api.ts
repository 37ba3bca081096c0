export { importFolder } from './imports.js';
