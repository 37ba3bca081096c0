import { fields } from '../../../base/core/read.js';
import { keep, kept } from '../../../base/page/kept.js';

/** What the owner wrote in a result's view and has neither saved, sent nor cancelled. */
interface Unsent {
  /** Edits of the answer, and the answer that they were made to. */
  edit?: { text: string; of: string };
  /** A half-written follow-up. */
  ask?: string;
}

const PLACE = 'pelmora.unsent';
const all = new Map(Object.entries(fields(kept(PLACE)) as Record<string, Unsent>));

export function keepUnsent(uid: string, unsent: Unsent): void {
  if (unsent.edit || unsent.ask) all.set(uid, unsent);
  else all.delete(uid);
  keep(PLACE, Object.fromEntries(all));
}

export const unsentFor = (uid: string): Unsent => all.get(uid) ?? {};

/** A follow-up that nobody will answer is in its box again, unless the owner has begun another. */
export function backInBox(uid: string, ask: string): void {
  const unsent = unsentFor(uid);
  keepUnsent(uid, { ...unsent, ask: unsent.ask || ask });
}
