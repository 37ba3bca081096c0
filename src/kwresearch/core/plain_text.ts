import { UNSEEN } from '../../base/core/unseen.js';

/**
 * This file turns texts by an AI or the owner into plain text without markup and links. Cut long texts with `clean`
 * first, because the patterns for links are slow on them.
 */
const ENDINGS =
  'com|net|org|io|co|shop|store|xyz|ly|me|app|info|biz|ru|cn|top|site|online|link|click|gg|to|us|uk|de';
const REST = String.raw`[^\s"'<>]`;
const LINKS = [
  new RegExp(String.raw`\b(?:https?|ftp|file|data|vbscript|javascript):${REST}*`, 'gi'),
  new RegExp(String.raw`\bwww\.${REST}+`, 'gi'),
  /[\w.%+-]{1,64}@[\w-]{1,63}(?:\.[\w-]{1,63})+/g,
  new RegExp(String.raw`\b[A-Za-z0-9-]{1,63}(?:\.[A-Za-z0-9-]{1,63})*\.(?:${ENDINGS})\b(?:/${REST}*)?`, 'gi'),
];

export const asText = (value: unknown): string => (value == null ? '' : String(value));

/** Counts an emoji as one character, as the owner does. */
export function len(value: unknown): number {
  return [...asText(value)].length;
}

export function cut(text: string, max: number): string {
  return text.length <= max ? text : [...text].slice(0, max).join('');
}

export function withoutHidden(text: string): string {
  return text.replace(UNSEEN, '');
}

export function oneLine(value: unknown): string {
  return asText(value).replace(/\s+/g, ' ').trim();
}

export function clean(value: unknown, max: number, keepLines = false): string {
  const bare = asText(value)
    .slice(0, max * 4 + 400)
    .replace(/<[^<>]*>/g, ' ')
    .replace(/[<>]/g, '');
  const text = withoutHidden(bare).replace(/\r\n?/g, '\n');
  const spaced = keepLines
    ? text
        .replace(/[ \t]+/g, ' ')
        .replace(/ ?\n ?/g, '\n')
        .replace(/\n{3,}/g, '\n\n')
    : text.replace(/\s+/g, ' ');
  return cut(spaced.trim(), max).trim();
}

/** Removes links and email addresses. `removed` is how many there were. */
export function noLinks(value: unknown): { text: string; removed: number } {
  let text = asText(value);
  let removed = 0;
  for (const pattern of LINKS)
    text = text.replace(pattern, () => {
      removed++;
      return '';
    });
  return { text: text.replace(/[ \t]{2,}/g, ' ').replace(/ +([,.;:!?])/g, '$1'), removed };
}
