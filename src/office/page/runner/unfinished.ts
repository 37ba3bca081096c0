import { uid } from '../../../base/core/uid.js';
import type { InboxItem } from '../../core/state.js';
import { neighbours } from '../neighbours.js';
import { leftUnderWay } from '../state/noted.js';
import { countBills } from '../state/spend.js';
import { startNoting } from '../state/under_way.js';
import { arrive } from './deliver.js';

/** At start: puts jobs that were interrupted when the page last closed into the Inbox, as failed. */
export async function tellUnfinished(): Promise<void> {
  const { tasks, bills } = await leftUnderWay();
  // Entries without a task are other work that left only costs, which `bills` has.
  const interrupted = tasks.filter(({ task }) => typeof task === 'string') as unknown[] as InboxItem[];
  const comesAgain = ({ from }: InboxItem) => from !== undefined && neighbours.manager?.comesAgain(from);
  const lost = interrupted.filter((item) => !comesAgain(item));
  for (const item of [...lost, ...countBills(bills)].toReversed())
    arrive({ ...item, uid: uid(), at: Date.now() });
  startNoting();
}
