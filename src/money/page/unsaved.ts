import { fields, list } from '../../base/core/read.js';
import { keep, kept } from '../../base/page/kept.js';
import { ST } from './state.js';

const STORAGE_KEY = 'pelmora.shop';

export const hasTyped = (form: object | undefined): boolean => Object.keys(form ?? {}).length > 0;

/**
 * Stores unsaved changes, because the page may reload and some owners work on their products and fees for half an
 * hour.
 */
export function keepUnsaved(): void {
  const { settings, fees } = ST;
  const products = [...ST.products.values()]
    .filter(({ typed }) => hasTyped(typed))
    .map(({ id, typed }) => ({ id, typed }));
  keep(STORAGE_KEY, { products, settings, fees });
}

export function restoreUnsaved(): void {
  const { products, settings, fees } = fields(kept(STORAGE_KEY)) as Partial<typeof ST>;
  Object.assign(ST.settings, settings);
  Object.assign(ST.fees, fees);
  for (const { id, typed } of list(products) as NonNullable<typeof ST.product>[])
    ST.products.set(id ?? '', { id, typed, error: '' });
  // The list of products has no entry for a new product, so its form is opened.
  ST.product = ST.products.get('') ?? null;
}
