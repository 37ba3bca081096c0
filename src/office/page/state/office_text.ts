import type { InboxItem, OfficeState } from '../../core/state.js';

interface Written {
  /** The result as it was then. It shares its texts, so it takes little room and is compared in no time. */
  was: unknown;
  text: string;
}

const written = new WeakMap<InboxItem, Written>();

/**
 * The whole office as JSON. The Inbox is nearly all of it, and a change touches one result: the others' texts are
 * kept, because writing out a large Inbox takes long enough to freeze the page at every change.
 */
export function officeText({ inbox, ...rest }: OfficeState): string {
  return `{"inbox":[${inbox.map(resultText).join(',')}],${JSON.stringify(rest).slice(1)}`;
}

function resultText(item: InboxItem): string {
  const kept = written.get(item);
  if (kept && same(item, kept.was)) return kept.text;
  const text = JSON.stringify(item);
  written.set(item, { was: copy(item), text });
  return text;
}

/** Writes the results out for the first time while the page has nothing else to do. */
export function prepareText({ inbox }: OfficeState): void {
  const left = [...inbox];
  const work: IdleRequestCallback = (idle) => {
    while (left.length > 0 && idle.timeRemaining() > 2) resultText(left.pop()!);
    if (left.length > 0) requestIdleCallback(work);
  };
  requestIdleCallback(work);
}

function copy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copy);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, copy(part)]));
}

function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  const [now, was] = [a, b] as Record<string, unknown>[];
  const keys = Object.keys(now!);
  return (
    keys.length === Object.keys(was!).length && keys.every((key) => key in was! && same(now![key], was![key]))
  );
}
