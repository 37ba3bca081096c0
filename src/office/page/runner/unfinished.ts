import { list } from '../../../base/core/read.js';
import { keep, kept } from '../../../base/page/kept.js';
import { newItem } from '../../core/deliver.js';
import type { InboxItem } from '../../core/state.js';
import type { AgentJob, RunningJob } from '../../core/job.js';
import { unfinished } from '../../core/unfinished.js';
import { whenChanged } from '../events.js';
import { A } from '../room/agents.js';
import { countOpenBills } from '../state/spend.js';
import { arrive } from './deliver.js';

/** Running work ends with the page. What it was is noted here, so that no task is gone without a word. */
const KEY = 'plm.unfinished';

/** At a start: tasks that the last run of the page took with it become failures in the Inbox. */
export function tellUnfinished(): void {
  const lost = [...(list(kept(KEY)) as InboxItem[]), ...countOpenBills()];
  for (const item of lost.toReversed()) arrive({ ...item, at: Date.now() });
  whenChanged('active', note);
  note();
}

function note(): void {
  const open = Object.values(A).flatMap((agent) => {
    const jobs = [...(agent.state === 'working' && agent.job ? [agent.job] : []), ...agent.queue];
    return jobs
      .filter(({ stopAsked, biz }: Partial<RunningJob>) => !stopAsked && !biz)
      .map((job: AgentJob & Partial<RunningJob>) => ({
        ...newItem(agent.id, job, 0, { text: unfinished(job), error: true, cost: job.mayCost }),
        ...(job.threadOf && { threadOf: job.threadOf }),
      }));
  });
  keep(KEY, open);
}
