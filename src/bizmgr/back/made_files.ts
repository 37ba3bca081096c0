import type { ModuleContext } from '../../base/back/context.js';
import { fields, list, text } from '../../base/core/read.js';
import type { TodayOrder } from '../core/shop_data.js';

const FILE = 'bizmgr.json';
const MOST = 500;

/**
 * Which orders the plans were given, and for which of their codes the print file is made already. Kept on the disk: a
 * plan of this morning still counts after a restart, and tomorrow's doesn't ask for the same files again.
 */
export function madeFiles({ readJSON, writeJSON }: Pick<ModuleContext, 'readJSON' | 'writeJSON'>) {
  const same = (code: string) => code.toUpperCase();

  function read(): Map<string, string[]> {
    const orders = fields(fields(readJSON(FILE)).orders);
    return new Map(Object.entries(orders).map(([id, codes]) => [id, list(codes).map(text)]));
  }

  function open(id: string, codes: readonly string[], known = read()): string[] {
    const made = known.get(id) ?? [];
    return codes.filter((code) => !made.includes(same(code)));
  }

  function write(known: Map<string, string[]>): void {
    writeJSON(FILE, { orders: Object.fromEntries([...known].slice(-MOST)) });
  }

  return {
    open,
    isHanded: (id: string) => read().has(id),
    /** The orders with the codes whose files are still to be made. */
    handOut(orders: TodayOrder[]): TodayOrder[] {
      const known = read();
      const fresh = orders.filter(({ id }) => !known.has(id));
      for (const { id } of fresh) known.set(id, []);
      if (fresh.length) write(known);
      return orders.map((order) => ({ ...order, codes: open(order.id, order.codes, known) }));
    },
    made(id: string, code: string): void {
      const known = read();
      const made = known.get(id) ?? [];
      if (!made.includes(same(code))) write(known.set(id, [...made, same(code)]));
    },
  };
}
