import { PLM } from '../../../shell/core/plm.js';

type Answer = (...args: never[]) => unknown;

/**
 * Replaces the back end in tests of page code. Call it before importing anything that uses `plm`:
 *
 *     const back = fakeBack({ 'ai.call': () => ({ ok: true, text: 'Hi' }) });
 *     const { S } = await import('../state/office.js');
 *
 * Calls that aren't in `answers` return `{ ok: true }`.
 */
export function fakeBack(answers: Record<string, Answer> = {}) {
  const calls: { name: string; args: unknown[] }[] = [];
  const listeners = new Map<string, (data: unknown) => void>();

  const call = (name: string, otherwise: unknown, args: unknown[]): unknown => {
    calls.push({ name, args });
    return answers[name] ? answers[name](...(args as never[])) : otherwise;
  };
  const member = (name: string, kind: string) => {
    if (kind === 'event') return (callback: (data: unknown) => void) => listeners.set(name, callback);
    if (kind === 'sync') return (...args: unknown[]) => call(name, null, args);
    return async (...args: unknown[]) => call(name, { ok: true }, args);
  };

  const plm: Record<string, unknown> = {
    platform: 'win32',
    z48: {
      call: async (channel: string, ...args: unknown[]) => call(channel, { ok: true }, args),
      on: (channel: string, callback: (data: unknown) => void) => listeners.set(channel, callback),
    },
  };
  for (const [group, members] of Object.entries(PLM))
    plm[group] = Object.fromEntries(
      Object.entries(members).map(([name, { kind }]) => [name, member(`${group}.${name}`, kind)]),
    );
  Object.assign(globalThis, { plm });

  return {
    answers,
    /** The arguments of all calls so far of one member, such as `asked('ai.call')`. */
    asked: <A extends unknown[]>(name: string) =>
      calls.filter((made) => made.name === name).map((made) => made.args as A),
    emit: (name: string, data: unknown) => listeners.get(name)?.(data),
  };
}
