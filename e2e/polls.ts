import { beforeEach, expect } from 'vitest';
import { patiently } from './patience.js';

const { poll } = expect;
type Matcher = Record<string, unknown>;

/** Makes `expect.poll` wait with `patiently`, as Playwright's steps do (see `makePatient`). */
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

/**
 * After a failure, the other tests of the same file are skipped. They would often fail for the same reason, each
 * after a long wait.
 */
beforeEach(({ skip, onTestFailed }) => {
  skip(failed, 'An earlier test of this file failed.');
  onTestFailed(() => {
    failed = true;
  });
});
