import type { UnderWay } from '../../../shell/core/channels.js';
import { saving } from './office.js';

const now: UnderWay = { tasks: [], bills: [] };
let last = '';
/** How much was noted; at a start nobody knows. */
let noted = Infinity;

/**
 * Noted by the back end, and so on disk before any service is asked: the browser writes its own storage only
 * seconds later, and a power cut would take the work away without a word.
 */
export function noteUnderWay(part: Partial<UnderWay>): void {
  Object.assign(now, part);
  const before = noted;
  noted = now.tasks.length + now.bills.length;
  // What has ended stays noted until its result is on disk.
  if (noted < before) saving.saveThen(put);
  else put();
}

function put(): void {
  const text = JSON.stringify(now);
  if (text === last) return;
  last = text;
  void plm.state.noteUnderWay(now).catch(() => {});
}

/** What the last run of the page noted. */
export const leftUnderWay = (): Promise<Partial<UnderWay>> => plm.state.underWay().catch(() => ({}));
