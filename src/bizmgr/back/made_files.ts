import { existsSync } from 'node:fs';
import type { ModuleContext } from '../../base/back/context.js';
import { fields } from '../../base/core/read.js';
import { newerVersion } from '../../models/back/api.js';
import { coloredFile } from '../../models/core/model.js';
import type { PieceFile } from '../core/channels.js';
import type { TodayOrder } from '../core/shop_data.js';
import { MADE_FILES } from '../core/data.js';

const MOST = 500;

/** The finished print files of an order, by their code in capitals. */
type Made = Readonly<Record<string, unknown>>;

export const codeKey = (code: string): string => code.toUpperCase();

/**
 * Remembers which orders were handed out to plans, and which print files are made for them. This is saved, so that a
 * plan still works after a restart, and tomorrow's plan doesn't ask for the same files again.
 */
export function madeFiles(ctx: Pick<ModuleContext, 'readJSON' | 'writeJSON' | 'inModels'>) {
  const read = (): Map<string, Made> =>
    new Map(
      Object.entries(fields(fields(ctx.readJSON(MADE_FILES)).orders)).map(([id, made]) => [id, fields(made)]),
    );

  function write(known: Map<string, Made>): void {
    ctx.writeJSON(MADE_FILES, { orders: Object.fromEntries([...known].slice(-MOST)) });
  }

  /** Returns null if the file was never made or has been deleted. */
  function fileOf(made: Made | undefined, code: string): PieceFile | null {
    const { stl, colored } = fields(made?.[codeKey(code)]);
    try {
      const path = ctx.inModels(stl);
      return path && existsSync(path) ? { stl: path, colored: ctx.inModels(colored) } : null;
    } catch {
      // `inModels` throws if there is no Documents folder. The rest of the plan doesn't need one.
      return null;
    }
  }

  return {
    /** Removes the codes whose print files are made already. */
    withoutMadeCodes(orders: readonly TodayOrder[]): TodayOrder[] {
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
      write(known.set(id, { ...known.get(id), [codeKey(code)]: file }));
    },
  };
}
