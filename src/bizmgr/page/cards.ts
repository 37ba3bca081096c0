import { isBeforeChange } from '../../photos3d/core/shown_version.js';
import { cardOf, productText, type CardStep, type ProductCard } from '../core/product_card.js';
import type { Manager } from './manager.js';

/** The kind of job that does each step. */
export const STEP_JOB: Record<CardStep, string> = { file: 'make', photos: 'photos', listing: 'listing' };

export function stepRuns(m: Manager, card: string, step: CardStep): boolean {
  return m.underWay((work, kind) => work.card === card && kind === STEP_JOB[step]);
}

/**
 * Returns the card in its current state. If the owner has changed the model since its photos were taken, that step
 * counts as not done.
 */
export function cardNow(m: Manager, uid: string): ProductCard | null {
  const card = cardOf(m.item(uid));
  const model = m.item(card?.modelUid ?? '');
  return card && model && isBeforeChange(model, model.photos) ? { ...card, photos: false } : card;
}

export function changeCard(m: Manager, uid: string | undefined, change: Partial<ProductCard>): void {
  const item = uid ? m.item(uid) : undefined;
  const card = cardOf(item);
  if (!item || !card) return;
  Object.assign(card, change);
  item.text = productText(card, stepRuns(m, item.uid, 'listing'));
  m.changed();
}
