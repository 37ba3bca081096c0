import { listed } from '../../base/core/listed.js';
import type { SyncState } from './status.js';

type Question = NonNullable<SyncState['question']>;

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

/** The owner's choices after many records were removed on another computer (`there`) or on this one (`here`). */
export const ANSWERS: Record<Question['side'], [label: string, choice: string][]> = {
  there: [
    ['Keep them here', 'keep'],
    ['Remove them here too', 'accept'],
  ],
  here: [
    ['Bring them back here', 'restore'],
    ['Remove them on my other computers too', 'remove'],
  ],
};

/** What the owner has to decide about: "12 Inbox results and 3 files were removed on another computer." */
export function questionOf(question: Question): string {
  const things = Object.entries(question.kinds).map(([kind, n]) => count(n, ...(KINDS[kind] ?? ['record'])));
  return `${listed(things)} were removed on ${question.side === 'there' ? 'another' : 'this'} computer.`;
}

export function count(n: number, one: string, more = `${one}s`): string {
  return `${n.toLocaleString('en-US')} ${n === 1 ? one : more}`;
}
