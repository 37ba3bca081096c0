import { list } from '../../base/core/read.js';
import type { Json } from '../../base/core/result.js';
import { isFinished, isStep, STATUSES, type OrderStatus } from '../../money/core/orders.js';
import { joinedFile } from '../../money/core/plates.js';
import { joined, withItemsOf } from '../../money/core/same_order.js';
import { canonical, kindOf, type Item, type Marks, type Rec } from './records.js';
import { numbered } from './shop_records.js';

/** Fields that make sense only as one computer wrote them. */
const TOGETHER: Record<string, string[][]> = {
  orders: [
    ['status', 'history', 'taken', 'shippedOn'],
    ['items', 'codes'],
  ],
  team: [['role', 'instr']],
};
/** Nothing that the owner wrote: which computer runs a schedule, when something happened, how a list is sorted. */
const UNWRITTEN: Record<string, string[]> = {
  schedule: ['host', 'ranOn', 'created'],
  orders: ['history', 'taken', 'codes', 'shippedOn', 'added', 'byHand'],
  order: ['spools', 'parts', 'packaging', 'products'],
};
/** What only the owner writes into an order, besides its fields "byHand". */
const WRITTEN = ['note', 'tracking', 'feesOverride'];
/** Of two times of the last run the later one is right. */
const LATEST: Record<string, string> = { schedule: 'lastRun' };
/** Where these differ, two versions of a result or a file are two of them. */
const CONTENT: Record<string, string[]> = { inbox: ['text', 'turns'], docs: ['parts'], photos: ['parts'] };

interface Merged {
  value: Rec;
  /** This computer's version, where one record can't hold both. */
  copy?: Rec;
  /** Values of this computer that another one took the place of. */
  lost: Rec;
}

/** Puts together two versions of a record that changed on both sides since `base`. */
export function merge(key: string, base: Marks | undefined, here: Item, there: Item): Merged {
  const kind = kindOf(key);
  const both = (field: string) =>
    here.marks[field] !== there.marks[field] &&
    here.marks[field] !== base?.[field] &&
    there.marks[field] !== base?.[field];

  if (CONTENT[kind]?.some(both)) return { value: there.value, copy: here.value, lost: {} };

  if (kind === 'orders' && !base) return joinedOrder(here, there);

  let together = TOGETHER[kind] ?? [];
  // An order has taken its stock for the items that it had then.
  if ([here, there].some(hasTaken) && !haveSameItems(here, there)) together = [together.flat()];
  // What both changed alike, as by the same orders file, is no reason to drop the rest of either.
  const changed =
    ({ marks }: Item, other: Item) =>
    (field: string) =>
      marks[field] !== base?.[field] && marks[field] !== other.marks[field];
  const clashing = together
    .filter((fields) => fields.some(changed(here, there)) && fields.some(changed(there, here)))
    .flat();
  // An orders file that doesn't know of it yet, or a step on the way to the printer, must not sell a canceled order again.
  const canceled = here.value.status === 'cancelled' && !hasTaken(there) && clashing.includes('status');

  // What is made or sent must not be made or sent again.
  const isFurther =
    both('status') &&
    !clashing.includes('items') &&
    isStep(here.value.status) &&
    isFinished(here.value.status) &&
    stepOf(here) > stepOf(there);

  const value: Rec = {};
  const lost: Rec = {};
  for (const field of new Set([...Object.keys(there.value), ...Object.keys(here.value)])) {
    const [mine, theirs] = [here.value[field], there.value[field]];
    let chosen = theirs;
    if (clashing.includes(field)) {
      if (canceled || isFurther) chosen = mine;
      else if (here.marks[field] !== there.marks[field]) lose(field, mine);
    } else if (there.marks[field] === base?.[field]) chosen = mine;
    else if (both(field) && kind === 'orders' && field === 'file') chosen = joinedFile(theirs, mine) as Json;
    // Stock is filled up on both computers at once: both count.
    else if (both(field) && field === 'refills') chosen = { ...(mine as Rec), ...(theirs as Rec) };
    else if (both(field)) {
      const settled = settle(kind, field, mine, theirs);
      if (settled !== undefined) chosen = settled;
      // A count is written down as the owner knows it.
      else if (field === 'counted') lose('left', here.value.left);
      else lose(field, mine);
    }
    if (chosen !== undefined) value[field] = chosen;
  }
  if (kind !== 'orders' || clashing.length === 0) return { value, lost };
  const whole = withItemsOf(value, isFurther ? there.value : here.value);
  if (whole.items !== value.items) delete lost.items;
  return { value: whole, lost };

  function lose(field: string, mine: Json | undefined): void {
    if (UNWRITTEN[kind]?.includes(field) || mine === undefined || mine === null || mine === '') return;
    lost[field] = mine;
  }
}

/** Whether it is finished, with the stock for its items. Of one that isn't, only the filament of printed plates is gone. */
const hasTaken = ({ value }: Item): boolean =>
  isStep(value.status) && isFinished(value.status) && list(value.taken).length > 0;

const stepOf = ({ value }: Item): number => STATUSES.indexOf(value.status as OrderStatus);

/** Whether two versions of an order have the same items, whichever products they lead to. */
function haveSameItems(one: Item, other: Item): boolean {
  const sold = ({ value }: Item) =>
    canonical(list(value.items).map((item) => ({ ...(item as Rec), productId: null })));
  return sold(one) === sold(other);
}

/** Both computers took it in by themselves, mostly from orders files. What the files told isn't the owner's writing. */
function joinedOrder(here: Item, there: Item): Merged {
  const value = joined(numbered(here.value), numbered(there.value)) as unknown as Rec;
  const written = [...WRITTEN, ...list(here.value.byHand)];
  const lost = Object.entries(here.value).filter(
    ([field, mine]) =>
      written.includes(field) &&
      field !== 'status' &&
      mine &&
      canonical(mine) !== canonical(value[field] ?? null),
  );
  return { value, lost: Object.fromEntries(lost) };
}

/**
 * What a record of an older copy had in common with the versions `known` since, oldest first, as far as it can be told:
 * what it holds as one of them did was not changed there. Undefined: nothing can be said.
 */
export function ancestor(key: string, known: readonly Marks[], copy: Marks): Marks | undefined {
  const kind = kindOf(key);
  const common: Marks = {};
  for (const [field, mark] of Object.entries(copy)) {
    if (known.some((one) => one[field] === mark)) common[field] = mark;
  }
  // How far two orders are is better told from both than from half of what they had in common.
  if (kind === 'orders' && common.history !== copy.history) return undefined;
  return common;
}

function settle(
  kind: string,
  field: string,
  mine: Json | undefined,
  theirs: Json | undefined,
): number | undefined {
  if (LATEST[kind] !== field || typeof mine !== 'number' || typeof theirs !== 'number') return undefined;
  return Math.max(mine, theirs);
}
