import { newDraft, parseDraft, serializeDraft } from '../core/draft.js';
import { count, own, ST } from './state.js';

const KEPT = { draft: 'plm.sell.offer', paste: 'plm.sell.orders' };

/** Saves the draft and the pasted text, so that they are still there after a restart. */
export function keepHalfMade(): void {
  try {
    const { draft, paste } = ST;
    localStorage.setItem(KEPT.draft, draft && draft.designs.length > 0 ? serializeDraft(draft) : '');
    localStorage.setItem(KEPT.paste, paste);
  } catch {
    // The browser's storage is full. The draft is then kept only until the page closes.
  }
}

export function findHalfMade(): void {
  const [draft, paste] = [KEPT.draft, KEPT.paste].map((key) => localStorage.getItem(key));
  // Removed until the next redraw saves it again. If this draft can't be shown, it won't cause an error at the next
  // start as well.
  for (const key of Object.values(KEPT)) localStorage.removeItem(key);
  ST.paste = paste ?? '';
  if (draft) ST.draft = parseDraft(draft, ST.sources!);
}

/** Asks before an unsaved offer is discarded. Returns whether it may be. */
async function letGo(): Promise<boolean> {
  if (!ST.draft || ST.draft.designs.length === 0) return true;
  return own.office.confirm({
    title: 'Leave this offer?',
    text: `It isn't saved yet, and its ${count(ST.draft.designs.length, 'design')} would be lost.`,
    yes: 'Leave it',
    danger: true,
  });
}

export async function showOffer(id: string): Promise<void> {
  if (!(await letGo())) return;
  ST.draft = null;
  ST.picker = false;
  ST.sel = id;
  own.redraw();
}

export async function startOffer(): Promise<void> {
  if (!(await letGo())) return;
  ST.tab = 'offers';
  ST.sel = null;
  ST.picker = false;
  ST.draft = newDraft();
  own.redraw();
}

export async function cancelDraft(): Promise<void> {
  if (!(await letGo())) return;
  ST.sel = ST.draft?.from ?? null;
  ST.draft = null;
  ST.picker = false;
  own.redraw();
}
