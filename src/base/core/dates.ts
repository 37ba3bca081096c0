/** The local month, YYYY-MM: what every month's spend is counted under. */
export function monthKey(when: Date | number = Date.now()): string {
  const date = new Date(when);
  return `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}`;
}

/** The local date, YYYY-MM-DD. */
export function dayKey(when: Date | number = Date.now()): string {
  return `${monthKey(when)}-${String(new Date(when).getDate()).padStart(2, '0')}`;
}

const SHORT = new Intl.DateTimeFormat(undefined, {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
});
const LONG = new Intl.DateTimeFormat(undefined, { year: 'numeric', month: 'long', day: 'numeric' });

/** "Dec 21, 9:05 AM", in the way of the owner's language. */
export function shortDate(when: number): string {
  return Number.isFinite(when) ? SHORT.format(when) : '';
}

/** "December 21, 2026", in the way of the owner's language. */
export function longDate(when: number): string {
  return Number.isFinite(when) ? LONG.format(when) : '';
}
