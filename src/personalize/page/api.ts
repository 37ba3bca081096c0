export { piecePicture, previewSoon } from './preview.js';
export { madeDoubt, pieceFile, titleOf } from './piece_file.js';
