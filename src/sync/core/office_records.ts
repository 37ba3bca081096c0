import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { managerSettingsThat } from '../../bizmgr/core/settings.js';
import { termsThatAre } from '../../office/core/defaults.js';
import { LISTS } from '../../office/core/lists.js';
import { settingsThatAre } from '../../office/core/whose_settings.js';
import { kindOf, type Changes, type Item, type Rec } from './records.js';

/**
 * The settings that sync, by the record that holds them. All others stay on each computer, except the business
 * details, which are a record of their own.
 */
const SYNCED_SETTINGS: Readonly<Record<string, readonly string[]>> = {
  // Each computer keeps its own monthly limit. It is sent along so that a new computer starts with it.
  'details/setup': [...settingsThatAre('shared'), 'budget'],
  'details/manager': managerSettingsThat('sync'),
};
const KINDS = ['team', ...Object.values(LISTS).map(({ record }) => record)];

/**
 * The head's records without those that only a newer Pelmora knows. This one couldn't store them, and at the next
 * pass they would look as if the owner had removed them here.
 */
export function knownRecords(there: ReadonlyMap<string, Item>): Map<string, Item> {
  const isKnown = (key: string) =>
    key === 'details/business' || key in SYNCED_SETTINGS || KINDS.includes(kindOf(key));
  return new Map(
    [...there]
      .filter(([key]) => isKnown(key))
      .map(([key, item]) => [key, withFields(item, (name) => SYNCED_SETTINGS[key]?.includes(name) ?? true)]),
  );
}

/**
 * Adds the settings that only a newer Pelmora knows to a record that is about to be sent. Otherwise sending it would
 * remove them from the head.
 */
export function withUnknownSettings(key: string, mine: Item, theirs: Item | undefined): Item {
  if (!theirs || !(key in SYNCED_SETTINGS)) return mine;
  const unknown = withFields(theirs, (name) => !SYNCED_SETTINGS[key]!.includes(name));
  return { value: { ...unknown.value, ...mine.value }, marks: { ...unknown.marks, ...mine.marks } };
}

function withFields({ value, marks }: Item, isIncluded: (name: string) => boolean): Item {
  const pickFrom = <T>(of: Record<string, T>) =>
    Object.fromEntries(Object.entries(of).filter(([name]) => isIncluded(name)));
  return { value: pickFrom(value), marks: pickFrom(marks) };
}

export function officeRecords(office: Fields): Map<string, Rec> {
  const settings = fields(office.settings);
  const records = new Map<string, Rec>();
  const add = (key: string, value: unknown) => isRecord(value) && records.set(key, value as Rec);
  add('details/business', settings.biz);
  add('details/setup', pick(settings, SYNCED_SETTINGS['details/setup']!));
  if (isRecord(office.biz)) add('details/manager', pick(office.biz, SYNCED_SETTINGS['details/manager']!));
  for (const [id, entry] of Object.entries(fields(office.team))) add(`team/${id}`, entry);
  for (const [name, { record }] of Object.entries(LISTS))
    for (const entry of list(office[name])) if (uidOf(entry)) add(`${record}/${uidOf(entry)}`, entry);
  return records;
}

/** The office with these records changed. Whatever doesn't sync stays as it is. */
export function changeOffice(office: Fields, changes: Changes): Fields {
  const settings = { ...fields(office.settings) };
  const team = new Map(Object.entries(fields(office.team)));
  const next: Fields = { ...office, settings };
  // Each computer keeps its own spending limits. One that was never set up starts with the other computer's.
  const isSetUp = settings.setupDone === true;
  for (const [key, value] of changes) {
    const [kind, id = ''] = key.split('/');
    if (kind === 'team' && !value) team.delete(id);
    if (!value) continue;
    const ownEntry = isSetUp && team.get(id);
    if (kind === 'team')
      team.set(id, ownEntry ? { ...value, ...termsThatAre(ownEntry, 'backup', 'computer') } : value);
    if (key === 'details/business') settings.biz = value;
    if (key === 'details/setup')
      Object.assign(settings, pick(value, SYNCED_SETTINGS[key]!), isSetUp && { budget: settings.budget });
    if (key === 'details/manager')
      next.biz = { ...fields(office.biz), ...pick(value, SYNCED_SETTINGS[key]!) };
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
  const changed = new Map(
    [...changes]
      .filter(([key]) => key.startsWith(`${kind}/`))
      .map(([key, value]) => [key.slice(kind.length + 1), value]),
  );
  if (changed.size === 0) return list(old);
  const result: unknown[] = [];
  for (const entry of list(old)) {
    const uid = uidOf(entry);
    if (!changed.has(uid)) result.push(entry);
    else if (changed.get(uid)) result.push(changed.get(uid));
    changed.delete(uid);
  }
  for (const value of changed.values()) if (value) result.push(value);
  return result.filter(isRecord).sort(order);
}

function uidOf(entry: unknown): string {
  return text(fields(entry).uid);
}

function pick(from: Fields, names: readonly string[]): Fields {
  return Object.fromEntries(
    names.filter((name) => from[name] !== undefined).map((name) => [name, from[name]]),
  );
}
