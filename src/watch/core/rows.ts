import type { WatchEntry } from './channels.js';

const MOST = 120;

/** Adds a row to the history. When it is full, the oldest check goes first. Alerts, stops and false alarms stay. */
export function withRow(rows: readonly WatchEntry[], row: WatchEntry): WatchEntry[] {
  const all = [row, ...rows];
  const isCheck = ({ kind, falseAlarm }: WatchEntry) => kind === 'check' && !falseAlarm;
  const dropped = all.length > MOST ? all.findLastIndex(isCheck) : -1;
  return all.filter((_, i) => i !== dropped).slice(0, MOST);
}
