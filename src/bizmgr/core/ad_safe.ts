import { txt } from './values.js';

/** Promises that ads and posts mustn't contain. */
export const CLAIMS: readonly RegExp[] = Object.freeze([
  /\bmak(?:es?|ing)\s+(?:you\s+)?money\s+(?:while|in)\s+(?:your?|they|we)\s+sleep\b/gi,
  /\bwhile\s*you\s*sleep\b/gi,
  /\bpassive\s*income\b/gi,
  /\bget\s*rich\b/gi,
  // The match ends at the end of a word, so that no half word is left.
  /\bguarantee[sd]?\b[^.!?\r\n]{0,40}[^\s.!?]*/gi,
  /\b(?:risk[-\s]?free|no[-\s]risk)\b/gi,
  /\bovernight\s+success\b/gi,
  /\b(?:100\s?%|fully|completely)\s+(?:automatic|automated|hands[-\s]?free)\b/gi,
  /#\s?1\s+(?:seller|shop|product)\b/gi,
  /\b(?:make|earn)\s+\$?\d[\d,.]*\s*k?\+?\s*(?:a|per|\/)\s*(?:day|week|month)\b/gi,
  /\bquit\s+your\s+(?:day\s+)?job\b/gi,
]);

export function adSafe(value: unknown): { text: string; removed: number } {
  let text = value == null ? '' : String(value);
  let removed = 0;
  for (const claim of CLAIMS)
    text = text.replace(claim, () => {
      removed++;
      return '';
    });
  if (!removed) return { text, removed };
  text = text
    .replace(/[ \t]{2,}/g, ' ')
    .replace(/ +([,.;:!?])/g, '$1')
    .replace(/([.!?])[\s,.;:!?]*[.!?]/g, '$1')
    .replace(/(^|\n)[ \t]*[,.;:!?-]+[ \t]*/g, '$1')
    .trim();
  return { text, removed };
}

/** Reads texts from an AI answer. Removes the promises in CLAIMS, and counts them in `removed`. */
export function safeReader(): {
  read(value: unknown, max: number, keepLines?: boolean): string;
  removed: number;
} {
  return {
    removed: 0,
    read(value, max, keepLines) {
      const { text, removed } = adSafe(txt(value, max, keepLines));
      this.removed += removed;
      return text;
    },
  };
}
