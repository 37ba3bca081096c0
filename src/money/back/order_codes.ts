import type { CodeReader } from '../../personalize/back/api.js';
import { CAP } from './records.js';

interface Coded {
  note?: string;
  items: { variations: string; codes: string[] }[];
  codes: string[];
}

/**
 * The order with the buyers' codes in its texts. Only one whose texts are new is read: another computer may lack the offer
 * that tells where a code ends.
 */
export function withCodes<O extends Coded>(order: O, codesIn: CodeReader, old?: Coded): O {
  if (old && textsOf(order) === textsOf(old)) return order;
  const items = order.items.map((item) => ({ ...item, codes: codesIn([item.variations], CAP.codes) }));
  const codes = [...items.flatMap((item) => item.codes), ...codesIn([order.note ?? ''], CAP.codes)];
  return { ...order, items, codes: [...new Set(codes)].slice(0, CAP.codes) };
}

const textsOf = ({ note, items }: Coded): string =>
  JSON.stringify([note, ...items.map(({ variations }) => variations).toSorted()]);
