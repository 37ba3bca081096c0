/** What the owner wrote in a result's view and has neither saved, sent nor cancelled. */
export interface Unsent {
  /** Edits of the answer, and the answer that they were made to. */
  edit?: { text: string; of: string };
  /** A half-written follow-up. */
  ask?: string;
}

/** Sync and a restored backup load the page anew, also in the middle of a sentence. */
const PLACE = 'pelmora.unsent';
const all = new Map<string, Unsent>(Object.entries(JSON.parse(sessionStorage.getItem(PLACE) ?? '{}')));
addEventListener('pagehide', () => sessionStorage.setItem(PLACE, JSON.stringify(Object.fromEntries(all))));

export function keepUnsent(uid: string, unsent: Unsent): void {
  if (unsent.edit || unsent.ask) all.set(uid, unsent);
  else all.delete(uid);
}

/** Edits of an answer that is another one by now are of no use. */
export function unsentFor(uid: string, answer: string): Unsent {
  const { edit, ask } = all.get(uid) ?? {};
  return { ask, ...(edit?.of === answer && { edit }) };
}
