import { sysText } from '../../base/core/system_words.js';
import type { Rec } from '../core/records.js';

/** What other features may ask of sync about the owner's other computers. */
interface Elsewhere {
  /** Whether other computers get what is made here. */
  isOn(): boolean;
  /** An order as the other computers have it. Null: they don't have it, or nothing syncs. */
  order(id: string): Promise<Rec | null>;
  /** Call this after saving the shop book, so that it syncs soon. */
  changed(): void;
  /** Whether a file that is missing here may still arrive from another computer. One that was here before won't. */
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

/** Tells the owner why a file is missing. `gone` is the sentence for a file that was deleted. */
export const whyMissing = (path: unknown, gone: string): string =>
  current.mayCome(path)
    ? sysText`That file isn't on this PC yet. If another computer made it, it comes within a few minutes.`
    : gone;
