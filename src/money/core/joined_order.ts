import { fields, list, text } from '../../base/core/read.js';
import type { Fields, Json } from '../../base/core/result.js';
import { canonical } from '../../sync/core/records.js';
import { joinedFile } from './joined_file.js';
import { isBefore, isFinished, isStep, isSummaryLine, STATUSES, type OrderStatus } from './orders.js';
import { AMOUNTS, typedDiscount, type Amounts, type Numbered } from './same_order.js';

/** An order as one of two computers has it. */
type Side = Numbered & Fields;

/** How the owner calls what they may have written on both computers. */
const NAMES: Record<string, string> = {
  items: 'items',
  note: 'note',
  date: 'date',
  buyer: 'buyer',
  tracking: 'tracking number',
  shipping: 'shipping',
  tax: 'sales tax',
  discount: 'discount',
  feesOverride: 'fees',
};

const OTHER_FILE =
  'Another computer has printed this order from another file. Compare the pieces with the order before you ship it.';
const MADE = 'This order was canceled on one computer, and made or sent on another.';

/**
 * One order that two computers have changed; the same whichever of them is asked first. What only one of them changed is as
 * that one has it. Else the furthest step stands that nobody took back; what was typed last stands, and before what a file
 * told; what was printed is put together. What only the owner can decide is left on the order as a doubt. `isNew` tells whether
 * a side has changed a field; without it, each took in the order by itself.
 */
export function joined<O extends Numbered>(
  a: O,
  b: O,
  isNew: (order: O, field: string) => boolean = (order, field) => !isBlank(fields(order)[field]),
): O {
  const sides = [a, b] as unknown as [Side, Side];
  /** Those that have changed it, the better one first. */
  const said = (names: readonly string[], worth: (side: Side) => Worth = () => []): [Side, Side?] => {
    // When each wrote it tells more than what it was before.
    const isDated = sides.every((side) => timesOf(side, names[0]!).length > 0);
    const those = isDated
      ? sides
      : sides.filter((side) => names.some((name) => isNew(side as unknown as O, name)));
    return (those.length === 1 ? those : sides).toSorted((x, y) => compare(worth(y), worth(x))) as [Side];
  };
  const one: Fields = {};
  const doubts = Object.fromEntries(
    // One that the owner has settled is empty.
    sides
      .flatMap((side) => Object.entries(fields(side.doubts)))
      .sort(([, x], [, y]) => text(y).length - text(x).length),
  );

  for (const field of new Set([...Object.keys(a), ...Object.keys(b)])) {
    const isAmount = (AMOUNTS as readonly string[]).includes(field);
    const isTold = isAmount && !sides.some((side) => isTyped(side, field));
    const [best, other] = said(isTold ? AMOUNTS : [field], (side) => worth(field, side));
    one[field] = best[field];
    const goes = shown(field === 'discount' ? (other?.discountTyped ?? other?.discount) : other?.[field]);
    if (!other || !NAMES[field] || !goes || !isTyped(other, field)) continue;
    const at = timesOf(other, field).at(-1) ?? 0;
    if (!timesOf(best, field).includes(at)) doubts[`${field} ${at}`] ??= otherHad(field, goes);
  }
  const [typist] = said(['discount'], (side) => worth('discount', side));
  const [told] = said(AMOUNTS, (side) => worth('refunded', side));
  if (isTyped(typist, 'discount')) one.discount = typedDiscount(typist as Amounts, told as Amounts);
  one.discountTyped = typist.discountTyped;

  // What somebody has written over since, knowing it, is no question anymore.
  for (const side of sides)
    for (const field of Object.keys(fields(side.written)))
      for (const at of timesOf(side, field).slice(0, -1)) delete doubts[`${field} ${at}`];
  const written = sides.flatMap((side) => Object.keys(fields(side.written)));
  one.written = Object.fromEntries(
    [...new Set(written)].sort().map((field) => {
      const times = new Set(sides.flatMap((side) => timesOf(side, field)));
      return [field, [...times].filter((at) => !doubts[`${field} ${at}`]).sort((x, y) => x - y)];
    }),
  );

  const [changed, alsoChanged] = said(['status', 'history']);
  const steps = alsoChanged ? joinedSteps(sides) : stepsIn(changed);
  Object.assign(one, steps);
  askIfMade(sides, doubts, alsoChanged !== undefined);
  one.forgone = [...new Set(sides.flatMap(({ forgone }) => list(forgone).map(text)))].sort();
  one.shippedOn = sides.flatMap(({ shippedOn }) => text(shippedOn) || []).sort()[0] ?? null;
  const byHand = new Set(sides.flatMap(({ byHand }) => list(byHand).map(text)));
  // Its steps tell also where an earlier merge has dropped it, when the order was further.
  byHand.delete('status');
  if (steps.status === 'cancelled' && steps.history.some(({ s, file }) => s === 'cancelled' && !file))
    byHand.add('status');
  one.byHand = [...byHand].sort();

  one.prints = Object.fromEntries(
    sides
      .flatMap(({ prints }) => Object.entries(fields(prints)))
      .sort(([, x], [, y]) =>
        compare([amountOf(x), canonical(x as Json)], [amountOf(y), canonical(y as Json)]),
      ),
  );
  const [maker, otherMaker] = said(['file']);
  if (otherMaker) {
    const { file, isOther } = joinedFile(maker, otherMaker, one.prints as Fields);
    one.file = file;
    if (isOther) doubts.file ??= OTHER_FILE;
  }
  Object.assign(one, takenBy(one, sides));
  one.doubts = doubts;
  // As My shop writes it: without what is empty.
  for (const field of ['doubts', 'written', 'byHand', 'prints', 'forgone'])
    if (Object.keys(one[field] as object).length === 0) delete one[field];
  return one as unknown as O;
}

