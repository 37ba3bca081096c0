import { BUILT_KEPT, FIGURE_KEPT } from '../../threed/core/channels.js';
import type { RunningJob } from './job.js';

/** The Inbox's message for a job that was interrupted because Pelmora was closed. */
export function unfinished({
  mayCost,
  figure,
  built,
}: Pick<RunningJob, 'figure' | 'built'> & { mayCost: number }): string {
  const billed = mayCost ? ' It may have been billed all the same, so its usual price is counted.' : '';
  const next = figure ? FIGURE_KEPT : built ? BUILT_KEPT : 'Click Try again.';
  return `Pelmora was closed before this was done.${billed} ${next}`;
}
