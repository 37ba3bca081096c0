import { isMade, isOpen, isShipped, type OrderStatus } from '../../src/money/core/orders.js';
import { GOODS, type Sale } from '../../src/money/fixtures/sales.js';

/** Of a magnet, in millionths of a dollar as the goods' own. */
const MAGNET = 100_000;

export interface Plate {
  state: 'todo' | 'printing' | 'printed' | 'stopped' | 'failed' | 'unknown';
  /** How much of it its last print made. */
  part: number;
  /** That print; empty where only the owner told of one. */
  print: string;
}

/** What a careful person writes down of an order. All sums follow from it, without My shop's own functions. */
export class Note {
  id = '';
  step: OrderStatus = 'new';
  isRemoved = false;
  /** Etsy's orders file doesn't say what was sold. */
  isNamed = true;
  /** It was finished here, and not before the shop knew of it. */
  isOurs = false;
  /** Something was printed once more: an orders file tells of the first parcel only. */
  isReopened = false;
  plates: Plate[] = [];
  /** Pieces in its file, and what the order asked for then. */
  held = 0;
  heldFor = '';
  /** Pieces that each earlier file made, and what those and failed prints took, in pieces. */
  earlier: number[] = [];
  wasted = 0;

  constructor(public sale: Sale) {}

  get good() {
    return GOODS[this.sale.what];
  }
  get isDone(): boolean {
    return isMade(this.step) && this.isOurs && !this.isRemoved;
  }
  /** Pieces to print: a file that took another's place may hold only those that are missing. */
  get wanted(): number {
    return this.earlier.length > 0 ? this.held : this.sale.qty;
  }
  /** What its file has to be for: money that went back may stand for one of several pieces. */
  get asked(): string {
    const { qty, refund } = this.sale;
    return qty > 1 ? `${qty}, $${refund} back` : '1';
  }
  get printed(): number {
    return this.plates.reduce((sum, { part }) => sum + (part * this.held) / this.plates.length, 0);
  }
  get grams(): number {
    const pieces = this.isDone ? Math.max(this.wanted, this.printed) : this.printed;
    return this.isNamed ? ((pieces + this.wasted) * this.good.grams) / 100 : 0;
  }
  /** Who made too many has put their magnets into them. */
  get magnets(): number {
    return this.isNamed ? Math.max(this.sale.qty, ...this.earlier) * this.good.magnets : 0;
  }
  get revenue(): number {
    const { qty, shipping, refund } = this.sale;
    return (this.good.price * qty + shipping - refund) / 100;
  }
  get costs(): number {
    const pieces = this.earlier.reduce((sum, made) => sum + made, this.wanted);
    const print = this.good.cost - this.good.magnets * MAGNET;
    return this.isNamed ? (pieces * print + this.magnets * MAGNET) / 1e6 : 0;
  }

  move(step: OrderStatus): void {
    this.isReopened ||= isMade(this.step) && isOpen(step);
    this.isOurs ||= isMade(step) && !(isMade(this.step) && isShipped(step));
    this.step = step;
  }
  /** An orders file has it as sent. */
  ship(): void {
    if (!isOpen(this.step) || this.isReopened) return;
    this.isOurs ||= this.printed + this.wasted > 0;
    this.step = 'shipped';
  }
  /** Its plates were printed, as far as they are, and it gets others. */
  make(plates: number): void {
    const part = this.plates.filter(({ state }) => state === 'printed').length / (this.plates.length || 1);
    const made = this.isDone ? this.wanted : part * this.held;
    this.leavePrinter();
    if (this.plates.length > 0) {
      this.wasted += Math.max(made, this.printed);
      if (made > 0) this.earlier.push(made);
    }
    this.plates = Array.from({ length: plates }, () => ({ state: 'todo', part: 0, print: '' }));
    this.held = this.sale.qty;
    this.heldFor = this.asked;
    this.move('file');
  }
  /** Nobody will look at how its prints end. */
  leavePrinter(): void {
    for (const plate of this.plates) if (plate.state === 'printing') plate.part = 1;
  }
  waste(plate: Plate): void {
    this.wasted += (plate.part * this.held) / this.plates.length;
    plate.part = 0;
  }
  /** The last plate finishes it, if that is still what it asks for. */
  look(isWaiting: boolean): void {
    const isAll = this.plates.every(({ state }) => state === 'printed');
    if (isWaiting && isAll && this.heldFor === this.asked) this.move('done');
  }
}
