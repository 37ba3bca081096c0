import { fields, list } from '../../base/core/read.js';
import { keep, kept } from '../../base/page/kept.js';
import { ST } from './state.js';

const PLACE = 'pelmora.shop';

export const hasTyped = (form: object | undefined): boolean => Object.keys(form ?? {}).length > 0;

/** Some type at products and fees for half an hour: what isn't saved yet outlasts the page. */
export function keepUnsaved(): void {
  const { settings, fees } = ST;
  const products = [...ST.products.values()]
    .filter(({ typed }) => hasTyped(typed))
    .map(({ id, typed }) => ({ id, typed }));
  keep(PLACE, { products, settings, fees });
}

export function bringUnsaved(): void {
  const { products, settings, fees } = fields(kept(PLACE)) as Partial<typeof ST>;
  Object.assign(ST.settings, settings);
  Object.assign(ST.fees, fees);
  for (const { id, typed } of list(products) as NonNullable<typeof ST.product>[])
    ST.products.set(id ?? '', { id, typed, error: '' });
  // No line of the list leads to a new one.
  ST.product = ST.products.get('') ?? null;
}
