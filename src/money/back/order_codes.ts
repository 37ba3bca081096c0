import type { CodeReader } from '../../personalize/back/api.js';
import { CAP } from './records.js';

interface Coded {
  note?: string;
  items: { variations: string; codes: string[] }[];
  codes: string[];
}

/**
 * Returns an order with the buyers' codes that are in its texts. Texts that were read before aren't read again: this
 * computer may lack the offer that tells where a code ends.
 */
export function withCodes<O extends Coded>(order: O, codesIn: CodeReader, old?: Coded): O {
  const { note = '' } = order;
  const items = order.items.map((item) => {
    const readBefore = old?.items.find(({ variations }) => variations === item.variations);
    return { ...item, codes: readBefore?.codes ?? codesIn([item.variations], CAP.codes) };
  });
  const isInNote = (code: string) =>
    note.includes(code) || !old!.items.some(({ codes }) => codes.includes(code));
  const inNote = old?.note === note ? old.codes.filter(isInNote) : codesIn([note], CAP.codes);
  const codes = [...items.flatMap((item) => item.codes), ...inNote];
  return { ...order, items, codes: [...new Set(codes)].slice(0, CAP.codes) };
}
