import { beforeEach, expect } from 'vitest';
import { patiently } from './patience.js';

const { poll } = expect;
type Matcher = Record<string, unknown>;

/** `expect.poll(...).not.toBe(1)` waits as the page's steps do. */
expect.poll = ((...[asked, options]: Parameters<typeof poll>) => {
  const matcher = (path: readonly string[]): unknown =>
    new Proxy(() => {}, {
      get: (_, key) => matcher([...path, String(key)]),
      apply: (_, _this, expected: unknown[]) =>
        patiently((timeout) => {
          const start = poll(asked, { timeout, ...options }) as unknown as Matcher;
          const on = path.slice(0, -1).reduce((from, key) => from[key] as Matcher, start);
          return (on[path.at(-1)!] as (...given: unknown[]) => Promise<void>)(...expected);
        }),
    });
  return matcher([]);
}) as typeof poll;

let failed = false;

/** What breaks one test often breaks the others of its file, each after all its patience. */
beforeEach(({ skip, onTestFailed }) => {
  skip(failed, 'An earlier test of this file failed.');
  onTestFailed(() => {
    failed = true;
  });
});
