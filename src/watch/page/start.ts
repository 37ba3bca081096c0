import './signals.js';
import { syncActive } from './loop.js';
import { refresh, takeUpAlerts } from './state.js';

const AGAIN = 60_000;

/** Goes on watching what was watched. A file that another program holds right now must not cost the night. */
export async function start(): Promise<void> {
  const read = await refresh();
  takeUpAlerts();
  syncActive();
  if (!read) setTimeout(() => void start(), AGAIN);
}
