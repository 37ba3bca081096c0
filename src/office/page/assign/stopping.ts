import { changed } from '../events.js';

declare global {
  /** The 3D Workshop's own Stop marks the build here too. */
  var PLM_STOP3D: (jobId: string) => void;
}

/** Jobs whose Stop was clicked; their buttons say so until the job is gone. */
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
