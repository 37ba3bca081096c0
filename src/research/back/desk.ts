import type { Log } from '../../base/back/context.js';
import type { Jobs } from '../../base/back/jobs.js';
import type { LookupFailure, Via } from '../core/channels.js';
import { ResearchError } from '../core/failure.js';
import { cents, type ConfigFile } from './config.js';
import type { Limits } from './limits.js';

/** What every run of lookups works with. */
export interface Desk {
  config: ConfigFile;
  limits: Limits;
  jobs: Jobs;
  log: Log;
  /** What runs now, with its key; fails when nothing may. */
  provider(): { via: Via; key: string };
}

/** A failed try that reached the service counts for the day. Answers what it cost; `usual` when nobody can tell. */
export function countFailed({ config }: Desk, error: unknown, usual: number): number {
  if (!(error instanceof ResearchError)) return 0;
  const { kind, unanswered } = error;
  if (!unanswered && !['big', 'bad', 'server', 'http', 'failed'].includes(kind)) return 0;
  const cost = unanswered ? usual : error.cost;
  config.charge(cost);
  return cost;
}

/** The answer for a failure. One that wasn't written for the owner goes to the support log. */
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
