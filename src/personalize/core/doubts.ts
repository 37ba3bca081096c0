import type { PreviewOf, ReadyRow } from './order_row.js';
import { contrast } from './text.js';

/** The letters will hardly show on their piece, as white on white. */
export function hardToRead({ texts, colors: { base, text } }: PreviewOf): boolean {
  return Boolean(texts[0] && base && text) && contrast(base!, text!) < 1.6;
}

/**
 * What the seller should know before this piece is made, a sentence each. Whoever makes pieces shows them, and a
 * `flagged` row is made only after the seller has looked at it.
 */
export function doubtsOf({ flagWord, mended, unread, preview }: ReadyRow): string[] {
  const doubts: string[] = [];
  if (flagWord) doubts.push(`Check the words: "${flagWord}" is on your blocked list.`);
  if (mended)
    doubts.push("The code was damaged and has been mended. Compare the text with the buyer's order.");
  if (unread)
    doubts.push(
      `"${unread}" stands below the text and isn't on the piece. Does it belong there? Put it on the same line and read the order again.`,
    );
  if (hardToRead(preview)) doubts.push('These letters hardly show on this color.');
  return doubts;
}

/** Asks the seller for the look that a `flagged` row needs. */
export const doubtQuestion = (row: ReadyRow) => ({
  title: `Make "${row.texts.filter(Boolean).join(', ')}"?`,
  text: doubtsOf(row).join(' '),
  yes: 'Make it',
  danger: false,
});
