/** Joins names as in a sentence: "Claude, ChatGPT and Gemini". */
export const listed = (things: readonly string[], last: 'and' | 'or' = 'and'): string =>
  things.length > 1 ? `${things.slice(0, -1).join(', ')} ${last} ${things.at(-1)}` : things.join();

/** "Red, Teal, Black, White and 3 more" */
export const someOf = (things: readonly string[]): string =>
  listed(things.length > 4 ? [...things.slice(0, 4), `${things.length - 4} more`] : things);

/**
 * Writes a name as in the middle of a sentence: "Red mug" becomes "red mug". "3D mascot" and "QR code" stay as they
 * are.
 */
export const inside = (name: string): string =>
  name.replace(/^\p{Lu}(?=\p{Ll})/u, (first) => first.toLowerCase());
