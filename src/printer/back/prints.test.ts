import { describe, expect, test } from 'vitest';
import { openDataFolder } from '../../base/back/data_folder.js';
import { PlainError } from '../../base/core/plain_error.js';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import type { PrinterStatus } from '../core/channels.js';
import { judged, type Print, type PrintEnd } from '../core/prints.js';
import { statusOf } from '../core/status.js';
import type { NeedOf } from './api.js';
import { oldFiles } from './old_files.js';
import { Prints } from './prints.js';

const PRINTER = 'pr000000000001';
const MINUTE = 60_000;
const DAY = 24 * 60 * MINUTE;
const START = Date.now();

/** `open` reads the record from disk, as Pelmora does when it starts. `heard` is what the listener was told. */
function record() {
  const dir = tempDir();
  const heard: string[] = [];
  const open = () => {
    const prints = new Prints({ ...openDataFolder(() => dir), log: () => {} });
    prints.onPrint(({ name, ended }) => heard.push(`${name} ${ended?.how ?? 'prints'}`));
    return prints;
  };
  return { open, heard };
}

function begin(prints: Prints, name: string, started = START): Print {
  const print = prints.newPrint(PRINTER, `${name}.gcode.3mf`, { order: name, plate: '1' });
  prints.keep({ ...print, started });
  return print;
}

const printing = (file: string, progress = 10): PrinterStatus =>
  statusOf('Printing', { printing: true, file, progress });
const bare = ({ file }: Print) => file.replace('.gcode.3mf', '');
const how = (prints: Prints, { id }: Print) => prints.all().find((one) => one.id === id)?.ended?.how ?? null;

test('two uploads of the same file get different names on the printer, with plain letters only', () => {
  const prints = record().open();
  const [one, two] = ['Ärmel / 1', 'Ärmel / 1'].map((name) =>
    prints.newPrint(PRINTER, `${name}.gcode`, null),
  );
  expect(one!.file).toMatch(/^Armel___1-\w{8}\.gcode$/);
  expect(two!.file).not.toBe(one!.file);
  expect(prints.all()).toEqual([]);
});

test("a printer counts as busy right after a start, and its status about the old print isn't taken for the new one", () => {
  const prints = record().open();
  const first = begin(prints, 'first');
  prints.see(PRINTER, printing(bare(first)), START);
  const old = statusOf('Finished', { file: bare(first), progress: 100 });
  prints.see(PRINTER, old, START);
  expect(how(prints, first)).toBe('done');
  const second = begin(prints, 'second');
  expect(prints.see(PRINTER, old, START + 8000)).toMatchObject({
    state: 'Getting ready',
    printing: true,
    print: { id: second.id, own: true },
  });
  expect(how(prints, second)).toBe(null);
  // It never began, and nobody knows why.
  expect(prints.see(PRINTER, old, START + 3 * MINUTE)).toMatchObject({ printing: false });
  expect(how(prints, second)).toBe('unknown');
});

describe.each([
  ['done', statusOf('Finished', { progress: 100 })],
  ['done', statusOf('Ready', { progress: 100 })],
  ['stopped', statusOf('Ready', { progress: 99.7 })],
  ['stopped', statusOf('Stopped', { progress: 99.9 })],
  ['failed', statusOf('Stopped with a problem', { progress: 50 })],
])('a print is %s', (end, status) => {
  test(`after "${status.state}" at ${status.progress} %, also when Pelmora was closed meanwhile`, () => {
    const { open, heard } = record();
    const seen = begin(open(), 'order');
    open().see(PRINTER, printing(bare(seen)), START);
    open().see(PRINTER, { ...status, file: bare(seen) }, START + MINUTE);
    const unseen = begin(open(), 'night');
    open().see(PRINTER, { ...status, file: bare(unseen) }, START + 600 * MINUTE);
    expect([how(open(), seen), how(open(), unseen)]).toEqual([end, end]);
    expect(heard.at(-1)).toBe(`night ${end}`);
  });
});

