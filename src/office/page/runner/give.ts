import type { Attachment } from '../../../ai/core/request.js';
import type { JobExtra } from '../../core/job.js';
import { office, type SentBack } from '../actions.js';
import { A, IDS } from '../room/agents.js';
import { S } from '../state/office.js';
import { jobsOf } from '../state/under_way.js';
import { whoDoes } from './may_work.js';

const TWO_CLICKS_MS = 1000;

/** Whether two jobs come from one double click. The owner must not pay for the same change twice. */
const isClickedTwice = (a: JobExtra & { task: string }, b: typeof a): boolean =>
  a.changes !== undefined &&
  a.changes === b.changes &&
  a.task === b.task &&
  Math.abs((a.asked ?? 0) - (b.asked ?? 0)) < TWO_CLICKS_MS;

/**
 * Gives a job to an agent and shows that in the message line, in the words of `says`. If the agent can't do it,
 * nothing is started or paid for, and the reason is returned.
 */
export function give(
  given: string,
  task: string,
  files: Attachment[],
  extra: JobExtra,
  says: { queued: string; started: string } = {
    queued: "is busy. It's next in their queue.",
    started: 'is on it.',
  },
): SentBack {
  const id = whoDoes(given, extra);
  const by = S.team[id]?.name || 'That agent';
  const problem = IDS.includes(id)
    ? office.whyNotWork(id, task, files, extra)
    : `${by} isn't in your office anymore.`;
  if (problem) return { ok: false, error: problem };
  if (jobsOf(A[id]!).some((job) => isClickedTwice(job, { ...extra, task })))
    return { ok: true, queued: true, by };
  const queued = office.assign(id, task, files, extra) === 'queued';
  office.working(id, `${by} ${queued ? says.queued : says.started}`);
  return { ok: true, queued, by };
}
