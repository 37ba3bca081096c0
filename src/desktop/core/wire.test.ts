import { expect, test } from 'vitest';
import { inPieces, MORE } from './wire.js';

test('a text arrives whole whatever its pieces begin with', () => {
  for (const text of ['', '+', 'abc+def+', '++++++++', 'ab😀cd', '...+..']) {
    const pieces = [...inPieces(text, 3)];
    expect(pieces.findIndex((piece) => !piece.startsWith(MORE))).toBe(pieces.length - 1);
    expect(pieces.map((piece) => piece.slice(1)).join('')).toBe(text);
  }
});
