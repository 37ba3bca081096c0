import type { CodeReader } from '../../personalize/back/api.js';
import { CAP } from './records.js';

interface Coded {
  note?: string;
  items: { variations: string; codes: string[] }[];
  codes: string[];
}

/**
 * The order with the buyers' codes in its texts. Only a text that is new is read: another computer may lack the offer that
 * tells where a code ends.
 */
export function withCodes<O extends Coded>(order: O, codesIn: CodeReader, old?: Coded): O {
  const { note = '' } = order;
  const items = order.items.map((item) => {
    const same = old?.items.find(({ variations }) => variations === item.variations);
    return { ...item, codes: same?.codes ?? codesIn([item.variations], CAP.codes) };
  });
  const isInNote = (code: string) =>
    note.includes(code) || !old!.items.some(({ codes }) => codes.includes(code));
  const noted = old?.note === note ? old.codes.filter(isInNote) : codesIn([note], CAP.codes);
  const codes = [...items.flatMap((item) => item.codes), ...noted];
  return { ...order, items, codes: [...new Set(codes)].slice(0, CAP.codes) };
}
