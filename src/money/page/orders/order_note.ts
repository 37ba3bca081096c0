import { el, type Drawn } from '../../../base/page/draw.js';

/** What the buyer and the seller wrote to the order. */
export const orderNote = (words: string): Drawn =>
  words && el('p.order-note', { key: 'note' }, el('b', 'Note from the order: '), words);
