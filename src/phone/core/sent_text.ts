import type { NotReached } from './channels.js';

/** What the owner reads after a file was sent to at least one phone. */
export function sentText({
  phones,
  failed,
}: {
  phones: readonly string[];
  failed: readonly NotReached[];
}): string {
  const { length: n } = phones;
  if (failed.length === 0)
    return `${n === 1 ? 'Sent to your phone.' : `Sent to your ${n} phones.`} Open Pelmora on your phone to see it.`;
  const names = phones.map((name) => name.slice(0, 30)).join(', ');
  const missed = failed.map(
    ({ name, error }) =>
      `It didn't reach ${name.slice(0, 30) || 'a phone'}: ${error.slice(0, 160) || 'try again later.'}`,
  );
  return `Sent to ${n} of your ${n + failed.length} phones (${names}). ${missed.join(' ')}`;
}
