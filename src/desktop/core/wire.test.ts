import { expect, test } from 'vitest';
import { decode, encodeParts, inPieces, MORE } from './wire.js';

test('a text arrives complete, whatever its pieces begin with', () => {
  for (const text of ['', '+', 'abc+def+', '++++++++', 'ab😀cd', '...+..']) {
    const pieces = [...inPieces([text.slice(0, 2), text.slice(2)], 3)];
    expect(pieces.findIndex((piece) => !piece.startsWith(MORE))).toBe(pieces.length - 1);
    expect(pieces.map((piece) => piece.slice(1)).join('')).toBe(text);
  }
});

test('a message can be decoded from pieces of any length', () => {
  const bytes = { from: () => new Uint8Array(), to: () => '' };
  const message = ['save', ['é'.repeat(30_000), '\0odd', `${'"'.repeat(30_000)}\n`], undefined];
  for (const length of [7, 65_536, 1e6]) {
    const pieces = [...inPieces(encodeParts(message, bytes), length)].map((piece) => piece.slice(1));
    expect(decode(pieces, bytes)).toEqual(message);
  }
});
