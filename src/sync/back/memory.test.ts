import {
  copyFileSync,
  mkdirSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openMemory } from './memory.js';

const nothing = () => new Map();
const renew = () => expect.unreachable();

const marks = (grams: number) => new Map([['spools/sp', { grams: String(grams) }]]);

/** Puts a folder in the file's place. Writing the file then fails, as in a power cut. */
function block(path: string): void {
  rmSync(path, { force: true });
  mkdirSync(join(path, 'x'), { recursive: true });
}

test('after a crash, the base follows a data file only if that was replaced', () => {
  const dir = tempDir();
  const [base, book, saved] = ['sync/base.json', 'money.json', 'saved'].map((name) => join(dir, name));
  const memory = openMemory(join(dir, 'sync'), 'room', () => 'here', renew);
  memory.note({ shop: marks(1000) });
  memory.save();
  copyFileSync(base!, saved!);

  block(base!);
  expect(() => memory.replace(book!, 'the book with 900', { shop: marks(900) })).toThrow();
  rmSync(base!, { recursive: true });
  copyFileSync(saved!, base!);
  expect(readFileSync(book!, 'utf8')).toContain('900');
  const again = openMemory(join(dir, 'sync'), 'room', () => 'here', renew);
  expect(again.base('shop')).toEqual(marks(900));

  block(book!);
  expect(() => again.replace(book!, 'the book with 800', { shop: marks(800) })).toThrow();
  rmSync(book!, { recursive: true });
  writeFileSync(book!, 'the book with 900');
  expect(openMemory(join(dir, 'sync'), 'room', () => 'here', renew).base('shop')).toEqual(marks(900));
});

test('the base is not lost while another program has its file open', () => {
  const dir = tempDir();
  const [base, saved] = [join(dir, 'base.json'), join(dir, 'saved')];
  const open = () => openMemory(dir, 'room', () => 'here', renew);
  const memory = open();
  memory.note({ shop: marks(1000) });
  memory.save();
  renameSync(base, saved);
  symlinkSync('base.json', base);
  expect(open).toThrow(/another program/);
  renameSync(saved, base);
  expect(open().base('shop')).toEqual(marks(1000));
});

test("a head without this computer's last change is not trusted about removed records", () => {
  const dir = tempDir();
  const memory = openMemory(dir, 'room', () => 'here', renew);
  const send = (id: string, from: number) => {
    memory.offering(id, from, { shop: marks(from) });
    memory.taken(id, from + 1);
  };
  send('first', 0);
  // The server's answer to this change was lost. The server may still accept it, until another head
  // replaces version 1.
  memory.offering('second', 1, { shop: marks(5) });
  memory.seen(1, { here: 'first' }, nothing);
  expect(memory.base('shop')).toEqual(marks(0));
  const restarted = openMemory(dir, 'room', () => 'here', renew);
  restarted.seen(3, { here: 'second' }, nothing);
  expect(restarted.base('shop')).toEqual(marks(5));
  restarted.seen(4, { here: 'first' }, nothing);
  expect(restarted.base('shop').size).toBe(0);
});
