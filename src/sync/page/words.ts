import { sysText } from '../../base/core/system_words.js';
import { listed } from '../../base/core/listed.js';
import type { SyncState } from '../core/status.js';

const KINDS: Record<string, [one: string, more: string]> = {
  inbox: ['Inbox result', 'Inbox results'],
  schedule: ['schedule', 'schedules'],
  team: ['agent', 'agents'],
  docs: ['file', 'files'],
  photos: ['Library photo', 'Library photos'],
  orders: ['order', 'orders'],
  products: ['product', 'products'],
  spools: ['spool', 'spools'],
  parts: ['part', 'parts'],
  packaging: ['packaging item', 'packaging items'],
};

/** The line under the switch, and whether it tells of a problem. */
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
  const big = tooBig
    ? sysText` ${count(tooBig, 'file')} over 250 MB ${tooBig === 1 ? 'stays' : 'stay'} on this PC only.`
    : '';
  const { about = [], file = '' } = status.gaveWay ?? {};
  const most = about.slice(0, 4);
  const things = listed(about.length > 4 ? [...most, `${about.length - 4} more`] : most);
  const other = file
    ? ` Changed on two computers at once: ${things}. What gave way is in "${file}" in your Pelmora folder in Documents.`
    : '';
  return { text: `Up to date. Last synced ${time(last)}.${big}${other}` };
}

/** What the owner has to decide about: "12 Inbox results and 3 files were removed on another computer." */
export function questionOf(question: NonNullable<SyncState['question']>): string {
  const things = Object.entries(question.kinds).map(([kind, n]) => count(n, ...(KINDS[kind] ?? ['record'])));
  const all = things.length > 1 ? `${things.slice(0, -1).join(', ')} and ${things.at(-1)}` : things.join();
  return `${all} were removed on ${question.side === 'there' ? 'another' : 'this'} computer.`;
}

function count(n: number, one: string, more = `${one}s`): string {
  return `${n.toLocaleString('en-US')} ${n === 1 ? one : more}`;
}
