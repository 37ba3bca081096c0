import type { Rec } from '../core/records.js';

/** What this computer may ask of sync about the owner's others, while its own files can't be changed. */
interface Elsewhere {
  /** The order as they last sent it; null where none has it, or nothing is synced. */
  order(id: string): Promise<Rec | null>;
  /** Something changed that they should hear of at once. */
  changed(): void;
}

const ALONE: Elsewhere = { order: () => Promise.resolve(null), changed() {} };
let current = ALONE;

export const elsewhere = (): Elsewhere => current;

export function offerElsewhere(offered: Elsewhere): void {
  current = offered;
}
