export { evenPicture } from './even_picture.js';
export { make } from './vector.js';
