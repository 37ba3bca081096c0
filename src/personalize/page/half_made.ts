import { newDraft } from '../core/draft.js';
import { count, own, ST } from './state.js';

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
