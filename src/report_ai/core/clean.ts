import { scrubSecrets } from '../../base/core/scrub_secrets.js';
import { scrubAddresses, scrubEmails } from '../../errreport/core/scrub_hosts.js';

/** Replaces halves of emojis, which a cut can leave behind. encodeURIComponent() would throw on them. */
export function wellFormed(text: string): string {
  return text.replace(/[\ud800-\udfff]/gu, '\ufffd');
}

export function cut(text: string, length: number): string {
  return text.slice(0, length).replace(/[\ud800-\udbff]$/, '');
}

/**
 * Prepares a text for the report. Removes secrets, email addresses, network addresses and control characters, and
 * shortens it to `length`.
 */
export function clean(given: unknown, length: number): string {
  let text = given == null ? '' : String(given);
  const most = 4 * length + 1024;
  // Cuts after a whole word, because half a key wouldn't be recognized and removed.
  if (text.length > most) text = /^[^]*\s/.exec(text.slice(0, most))?.[0] ?? '';
  const plain = wellFormed(text).replace(/[\u0000-\u0008\u000b\u000c\u000e-\u001f\u007f]/g, ' ');
  // Keeps links, because a wrong link may be the reason for the report.
  const safe = scrubAddresses(scrubEmails(scrubSecrets(plain)))
    .replace(/<(?:key|secret|wifi|email|ip)>/g, '[removed]')
    .replace(/[ \t]+/g, ' ')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
  return cut(safe, length);
}

export function oneLine(given: unknown, length: number): string {
  return cut(clean(given, 2 * length).replace(/\s+/g, ' '), length);
}
