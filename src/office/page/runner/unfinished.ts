import { uid } from '../../../base/core/uid.js';
import type { InboxItem } from '../../core/state.js';
import { neighbours } from '../neighbours.js';
import { leftUnderWay } from '../state/noted.js';
import { countBills } from '../state/spend.js';
import { startNoting } from '../state/under_way.js';
import { arrive } from './deliver.js';

/** At a start: work that the last run of the page took with it becomes failures in the Inbox. */
export async function tellUnfinished(): Promise<void> {
  const { tasks, bills } = await leftUnderWay();
  // Of the rest only the bills are left.
  const told = tasks.filter(({ task }) => typeof task === 'string') as unknown[] as InboxItem[];
  const comesAgain = ({ from }: InboxItem) => from !== undefined && neighbours.manager?.comesAgain(from);
  const lost = told.filter((item) => !comesAgain(item));
  for (const item of [...lost, ...countBills(bills)].toReversed())
    arrive({ ...item, uid: uid(), at: Date.now() });
  startNoting();
}
