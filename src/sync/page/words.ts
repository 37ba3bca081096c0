import { sysText } from '../../base/core/system_words.js';
import { someOf } from '../../base/core/listed.js';
import { count } from '../core/question.js';
import type { SyncState } from '../core/status.js';

/** The line under the switch, and whether it reports a problem. */
export function newsOf(status: SyncState, time: (ms: number) => string): { text: string; bad?: true } {
  const { state, left, tooBig, last } = status;
  if (state === 'off') return { text: '' };
  if (state === 'code')
    return {
      text:
        'If Pelmora already syncs on another computer, type the sync code from there. ' +
        'If this is your first one, click "I don\'t have the code" to get a new code.',
    };
  if (state === 'trouble') return { text: status.trouble, bad: true };
  if (status.load) return { text: 'Changes from your other computer are waiting to be loaded.' };
  if (state === 'busy') return { text: left ? `Syncing. ${count(left, 'file')} to go.` : 'Syncing…' };
  const tooBigLine = tooBig
    ? sysText` ${count(tooBig, 'file')} over 250 MB ${tooBig === 1 ? 'stays' : 'stay'} on this PC only.`
    : '';
  const conflicts = someOf(status.gaveWay?.about ?? []);
  const conflictsLine = conflicts
    ? ` Changed on two computers at once: ${conflicts}. What gave way is in your Pelmora folder in Documents, in "Changed on both computers".`
    : '';
  return { text: `Up to date. Last synced ${time(last)}.${tooBigLine}${conflictsLine}` };
}
