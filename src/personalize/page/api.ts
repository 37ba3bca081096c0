export { piecePicture, previewSoon } from './preview.js';
