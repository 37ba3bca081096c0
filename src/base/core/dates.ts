/** The local month as YYYY-MM. Spending is counted under this key. */
export function monthKey(when: Date | number = Date.now()): string {
  const date = new Date(when);
  return `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}`;
}

/** The local date as YYYY-MM-DD. */
export function dayKey(when: Date | number = Date.now()): string {
  return `${monthKey(when)}-${String(new Date(when).getDate()).padStart(2, '0')}`;
}

type Parts = Intl.DateTimeFormatOptions;
const DAY: Parts = { month: 'short', day: 'numeric' };

/** Returns a function that writes dates in the owner's language, and '' for an invalid one. */
function writer(parts: Parts, otherYears = parts): (when: number) => string {
  // Created with the first date, because creating them is slow.
  let formats: Intl.DateTimeFormat[] | undefined;
  return (when) => {
    if (!Number.isFinite(when)) return '';
    formats ??= [parts, otherYears].map(
      (options) => new Intl.DateTimeFormat(undefined, { ...options, timeZone: 'UTC' }),
    );
    const date = new Date(when);
    const isThisYear = date.getFullYear() === new Date().getFullYear();
    // A format keeps the time zone in which it was created, but owners travel. So it writes UTC, and the date is
    // shifted by the current offset.
    return formats[isThisYear ? 0 : 1]!.format(when - date.getTimezoneOffset() * 60_000);
  };
}
const withYear = (parts: Parts) => writer(parts, { year: 'numeric', ...parts });

/** "Dec 21", or "Dec 21, 2025" for another year. */
export const shortDay = withYear(DAY);

/** "Dec 21, 9:05 AM", or "Dec 21, 2025, 9:05 AM" for another year. */
export const shortDate = withYear({ ...DAY, hour: 'numeric', minute: '2-digit' });

/** "Dec 21, 2026" */
export const fullDay = writer({ year: 'numeric', ...DAY });

/** "December 21, 2026" */
export const longDate = writer({ year: 'numeric', month: 'long', day: 'numeric' });
