import { extraOf, type AgentJob } from '../../core/job.js';
import { provide } from '../actions.js';

/**
 * Recent jobs with their attachments, by Inbox item, for "Try again" and follow-ups. Attachments are never
 * saved to disk, so this is lost when the page closes.
 */
const JOBS = new Map<string, AgentJob>();

const MOST_JOBS = 60;
/** Total size of all kept attachments, in base64 characters. */
const MOST_DATA = 150_000_000;

function jobBytes(job: AgentJob): number {
  return job.files.reduce((sum, file) => sum + file.data.length, 0);
}

export function keepJob(uid: string, job: AgentJob): void {
  JOBS.set(uid, { ...extraOf(job), task: job.task, files: job.files });
  let bytes = 0;
  for (const kept of JOBS.values()) bytes += jobBytes(kept);
  for (const [oldest, kept] of JOBS) {
    if (JOBS.size <= MOST_JOBS && (bytes <= MOST_DATA || JOBS.size === 1)) return;
    JOBS.delete(oldest);
    bytes -= jobBytes(kept);
  }
}

function keptJob(uid: string): AgentJob | undefined {
  return JOBS.get(uid);
}

provide({ keptJob });
