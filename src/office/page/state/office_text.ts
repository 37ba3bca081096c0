import type { Paths } from '../../../base/core/data_file.js';
import type { InboxItem, OfficeState } from '../../core/state.js';

interface Written {
  /** The result as it was then. It shares its texts, so it takes little room and is compared in no time. */
  was: unknown;
  text: string;
}

const written = new WeakMap<InboxItem, Written>();

/** Texts of this length are put together while nobody notices. */
const PIECE = 1 << 18;

/**
 * The whole office as JSON, in pieces. The Inbox is nearly all of it, and a change touches one result: the others' texts are
 * kept, because writing out a large Inbox takes long enough to freeze the page at every change.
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
  const kept = written.get(item);
  if (kept && same(item, kept.was)) return kept.text;
  const text = JSON.stringify(toFile(item));
  written.set(item, { was: copy(item), text });
  return text;
}

/** Half a picture's time: nobody notices. */
const TURN = 8;

/**
 * Writes out the results that changed, a few at a time, so that officeText() has little left to do: in a large office
 * the first time would freeze the page. Nothing to wait for when it is done at once.
 */
export function prepareText({ inbox }: OfficeState, { toFile }: Paths): Promise<void> | undefined {
  const left = [...inbox];
  const work = (): boolean => {
    for (const end = performance.now() + TURN; left.length > 0 && performance.now() < end;)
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

function same(a: unknown, b: unknown): boolean {
  if (a === b) return true;
  if (typeof a !== 'object' || typeof b !== 'object' || !a || !b) return false;
  const [now, was] = [a, b] as Record<string, unknown>[];
  const keys = Object.keys(now!);
  return (
    keys.length === Object.keys(was!).length && keys.every((key) => key in was! && same(now![key], was![key]))
  );
}
