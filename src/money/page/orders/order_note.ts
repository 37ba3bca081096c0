import { el, type Drawn } from '../../../base/page/draw.js';

export const orderNote = (words: string): Drawn =>
  words && el('p.order-note', { key: 'note' }, el('b', 'Note from the order: '), words);
