import { finder, folded } from '../../../base/core/find.js';
import type { InboxItem } from '../../core/state.js';

export const SHOWN = 150;

export interface Filter {
  search: string;
  /** An agent's id; empty = all. */
  agent: string;
  status: '' | 'error' | 'approved' | 'new';
}

export function inboxFilter(filter: Filter, nameOf: (id: string) => string): (item: InboxItem) => boolean {
  const search = filter.search.trim();
  const holds = finder(search);
  return (item) =>
    (!filter.agent || item.id === filter.agent) &&
    (!filter.status || statusOf(item) === filter.status) &&
    (!search || holds(haystack(item, nameOf(item.id))));
}

function statusOf(item: InboxItem): Filter['status'] {
  if (item.error) return 'error';
  return item.status === 'approved' ? 'approved' : 'new';
}

/** Search texts of the answers. They are cached because every keystroke searches all of them. */
const answers = new WeakMap<InboxItem, { text: string; found: string }>();

function haystack(item: InboxItem, name: string): string {
  const { task, text, first = '', turns = [] } = item;
  let answer = answers.get(item);
  if (answer?.text !== text) {
    // Earlier answers are searched too: a letter may be followed by a short answer about it. The last turn is
    // left out, because `text` is that answer with the owner's edits.
    const earlier = turns.slice(0, -1).map((turn) => turn.answer);
    answer = { text, found: folded([text, first, ...earlier].join('\n')) };
    answers.set(item, answer);
  }
  const asks = turns.map((turn) => turn.ask);
  return `${folded([task, name, ...asks].join('\n'))}\n${answer.found}`;
}

/** The line above the list that says how many results are shown. */
export function countLine(all: number, matches: number): string {
  if (matches < all)
    return `${matches} of ${all} results match.${matches > SHOWN ? ` Showing the newest ${SHOWN}.` : ''}`;
  return all > SHOWN ? `Showing the newest ${SHOWN} of ${all}. Search to find older ones.` : '';
}

export function emptyLine(all: number): string {
  return all
    ? 'Nothing matches. Clear the search or filters.'
    : 'Finished work lands here when an agent walks it to your office.';
}
