import { createHash } from 'node:crypto';
import type { DataFolder } from '../../base/back/data_folder.js';
import { fields, number, text } from '../../base/core/read.js';
import { FIGURES } from '../core/data.js';

/** Meshy throws finished models away after three days. */
const KEPT_MS = 2 * 24 * 3_600_000;
/** A figure that never gets any further may itself be the reason. */
const MOST_TRIES = 4;

type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/**
 * Models that Meshy was paid for and that didn't reach the owner, by their picture: after a Stop or a failure, the
 * same picture goes on from there instead of being paid for again.
 */
class Figures {
  private orders = new Map<string, { id: string; at: number; tries: number }>();
  private files?: Files;

  keepIn(files: Files): void {
    this.files = files;
    for (const [picture, order] of Object.entries(fields(files.readJSON(FIGURES, {})))) {
      const { id, at, tries } = fields(order);
      if (text(id))
        this.orders.set(picture, { id: text(id), at: number(at) || 0, tries: number(tries) || 0 });
    }
  }

  /** Meshy's id of the order. */
  of(picture: string): string | undefined {
    const order = this.orders.get(nameOf(picture));
    return order && order.tries < MOST_TRIES && Date.now() - order.at < KEPT_MS ? order.id : undefined;
  }

  /** The order to go on from. */
  take(picture: string): string | undefined {
    const id = this.of(picture);
    if (id) {
      this.orders.get(nameOf(picture))!.tries++;
      this.save();
    }
    return id;
  }

  add(picture: string, id: string): void {
    this.orders.set(nameOf(picture), { id, at: Date.now(), tries: 0 });
    this.save();
  }

  /** It reached the owner, or is lost: the picture makes a new one the next time. */
  drop(picture: string): void {
    if (this.orders.delete(nameOf(picture))) this.save();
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

const nameOf = (picture: string) => createHash('sha256').update(picture).digest('base64url');

export const figures = new Figures();
