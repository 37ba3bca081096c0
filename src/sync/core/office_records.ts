import { fields, list, text } from '../../base/core/read.js';
import { isRecord, type Fields } from '../../base/core/result.js';
import { settingsThatAre } from '../../office/core/whose_settings.js';
import type { Changes, Item, Marks, Rec } from './records.js';

/** Members of the office that are one record each. Everything else in the office belongs to one computer. */
const SETUP: string[] = settingsThatAre('shared');
const MANAGER = ['on', 'time', 'cap'];
const PARTS = { 'details/setup': SETUP, 'details/manager': MANAGER };

/**
 * This computer's records with what only another Pelmora's version has in them. Else each of the two would put its own back
 * for ever.
 */
export function withOthers(here: ReadonlyMap<string, Item>, there: ReadonlyMap<string, Item>) {
  const records = new Map(here);
  for (const [key, known] of Object.entries(PARTS)) {
    const [mine, theirs] = [here.get(key), there.get(key)];
    if (!mine || !theirs) continue;
    const others = Object.keys(theirs.value).filter((name) => !known.includes(name));
    records.set(key, {
      value: { ...mine.value, ...(pick(theirs.value, others) as Rec) },
      marks: { ...mine.marks, ...(pick(theirs.marks, others) as Marks) },
    });
  }
  return records;
}

export function officeRecords(office: Fields): Map<string, Rec> {
  const settings = fields(office.settings);
  const records = new Map<string, Rec>();
  const add = (key: string, value: unknown) => isRecord(value) && records.set(key, value as Rec);
  add('details/business', settings.biz);
  add('details/setup', pick(settings, SETUP));
  if (isRecord(office.biz)) add('details/manager', pick(office.biz, MANAGER));
  for (const [id, entry] of Object.entries(fields(office.team))) add(`team/${id}`, entry);
  for (const one of list(office.inbox)) if (uidOf(one)) add(`inbox/${uidOf(one)}`, one);
  for (const one of list(office.schedules)) if (uidOf(one)) add(`schedule/${uidOf(one)}`, one);
  return records;
}

/** The office with these records changed; what isn't a record stays as it is. */
export function changeOffice(office: Fields, changes: Changes): Fields {
  const settings = { ...fields(office.settings) };
  const team = new Map(Object.entries(fields(office.team)));
  const next: Fields = { ...office, settings };
  for (const [key, value] of changes) {
    const [kind, id = ''] = key.split('/');
    if (kind === 'team' && !value) team.delete(id);
    if (!value) continue;
    if (kind === 'team') team.set(id, value);
    if (key === 'details/business') settings.biz = value;
    if (key === 'details/setup') Object.assign(settings, pick(value, SETUP));
    if (key === 'details/manager') next.biz = { ...fields(office.biz), ...pick(value, MANAGER) };
  }
  next.team = Object.fromEntries(team);
  next.inbox = changeList(office.inbox, 'inbox', changes, (a, b) => number(b.at) - number(a.at));
  next.schedules = changeList(
    office.schedules,
    'schedule',
    changes,
    (a, b) => number(a.created) - number(b.created),
  );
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

function number(value: unknown): number {
  return typeof value === 'number' ? value : 0;
}

function pick(from: Fields, names: string[]): Fields {
  return Object.fromEntries(
    names.filter((name) => from[name] !== undefined).map((name) => [name, from[name]]),
  );
}
