import { createHash } from 'node:crypto';
import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, number, text } from '../../base/core/read.js';
import { FIGURES } from '../core/data.js';

/** Meshy throws finished models away after three days. */
const KEPT_MS = 2 * 24 * 3_600_000;
/** What never gets any further may itself be the reason. */
const MOST_TRIES = 4;

type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/**
 * What was paid for and didn't reach the owner, by what it was made from: a model of Meshy's by its picture, a part of
 * Tripo's by its task and prompt, an AI's plan by its question. After a Stop or a failure, the same goes on from there
 * instead of being paid for again.
 */
class PaidFor {
  private orders = new Map<string, { id: string; at: number; tries: number }>();
  private files?: Files;

  keepIn(files: Files): void {
    this.files = files;
    for (const [name, order] of Object.entries(fields(files.readJSON(FIGURES, {})))) {
      const { id, at, tries } = fields(order);
      if (text(id)) this.orders.set(name, { id: text(id), at: number(at) || 0, tries: number(tries) || 0 });
    }
  }

  /** The order, or the plan. */
  of(from: string): string | undefined {
    const order = this.orders.get(nameOf(from));
    return order && order.tries < MOST_TRIES && Date.now() - order.at < KEPT_MS ? order.id : undefined;
  }

  /** What to go on from. */
  take(from: string): string | undefined {
    const id = this.of(from);
    if (id) {
      this.orders.get(nameOf(from))!.tries++;
      this.save();
    }
    return id;
  }

  add(from: string, id: string): void {
    this.orders.set(nameOf(from), { id, at: Date.now(), tries: 0 });
    this.save();
  }

  /** It reached the owner, or is lost: the next time a new one is made. */
  drop(from: string): void {
    if (this.orders.delete(nameOf(from))) this.save();
  }

  private save(): void {
    for (const [name, { at }] of this.orders) if (Date.now() - at >= KEPT_MS) this.orders.delete(name);
    try {
      this.files?.writeJSON(FIGURES, Object.fromEntries(this.orders));
    } catch {
      // Known until Pelmora ends.
    }
  }
}

const nameOf = (from: string) => createHash('sha256').update(from).digest('base64url');

export const paidFor = new PaidFor();
