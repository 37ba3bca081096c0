import type { WatchEntry } from './channels.js';

const MOST = 120;

/** The history with one more row. When it's full, the oldest look goes, not what failed or what its owner has called fine. */
export function withRow(rows: readonly WatchEntry[], row: WatchEntry): WatchEntry[] {
  const all = [row, ...rows];
  const isLook = ({ kind, falseAlarm }: WatchEntry) => kind === 'check' && !falseAlarm;
  const least = all.length > MOST ? all.findLastIndex(isLook) : -1;
  return all.filter((_, i) => i !== least).slice(0, MOST);
}
