import { PIECE } from '../../core/messages.js';
import { inPieces, MORE } from '../../core/wire.js';

interface Slot {
  pieces: Promise<Iterator<string, void>>;
  fill(pieces: Iterator<string, void>): void;
  owner?: object;
}
interface Parts {
  parts: Uint8Array[];
  /** Bytes that the page hasn't fetched yet. */
  left: number;
  owner: object;
}

/** What pages fetch, because it is too long for a message. */
export class Answers {
  readonly #slots = new Map<number, Slot>();
  readonly #parts = new Map<number, Parts>();
  #next = 1;

  /** The answer of a synchronous call; the page may ask for it before it is there. */
  put(id: number, text: string, owner: object): void {
    const slot = this.#slot(id);
    slot.owner = owner;
    slot.fill(inPieces(text, PIECE));
  }

  async next(id: number): Promise<string> {
    const piece = (await this.#slot(id).pieces).next().value ?? '';
    if (!piece.startsWith(MORE)) this.#slots.delete(id);
    return piece;
  }

  /** Parts that are fetched in pieces, several at a time. */
  putParts(parts: Uint8Array[], owner: object): number {
    const id = this.#next++;
    this.#parts.set(id, { parts, left: parts.reduce((sum, p) => sum + p.length, 0), owner });
    return id;
  }

  piece(id: number, part: number, from: number): Uint8Array | undefined {
    const kept = this.#parts.get(id);
    const piece = kept?.parts[part]?.subarray(from, from + PIECE);
    if (kept && piece && (kept.left -= piece.length) <= 0) this.#parts.delete(id);
    return piece;
  }

  /** A page that was left fetches nothing any more. */
  forget(owner: object): void {
    for (const kept of [this.#slots, this.#parts])
      for (const [id, { owner: whose }] of kept) if (whose === owner) kept.delete(id);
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
