const AND = new Intl.ListFormat('en-US');

/** "orders, spools, and parts", as it stands in a sentence. */
export const listed = (things: readonly string[]): string => AND.format(things);

/** "Claude, ChatGPT or Gemini": without a comma before the last one. */
export const series = (things: readonly string[], last: 'and' | 'or'): string =>
  things.length > 1 ? `${things.slice(0, -1).join(', ')} ${last} ${things.at(-1)}` : things.join();

/** A name in the middle of a sentence. "3D mascot" and "QR code" stay as they are. */
export const inside = (name: string): string =>
  name.replace(/^\p{Lu}(?=\p{Ll})/u, (first) => first.toLowerCase());
