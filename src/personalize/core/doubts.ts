import type { PreviewOf, ReadyRow } from './order_row.js';
import { contrast } from './text.js';

/** Whether the text has too little contrast with the piece, such as white on white. */
export function hardToRead({ texts, colors: { base, text } }: PreviewOf): boolean {
  return Boolean(texts[0] && base && text) && contrast(base!, text!) < 1.6;
}

/**
 * Returns warnings for the seller about a piece. Show them before the piece is made. If the row is `flagged`, the piece
 * may be made only after the seller has agreed.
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

/** The dialog that asks the seller before a `flagged` row is made. */
export const doubtQuestion = (row: ReadyRow) => ({
  title: `Make "${row.texts.filter(Boolean).join(', ')}"?`,
  text: doubtsOf(row).join(' '),
  yes: 'Make it',
  danger: false,
});