test.each([
  { end: 'Ready', before: 'Printing', reported: 40, progress: 40 },
  { end: 'Stopped with a problem', before: 'Printing', reported: null, progress: 60 },
  { end: 'Stopped', before: 'Getting ready', reported: 100, progress: 0 },
] as const)(
  'a print that ends "$end" after "$before" keeps its progress',
  ({ end, before, reported, progress }) => {
    const prints = record().open();
    const print = begin(prints, 'order');
    if (reported !== null) prints.see(PRINTER, { ...printing(bare(print), reported), state: before }, START);
    // OctoPrint forgets the progress when the print ends.
    const atEnd = reported === null ? 60 : null;
    prints.see(PRINTER, statusOf(end, { file: bare(print), progress: atEnd }), START + 60 * MINUTE);
    expect(prints.all()[0]!.ended).toMatchObject({ progress });
  },
);

test.each<[PrintEnd, string, PrinterStatus | PrinterStatus['state'], number?]>([
  ['stopped', 'the printer is at its next print', printing('next')],
  ['stopped', 'the printer was switched off and on', statusOf('Ready')],
  ['stopped', 'the printer calls it a fault', 'Stopped with a problem'],
  ['done', 'it was too late', 'Finished'],
  ['unknown', 'the printer had gone on with it', printing('next'), 60],
])('a print that the owner stopped is "%s" when %s', (end, _, then, goesOn) => {
  const { open } = record();
  const prints = open();
  const print = begin(prints, 'order');
  prints.see(PRINTER, printing(bare(print), 40), START);
  prints.stopped(PRINTER);
  if (goesOn) prints.see(PRINTER, printing(bare(print), goesOn), START + 20 * MINUTE);
  const status = typeof then === 'string' ? statusOf(then, { file: bare(print) }) : then;
  open().see(PRINTER, status, START + 30 * MINUTE);
  expect(how(open(), print)).toBe(end);
});

test('a print that nobody saw end is not "done" because the printer has finished another one', () => {
  const prints = record().open();
  const evening = begin(prints, 'evening');
  prints.see(PRINTER, printing(bare(evening), 99.8), START);
  const morning = begin(prints, 'morning', START + 600 * MINUTE);
  prints.see(PRINTER, printing(bare(morning)), START + 600 * MINUTE);
  prints.see(PRINTER, statusOf('Finished', { file: bare(morning) }), START + 700 * MINUTE);
  expect([how(prints, evening), how(prints, morning)]).toEqual(['unknown', 'done']);
});

test('a stopped print that is started again on the printer is for its order, a finished one is not', () => {
  const prints = record().open();
  const print = begin(prints, 'order');
  const run = () => prints.see(PRINTER, printing(bare(print)), START).print;
  const first = run();
  prints.see(PRINTER, statusOf('Stopped', { file: bare(print) }), START);
  const second = run();
  prints.see(PRINTER, statusOf('Finished', { file: bare(print) }), START);
  const third = run();
  expect(new Set([first, second, third].map((one) => one!.id)).size).toBe(3);
  const orders = prints.all().map((print) => print.for?.order ?? null);
  expect(orders).toEqual(['order', 'order', null]);
});

test('a print that gets ready is at 0 %, or Print watch would take the empty plate for a print that has come loose', () => {
  const prints = record().open();
  const before = { progress: 100, minutesLeft: 0, layer: 250 };
  const left = statusOf('Getting ready', { printing: true, file: 'dragon', ...before });
  expect(prints.see(PRINTER, left, START)).toMatchObject({ progress: 0, minutesLeft: null, layer: null });
});

