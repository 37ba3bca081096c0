/** Node and browsers both have these classes, but core/ is compiled without the types of either. */
declare const TextEncoder: new () => { encode(text: string): Uint8Array };
declare const TextDecoder: new (label?: string) => { decode(bytes: Uint8Array): string };

export function toUtf8(text: string): Uint8Array {
  return new TextEncoder().encode(text);
}

const LONGEST_TEXT = 2 ** 29 - 24;

/** One character per byte, for files whose keywords are ASCII. */
export const latin1 = (bytes: Uint8Array): string => decoded(bytes, 'latin1');
export const fromUtf8 = (bytes: Uint8Array): string => decoded(bytes, 'utf-8');

function decoded(bytes: Uint8Array, label: string): string {
  // Node's decoder would end the whole process instead of throwing.
  if (bytes.length > LONGEST_TEXT) throw new RangeError('more than one text can hold');
  return new TextDecoder(label).decode(bytes);
}

export function joinBytes(pieces: readonly Uint8Array[]): Uint8Array {
  const out = new Uint8Array(pieces.reduce((sum, piece) => sum + piece.length, 0));
  let at = 0;
  for (const piece of pieces) {
    out.set(piece, at);
    at += piece.length;
  }
  return out;
}
