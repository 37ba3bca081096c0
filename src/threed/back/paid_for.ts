import { createHash } from 'node:crypto';
import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, number, text } from '../../base/core/read.js';
import { FIGURES } from '../core/data.js';

/** Orders are kept for two days, because Meshy deletes finished models after three. */
const KEPT_MS = 2 * 24 * 3_600_000;
/** After this many tries, a new order is placed, because the old one may be the reason why they failed. */
const MAX_TRIES = 4;

type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/**
 * Orders that were paid for, but whose result hasn't reached the owner. If the owner tries again after a Stop or a
 * failure, the order is continued instead of paid for a second time.
 *
 * Orders are found by what the result is made from: a picture for a model from Meshy, a task and a prompt for a part
 * from Tripo, a question for a plan from an AI.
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

  /** Returns the id of the order, or the plan itself. */
  of(from: string): string | undefined {
    const order = this.orders.get(nameOf(from));
    return order && order.tries < MAX_TRIES && Date.now() - order.at < KEPT_MS ? order.id : undefined;
  }

  /** Returns the same as `of`, but counts this as a try. */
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

  /** Forgets an order whose result has reached the owner or is lost. The next time, a new one is placed. */
  drop(from: string): void {
    if (this.orders.delete(nameOf(from))) this.save();
  }

  private save(): void {
    for (const [name, { at }] of this.orders) if (Date.now() - at >= KEPT_MS) this.orders.delete(name);
    try {
      this.files?.writeJSON(FIGURES, Object.fromEntries(this.orders));
    } catch {
      // The orders are still known until Pelmora quits.
    }
  }
}

const nameOf = (from: string) => createHash('sha256').update(from).digest('base64url');

export const paidFor = new PaidFor();