test('a print that was started again between two looks is a new print for the same order', () => {
  const prints = record().open();
  const print = begin(prints, 'order');
  const at = (progress: number, state: PrinterStatus['state'] = 'Printing') =>
    prints.see(PRINTER, { ...printing(bare(print), progress), state }, START).print!.id;
  // While it gets ready, the printer reports the progress of the print before.
  const first = [at(100, 'Getting ready'), at(0), at(60), at(59)];
  const second = [at(1, 'Getting ready'), at(2), at(50)];
  const third = [at(50, 'Getting ready'), at(0)];
  expect([first, second, third].map((run) => new Set(run).size)).toEqual([1, 1, 1]);
  expect(new Set([...first, ...second, ...third]).size).toBe(3);
  prints.see(PRINTER, statusOf('Finished', { file: bare(print) }), START);
  expect(prints.all().map(({ ended, for: orderPlate }) => [orderPlate?.order, ended?.how])).toEqual([
    ['order', 'unknown'],
    ['order', 'unknown'],
    ['order', 'done'],
  ]);
});

test('a printer that was removed and saved again keeps its print', () => {
  const ctx = { ...openDataFolder(() => tempDir()), log: () => {} };
  const prints = new Prints(ctx, (id) => id === 'again');
  const print = begin(prints, 'order');
  expect(prints.see('again', printing(bare(print)), START).print).toEqual({ id: print.id, own: true });
  expect(prints.all()).toMatchObject([{ printer: 'again', seen: true, ended: null }]);
  // Pelmora also knows which files are still on it, and removes those that nobody needs.
  const canceled = prints.newPrint(PRINTER, 'canceled.gcode', { order: 'order', plate: '2' });
  prints.keep(canceled);
  expect(oldFiles(prints.on('again'), () => 'dropped')).toEqual([canceled.file]);
});

test.each([
  ['both print', 'b', 'a'],
  ['one rests', 'b', null],
  ['the other one rests', null, 'a'],
])('two printers that swapped their addresses in the night go on with their prints: %s', (_, one, two) => {
  const prints = record().open();
  const [a, b] = [begin(prints, 'a'), begin(prints, 'b')];
  prints.keep({ ...b, started: START, printer: 'other' });
  const files: Record<string, string> = { a: a.file, b: b.file };
  const look = (minute: number, first: string | null, second: string | null) =>
    [first, second].map((name, i) => {
      const status = name ? printing(files[name]!, 10 + minute) : statusOf('Ready');
      return prints.see(i ? 'other' : PRINTER, status, START + minute * MINUTE).print?.id;
    });
  // A printer that is idle has finished its print before.
  look(1, two && 'a', one && 'b');
  look(2, one, two);
  const known = look(3, one, two);
  const count = prints.all().length;
  for (const minute of [4, 5, 6]) expect(look(minute, one, two)).toEqual(known);
  expect(prints.all()).toHaveLength(count);
  if (one && two) expect(known).toEqual([b.id, a.id]);
});

test('when another computer starts a print first, our file just waits on the printer', () => {
  const prints = record().open();
  const late = begin(prints, 'late');
  const others = (seconds: number) => {
    prints.see(PRINTER, printing('order-12345678'), START + seconds * 1000);
    return prints.all()[0]!;
  };
  expect(others(10)).toMatchObject({ started: START });
  expect(others(40)).toMatchObject({ id: late.id, started: null, ended: null });
});

test('only files that nobody will print again are removed', () => {
  const prints = record().open();
  const add = (name: string, more: Partial<Print>) => {
    const print = prints.newPrint(PRINTER, `${name}.gcode`, null);
    prints.keep({ ...print, started: START, ...more });
  };
  const ended = (how: PrintEnd, days = 8) => ({ ended: { how, at: START - days * DAY } });
  const plate = (id: string) => ({ for: { order: 'order', plate: id } });
  add('old', ended('done'));
  add('reprinted', { ...ended('failed'), ...plate('1') });
  add('again', { ...ended('done', 1), ...plate('1') });
  add('stopped-for-order', { ...ended('stopped'), ...plate('2') });
  add('yesterday', ended('done', 1));
  add('canceled', { started: null, ...plate('3') });
  add('canceled-prints', plate('3'));
  add('waits', { started: null });
  add('forgotten', { started: null, sent: START - 31 * DAY });
  add('queued', { started: null, queued: true });
  add('prints', {});
  for (let i = 0; i < 20; i++) add(`new${i}`, ended('done'));
  add('broken-off', { started: null, partial: true });
  const needs = { 1: 'over', 2: 'awaited', 3: 'dropped' } as Record<string, ReturnType<NeedOf>>;
  const files = (printer = PRINTER) => oldFiles(prints.on(printer), ({ plate }) => needs[plate]!, START);
  const old = () => files().map((file) => file.replace(/-\w{8}\.gcode$/, ''));
  expect(old()).toEqual(['old', 'reprinted', 'canceled', 'forgotten', 'new0', 'broken-off']);
  prints.noteRemoved(files().slice(0, 1));
  expect(old()).toEqual(['reprinted', 'canceled', 'forgotten', 'new0', 'broken-off']);
  expect(files('another')).toEqual([]);
});

