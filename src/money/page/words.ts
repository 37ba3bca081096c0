const DATE = new Intl.DateTimeFormat(undefined, { year: 'numeric', month: 'short', day: 'numeric' });
const THIS_YEAR = new Intl.DateTimeFormat(undefined, { month: 'short', day: 'numeric' });

/** "Dec 11, 2026" of "2026-12-11"; on the day given, the year that it shares is left out. */
export function when(day: string, today = ''): string {
  const date = new Date(`${day.slice(0, 10)}T00:00`);
  if (Number.isNaN(date.getTime())) return '';
  return (day.slice(0, 4) === today.slice(0, 4) ? THIS_YEAR : DATE).format(date);
}

/** "1 h 30 min" */
export function hm(hours: number): string {
  const minutes = Math.round(hours * 60);
  if (minutes < 60) return `${minutes} min`;
  return `${Math.floor(minutes / 60)} h ${String(minutes % 60).padStart(2, '0')} min`;
}

/** "1 order", "2 orders" */
export const count = (n: number, one: string): string => `${n.toLocaleString()} ${one}${n === 1 ? '' : 's'}`;

/** The last digits tell orders apart; the first ones are the same for months. */
export function shortRef(ref: string): string {
  if (!ref) return 'No number';
  const letters = [...ref];
  return letters.length > 8 ? `#…${letters.slice(-6).join('')}` : `#${ref}`;
}

/** Fees and prices aren't kept with each order, so that a recipe typed in later reaches the earlier ones too. */
export const FOR_ALL_SALES = "It counts for all sales, past ones too. Save your accountant's file first.";
