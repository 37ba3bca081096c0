import { changed } from '../events.js';

declare global {
  /** The 3D Workshop calls this when its own Stop button is clicked. */
  var PLM_STOP3D: (jobId: string) => void;
}

/** Ids of jobs whose Stop was clicked. Their buttons show "Stopping…" until the job has ended. */
const stopping = new Set<string>();

export function markStopping(jobId: string): void {
  stopping.add(jobId);
  changed('active');
}

export function isStopping(jobId: string): boolean {
  return stopping.has(jobId);
}

export function forgetStopped(running: readonly (string | undefined)[]): void {
  for (const jobId of stopping) if (!running.includes(jobId)) stopping.delete(jobId);
}

globalThis.PLM_STOP3D = markStopping;
