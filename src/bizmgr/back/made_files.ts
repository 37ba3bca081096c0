import { existsSync } from 'node:fs';
import type { ModuleContext } from '../../base/back/context.js';
import { fields } from '../../base/core/read.js';
import { newerVersion } from '../../models/back/api.js';
import { coloredFile } from '../../models/core/model.js';
import type { PieceFile } from '../core/channels.js';
import type { TodayOrder } from '../core/shop_data.js';
import { MADE_FILES } from '../core/data.js';

const MOST = 500;

/** What is saved of an order: the print file of each code, by the code in capitals. */
type Made = Readonly<Record<string, unknown>>;

/** A code however its letters were typed. */
export const same = (code: string): string => code.toUpperCase();

/**
 * Which orders the plans were given, and for which of their codes the print file is made already. Kept on the disk: a
 * plan of this morning still counts after a restart, and tomorrow's doesn't ask for the same files again.
 */
export function madeFiles(ctx: Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'inModels'>) {
  const read = (): Map<string, Made> =>
    new Map(
      Object.entries(fields(fields(ctx.readJSON(MADE_FILES)).orders)).map(([id, made]) => [id, fields(made)]),
    );

  function write(known: Map<string, Made>): void {
    ctx.writeJSON(MADE_FILES, { orders: Object.fromEntries([...known].slice(-MOST)) });
  }

  /** Null when it isn't there anymore, too. */
  function fileOf(made: Made | undefined, code: string): PieceFile | null {
    const { stl, colored } = fields(made?.[same(code)]);
    try {
      const path = ctx.inModels(stl);
      return path && existsSync(path) ? { stl: path, colored: ctx.inModels(colored) } : null;
    } catch {
      // Without a Documents folder there is still a day to plan.
      return null;
    }
  }

  return {
    /** The orders with only those codes whose files are still to be made. */
    open(orders: readonly TodayOrder[]): TodayOrder[] {
      const known = read();
      return orders.map((order) => ({
        ...order,
        codes: order.codes.filter((code) => !fileOf(known.get(order.id), code)),
      }));
    },
    isHanded: (id: string) => read().has(id),
    handOut(orders: readonly Pick<TodayOrder, 'id'>[]): void {
      const known = read();
      const fresh = orders.filter(({ id }) => !known.has(id));
      for (const { id } of fresh) known.set(id, {});
      if (fresh.length) write(known);
    },
    async of(id: string, code: string): Promise<PieceFile | null> {
      const file = fileOf(read().get(id), code);
      const newer = file && (await newerVersion(file.stl));
      return newer?.stl ? { stl: newer.stl, colored: coloredFile(newer) } : file;
    },
    made(id: string, code: string, file: unknown): void {
      const known = read();
      write(known.set(id, { ...known.get(id), [same(code)]: file }));
    },
  };
}
