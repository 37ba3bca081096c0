import { PIECE } from '../../core/messages.js';
import { inPieces, MORE } from '../../core/wire.js';

interface Slot {
  pieces: Promise<Iterator<string, void>>;
  fill(pieces: Iterator<string, void>): void;
  owner?: object;
}

/**
 * The results of synchronous calls. The page fetches them by HTTP, because it can't receive messages while it waits for
 * one.
 */
export class Answers {
  readonly #slots = new Map<number, Slot>();

  /** Stores a result. The page may ask for it earlier, and then waits. */
  put(id: number, text: string, owner: object): void {
    const slot = this.#slot(id);
    slot.owner = owner;
    slot.fill(inPieces([text], PIECE));
  }

  async next(id: number): Promise<string> {
    const piece = (await this.#slot(id).pieces).next().value ?? '';
    if (!piece.startsWith(MORE)) this.#slots.delete(id);
    return piece;
  }

  /** Drops the results for a page that was left, because it won't fetch them anymore. */
  forget(owner: object): void {
    for (const [id, slot] of this.#slots) if (slot.owner === owner) this.#slots.delete(id);
  }

  #slot(id: number): Slot {
    let slot = this.#slots.get(id);
    if (!slot) {
      let fill: Slot['fill'] = () => {};
      const pieces = new Promise<Iterator<string, void>>((done) => (fill = done));
      this.#slots.set(id, (slot = { pieces, fill }));
    }
    return slot;
  }
}
