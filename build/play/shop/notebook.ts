import type { Source } from '../../../src/money/core/book.js';
import { isOpen, type OrderStatus, type StockKind } from '../../../src/money/core/orders.js';

/** A roll (in grams), a part or a box. */
export interface Thing {
  id: string;
  kind: StockKind;
  name: string;
  /** Of a kilo, or of one. */
  price: number;
  /** All that was ever there of it. */
  had: number;
  gone?: true;
}
export interface Use {
  thing: Thing;
  amount: number;
}
export interface Product {
  id: string;
  name: string;
  price: number;
  hours: number;
  /** For one piece. */
  uses: Use[];
}
export interface Line {
  product: Product;
  qty: number;
  total: number;
  color: string;
}
export interface Plate {
  state: 'todo' | 'printing' | 'printed' | 'failed';
  /** What its last print took. */
  uses: Use[];
}
export class Order {
  id = '';
  step: OrderStatus = 'new';
  refund = 0;
  /** For the payment, as Etsy told it. */
  fee: number | null = null;
  isRemoved = false;
  /** It was made, and something was made of it once more: an orders file tells only of its first parcel. */
  isReopened = false;
  /** It was made here, and not before the shop knew of it. */
  isOurs = false;
  /** What it was made of, once it is done. */
  used: Use[] = [];
  plates: Plate[] = [];
  /** What its file holds. */
  held: Line[] = [];
  /** Prints that failed or were of earlier files, and the hours of those. */
  before: Use[] = [];
  earlier: Use[] = [];
  hours = 0;

  constructor(
    readonly source: Source,
    readonly ref: string,
    public lines: Line[],
    public shipping: number,
    public discount: number,
  ) {}

  get isDone(): boolean {
    return ['done', 'packed', 'shipped'].includes(this.step);
  }
  /** All that it has of the stock. What is printed is part of what a finished order was made of. */
  get has(): Use[] {
    const own = this.used.length > 0 && !this.isRemoved ? this.used : this.plates.flatMap(({ uses }) => uses);
    return [...own, ...this.before, ...this.earlier];
  }
  get isOutdated(): boolean {
    return asked(this.held) !== asked(this.lines);
  }
}

export const asked = (lines: Line[]): string =>
  lines.map(({ product, qty, color }) => `${qty} ${color} ${product.name}`).join(', ');
const sum = (amounts: number[]) => amounts.reduce((all, one) => all + one, 0);
const hoursOf = (lines: Line[]) => sum(lines.map(({ product, qty }) => product.hours * qty));
const isFilament = ({ thing }: Use) => thing.kind === 'spools';

/** What a careful person writes down beside My shop. It sums up plainly, and knows none of the shop's own functions. */
export class Notebook {
  things: Thing[] = [];
  products: Product[] = [];
  orders: Order[] = [];

  left(thing: Thing): number {
    const used = this.orders.flatMap((order) => order.has);
    return thing.had - sum(used.map((use) => (use.thing === thing ? use.amount : 0)));
  }

  /** An empty or removed roll gives way to the next one of its name. */
  inUse(usual: Thing): Thing {
    const there = this.things.filter(
      ({ gone, kind, name }) => !gone && kind === usual.kind && name === usual.name,
    );
    const full = [usual, ...there].find((one) => !one.gone && this.left(one) > 0);
    return full ?? (usual.gone ? (there[0] ?? usual) : usual);
  }

  /** What these pieces take, as their recipes and buyers say. */
  private uses(lines: Line[]): Use[] {
    return lines.flatMap(({ product, qty, color }) =>
      product.uses.map(({ thing, amount }) => {
        const chosen = thing.kind === 'spools' && this.things.find((one) => !one.gone && one.name === color);
        return { thing: chosen || thing, amount: amount * qty };
      }),
    );
  }

