import './signals.js';
import { syncActive } from './loop.js';
import { refresh, takeUpAlerts } from './state.js';

const RETRY_MS = 60_000;

/** Goes on watching after a start of Pelmora. If a file is locked, it tries again, or the night would go unwatched. */
export async function start(): Promise<void> {
  const read = await refresh();
  takeUpAlerts();
  syncActive();
  if (!read) setTimeout(() => void start(), RETRY_MS);
}
