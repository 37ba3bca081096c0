import { isFinished, isOpen, isShipped, type OrderStatus } from '../../src/money/core/orders.js';
import { GOODS, type Sale } from '../../src/money/fixtures/sales.js';

/** The cost of a magnet, in millionths of a dollar. */
const MAGNET = 100_000;

export interface Plate {
  state: 'todo' | 'printing' | 'printed' | 'stopped' | 'failed' | 'unknown';
  /** The share of the plate that its last print finished, from 0 to 1. */
  part: number;
  /** The id of that print. Empty if the owner only marked the plate as printed. */
  print: string;
}

/**
 * The expected state of an order, calculated without My shop's own functions, so that the random tests can compare
 * the two.
 */
export class Note {
  id = '';
  step: OrderStatus = 'new';
  isRemoved = false;
  /** Whether it is known which product was sold. Etsy's orders file doesn't say. */
  isNamed = true;
  /** Whether the order was made in My shop. An order that was already shipped when it was imported uses no stock. */
  isOurs = false;
  /**
   * Whether the order was opened again after it was finished. An orders file then no longer marks it as shipped,
   * because the file only knows of the first parcel.
   */
  isReopened = false;
  /** Whether a plate was sent to a printer or marked as printed. The order then uses stock once it has shipped. */
  isBegun = false;
  plates: Plate[] = [];
  /** How many pieces the print file makes. */
  held = 0;
  /** The value of `asked` when the print file was made. If `asked` has changed since, the file is out of date. */
  heldFor = '';
  /** How many pieces each replaced print file has made. */
  earlier: number[] = [];
  /** The filament that went into replaced print files and failed prints, counted in pieces. */
  wasted = 0;

  constructor(public sale: Sale) {}

  get good() {
    return GOODS[this.sale.what];
  }
  get isDone(): boolean {
    return isFinished(this.step) && this.isOurs && !this.isRemoved;
  }
  /** The number of pieces to print. A replacement file may contain only the pieces that are still missing. */
  get wanted(): number {
    return this.earlier.length > 0 ? this.held : this.sale.qty;
  }
  /**
   * A key for the state of the order that the print file has to match. Refunds are included, because a refund may
   * mean that one of several pieces is no longer wanted.
   */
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
  /** Magnets are used up by every piece that was made, even if there are more pieces than ordered. */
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
    this.isReopened ||= isFinished(this.step) && isOpen(step);
    this.isOurs ||= isFinished(step) && !(isFinished(this.step) && isShipped(step));
    this.step = step;
  }
  /** Called when an orders file says that the order was shipped. */
  ship(): void {
    if (!isOpen(this.step) || this.isReopened) return;
    this.isOurs ||= this.isBegun;
    this.step = 'shipped';
  }
  /**
   * Called when the order gets a new print file with this many plates. What the old plates have printed so far stays
   * used.
   */
  make(plates: number): void {
    const part = this.plates.filter(({ state }) => state === 'printed').length / (this.plates.length || 1);
    const finished = this.isDone ? this.wanted : part * this.held;
    this.leavePrinter();
    if (this.plates.length > 0) {
      this.wasted += Math.max(finished, this.printed);
      if (finished > 0) this.earlier.push(finished);
    }
    this.plates = Array.from({ length: plates }, () => ({ state: 'todo', part: 0, print: '' }));
    this.held = this.sale.qty;
    this.heldFor = this.asked;
    this.move('file');
  }
  /** Called when nobody will check how the running prints end. They count as complete. */
  leavePrinter(): void {
    for (const plate of this.plates) if (plate.state === 'printing') plate.part = 1;
  }
  waste(plate: Plate): void {
    this.wasted += (plate.part * this.held) / this.plates.length;
    plate.part = 0;
  }
  /** Marks the order as done if all plates are printed and the print file still matches the order. */
  look(isWaiting: boolean): void {
    const isAll = this.plates.every(({ state }) => state === 'printed');
    if (isWaiting && isAll && this.heldFor === this.asked) this.move('done');
  }
}
