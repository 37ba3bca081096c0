/** The local month, YYYY-MM: what every month's spend is counted under. */
export function monthKey(when: Date | number = Date.now()): string {
  const date = new Date(when);
  return `${date.getFullYear()}-${String(date.getMonth() + 1).padStart(2, '0')}`;
}