test('the prints of a busy week on ten printers are all remembered, so that their files can be removed', () => {
  const prints = record().open();
  const over = { how: 'done', at: START - 8 * DAY } as const;
  const add = () => ({ ...prints.newPrint(PRINTER, 'tag.gcode', null), started: over.at, ended: over });
  const [first, ...others] = Array.from({ length: 10 * 10 * 8 }, add);
  prints.write(first!, ...others);
  expect(oldFiles(prints.on(PRINTER), () => 'over', START)).toContain(first!.file);
});

test('a print that looked failed is "done" only if the owner says so, and can be made again for its order', () => {
  const prints = record().open();
  const heap = begin(prints, 'heap');
  prints.see(PRINTER, printing(bare(heap)), START);
  prints.looksFailed(heap.id, true);
  const over = statusOf('Finished', { file: bare(heap), progress: 100 });
  prints.see(PRINTER, over, START + 60 * MINUTE);
  // It used all of its filament, even if nobody looked at it for long.
  expect(prints.all()[0]!.ended).toMatchObject({ progress: 100 });
  const ends = () => prints.all().map((print) => [judged(print).ended?.how, print.for?.order]);
  expect(ends()).toEqual([['unknown', 'heap']]);
  prints.looksFailed(heap.id, false);
  expect(ends()).toEqual([['done', 'heap']]);
  prints.looksFailed(heap.id, true);
  prints.see(PRINTER, printing(bare(heap), 0), START + 90 * MINUTE);
  prints.see(PRINTER, over, START + 150 * MINUTE);
  expect(ends().at(-1)).toEqual(['done', 'heap']);
});

test('a file that is started again while Pelmora is closed is a new print, and the old one keeps its progress', () => {
  const { open } = record();
  const before = open();
  const own = begin(before, 'own');
  for (const [minute, progress] of [0, 10, 20, 30].entries())
    before.see(PRINTER, printing(own.file, progress), START + minute * 15 * MINUTE);
  const prints = open();
  prints.see(PRINTER, printing(own.file, 5), START + 600 * MINUTE);
  expect(prints.all().map(({ ended }) => ended && [ended.how, ended.progress])).toEqual([
    ['unknown', 30],
    null,
  ]);
});

test("when the camera sees the print of another computer fail, the listener gets its file's name", () => {
  const prints = record().open();
  const heard: unknown[] = [];
  prints.onOthersLook((...look) => void heard.push(look));
  const { print } = prints.see(PRINTER, printing('vase-9d65467d.gcode'));
  prints.looksFailed(print!.id, true);
  prints.see(PRINTER, statusOf('Finished', { file: 'vase-9d65467d.gcode', progress: 100 }));
  prints.looksFailed(print!.id, false);
  expect(heard).toEqual([
    ['vase-9d65467d.gcode', true],
    ['vase-9d65467d.gcode', false],
  ]);
});

test('a false alarm is passed on even for our own print, because another computer may have noted the failure', () => {
  const prints = record().open();
  const heard: unknown[] = [];
  prints.onOthersLook((...look) => void heard.push(look));
  const { id, file } = begin(prints, 'vase');
  for (const failed of [false, true, false]) prints.looksFailed(id, failed);
  expect(heard).toEqual([[file, false]]);
});

