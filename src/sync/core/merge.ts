import { fields, list, text } from '../../base/core/read.js';
import type { Json } from '../../base/core/result.js';
import { mergeOrders } from '../../money/core/merge_orders.js';
import { STOCK_KINDS } from '../../money/core/orders.js';
import { membersOfResult } from '../../office/core/result_members.js';
import { kindOf, sameMarks, type Item, type Marks, type Rec } from './records.js';
import { numbered } from './shop_records.js';

/** Fields that are never mixed from two computers: instructions make no sense with another role. */
const NEVER_MIXED: Record<string, string[][]> = {
  team: [['role', 'instr']],
};
/**
 * Fields that hold no words or numbers of the owner's: which computer runs a schedule, when something happened, how a
 * list is sorted. The owner isn't told when one of them is replaced.
 */
const UNWRITTEN: Record<string, string[]> = {
  schedule: ['host', 'ranOn', 'ranBefore', 'created', 'restored'],
  order: ['spools', 'parts', 'packaging', 'products'],
  gone: ['like', 'material', 'price', 'on'],
  details: ['boss', 'setupDone', 'typePicked'],
  copy: ['created', 'picked'],
};
/** In an Inbox result, only these fields can hold the owner's own words. */
const WRITTEN: Record<string, string[]> = { inbox: ['text', ...membersOfResult('written')] };
/** When a schedule ran on both computers, the later time counts. */
const LATEST_WINS: Record<string, string> = { schedule: 'lastRun' };
/** When both computers changed one of these fields, both versions are kept, as two Inbox results or two files. */
const BOTH_KEPT: Record<string, string[]> = {
  inbox: membersOfResult('work'),
  docs: ['parts'],
  photos: ['parts'],
};
/** A model with new photos or a new spin video is still the same model. */
const SHOTS = ['photos', 'spin'];

/**
 * Whether the owner changed a record. A schedule that only ran wasn't changed, so another computer may
 * still remove it.
 */
export const isEdited = (key: string, base: Marks, now: Marks): boolean =>
  kindOf(key) !== 'schedule' ||
  Object.keys({ ...base, ...now }).some(
    (field) =>
      now[field] !== base[field] && field !== LATEST_WINS.schedule && !UNWRITTEN.schedule!.includes(field),
  );

interface Merged {
  value: Rec;
  /** This computer's version, if both have to be kept as records of their own. */
  copy?: Rec;
  /** This computer's values that were replaced by the other computer's. */
  lost: Rec;
}

/**
 * Merges two versions of a record that both changed since `base`. Without a base, this computer is just joining
 * the shared office, perhaps with an old backup. Then the shared version stays as it is, except that it gets photos
 * that it lacks, and newer work of this computer is kept as a copy. Orders and stock are merged even then.
 */
