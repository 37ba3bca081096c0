import { setTimeout as sleep } from 'node:timers/promises';

export const STOPPED = 'Stopped.';

/** The error of work that the owner stopped. Its member `stopped` distinguishes it from a failure. */
export function stopError(words = STOPPED): Error & { stopped: true } {
  return Object.assign(new Error(words), { stopped: true as const });
}

export function wasStopped(error: unknown): error is Error & { stopped: true } {
  return error instanceof Error && 'stopped' in error && error.stopped === true;
}

/** Waits this long, or until the owner presses Stop. */
export async function pause(ms: number, signal: AbortSignal): Promise<void> {
  await sleep(ms, undefined, { signal }).catch(() => {});
}
