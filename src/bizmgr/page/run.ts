import { plainly } from '../../base/page/attempt.js';
import type { JobExtra, RunningJob } from '../../office/core/job.js';
import type { ManagerEnd } from '../../office/page/api.js';
import type { TypeKey } from '../core/jobs.js';
import { logDone } from '../core/settings.js';
import { doMake, doPhotos } from './files.js';
import type { Manager } from './manager.js';
import { mark } from './marks.js';
import { doOrderFile } from './order_file.js';
import { doPlan } from './plan.js';
import { doDesign } from './product.js';
import { doListing, doScript, doWeek } from './writing.js';

type Handler = (m: Manager, id: string, job: RunningJob) => Promise<ManagerEnd>;

/**
 * The jobs that need the AI, by their `biz`. A text that the owner types to the manager has no `biz`, and counts as
 * "ask".
 */
const AI_JOBS: Record<string, Handler> = { plan: doPlan, ask: doPlan, listing: doListing, script: doScript };
const PRICED_AS: Record<string, TypeKey> = { listing: 'listing', script: 'marketing' };
/** These jobs run on this computer. They are free and can't be stopped. */
const OWN_JOBS: Record<string, Handler> = {
  week: doWeek,
  design: doDesign,
  make: doMake,
  photos: doPhotos,
  orderfile: doOrderFile,
};

const kindOf = (job: JobExtra): string => job.biz ?? 'ask';
const known = (jobs: Record<string, Handler>, kind: string) =>
  Object.hasOwn(jobs, kind) ? jobs[kind] : undefined;

export const usesAi = (job: JobExtra): boolean => known(AI_JOBS, kindOf(job)) !== undefined;

/** Returns why an agent can't do such a job now, or an empty string if it can. */
export function whyNot(m: Manager, id: string, job: JobExtra): string {
  if (!m.allowedHere)
    return 'The Business Manager works for 3D printing shops and online stores. Change your business type in Settings, or turn it off.';
  return usesAi(job) ? m.whyNot(id, PRICED_AS[kindOf(job)] ?? 'plan') : '';
}

export async function run(m: Manager, id: string, job: RunningJob): Promise<ManagerEnd> {
  const end = await runHandler(m, id, job);
  if ('error' in end) return end;
  if ('stopped' in end) mark(m, job, { state: 'todo' });
  else if (job.bizFor?.log) logDone(m.settings, job.bizFor.log);
  return end;
}

async function runHandler(m: Manager, id: string, job: RunningJob): Promise<ManagerEnd> {
  const kind = kindOf(job);
  const handler = known(AI_JOBS, kind) ?? known(OWN_JOBS, kind);
  if (!handler) return { error: "The Business Manager doesn't know how to do that." };
  try {
    return await handler(m, id, job);
  } catch (error) {
    return { error: plainly(error) };
  }
}
