import type { Rec } from '../core/records.js';

/** What My shop may ask of sync about the owner's other computers. */
interface Elsewhere {
  /** The order as they last sent it; null where none has it, or nothing is synced. */
  order(id: string): Promise<Rec | null>;
  /** The shop book was saved: they should hear of it soon. */
  changed(): void;
}

const ALONE: Elsewhere = { order: () => Promise.resolve(null), changed() {} };
let current = ALONE;

export const elsewhere = (): Elsewhere => current;

export function offerElsewhere(offered: Elsewhere): void {
  current = offered;
}
