import type { Attachment } from '../../../ai/core/request.js';
import type { JobExtra } from '../../core/job.js';
import { office, type SentBack } from '../actions.js';
import { IDS } from '../room/agents.js';
import { S } from '../state/office.js';
import { whoDoes } from './may_work.js';

/**
 * Gives an agent work and says so, `says` with what it does now. When that isn't possible, nothing is begun and nothing paid
 * for.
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
  const queued = office.assign(id, task, files, extra) === 'queued';
  office.working(id, `${by} ${queued ? says.queued : says.started}`);
  return { ok: true, queued, by };
}
