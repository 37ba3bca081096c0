import { uid } from '../../../base/core/uid.js';
import { newItem } from '../../core/deliver.js';
import type { InboxItem } from '../../core/state.js';
import type { AgentJob, RunningJob } from '../../core/job.js';
import { unfinished } from '../../core/unfinished.js';
import { whenChanged } from '../events.js';
import { A } from '../room/agents.js';
import { countBills } from '../state/spend.js';
import { leftUnderWay, noteUnderWay } from '../state/under_way.js';
import { arrive } from './deliver.js';

/** At a start: tasks that the last run of the page took with it become failures in the Inbox. */
export async function tellUnfinished(): Promise<void> {
  const { tasks, bills } = await leftUnderWay();
  const lost = [...(tasks as unknown[] as InboxItem[]), ...countBills(bills)];
  for (const item of lost.toReversed()) arrive({ ...item, uid: uid(), at: Date.now() });
  whenChanged('active', note);
  note();
}

function note(): void {
  const open = Object.values(A).flatMap((agent) => {
    const jobs = [...(agent.state === 'working' && agent.job ? [agent.job] : []), ...agent.queue];
    return jobs
      .filter(({ stopAsked, biz }: Partial<RunningJob>) => !stopAsked && !biz)
      .map((job: AgentJob & Partial<RunningJob>) => ({
        ...newItem(agent.id, job, 0, {
          text: unfinished(job),
          error: true,
          cost: (job.spent ?? 0) + (job.mayCost ?? 0),
        }),
        uid: job.uid!,
        ...(job.threadOf && { threadOf: job.threadOf }),
      }));
  });
  noteUnderWay({ tasks: open });
}
