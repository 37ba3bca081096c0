export { piecePicture, previewSoon } from './preview.js';
export { pieceFile } from './piece_file.js';
