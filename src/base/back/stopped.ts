import { setTimeout as sleep } from 'node:timers/promises';

export const STOPPED = 'Stopped.';

/** What the owner's Stop ends in; callers tell it from a failure by `stopped`. */
export function stopError(words = STOPPED): Error & { stopped: true } {
  return Object.assign(new Error(words), { stopped: true as const });
}

export function wasStopped(error: unknown): error is Error & { stopped: true } {
  return error instanceof Error && 'stopped' in error && error.stopped === true;
}

/** A wait that Stop ends early. */
export async function pause(ms: number, signal: AbortSignal): Promise<void> {
  await sleep(ms, undefined, { signal }).catch(() => {});
}
