export { make } from './vector.js';
