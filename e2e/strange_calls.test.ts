import { expect, it, onTestFinished } from 'vitest';
import { PLM } from '../src/shell/core/plm.js';
import { openApp } from './open_app.js';
import { startServices } from './services/services.js';

/** These calls end the application or replace it with another version. */
const ENDING = ['sync:restart', 'app:install-update', 'store:import-run'];

const CALLS = Object.entries(PLM).flatMap(([group, members]) =>
  Object.entries(members)
    .filter(([, { kind, channel }]) => kind !== 'event' && !ENDING.includes(channel))
    .map(([member]) => [group, member] as const),
);

/** Text that an owner shouldn't see in an error message: paths, error codes and messages of other programs. */
const RAW = /^$|[A-Za-z]:\\|(^|[\s"'(])\/[\w.-]+\/|Traceback|[Ee]rrno|Error:|\bat \S+ \(|\bE[A-Z]{3,}\b/;

it('answers every call of the bridge, whatever its arguments are', async () => {
  const services = await startServices();
  onTestFinished(() => services.close());
  const app = await openApp({ services });
  onTestFinished(async () => {
    await app.close();
  });
  await app.page.evaluate(() => plm.keys.set('openai', 'sk-test'));

  const wrong = await app.page.evaluate(async (calls) => {
    const hostile = { toString: 1, valueOf: 1, length: 1e9 };
    const fields = 'jobId provider prompt task attachments rating text at from shape startAtLogin'.split(' ');
    const strange: unknown[][] = [
      [],
      [null, null, null, null],
      [NaN, -1, 1e308, false],
      ['../../../etc/passwd', '\0', '__proto__', 'constructor'],
      ['x'.repeat(30_000), 'x'.repeat(30_000), 'x'.repeat(30_000)],
      [[[[]]], [null], [hostile], []],
      [hostile, hostile, hostile, hostile],
      [new Uint8Array(3), new Uint8Array(3)],
      ['openai', hostile, hostile],
      [Object.fromEntries(fields.map((field) => [field, hostile]))],
      [{ ...Object.fromEntries(fields.map((field) => [field, [hostile]])), provider: 'openai' }],
      [[{ at: hostile, agent: 1, task: [], text: null }]],
    ];
    const bad: string[] = [];
    const errors: string[] = [];
    await Promise.all(
      calls.flatMap(([group, member]) =>
        strange.map(async (args, i) => {
          const call = (plm as never)[group][member] as (...args: unknown[]) => unknown;
          try {
            const answer = (await call(...args)) as { ok?: boolean; error?: unknown } | undefined;
            if (typeof answer?.error === 'string') errors.push(answer.error);
            else if (answer?.error !== undefined) bad.push(`${group}.${member} ${i}: no sentence`);
          } catch (error) {
            bad.push(`${group}.${member} ${i}: ${String(error)}`);
          }
        }),
      ),
    );
    return { bad, errors };
  }, CALLS);

  expect(wrong.bad).toEqual([]);
  expect([...new Set(wrong.errors)].filter((sentence) => RAW.test(sentence))).toEqual([]);
  // The office is still saved, and the back end still answers.
  expect(await app.page.evaluate(() => plm.keys.status())).toHaveProperty('openai');
  expect(app.output()).not.toContain('TypeError');
});
