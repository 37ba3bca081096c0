/** The local month, YYYY-MM: what every month's spend is counted under. */
export function monthKey(when: Date | number = Date.now()): string {
  const date = new Date(when);
  return `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}`;
}

/** The local date, YYYY-MM-DD. */
export function dayKey(when: Date | number = Date.now()): string {
  return `${monthKey(when)}-${String(new Date(when).getDate()).padStart(2, '0')}`;
}

type Parts = Intl.DateTimeFormatOptions;
const DAY: Parts = { month: 'short', day: 'numeric' };

/** Writes dates in the way of the owner's language; nothing for what is none. */
function writer(parts: Parts, otherYears = parts): (when: number) => string {
  // Made by the first date, as they take long.
  let made: Intl.DateTimeFormat[] | undefined;
  return (when) => {
    if (!Number.isFinite(when)) return '';
    made ??= [parts, otherYears].map(
      (one) => new Intl.DateTimeFormat(undefined, { ...one, timeZone: 'UTC' }),
    );
    const date = new Date(when);
    const isThisYear = date.getFullYear() === new Date().getFullYear();
    // They would stay in the time zone that they were made in, and owners travel.
    return made[isThisYear ? 0 : 1]!.format(when - date.getTimezoneOffset() * 60_000);
  };
}
const withYear = (parts: Parts) => writer(parts, { year: 'numeric', ...parts });

/** "Dec 21", and of another year "Dec 21, 2025". */
export const shortDay = withYear(DAY);

/** "Dec 21, 9:05 AM", and of another year "Dec 21, 2025, 9:05 AM". */
export const shortDate = withYear({ ...DAY, hour: 'numeric', minute: '2-digit' });

/** "Dec 21, 2026" */
export const fullDay = writer({ year: 'numeric', ...DAY });

/** "December 21, 2026" */
export const longDate = writer({ year: 'numeric', month: 'long', day: 'numeric' });