export function merge(key: string, base: Marks | undefined, here: Item, there: Item): Merged {
  const kind = kindOf(key);
  const changedOnBoth = (field: string) =>
    here.marks[field] !== there.marks[field] &&
    here.marks[field] !== base?.[field] &&
    there.marks[field] !== base?.[field];

  // Stock is merged even when an office joins, because refills on both computers count.
  const isJoining = !base && !STOCK_KINDS.some((stock) => stock === kind);
  const isOlderResult = isJoining && kind === 'inbox' && !hasNewWork(here, there);
  if (!isOlderResult && BOTH_KEPT[kind]?.some(changedOnBoth))
    return { value: there.value, copy: here.value, lost: {} };

  if (kind === 'orders')
    return { value: mergeOrders(numbered(here.value), numbered(there.value)) as unknown as Rec, lost: {} };

  // A field that both computers changed to the same value is no conflict.
  const changedIn =
    ({ marks }: Item, other: Item) =>
    (field: string) =>
      marks[field] !== base?.[field] && marks[field] !== other.marks[field];
  const clashing = (NEVER_MIXED[kind] ?? [])
    .filter((fields) => fields.some(changedIn(here, there)) && fields.some(changedIn(there, here)))
    .flat();

  const value: Rec = {};
  const lost: Rec = {};
  for (const field of new Set([...Object.keys(there.value), ...Object.keys(here.value)])) {
    const [mine, theirs] = [here.value[field], there.value[field]];
    let chosen = theirs;
    if (clashing.includes(field)) {
      if (here.marks[field] !== there.marks[field]) reportLost(field, mine);
    } else if (
      there.marks[field] === base?.[field] &&
      !(isJoining && field in here.marks && !SHOTS.includes(field))
    )
      chosen = mine;
    // Each refill has an id of its own, so refills on both computers add up.
    else if (changedOnBoth(field) && field === 'refills') chosen = { ...(mine as Rec), ...(theirs as Rec) };
    else if (changedOnBoth(field)) {
      const combined = combine(kind, field, mine, theirs);
      if (combined !== undefined) chosen = combined;
      // The owner never sees `counted`. What they typed is how much was left.
      else if (field === 'counted') reportLost('left', here.value.left);
      else reportLost(field, mine);
    } else if (isJoining && theirs === undefined) reportLost(field, mine);
    if (chosen !== undefined) value[field] = chosen;
  }
  // An approval holds only for the content that the owner saw. If the merged result has other content,
  // it's new again.
  const isApprovedAsIs = ({ value: { status, ...seen } }: Item) =>
    status === 'approved' &&
    BOTH_KEPT.inbox!.every(
      (field) => value[field] === seen[field] || here.marks[field] === there.marks[field],
    );
  if (!isJoining && kind === 'inbox' && value.status === 'approved' && ![here, there].some(isApprovedAsIs))
    value.status = 'new';
  return { value, lost };

  function reportLost(field: string, mine: Json | undefined): void {
    if (UNWRITTEN[kind]?.includes(field) || WRITTEN[kind]?.includes(field) === false) return;
    if (mine === undefined || mine === null || mine === '') return;
    lost[field] = mine;
  }
}

/**
 * When an office joins: whether its version of an Inbox result has work that the shared version lacks, and isn't just
 * an older state of it.
 */
function hasNewWork(here: Item, there: Item): boolean {
  // Follow-ups are never removed, but the owner can edit their answers. So they are compared by their times.
  const turns = ({ value }: Item) => list(value.turns).map((turn) => fields(turn).at);
  const sharedTurns = turns(there);
  if (turns(here).some((turn) => !sharedTurns.includes(turn))) return true;
  const version = ({ value }: Item) => Number(value.version) || 1;
  const newerBy = version(here) - version(there);
  const differs = (field: string) => here.marks[field] !== there.marks[field];
  // New photos change the picture of the same model, so a new picture alone doesn't mean another model.
  const isOtherModel = differs('model') && differs('thumb');
  // If these photos show another model, they mustn't be added to the shared version. So both versions are kept.
  const hasMoreShots = SHOTS.some((field) => field in here.marks && !(field in there.marks));
  // Each save of a model gets a higher version number. With equal numbers, both computers may have saved one.
  return newerBy > 0 || (isOtherModel && (newerBy === 0 || hasMoreShots));
}

/**
 * Finds a base for merging an older copy of a record, such as one from a backup. `known` are the versions that this
 * computer remembers, oldest first. A field that has the same value in the copy as in one of them wasn't changed in
 * the copy, so the newer value will win. Undefined: there is no base.
 */
export function ancestor(key: string, known: readonly Marks[], copy: Marks): Marks | undefined {
  // Orders are merged without a base. It's enough to know whether the copy is exactly an earlier version.
  if (kindOf(key) === 'orders') return known.find((version) => sameMarks(version, copy));
  const common: Marks = {};
  for (const [field, mark] of Object.entries(copy)) {
    if (known.some((version) => version[field] === mark)) common[field] = mark;
  }
  return common;
}

function combine(
  kind: string,
  field: string,
  mine: Json | undefined,
  theirs: Json | undefined,
): Json | undefined {
  if (kind === 'products' && field === 'match')
    // Other names that a product is sold under. Both computers add some as they go through new orders,
    // so all are kept.
    return [...new Set([...list(theirs), ...list(mine)].map(text))];
  if (LATEST_WINS[kind] !== field || typeof mine !== 'number' || typeof theirs !== 'number') return undefined;
  return Math.max(mine, theirs);
}
