const AND = new Intl.ListFormat('en-US');

/** "orders, spools, and parts", as it stands in a sentence. */
export const listed = (things: readonly string[]): string => AND.format(things);

/** A name in the middle of a sentence. "3D mascot" and "QR code" stay as they are. */
export const inside = (name: string): string =>
  name.replace(/^\p{Lu}(?=\p{Ll})/u, (first) => first.toLowerCase());
