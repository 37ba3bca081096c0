import type { Paths } from '../../../base/core/data_file.js';
import type { InboxItem, OfficeState } from '../../core/state.js';

interface CachedText {
  /**
   * A copy of the item at that time. Its strings are shared with the item, so it takes little memory and
   * comparing is fast.
   */
  was: unknown;
  text: string;
}

const cached = new WeakMap<InboxItem, CachedText>();

/** Characters per piece. Joining strings of this length doesn't noticeably block the page. */
const PIECE = 1 << 18;

/**
 * Returns the whole office as JSON, in pieces. Nearly all of it is the Inbox, and most changes touch one item
 * only. The JSON of the other items is cached, because writing a large Inbox from scratch would freeze the page
 * at every save.
 */
export function officeText({ inbox, ...rest }: OfficeState, { toFile }: Paths): string[] {
  const pieces: string[] = [];
  let piece = '{"inbox":[';
  for (const [i, item] of inbox.entries()) {
    piece += (i ? ',' : '') + resultText(item, toFile);
    if (piece.length > PIECE) {
      pieces.push(piece);
      piece = '';
    }
  }
  return [...pieces, `${piece}],${JSON.stringify(toFile(rest)).slice(1)}`];
}

function resultText(item: InboxItem, toFile: Paths['toFile']): string {
  const kept = cached.get(item);
  if (kept && isSame(item, kept.was)) return kept.text;
  const text = JSON.stringify(toFile(item));
  cached.set(item, { was: copy(item), text });
  return text;
}

/** Milliseconds of work at a time: half a frame at 60 frames per second. */
const STEP_MS = 8;

/**
 * Fills the cache for officeText() in short steps, because doing a large Inbox in one go would freeze the page.
 * Returns undefined if it finished in the first step.
 */
export function prepareText({ inbox }: OfficeState, { toFile }: Paths): Promise<void> | undefined {
  const left = [...inbox];
  const work = (): boolean => {
    for (const end = performance.now() + STEP_MS; left.length > 0 && performance.now() < end;)
      resultText(left.pop()!, toFile);
    return left.length === 0;
  };
  if (work()) return undefined;
  return new Promise((done) => {
    const { port1, port2 } = new MessageChannel();
    port1.onmessage = () => {
      if (!work()) return port2.postMessage(null);
      port1.close();
      done();
    };
    port2.postMessage(null);
  });
}

function copy(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(copy);
  if (typeof value !== 'object' || value === null) return value;
  return Object.fromEntries(Object.entries(value).map(([key, part]) => [key, copy(part)]));
}

function isSame(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  const [now, was] = [a, b] as Record<string, unknown>[];
  const keys = Object.keys(now!);
  return (
    keys.length === Object.keys(was!).length &&
    keys.every((key) => key in was! && isSame(now![key], was![key]))
  );
}
