export { piecePicture, previewSoon } from './preview.js';
export { pieceFile, titleOf } from './piece_file.js';
