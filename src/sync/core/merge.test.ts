import { createHash } from 'node:crypto';
import { expect, test } from 'vitest';
import { massRemoved, plan } from './plan.js';
import { item, sameMarks, type Item, type Marks, type Rec } from './records.js';

const digest = (text: string) => createHash('sha256').update(text).digest('hex').slice(0, 16);
const itemOf = (value: Rec) => item(value, digest);

/** A computer that syncs as a real one does. records.ts explains words such as base and head. */
class Computer {
  records = new Map<string, Item>();
  base = new Map<string, Marks>();
  lost: Rec[] = [];

  set(key: string, value: Rec): void {
    this.records.set(key, itemOf(value));
  }

  exchange(head: Map<string, Item>): void {
    const first = plan(this.base, this.records, head);
    this.#note(first.agreed);
    for (const [key, { value, base, copy, lost }] of first.take) {
      if (value) this.set(key, value);
      else this.records.delete(key);
      if (copy) this.set(`inbox/copy${digest(JSON.stringify(copy))}`, copy);
      if (lost && Object.keys(lost).length) this.lost.push(lost);
      this.#note(new Map([[key, base]]));
    }
    const second = plan(this.base, this.records, head);
    expect(second.take.size).toBe(0);
    for (const [key, sent] of second.send) {
      if (sent) head.set(key, sent);
      else head.delete(key);
      this.#note(new Map([[key, sent?.marks ?? null]]));
    }
  }

  #note(changes: Map<string, Marks | null>): void {
    for (const [key, marks] of changes)
      if (marks) this.base.set(key, marks);
      else this.base.delete(key);
  }
}

const valuesOf = ({ records }: Computer) =>
  Object.fromEntries([...records].map(([key, { value }]) => [key, value]));

test.each<
  [what: string, key: string, base: Rec | null, here: Rec | null, there: Rec | null, expected: Rec | null]
>([
  ['changed there', 'team/01', { a: 1 }, { a: 1 }, { a: 2 }, { a: 2 }],
  ['changed here', 'team/01', { a: 1 }, { a: 2 }, { a: 1 }, { a: 2 }],
  ['removed there', 'team/01', { a: 1 }, { a: 1 }, null, null],
  ['removed here', 'team/01', { a: 1 }, null, { a: 1 }, null],
  ['removed here, changed there', 'team/01', { a: 1 }, null, { a: 2 }, { a: 2 }],
  ['changed here, removed there', 'team/01', { a: 1 }, { a: 2 }, null, { a: 2 }],
  ['different fields', 'team/01', { a: 1, b: 1 }, { a: 2, b: 1 }, { a: 1, b: 2 }, { a: 2, b: 2 }],
  ['one field removed here', 'team/01', { a: 1, b: 1 }, { a: 1 }, { a: 2, b: 1 }, { a: 2 }],
  ['the same field', 'team/01', { a: 1 }, { a: 2 }, { a: 3 }, { a: 3 }],
  [
    'filled up on both',
    'spools/sp',
    {},
    { refills: { a: 9 } },
    { refills: { b: 9 } },
    { refills: { a: 9, b: 9 } },
  ],
  [
    'one more name on each',
    'products/pd',
    { match: ['Cup'] },
    { match: ['Cup', 'Mug'] },
    { match: ['Cup', 'Beaker'] },
    { match: ['Cup', 'Beaker', 'Mug'] },
  ],
  [
    'a name taken out here, one more there',
    'products/pd',
    { match: ['Cup', 'Mug'] },
    { match: ['Cup'] },
    { match: ['Cup', 'Mug', 'Jar'] },
    { match: ['Cup', 'Mug', 'Jar'] },
  ],
  ['counted alike on both', 'parts/pa', { counted: 50 }, { counted: 20 }, { counted: 20 }, { counted: 20 }],
  [
    'an agent with another job on each',
    'team/01',
    { role: 'Ads', instr: 'Sell' },
    { role: 'Ads', instr: 'Sell more' },
    { role: 'Quotes', instr: 'Sell' },
    { role: 'Quotes', instr: 'Sell' },
  ],
  ['a schedule run on both', 'schedule/s', { lastRun: 1 }, { lastRun: 9 }, { lastRun: 5 }, { lastRun: 9 }],
  ['a schedule run here, removed there', 'schedule/s', { lastRun: 1 }, { lastRun: 9 }, null, null],
  ['a schedule removed here, run there', 'schedule/s', { lastRun: 1 }, null, { lastRun: 9, host: 'b' }, null],
  [
    'a schedule removed here, at another time there',
    'schedule/s',
    { time: '09:00' },
    null,
    { time: '08:00' },
    { time: '08:00' },
  ],
  ['a joined office', 'team/01', null, { a: 1, b: 1 }, { a: 2 }, { a: 2 }],
  ['a joined office with an older result', 'inbox/x', null, { text: 'A' }, { text: 'B' }, { text: 'B' }],
  [
    'approved here, a newer text there',
    'inbox/x',
    { text: 'A', status: 'new' },
    { text: 'A', status: 'approved' },
    { text: 'B', status: 'new' },
    { text: 'B', status: 'new' },
  ],
  [
    'approved there, a newer text here',
    'inbox/x',
    { text: 'A', status: 'new' },
    { text: 'B', status: 'new' },
    { text: 'A', status: 'approved' },
    { text: 'B', status: 'new' },
  ],
  [
    'approved here, its task worded anew there',
    'inbox/x',
    { text: 'A', task: 'T', status: 'new' },
    { text: 'A', task: 'T', status: 'approved' },
    { text: 'A', task: 'U', status: 'new' },
    { text: 'A', task: 'U', status: 'approved' },
  ],
])('%s', (_what, key, base, here, there, expected) => {
  const computer = new Computer();
  const head = new Map<string, Item>();
  if (base) computer.base.set(key, itemOf(base).marks);
  if (here) computer.set(key, here);
  if (there) head.set(key, itemOf(there));
  computer.exchange(head);
  expect(computer.records.get(key)?.value ?? null).toEqual(expected);
  expect(head.get(key)?.value ?? null).toEqual(expected);
});

