import { existsSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { openLog } from './log.js';
import { tempDir } from '../fixtures/temp_dir.js';

test('an entry is one line of limited length with its time, and a full log is replaced', () => {
  const dir = join(tempDir(), 'data');
  const path = join(dir, 'pelmora.log');
  const log = openLog(
    () => dir,
    () => Date.UTC(2026, 11, 21, 18, 53, 19, 123),
  );
  const error = new Error('x');
  error.stack = 'the stack';
  log('tag', error, { a: 1, 'x-api-key': 'abc123' }, 'for sk-ant-api03-AbCdEf123');
  expect(readFileSync(path, 'utf8')).toBe(
    '2026-12-21T18:53:19.123Z tag the stack {"a":1,"x-api-key":"<secret>"} for <key>\n',
  );

  writeFileSync(path, 'x'.repeat(600 * 1024));
  log('y'.repeat(5000));
  expect(statSync(`${path}.old`).size).toBe(600 * 1024);
  expect(readFileSync(path, 'utf8')).toHaveLength('2026-12-21T18:53:19.123Z '.length + 4000 + 1);
});

test('a stack trace shows file paths instead of URLs, whatever the account is called', () => {
  const dir = tempDir();
  const code = '/AppData/Local/Programs/Pelmora/resources/app/dist/shell/back/pelmora.js:12:3';
  const stack = `at start (file:///C:/Users/Ann%20Lee${code}) at file:///C:/Users/ann84${code}`;
  // The page sends its errors as text, not as Error objects.
  openLog(() => dir)('page', `unhandled: ${stack}`);
  const path = code.replaceAll('/', '\\');
  expect(readFileSync(join(dir, 'pelmora.log'), 'utf8')).toContain(
    ` at start (C:\\Users\\Ann Lee${path}) at C:\\Users\\ann84${path}\n`,
  );
});

test('a log that cannot be written throws no error', () => {
  const file = join(tempDir(), 'file');
  writeFileSync(file, '');
  openLog(() => file)('lost');
  expect(existsSync(join(file, 'pelmora.log'))).toBe(false);
});
