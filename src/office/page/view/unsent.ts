import { fields } from '../../../base/core/read.js';
import { keep, kept } from '../../../base/page/kept.js';

/** Text that the owner typed in a result's view and hasn't saved, sent or canceled. */
interface Unsent {
  /** `text` is the edited answer, and `of` the answer before the edits. */
  edit?: { text: string; of: string };
  /** A half-written follow-up. */
  ask?: string;
}

const STORAGE_KEY = 'pelmora.unsent';
const unsentByUid = new Map(Object.entries(fields(kept(STORAGE_KEY)) as Record<string, Unsent>));

export function keepUnsent(uid: string, unsent: Unsent): void {
  if (unsent.edit || unsent.ask) unsentByUid.set(uid, unsent);
  else unsentByUid.delete(uid);
  keep(STORAGE_KEY, Object.fromEntries(unsentByUid));
}

export const unsentFor = (uid: string): Unsent => unsentByUid.get(uid) ?? {};

/** Puts a follow-up that was stopped back into its box, unless the owner has started another one. */
export function backInBox(uid: string, ask: string): void {
  const unsent = unsentFor(uid);
  keepUnsent(uid, { ...unsent, ask: unsent.ask || ask });
}
