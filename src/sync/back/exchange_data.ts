import {
  canonical,
  item,
  kindOf,
  sameMarks,
  type Changes,
  type Item,
  type Marks,
  type Store,
} from '../core/records.js';
import { knownRecords, withUnknownSettings } from '../core/office_records.js';
import { plan, type Plan } from '../core/plan.js';
import { areOutdated, converted } from '../core/shop_records.js';
import { myShop } from '../../money/back/api.js';
import { BOOK_VERSION } from '../../money/core/book_version.js';
import { isRemoved } from '../../money/core/removed.js';
import { text } from '../../base/core/read.js';
import { uid } from '../../base/core/uid.js';
import type { SyncedFile, Records } from './data_files.js';
import type { Lost, NameOf } from './lost_values.js';
import type { Memory } from './memory.js';
import type { OwnFiles } from './own_files.js';
import type { Questions } from './questions.js';
import { reopenedSeen, wasReopened } from './reopened.js';
import { digest } from './secrets.js';
import type { Room } from './room.js';

export type AskAnswer = 'no-window' | 'busy' | 'applied' | 'stale';
/**
 * Asks the page whether its office can be replaced, and if so calls `apply`, which returns 'applied' if it wrote the
 * file, and 'stale' if it didn't.
 */
export type AskPage = (apply: () => 'applied' | 'stale') => Promise<AskAnswer>;

/**
 * When the pass runs, which decides what it may replace. At `start` no feature has read its file yet. While Pelmora
 * is `open`, the page is asked about the office. At `quit` nothing is replaced any more.
 */
export type Moment = 'start' | 'open' | 'quit';

interface Deps {
  room: Room;
  memory: Memory;
  questions: Questions;
  askPage: AskPage;
  /** Called with this computer's values that were replaced by another computer's. */
  onLost: (lost: Lost[], nameOf: NameOf) => void;
  own: OwnFiles;
  /** The data folder. */
  data: string;
}

export interface DataRound {
  /** What to send, by store. */
  send: Map<Store, Map<string, Item | null>>;
  /** Stores with changes from other computers that can't be written to their file yet. */
  waiting: Set<Store>;
  /** The shop was changed by a newer Pelmora. It's left alone until this one is updated. */
  tooNew: boolean;
  /** Some records on the server can't be read. They are left alone, and everything else goes on. */
  damaged: boolean;
}

/** How often the merge starts again because the page has saved its office meanwhile. */
const TRIES = 4;

