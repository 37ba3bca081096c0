import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { managerSettingsThat } from '../../bizmgr/core/settings.js';
import { termsOf } from '../../office/core/defaults.js';
import { LISTS } from '../../office/core/lists.js';
import { settingsThatAre } from '../../office/core/whose_settings.js';
import { kindOf, type Changes, type Item, type Rec } from './records.js';

/** Parts of the office that are one record each. Everything else in it belongs to one computer. */
const PARTS: Readonly<Record<string, readonly string[]>> = {
  // The monthly limit stays on each computer, and a new one begins with it.
  'details/setup': [...settingsThatAre('shared'), 'budget'],
  'details/manager': managerSettingsThat('sync'),
};
const KINDS = ['team', ...Object.values(LISTS).map(({ record }) => record)];

/**
 * What is there, as far as this Pelmora knows it. What only a newer one shares is left out: it would be taken, put nowhere,
 * and then pass for removed here.
 */
export function knownOf(there: ReadonlyMap<string, Item>): Map<string, Item> {
  const isKnown = (key: string) => key === 'details/business' || key in PARTS || KINDS.includes(kindOf(key));
  return new Map(
    [...there]
      .filter(([key]) => isKnown(key))
      .map(([key, one]) => [key, partOf(one, (name) => PARTS[key]?.includes(name) ?? true)]),
  );
}

/** A record to be sent, with what only a newer Pelmora has in it. */
export function withOthers(key: string, mine: Item, theirs: Item | undefined): Item {
  if (!theirs || !(key in PARTS)) return mine;
  const others = partOf(theirs, (name) => !PARTS[key]!.includes(name));
  return { value: { ...others.value, ...mine.value }, marks: { ...others.marks, ...mine.marks } };
}

function partOf({ value, marks }: Item, isIn: (name: string) => boolean): Item {
  const part = <T>(of: Record<string, T>) =>
    Object.fromEntries(Object.entries(of).filter(([name]) => isIn(name)));
  return { value: part(value), marks: part(marks) };
}

export function officeRecords(office: Fields): Map<string, Rec> {
  const settings = fields(office.settings);
  const records = new Map<string, Rec>();
  const add = (key: string, value: unknown) => isRecord(value) && records.set(key, value as Rec);
  add('details/business', settings.biz);
  add('details/setup', pick(settings, PARTS['details/setup']!));
  if (isRecord(office.biz)) add('details/manager', pick(office.biz, PARTS['details/manager']!));
  for (const [id, entry] of Object.entries(fields(office.team))) add(`team/${id}`, entry);
  for (const [name, { record }] of Object.entries(LISTS))
    for (const one of list(office[name])) if (uidOf(one)) add(`${record}/${uidOf(one)}`, one);
  return records;
}

/** The office with these records changed; what isn't a record stays as it is. */
export function changeOffice(office: Fields, changes: Changes): Fields {
  const settings = { ...fields(office.settings) };
  const team = new Map(Object.entries(fields(office.team)));
  const next: Fields = { ...office, settings };
  // A computer that was never set up begins with the limits of the others.
  const isSetUp = settings.setupDone === true;
  for (const [key, value] of changes) {
    const [kind, id = ''] = key.split('/');
    if (kind === 'team' && !value) team.delete(id);
    if (!value) continue;
    const own = isSetUp && team.get(id);
    if (kind === 'team') team.set(id, own ? { ...value, ...termsOf(own) } : value);
    if (key === 'details/business') settings.biz = value;
    if (key === 'details/setup')
      Object.assign(settings, pick(value, PARTS[key]!), isSetUp && { budget: settings.budget });
    if (key === 'details/manager') next.biz = { ...fields(office.biz), ...pick(value, PARTS[key]!) };
  }
  next.team = Object.fromEntries(team);
  for (const [name, { record, order }] of Object.entries(LISTS))
    next[name] = changeList(office[name], record, changes, order);
  return next;
}

function changeList(
  old: unknown,
  kind: string,
  changes: Changes,
  order: (a: Fields, b: Fields) => number,
): unknown[] {
  const given = new Map(
    [...changes]
      .filter(([key]) => key.startsWith(`${kind}/`))
      .map(([key, value]) => [key.slice(kind.length + 1), value]),
  );
  if (given.size === 0) return list(old);
  const result: unknown[] = [];
  for (const one of list(old)) {
    const uid = uidOf(one);
    if (!given.has(uid)) result.push(one);
    else if (given.get(uid)) result.push(given.get(uid));
    given.delete(uid);
  }
  for (const value of given.values()) if (value) result.push(value);
  return result.filter(isRecord).sort(order);
}

function uidOf(one: unknown): string {
  return text(fields(one).uid);
}

function pick(from: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(
    names.filter((name) => from[name] !== undefined).map((name) => [name, from[name]]),
  );
}
