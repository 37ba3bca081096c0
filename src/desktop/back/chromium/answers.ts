import { inPieces, MORE } from '../../core/wire.js';

interface Slot {
  pieces: Promise<Iterator<string, void>>;
  fill(pieces: Iterator<string, void>): void;
}

/** Answers that a page fetches by the number of its call, piece by piece; it may come before the answer does. */
export class Answers {
  readonly #slots = new Map<number, Slot>();

  put(id: number, text: string): void {
    this.#slot(id).fill(inPieces(text));
  }

  async next(id: number): Promise<string> {
    const piece = (await this.#slot(id).pieces).next().value ?? '';
    if (!piece.startsWith(MORE)) this.#slots.delete(id);
    return piece;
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
