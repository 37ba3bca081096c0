import { sysText } from '../../base/core/system_words.js';
import type { Rec } from '../core/records.js';

/** What other features may ask of sync about the owner's other computers. */
interface Elsewhere {
  /** They get what is made here. */
  isOn(): boolean;
  /** The order as they last sent it; null where none has it, or nothing is synced. */
  order(id: string): Promise<Rec | null>;
  /** The shop book was saved: they should hear of it soon. */
  changed(): void;
  /** Whether this file of the owner's may still be on its way: it was never here. */
  mayCome(path: unknown): boolean;
}

const ALONE: Elsewhere = {
  isOn: () => false,
  order: () => Promise.resolve(null),
  changed() {},
  mayCome: () => false,
};
let current = ALONE;

export const elsewhere = (): Elsewhere => current;

export function offerElsewhere(offered: Elsewhere): void {
  current = offered;
}

/** Why one of the owner's files can't be used. `gone`: the sentence for one that was deleted. */
export const whyMissing = (path: unknown, gone: string): string =>
  current.mayCome(path)
    ? sysText`That file isn't on this PC yet. If another computer made it, it comes within a few minutes.`
    : gone;
