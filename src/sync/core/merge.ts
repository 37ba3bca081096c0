import { fields, list, text } from '../../base/core/read.js';
import type { Json } from '../../base/core/result.js';
import { joined } from '../../money/core/joined_order.js';
import { STOCK_KINDS } from '../../money/core/orders.js';
import { membersOfResult } from '../../office/core/result_members.js';
import { kindOf, sameMarks, type Item, type Marks, type Rec } from './records.js';
import { numbered } from './shop_records.js';

/** Fields that make sense only as one computer wrote them. */
const TOGETHER: Record<string, string[][]> = {
  team: [['role', 'instr']],
};
/** Nothing that the owner wrote: which computer runs a schedule, when something happened, how a list is sorted. */
const UNWRITTEN: Record<string, string[]> = {
  schedule: ['host', 'ranOn', 'ranBefore', 'created', 'restored'],
  order: ['spools', 'parts', 'packaging', 'products'],
  gone: ['like', 'material', 'price', 'on'],
  details: ['boss', 'setupDone', 'typePicked'],
  copy: ['created', 'picked'],
};
/** Of a result the rest is counted or noted, not written. */
const WRITTEN: Record<string, string[]> = { inbox: ['text', ...membersOfResult('written')] };
/** Of two times of the last run the later one is right. */
const LATEST: Record<string, string> = { schedule: 'lastRun' };
/** Where these differ, two versions of a result or a file are two of them. */
const CONTENT: Record<string, string[]> = {
  inbox: membersOfResult('work'),
  docs: ['parts'],
  photos: ['parts'],
};
/** What a model gets without becoming another one. */
const SHOTS = ['photos', 'spin'];

/** Whether the owner changed a record, and didn't just have it run: then it isn't removed, whatever another computer did. */
export const isWritten = (key: string, base: Marks, now: Marks): boolean =>
  kindOf(key) !== 'schedule' ||
  Object.keys({ ...base, ...now }).some(
    (field) =>
      now[field] !== base[field] && field !== LATEST.schedule && !UNWRITTEN.schedule!.includes(field),
  );

interface Merged {
  value: Rec;
  /** This computer's version, where one record can't hold both. */
  copy?: Rec;
  /** Values of this computer that another one took the place of. */
  lost: Rec;
}

/**
 * Puts together two versions of a record that changed on both sides since `base`. Without a base another office joins, of an
 * old backup perhaps: then the one that is there stays as it is.
 */
export function merge(key: string, base: Marks | undefined, here: Item, there: Item): Merged {
  const kind = kindOf(key);
  const both = (field: string) =>
    here.marks[field] !== there.marks[field] &&
    here.marks[field] !== base?.[field] &&
    there.marks[field] !== base?.[field];

  // Stock and files of both count.
  const joins = !base && !STOCK_KINDS.some((stock) => stock === kind);
  if (!(joins && kind === 'inbox' && !isOwnWork(here, there)) && CONTENT[kind]?.some(both))
    return { value: there.value, copy: here.value, lost: {} };

  if (kind === 'orders')
    return { value: joined(numbered(here.value), numbered(there.value)) as unknown as Rec, lost: {} };

  // What both changed alike is no reason to drop the rest of either.
  const changed =
    ({ marks }: Item, other: Item) =>
    (field: string) =>
      marks[field] !== base?.[field] && marks[field] !== other.marks[field];
  const clashing = (TOGETHER[kind] ?? [])
    .filter((fields) => fields.some(changed(here, there)) && fields.some(changed(there, here)))
    .flat();

  const value: Rec = {};
  const lost: Rec = {};
  for (const field of new Set([...Object.keys(there.value), ...Object.keys(here.value)])) {
    const [mine, theirs] = [here.value[field], there.value[field]];
    let chosen = theirs;
    if (clashing.includes(field)) {
      if (here.marks[field] !== there.marks[field]) lose(field, mine);
    } else if (
      there.marks[field] === base?.[field] &&
      !(joins && field in here.marks && !SHOTS.includes(field))
    )
      chosen = mine;
    // Stock is filled up on both computers at once: both count.
    else if (both(field) && field === 'refills') chosen = { ...(mine as Rec), ...(theirs as Rec) };
    else if (both(field)) {
      const settled = settle(kind, field, mine, theirs);
      if (settled !== undefined) chosen = settled;
      // A count is written down as the owner knows it.
      else if (field === 'counted') lose('left', here.value.left);
      else lose(field, mine);
    } else if (joins && theirs === undefined) lose(field, mine);
    if (chosen !== undefined) value[field] = chosen;
  }
  // The owner approved what they saw, not what came in its place meanwhile.
  const isSeen = ({ value: { status, ...seen } }: Item) =>
    status === 'approved' &&
    CONTENT.inbox!.every((field) => value[field] === seen[field] || here.marks[field] === there.marks[field]);
  if (!joins && kind === 'inbox' && value.status === 'approved' && ![here, there].some(isSeen))
    value.status = 'new';
  return { value, lost };

  function lose(field: string, mine: Json | undefined): void {
    if (UNWRITTEN[kind]?.includes(field) || WRITTEN[kind]?.includes(field) === false) return;
    if (mine === undefined || mine === null || mine === '') return;
    lost[field] = mine;
  }
}

/**
 * Whether a result that an office brings along is more than an older state of the one that is there. Follow-ups stay, but
 * for the owner's edits of their answers, and versions only become more; where both have as many, each may have made its own.
 */
function isOwnWork(here: Item, there: Item): boolean {
  const turns = ({ value }: Item) => list(value.turns).map((turn) => fields(turn).at);
  const known = turns(there);
  if (turns(here).some((turn) => !known.includes(turn))) return true;
  const version = ({ value }: Item) => Number(value.version) || 1;
  const more = version(here) - version(there);
  const differs = (field: string) => here.marks[field] !== there.marks[field];
  // Photos of the same model change its picture, too.
  const isOther = differs('model') && differs('thumb');
  const hasShots = SHOTS.some((field) => field in here.marks && !(field in there.marks));
  return more > 0 || (isOther && (more === 0 || hasShots));
}

/**
 * What a record of an older copy had in common with the versions `known` since, oldest first, as far as it can be told:
 * what it holds as one of them did was not changed there. Undefined: nothing can be said.
 */
export function ancestor(key: string, known: readonly Marks[], copy: Marks): Marks | undefined {
  // What two versions of an order have in common, they tell by themselves.
  if (kindOf(key) === 'orders') return known.find((one) => sameMarks(one, copy));
  const common: Marks = {};
  for (const [field, mark] of Object.entries(copy)) {
    if (known.some((one) => one[field] === mark)) common[field] = mark;
  }
  return common;
}

function settle(
  kind: string,
  field: string,
  mine: Json | undefined,
  theirs: Json | undefined,
): Json | undefined {
  if (kind === 'products' && field === 'match')
    // Both computers go through the same new orders.
    return [...new Set([...list(theirs), ...list(mine)].map(text))];
  if (LATEST[kind] !== field || typeof mine !== 'number' || typeof theirs !== 'number') return undefined;
  return Math.max(mine, theirs);
}