const otherHad = (field: string, value: string): string =>
  `Another computer had the ${NAMES[field]} "${value}".`;

/** What the owner has still to decide about an order. What both computers wrote alike isn't asked. */
export function doubtsOf(order: { doubts?: Readonly<Record<string, string>> }): string[] {
  const alike = Object.keys(NAMES).map((field) => otherHad(field, shown(fields(order)[field])));
  return [...new Set(Object.values(order.doubts ?? {}))].filter((doubt) => doubt && !alike.includes(doubt));
}

/** Why an order must not be printed here: it has gone on `there`, on another computer. */
export function goneOn(here: object, there: object | null): string {
  const known = new Set(list(fields(here).history).map((step) => canonical(step as Json)));
  const news = list(fields(there).history).filter((step) => !known.has(canonical(step as Json))) as Step[];
  const step = news.findLast(({ s }) => s === fields(there).status);
  if (!step || isBefore(step.s, 'printing')) return '';
  const what =
    step.s === 'cancelled' ? 'was canceled' : step.s === 'printing' ? 'is being printed' : 'is finished';
  return `This order ${what} on another computer. Restart Pelmora to load its changes.`;
}

interface Step {
  s: OrderStatus;
  at: number;
  file?: true;
}

const isSent = ({ s, file }: Step): boolean => s === 'shipped' && file === true;

/** How far it is. An orders file that has it as shipped may not know yet that the seller has canceled it. */
const placeOf = (step: Step): number =>
  STATUSES.indexOf(isSent(step) ? 'cancelled' : step.s) - Number(isSent(step)) / 2;

const isMade = (step: Step): boolean =>
  placeOf(step) >= STATUSES.indexOf('printing') && step.s !== 'cancelled' && !step.file;

const stepsIn = ({ status, history }: Side): { status: unknown; history: Step[] } => ({
  status,
  history: list(history) as Step[],
});

const keyOf = ({ s, at }: Step): string => `${at} ${s}`;

/** The steps of both, and the furthest of them that neither took back. */
function joinedSteps(sides: readonly Side[]): { status: unknown; history: Step[] } {
  const ways = sides.map((side) => {
    const { status, history } = stepsIn(side);
    const now = history.findLast(({ s }) => s === status) ?? ({ s: status, at: 0 } as Step);
    return { now, history };
  });
  const back = new Set(
    ways.flatMap(({ now, history }) => history.filter((step) => placeOf(step) > placeOf(now)).map(keyOf)),
  );
  const all = [
    ...new Map(ways.flatMap(({ history }) => history).map((step) => [keyOf(step), step])).values(),
  ];
  const standing = [...all, ...ways.map(({ now }) => now)].filter((step) => !back.has(keyOf(step)));
  const [last] = standing.sort((x, y) => placeOf(y) - placeOf(x));
  const history = all.sort((x, y) => x.at - y.at || STATUSES.indexOf(x.s) - STATUSES.indexOf(y.s));
  return { status: last?.s ?? ways[0]!.now.s, history };
}

