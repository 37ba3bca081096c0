import type { AgentJob } from '../../office/core/job.js';
import { jobIn, type PlannedJob } from '../core/plan_item.js';
import type { Manager } from './manager.js';

/** Updates a job in the plan that it was started from. Jobs that didn't come from a plan are ignored. */
export function mark(m: Manager, job: AgentJob, change: Partial<PlannedJob>): void {
  const { planUid = '', jobRef } = job.bizFor ?? {};
  const planned = jobIn(m.item(planUid), jobRef);
  if (!planned) return;
  delete planned.error;
  Object.assign(planned, change);
  m.changed();
}

export const markDone = (m: Manager, job: AgentJob, more: Partial<PlannedJob> = {}): void =>
  mark(m, job, { state: 'done', ...more });
