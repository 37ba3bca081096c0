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
import { knownOf, withOthers } from '../core/office_records.js';
import { plan, type Plan } from '../core/plan.js';
import { areOutdated, renewed } from '../core/shop_records.js';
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
/** Asks the page to let go of the office and then calls `apply`, which answers whether it wrote. */
export type AskPage = (apply: () => 'applied' | 'stale') => Promise<AskAnswer>;

/** When the pass runs decides which files may be written: at start nobody has read them yet; at quit none is. */
export type Moment = 'start' | 'open' | 'quit';

interface Deps {
  room: Room;
  memory: Memory;
  questions: Questions;
  askPage: AskPage;
  /** Values that another computer's took the place of. */
  onLost: (lost: Lost[], nameOf: NameOf) => void;
  own: OwnFiles;
  /** The data folder. */
  data: string;
}

export interface DataRound {
  /** What to send, by store. */
  send: Map<Store, Map<string, Item | null>>;
  /** Stores whose file holds back changes that can't be put in place now. */
  waiting: Set<Store>;
  /** The other computer's My shop needs a newer Pelmora. */
  tooNew: boolean;
  /** Some records there can't be read. They are left alone; everything else goes on. */
  damaged: boolean;
}

/** A page that saved meanwhile made another office of it; then the merge starts again. */
const TRIES = 4;

/** Takes in what changed there, and finds what has to be sent. */
export async function exchangeData(
  { room, memory, questions, askPage, onLost, own, data }: Deps,
  files: SyncedFile[],
  moment: Moment,
): Promise<DataRound> {
  const round: DataRound = { send: new Map(), waiting: new Set(), tooNew: false, damaged: false };

  for (const file of files) {
    if (room.unread(file.store)) {
      round.damaged = true;
      // Half an office must not be taken for a whole one, nor a book whose version nobody knows.
      if (memory.base(file.store).size === 0 || room.unread(file.store, 'book/version')) continue;
    }
    const found = room.items(file.store);
    const old = file.store === 'shop' && areOutdated(found);
    // How much orders took can be told only from all of them.
    if (old && room.unread('shop')) continue;
    const there = old ? renew(found) : found;
    for (let tries = 1; ; tries++) {
      const content = await file.look(there, room.version);
      if (!content) break;
      // My shop may not have opened its own yet since the last update.
      if (version(there) > Math.max(version(content.items), BOOK_VERSION)) {
        round.tooNew = !content.isNew;
        if (round.tooNew) break;
      }
      const planned = compare(file, content, there);
      memory.note({ [file.store]: planned.agreed });
      if (planned.take.size > 0 || (own.pending && file.store === 'office')) {
        const answer = tries <= TRIES ? await put(file, there, { items: content.items, planned }) : 'busy';
        if (answer === 'applied' || answer === 'stale') continue;
        round.waiting.add(file.store);
      }
      // The head takes the new records all at once, and none while it holds changes that have yet to come here.
      if (!old) round.send.set(file.store, planned.send);
      else if (planned.take.size === 0) round.send.set('shop', new Map([...there, ...planned.send]));
      break;
    }
  }
  return round;

  /** The head's shop in today's records. What was known of the old ones holds for the new. */
  function renew(found: ReadonlyMap<string, Item>): Map<string, Item> {
    const there = new Map(found);
    const base = new Map<string, Marks | null>();
    for (const [key, value] of renewed(found)) {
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
    const there = store === 'office' ? knownOf(found) : found;
    const was: ReturnType<typeof wasReopened> = isGone ? { how: 'older' } : wasReopened(data, store);
    if (was) {
      if (isNew) memory.forget(store);
      else if (was.how === 'restored')
        memory.forget(store, notRestored([...memory.base(store).keys()], items, there));
      else memory.wentBack(store, was.opened ? itemsOf(was.opened) : items);
      memory.save();
      reopenedSeen(data, store);
    }
    const base = memory.base(store);
    // An office that was never set up has nothing to add to the one it joins.
    const here = isNew && base.size === 0 && there.size > 0 ? new Map<string, Item>() : items;
    const planned = plan(base, here, there, (key) => room.unread(store, key));
    questions.hold(store, planned, here, there);
    for (const [key, one] of planned.take) {
      if (!one.copy) continue;
      // Several computers may join with the same backup: the first one's copy is that of all.
      const id = base.has(key) ? uid() : digest(canonical(one.copy)).slice(0, 8);
      if (here.has(`inbox/${id}`) || there.has(`inbox/${id}`)) delete one.copy;
      else own.add((one.copy = { ...one.copy, uid: id }));
    }
    // What names such a model means one file here and another there.
    const waits = (one: { value: Item['value'] | null } | null) => one?.value && own.concerns(one.value);
    for (const [key, one] of planned.send) if (waits(one)) planned.send.delete(key);
    if (store !== 'office') for (const [key, one] of planned.take) if (waits(one)) planned.take.delete(key);
    for (const [key, mine] of planned.send)
      if (mine) planned.send.set(key, withOthers(key, mine, found.get(key)));
    return planned;
  }

  function put(...known: Parameters<typeof apply>): AskAnswer | Promise<AskAnswer> {
    const [file] = known;
    if (moment === 'quit') return 'busy';
    // The page keeps the office in memory.
    if (moment === 'open' && file.store === 'office') return askPage(() => apply(...known));
    const answer = apply(...known);
    if (answer === 'applied' && file.store === 'shop') myShop().reread();
    return answer;
  }

  /** In one go: nobody may write the file between its reading and its replacement. */
  function apply(
    file: SyncedFile,
    there: Map<string, Item>,
    last: { items: ReadonlyMap<string, Item>; planned: Plan },
  ): 'applied' | 'stale' {
    const content = file.read();
    if (!content) return 'stale';
    const { take } = content.items === last.items ? last.planned : compare(file, content, there);
    const settles = own.pending && file.store === 'office';
    if (settles) {
      if (!own.settle()) return 'stale';
      myShop().reread();
    }
    const changes: Changes = new Map();
    const base = new Map<string, Marks | null>();
    const lost: Lost[] = [];
    for (const [key, taken] of take) {
      changes.set(key, taken.value && own.follow(taken.value, there.get(key)?.value));
      base.set(key, taken.base);
      if (taken.copy) {
        const copy = own.moved(taken.copy);
        changes.set(`inbox/${text(copy.uid)}`, copy);
      }
      if (taken.value && taken.lost && Object.keys(taken.lost).length > 0)
        lost.push({ key, record: taken.value, values: taken.lost });
    }
    for (const [key, { value }] of content.items) {
      const record = take.has(key) ? value : own.follow(value, there.get(key)?.value);
      if (record !== value) changes.set(key, record);
    }
    // First: should Pelmora end in between, they are written down twice, but never lost.
    if (lost.length > 0) onLost(lost, namesIn(content.items));
    if (changes.size > 0) memory.replace(file.path(), content.changed(changes), { [file.store]: base });
    if (settles) own.leave();
    return changes.size > 0 ? 'applied' : 'stale';
  }
}

/**
 * What a restored backup doesn't change on the other computers: what it lacks, except that an order that was removed since
 * is wanted again, and what has been done since with orders and stock. No parcel was sent back by it.
 */
function notRestored(
  known: readonly string[],
  backup: ReadonlyMap<string, Item>,
  there: ReadonlyMap<string, Item>,
): string[] {
  const isGone = (items: ReadonlyMap<string, Item>, key: string) => isRemoved(items.get(key)?.value ?? {});
  return known.filter((key) => {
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

function version(items: ReadonlyMap<string, Item>): number {
  return Number(items.get('book/version')?.value.v) || 0;
}
