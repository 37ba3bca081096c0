import { newDraft, readAgain, written } from '../core/draft.js';
import { count, own, ST } from './state.js';

const KEPT = { draft: 'plm.sell.offer', paste: 'plm.sell.orders' };

/** What is half built or pasted outlives the application. */
export function keepHalfMade(): void {
  try {
    const { draft, paste } = ST;
    localStorage.setItem(KEPT.draft, draft && draft.designs.length > 0 ? written(draft) : '');
    localStorage.setItem(KEPT.paste, paste);
  } catch {
    // More than there is room for: it stays until the page ends.
  }
}

export function findHalfMade(): void {
  const [draft, paste] = [KEPT.draft, KEPT.paste].map((key) => localStorage.getItem(key));
  // Kept again once it is on screen: what can't be shown must not be in the way a second time.
  for (const key of Object.values(KEPT)) localStorage.removeItem(key);
  ST.paste = paste ?? '';
  if (draft) ST.draft = readAgain(draft, ST.sources!);
}

/** Whether a half-made offer may go. */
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