test('an Inbox result edited on both computers becomes two, and a replaced value is reported', () => {
  const [a, b] = [new Computer(), new Computer()];
  const head = new Map<string, Item>();
  a.set('inbox/x', { text: 'first', status: 'new' });
  a.set('team/01', { instr: 'old' });
  a.exchange(head);
  b.exchange(head);
  a.set('inbox/x', { text: 'from a', status: 'new' });
  b.set('inbox/x', { text: 'from b', status: 'new' });
  a.set('team/01', { instr: 'from a' });
  b.set('team/01', { instr: 'from b' });
  for (const computer of [a, b, a]) computer.exchange(head);
  const texts = [...a.records.values()].map(({ value }) => value.text).filter(Boolean);
  expect(new Set(texts)).toEqual(new Set(['from a', 'from b']));
  expect(valuesOf(b)).toEqual(valuesOf(a));
  expect(b.lost).toEqual([{ instr: 'from b' }]);
});

test('three computers end up with the same records and lose no result, whatever they change', () => {
  for (let seed = 1; seed <= 150; seed++) {
    let state = seed;
    const random = (below: number) => {
      state = (Math.imul(state, 48271) >>> 0) % 2147483647;
      return state % below;
    };
    const computers = [new Computer(), new Computer(), new Computer()];
    const head = new Map<string, Item>();
    const written = new Set<string>();
    const removed = new Set<string>();
    let used = 0;
    computers[0]!.set('spools/sp', { refills: { first: 100_000 } });
    for (const computer of computers) computer.exchange(head);

    for (let step = 0; step < 60; step++) {
      const computer = computers[random(3)]!;
      const results = [...computer.records.keys()].filter((known) => known.startsWith('inbox/'));
      const key = results[random(8)] ?? `inbox/${step}`;
      const old = computer.records.get(key)?.value;
      const spool = computer.records.get('spools/sp')!.value;
      switch (random(5)) {
        case 0: {
          const text = `${seed}.${step}`;
          written.add(text);
          // The owner saw this text before replacing it, so it may disappear.
          if (old) removed.add(String(old.text));
          computer.set(key, { ...old, text });
          break;
        }
        case 1:
          if (old) removed.add(String(old.text));
          computer.records.delete(key);
          break;
        case 2:
          computer.set('spools/sp', { ...spool, refills: { ...(spool.refills as Rec), [step]: -7 } });
          used += 7;
          break;
        default:
          computer.exchange(head);
      }
    }
    for (const computer of [...computers, ...computers]) computer.exchange(head);

    const [first, ...others] = computers.map(valuesOf);
    for (const other of others) expect(other).toEqual(first);
    const refills = Object.values(first!['spools/sp']!.refills as Record<string, number>);
    expect(refills.reduce((sum, more) => sum + more)).toBe(100_000 - used);
    const remaining = new Set(Object.values(first!).map(({ text }) => text));
    expect([...written].filter((text) => !remaining.has(text) && !removed.has(text))).toEqual([]);
  }
});

test('the order of fields and the time of a file do not count as changes', () => {
  const long = 'x'.repeat(500);
  expect(sameMarks(itemOf({ a: { p: 1, q: [long] } }).marks, itemOf({ a: { q: [long], p: 1 } }).marks)).toBe(
    true,
  );
  expect(sameMarks(itemOf({ a: `${long}y` }).marks, itemOf({ a: `${long}z` }).marks)).toBe(false);
  expect(sameMarks(itemOf({ parts: ['p'], mtime: 1 }).marks, itemOf({ parts: ['p'], mtime: 2 }).marks)).toBe(
    true,
  );
});

test.each([
  { removed: 9, all: 9, waiting: 0 },
  { removed: 10, all: 21, waiting: 0 },
  { removed: 10, all: 20, waiting: 10 },
  { removed: 400, all: 900, waiting: 0 },
])('$removed of $all removed at once: $waiting wait for the owner', ({ removed, all, waiting }) => {
  const from = new Map(Array.from({ length: all }, (_, i) => [`inbox/${i}`, 1]));
  from.set('team/01', 1);
  const changes = new Map([...from.keys()].slice(0, removed).map((key) => [key, null]));
  expect(massRemoved(changes, from)).toHaveLength(waiting);
});
