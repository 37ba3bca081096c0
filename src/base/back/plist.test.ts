/*
 * Builds small application folders and property lists on disk, then reads them back with
 * bundleExe() and readPlist(). The lists are bare key and string pairs, which is enough because
 * readPlist() searches for such pairs and doesn't parse the XML.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { bundleExe, readPlist } from './plist.js';
import { tempDir } from '../fixtures/temp_dir.js';

const pair = (key: string, value: string) => `<key>${key}</key>\n  <string>${value}</string>\n`;

function bundle(program: string, more = ''): string {
  const app = join(tempDir(), 'My Slicer.app');
  mkdirSync(join(app, 'Contents', 'MacOS'), { recursive: true });
  writeFileSync(join(app, 'Contents', 'MacOS', 'a & b'), '');
  writeFileSync(join(app, 'Contents', 'Info.plist'), `<dict>${pair('CFBundleExecutable', program)}${more}`);
  return app;
}

test('bundleExe finds the program inside an application, and never one outside it', () => {
  // The identifier occurs twice: the first one wins and loses its spaces, so ' x.y ' gives 'x.y'.
  const app = bundle('a &amp; b', pair('CFBundleIdentifier', ' x.y ') + pair('CFBundleIdentifier', 'late'));
  expect(bundleExe(app)).toEqual({ exe: join(app, 'Contents/MacOS/a & b'), id: 'x.y', version: '' });
  // The path with "../MacOS/" leads to a file that exists, so only the check for slashes rejects
  // it. 'gone' is a valid name without a file.
  for (const bad of ['..', '.', '../MacOS/a &amp; b', 'gone', ''])
    expect(bundleExe(bundle(bad)), bad).toBe(null);
});

test('a binary list is only read if it can be converted, and an oversized one never', () => {
  const file = join(tempDir(), 'x.plist');
  writeFileSync(file, 'bplist00...');
  expect(readPlist(file, { platform: 'win32' }).size).toBe(0);
  expect(readPlist(file, { convert: () => pair('a', 'b') }).get('a')).toBe('b');
  // The pair at the start is readable, so the empty result comes from the size alone: 5 MiB is
  // over the limit of 4 MiB.
  writeFileSync(file, pair('a', 'b') + ' '.repeat(5 * 1024 * 1024));
  expect(readPlist(file).size).toBe(0);
});
