import { isBeforeChange } from '../../photos3d/core/shown_version.js';
import { cardOf, productText, type CardStep, type ProductCard } from '../core/product_card.js';
import type { Manager } from './manager.js';

/** The kind of job that does each step. */
export const STEP_JOB: Record<CardStep, string> = { file: 'make', photos: 'photos', listing: 'listing' };

export function stepRuns(m: Manager, card: string, step: CardStep): boolean {
  return m.underWay((work, kind) => work.card === card && kind === STEP_JOB[step]);
}

/** The card as it stands now: photos of its model as it was before its owner changed it are no photos of the product. */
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
