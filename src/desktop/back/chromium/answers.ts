import { PIECE } from '../../core/messages.js';
import { inPieces, MORE } from '../../core/wire.js';

interface Slot {
  pieces: Promise<Iterator<string, void>>;
  fill(pieces: Iterator<string, void>): void;
  owner?: object;
}

/** The answers of synchronous calls, which pages fetch: while they wait they take no message. */
export class Answers {
  readonly #slots = new Map<number, Slot>();

  /** The page may ask for it before it is there. */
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

  /** A page that was left fetches nothing any more. */
  forget(owner: object): void {
    for (const [id, { owner: whose }] of this.#slots) if (whose === owner) this.#slots.delete(id);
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