/** Asks about what one made and the other canceled, not knowing of it. Who canceled it knowing that has decided, whoever asked before. */
function askIfMade(sides: readonly Side[], doubts: Fields, haveBothMoved: boolean): void {
  for (const [i, side] of sides.entries()) {
    if (side.status !== 'cancelled') continue;
    const other = stepsIn(sides[1 - i]!);
    const known = new Set(stepsIn(side).history.map(keyOf));
    const canceled = other.history.findLast(({ s }) => s === 'cancelled')?.at ?? 0;
    for (const made of other.history.filter(isMade)) {
      const step = keyOf(made);
      if (haveBothMoved && !known.has(step) && made.at > canceled) doubts[step] ??= MADE;
      if (known.has(step) && !(step in fields(side.doubts))) delete doubts[step];
    }
  }
}

/** What the order needed, where one of the two has finished the same; else My shop has to work it out. */
function takenBy(one: Fields, sides: readonly Side[]): { taken: unknown; unsettled?: true } {
  const isDone = ({ status }: Fields) => isStep(status) && isFinished(status);
  if (!isDone(one)) return { taken: [] };
  const took = sides
    .filter((side) => isDone(side) && list(side.taken).length > 0)
    .toSorted((x, y) => compare([canonical(y.taken as Json)], [canonical(x.taken as Json)]));
  const same = took.find((side) => soldAs(side) === soldAs(one));
  return same ? { taken: same.taken } : { taken: took[0]?.taken ?? [], unsettled: true };
}

type Worth = readonly (number | string)[];

/** Above zero where the first is worth more. */
function compare(a: Worth, b: Worth): number {
  const i = a.findIndex((part, place) => part !== b[place]);
  return i < 0 ? 0 : a[i]! > b[i]! ? 1 : -1;
}

function worth(field: string, order: Side): Worth {
  const value = order[field];
  const typed = [Number(isTyped(order, field)), timesOf(order, field).at(-1) ?? 0];
  const rest = canonical((value ?? null) as Json);
  // A refund may come off any of them.
  if ((AMOUNTS as readonly string[]).includes(field))
    return [
      ...typed,
      Number(typeof order.processingActual === 'number'),
      Number(order.refunded ?? -1),
      Number(value ?? -1),
    ];
  switch (field) {
    // The first that knew of it.
    case 'id':
    case 'added':
      return [typeof value === 'number' ? -value : -parseInt(text(value).slice(2), 16)];
    case 'items':
      return [...typed, Number(!list(value).every((one) => isSummaryLine(text(fields(one).name)))), rest];
    case 'codes':
      return [
        ...worth('note', order).slice(0, 2),
        ...worth('items', order).slice(0, 2),
        list(value).length,
        rest,
      ];
    default:
      return [...typed, Number(!isBlank(value)), rest];
  }
}

const amountOf = (lines: unknown): number =>
  list(lines).reduce<number>((sum, line) => sum + (Number(fields(line).amount) || 0), 0);

const soldAs = ({ items }: Fields): string =>
  list(items)
    .map((item) => `${text(fields(item).productId)} ${Number(fields(item).qty)}`)
    .join();

const isBlank = (value: unknown): boolean =>
  value === undefined || value === null || value === '' || (Array.isArray(value) && value.length === 0);

/** As the owner reads it. */
function shown(value: unknown): string {
  if (Array.isArray(value))
    return value.map((item) => `${Number(fields(item).qty) || 1} x ${text(fields(item).name)}`).join(', ');
  return typeof value === 'number' ? value.toFixed(2) : text(value);
}

/** When the seller wrote it. */
const timesOf = ({ written }: Side, field: string): number[] => list(fields(written)[field]).map(Number);

const isTyped = (order: Side, field: string): boolean =>
  list(order.byHand).includes(field) || timesOf(order, field).length > 0;