/** Takes in what changed on other computers, and finds what has to be sent. */
export async function exchangeData(
  { room, memory, questions, askPage, onLost, own, data }: Deps,
  files: SyncedFile[],
  moment: Moment,
): Promise<DataRound> {
  const round: DataRound = { send: new Map(), waiting: new Set(), tooNew: false, damaged: false };

  for (const file of files) {
    if (room.unread(file.store)) {
      round.damaged = true;
      // A computer that joins would take the readable part for the whole office. And a shop book can be merged only
      // when its version is known.
      if (memory.base(file.store).size === 0 || room.unread(file.store, 'book/version')) continue;
    }
    const found = room.items(file.store);
    const isOutdated = file.store === 'shop' && areOutdated(found);
    // All orders have to be converted together. The shop has a single version: once that is today's, orders that
    // couldn't be read would never be converted.
    if (isOutdated && room.unread('shop')) continue;
    const there = isOutdated ? convert(found) : found;
    for (let tries = 1; ; tries++) {
      const content = await file.look(there, room.version);
      if (!content) break;
      // This computer's own book may still have the earlier version, if My shop wasn't opened since the last update.
      if (bookVersion(there) > Math.max(bookVersion(content.items), BOOK_VERSION)) {
        round.tooNew = !content.isNew;
        if (round.tooNew) break;
      }
      const planned = compare(file, content, there);
      memory.note({ [file.store]: planned.agreed });
      if (planned.take.size > 0 || (own.pending && file.store === 'office')) {
        const answer =
          tries <= TRIES ? await tryApply(file, there, { items: content.items, planned }) : 'busy';
        if (answer === 'applied' || answer === 'stale') continue;
        round.waiting.add(file.store);
      }
      // Converted records are sent all together, and only when no change from the head is left to be taken in first.
      if (!isOutdated) round.send.set(file.store, planned.send);
      else if (planned.take.size === 0) round.send.set('shop', new Map([...there, ...planned.send]));
      break;
    }
  }
  return round;

  /** Converts shop records that an earlier Pelmora saved in the head, and updates the base to match. */
  function convert(found: ReadonlyMap<string, Item>): Map<string, Item> {
    const there = new Map(found);
    const base = new Map<string, Marks | null>();
    for (const [key, value] of converted(found)) {
      const now = item(value, digest);
      const known = memory.base('shop').get(key);
      there.set(key, now);
      if (!sameMarks(known, now.marks))
        base.set(key, sameMarks(known, found.get(key)!.marks) ? now.marks : null);
    }
    memory.note({ shop: base });
    return there;
  }

  function compare(
    { store, itemsOf }: SyncedFile,
    { items, isNew, isGone }: Records,
    found: Map<string, Item>,
  ): Plan {
    const there = store === 'office' ? knownRecords(found) : found;
    const wentBack: ReturnType<typeof wasReopened> = isGone ? { how: 'older' } : wasReopened(data, store);
    if (wentBack) {
      if (isNew) memory.forget(store);
      else if (wentBack.how === 'restored')
        memory.forget(store, untouchedByBackup([...memory.base(store).keys()], items, there));
      else memory.wentBack(store, wentBack.opened ? itemsOf(wentBack.opened) : items);
      memory.save();
      reopenedSeen(data, store);
    }
    const base = memory.base(store);
    // An office that was never set up has nothing to add to the one it joins.
    const here = isNew && base.size === 0 && there.size > 0 ? new Map<string, Item>() : items;
    const planned = plan(base, here, there, (key) => room.unread(store, key));
    questions.hold(store, planned, here, there);
    for (const [key, taken] of planned.take) {
      if (!taken.copy) continue;
      // Several computers may join with the same old backup, and each would add the same copy. An id made from the
      // content shows that the copy is there already.
      const id = base.has(key) ? uid() : digest(canonical(taken.copy)).slice(0, 8);
      if (here.has(`inbox/${id}`) || there.has(`inbox/${id}`)) delete taken.copy;
      else own.add((taken.copy = { ...taken.copy, uid: id }));
    }
    // A record that names a model of `own` would mean a different file on each computer. It waits until the model
    // here has its new name.
    const mustWait = (change: { value: Item['value'] | null } | null) =>
      change?.value && own.mustWait(change.value);
    for (const [key, sent] of planned.send) if (mustWait(sent)) planned.send.delete(key);
    if (store !== 'office')
      for (const [key, taken] of planned.take) if (mustWait(taken)) planned.take.delete(key);
    for (const [key, mine] of planned.send)
      if (mine) planned.send.set(key, withUnknownSettings(key, mine, found.get(key)));
    return planned;
  }

  function tryApply(...args: Parameters<typeof apply>): AskAnswer | Promise<AskAnswer> {
    const [file] = args;
    if (moment === 'quit') return 'busy';
    // The page has the office in memory, and would save that over the new one.
    if (moment === 'open' && file.store === 'office') return askPage(() => apply(...args));
    const answer = apply(...args);
    if (answer === 'applied' && file.store === 'shop') myShop().reread();
    return answer;
  }

  /** Reads, merges and replaces the file without any `await`, so that nothing else can write it in between. */
  function apply(
    file: SyncedFile,
    there: Map<string, Item>,
    compared: { items: ReadonlyMap<string, Item>; planned: Plan },
  ): 'applied' | 'stale' {
    const content = file.read();
    if (!content) return 'stale';
    const { take } = content.items === compared.items ? compared.planned : compare(file, content, there);
    const mustRename = own.pending && file.store === 'office';
    if (mustRename) {
      if (!own.copyModels()) return 'stale';
      myShop().reread();
    }
    const changes: Changes = new Map();
    const base = new Map<string, Marks | null>();
    const lost: Lost[] = [];
    for (const [key, taken] of take) {
      changes.set(key, taken.value && own.withNewNames(taken.value, there.get(key)?.value));
      base.set(key, taken.base);
      if (taken.copy) {
        const copy = own.withAllNewNames(taken.copy);
        changes.set(`inbox/${text(copy.uid)}`, copy);
      }
      if (taken.value && taken.lost && Object.keys(taken.lost).length > 0)
        lost.push({ key, record: taken.value, values: taken.lost });
    }
    for (const [key, { value }] of content.items) {
      const record = take.has(key) ? value : own.withNewNames(value, there.get(key)?.value);
      if (record !== value) changes.set(key, record);
    }
    // Replaced values are reported before the file is written. After a crash in between, they are reported twice
    // rather than never.
    if (lost.length > 0) onLost(lost, namesIn(content.items));
    if (changes.size > 0) memory.replace(file.path(), content.changed(changes), { [file.store]: base });
    if (mustRename) own.removeOldFiles();
    return changes.size > 0 ? 'applied' : 'stale';
  }
}

/**
 * The records that a restored backup doesn't change on the other computers:
 * - What the backup lacks, because restoring it removes nothing.
 * - Orders and stock, because a backup can't bring back a parcel or used filament. But an order that was removed
 *   since the backup comes back.
 */
function untouchedByBackup(
  keys: readonly string[],
  backup: ReadonlyMap<string, Item>,
  there: ReadonlyMap<string, Item>,
): string[] {
  const isGone = (items: ReadonlyMap<string, Item>, key: string) => isRemoved(items.get(key)?.value ?? {});
  return keys.filter((key) => {
    if (kindOf(key) === 'orders') return isGone(backup, key) || !isGone(there, key);
    return !backup.has(key) || ['spools', 'parts', 'packaging'].includes(kindOf(key));
  });
}

function namesIn(items: ReadonlyMap<string, Item>): NameOf {
  const names = new Map(
    [...items].map(([key, { value }]) => [key.split('/')[1], text(value.name ?? value.color)]),
  );
  return (id) => names.get(id) ?? '';
}

function bookVersion(items: ReadonlyMap<string, Item>): number {
  return Number(items.get('book/version')?.value.v) || 0;
}