  /** The same, of what is in use now. */
  private wanted(lines: Line[]): Use[] {
    const all = new Map<Thing, number>();
    for (const { thing, amount } of this.uses(lines)) {
      const now = this.inUse(thing);
      all.set(now, (all.get(now) ?? 0) + amount);
    }
    return [...all].map(([thing, amount]) => ({ thing, amount }));
  }

  /** What the order takes in all. What is made already stays made of what it is. */
  needed({ lines, held, used, plates, earlier }: Order): Use[] {
    const made = (used.length > 0 ? used : plates.flatMap(({ uses }) => uses)).map((use) => ({ ...use }));
    // A file that took another's place may hold only the pieces that are missing.
    const printed = this.wanted(earlier.length > 0 ? held : lines).filter(isFilament);
    const others = this.wanted(lines).filter((use) => !isFilament(use));
    return [...printed, ...others].flatMap(({ thing, amount }) => {
      const same = made.filter((use) => use.thing.kind === thing.kind && use.thing.name === thing.name);
      const kept = same.map((use) => {
        const part = Math.min(amount, use.amount);
        amount -= part;
        use.amount -= part;
        return { thing: use.thing, amount: part };
      });
      return [...kept, { thing, amount: thing.gone ? 0 : amount }].filter((use) => use.amount > 0);
    });
  }

  move(order: Order, step: OrderStatus): void {
    const was = order.isDone;
    order.step = step;
    if (was && isOpen(step)) order.isReopened = true;
    if (order.isDone && (!was || (!order.isOurs && step !== 'shipped'))) {
      order.used = this.needed(order);
      order.isOurs = true;
    }
    if (!order.isDone) order.used = [];
  }

  /** An orders file knows it as sent. */
  ship(order: Order): void {
    if (order.isReopened || !isOpen(order.step)) return;
    if (order.isOurs || order.has.length > 0) return this.move(order, 'shipped');
    order.step = 'shipped';
  }

  /** It gets a file with that many plates. What was printed before stays gone. */
  make(order: Order, plates: number): void {
    const { held, used, isDone } = order;
    const printed = order.plates.filter(({ state }) => state === 'printed');
    const part = order.plates.length === 0 ? 0 : isDone ? 1 : printed.length / order.plates.length;
    order.hours += part * hoursOf(isDone ? order.lines : held);
    order.earlier.push(...(isDone && part ? used.filter(isFilament) : printed.flatMap(({ uses }) => uses)));
    order.plates = Array.from({ length: plates }, () => ({ state: 'todo', uses: [] }));
    order.held = order.lines.map((line) => ({ ...line }));
    this.move(order, 'file');
  }

  print(order: Order, plate: Plate): void {
    const filament = this.wanted(order.held).filter(isFilament);
    plate.uses = filament.map(({ thing, amount }) => ({ thing, amount: amount / order.plates.length }));
    plate.state = 'printed';
    if (order.plates.every(({ state }) => state === 'printed') && !order.isOutdated) this.move(order, 'done');
  }

  money(order: Order): { revenue: number; fees: number; costs: number } {
    const { lines, shipping, discount, refund, fee, source } = order;
    const revenue = sum(lines.map(({ total }) => total)) + shipping - discount - refund;
    const pieces = sum(lines.map(({ qty }) => qty));
    const fees = {
      etsy: 0.2 * pieces + 0.065 * revenue + (fee ?? 0.03 * revenue + 0.25),
      tiktok: 0.08 * revenue,
      manual: 0,
    };
    const hours = order.hours + hoursOf(order.earlier.length > 0 ? order.held : lines);
    const own = !order.isDone ? this.needed(order) : order.isOurs ? order.used : this.uses(lines);
    const uses = [...own, ...order.earlier];
    const cost = (of: Use[]) => sum(of.map(({ thing, amount }) => amount * thing.price));
    const filament = cost(uses.filter(isFilament)) / 1000;
    const others = cost(uses.filter((use) => !isFilament(use)));
    // Of a hundred prints, five fail.
    return { revenue, fees: fees[source], costs: (filament + hours * 0.12 * 0.2) * 1.05 + others };
  }
}
