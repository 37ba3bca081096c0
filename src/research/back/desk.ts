import type { Log } from '../../base/back/context.js';
import type { Jobs } from '../../base/back/jobs.js';
import type { LookupFailure, Via } from '../core/channels.js';
import { ResearchError } from '../core/failure.js';
import { cents, type ConfigFile } from './config.js';
import type { Limits } from './limits.js';

/** What all functions that run lookups share. */
export interface Desk {
  config: ConfigFile;
  limits: Limits;
  jobs: Jobs;
  log: Log;
  /** Returns the service for lookups, and its key. Throws if no lookup is possible. */
  provider(): { via: Via; key: string };
}

/**
 * Counts a failed lookup toward the limits if it reached the service. Returns its cost in US dollars: `usual` if the
 * answer never arrived, because the lookup may be billed.
 */
export function countFailed({ config }: Desk, error: unknown, usual: number): number {
  if (!(error instanceof ResearchError)) return 0;
  const { kind, unanswered } = error;
  if (!unanswered && !['big', 'bad', 'server', 'http', 'failed'].includes(kind)) return 0;
  const cost = unanswered ? usual : error.cost;
  config.charge(cost);
  return cost;
}

/**
 * Returns the failure for the page. The owner never sees the message of an unexpected error: it goes to the support
 * log.
 */
export function failed(log: Log, call: string, error: unknown, cost = 0): LookupFailure {
  if (error instanceof ResearchError)
    return {
      ok: false,
      reason: error.kind,
      error: error.message,
      cost: cents(cost),
      ...(error.kind === 'stopped' && { stopped: true }),
    };
  log(`research ${call}`, error instanceof Error ? error.message : error);
  return { ok: false, reason: 'failed', error: "I couldn't look this up right now.", cost: cents(cost) };
}