test('a print that was started on the printer itself is "done", even if nobody saw it print', () => {
  const prints = record().open();
  const stopped = begin(prints, 'stopped');
  prints.see(PRINTER, printing(bare(stopped)), START);
  prints.see(PRINTER, statusOf('Stopped', { file: bare(stopped) }), START);
  const waiting = prints.newPrint(PRINTER, 'waiting.gcode', { order: 'waiting', plate: '1' });
  prints.keep(waiting);
  for (const print of [stopped, waiting])
    prints.see(PRINTER, statusOf('Finished', { file: print.file }), START + 600 * MINUTE);
  expect([how(prints, stopped), how(prints, waiting)]).toEqual(['done', 'done']);
});

test('a print is known and can be stopped while another program locks the record', () => {
  let held = false;
  const dir = tempDir();
  const folder = openDataFolder(() => dir);
  const unlessHeld =
    <A extends unknown[], R>(use: (...args: A) => R) =>
    (...args: A): R => {
      if (held) throw new PlainError('Another program uses it.');
      return use(...args);
    };
  const prints = new Prints({
    readJSON: unlessHeld(folder.readJSON),
    writeJSON: unlessHeld(folder.writeJSON),
    log: () => {},
  });
  const print = begin(prints, 'order');
  held = true;
  expect(prints.see(PRINTER, printing(bare(print)), START).print).toEqual({ id: print.id, own: true });
  prints.stopped(PRINTER);
  held = false;
  prints.see(PRINTER, statusOf('Stopped', { file: bare(print) }), START + 2 * MINUTE);
  expect(how(prints, print)).toBe('stopped');
  // Somebody starts it again on the printer, which can't be saved now.
  held = true;
  const again = [3, 4, 5].map(
    (minute) => prints.see(PRINTER, printing(bare(print), minute), START + minute * MINUTE).print!.id,
  );
  held = false;
  again.push(prints.see(PRINTER, printing(bare(print), 6), START + 6 * MINUTE).print!.id);
  expect(new Set([print.id, ...again]).size).toBe(2);
});

test('after a restart, Pelmora still knows whether a printer was printing', () => {
  const { open } = record();
  const wasAtWork = (minutes: number) => open().wasAtWork(PRINTER, START + minutes * MINUTE);
  const prints = open();
  expect(wasAtWork(0)).toBe(false);
  prints.see(PRINTER, printing('benchy'), START);
  expect([5, 70].map(wasAtWork)).toEqual([true, false]);
  open().see(PRINTER, statusOf('Finished', { file: 'benchy', progress: 100 }), START + MINUTE);
  expect(wasAtWork(5)).toBe(false);
});

test("somebody else's print is the same one after a restart, unless its file was started again", () => {
  const { open } = record();
  const look = (progress: number, minutes: number) =>
    open().see(PRINTER, printing('vase', progress), START + minutes * MINUTE).print;
  const first = look(20, 0);
  expect(look(40, 30)).toEqual(first);
  expect(look(5, 45)).not.toEqual(first);

  // The computer sleeps through the night, and the print isn't due before the morning.
  const long = { ...printing('vase', 10), minutesLeft: 600 };
  const evening = open().see(PRINTER, long, START + 60 * MINUTE).print;
  expect(look(90, 600)).toEqual(evening);
});

test("somebody else's prints are told apart, even if they print the same file", () => {
  const prints = record().open();
  let now = START;
  const look = (status: PrinterStatus, minutes = 1) =>
    prints.see(PRINTER, status, (now += minutes * MINUTE)).print;
  const first = look(printing('vase', 20));
  expect(first).toMatchObject({ own: false });
  expect(look(printing('vase', 30))).toEqual(first);
  // Some reports leave out the progress.
  expect(look({ ...printing('vase'), progress: null })).toEqual(first);
  const others = [look(printing('vase', 5)), look(printing('cup', 50)), look(printing('cup', 60), 480)];
  expect(look(statusOf('Finished', { file: 'cup' }))).toBe(null);
  others.push(look(printing('cup', 70)));
  expect(new Set([first, ...others].map((one) => one!.id)).size).toBe(5);
});
