import { expect, test } from 'vitest';
import { call, event } from '../core/channels.js';
import { PlainError } from '../core/plain_error.js';
import { answerPage, answerSafely, type CallHandler, type ToWin } from './context.js';

const LAMP = {
  turn: call<(on: boolean) => { ok: boolean }>('lamp:turn'),
  stop: call<() => true>('lamp:stop'),
  onLight: event<{ lumen: number }>('lamp:light'),
};

test('answerPage registers every call of a group; a missing call or a wrong event does not compile', () => {
  const handlers = new Map<string, CallHandler>();
  const ctx = { handle: (channel: string, f: CallHandler) => void handlers.set(channel, f) };
  answerPage(ctx, LAMP, { turn: (on) => ({ ok: on === true }), stop: () => true });
  expect([...handlers.keys()]).toEqual(['lamp:turn', 'lamp:stop']);
  expect(handlers.get('lamp:turn')!({ url: '', reply() {} }, true)).toEqual({ ok: true });

  // @ts-expect-error `stop` is missing.
  answerPage(ctx, LAMP, { turn: () => ({ ok: true }) });
  // @ts-expect-error `turn` returns the wrong type.
  answerPage(ctx, LAMP, { turn: () => 3, stop: () => true });
  const sent: unknown[] = [];
  const toWin: ToWin = (to, ...data) => void sent.push([to, ...data]);
  toWin(LAMP.onLight, { lumen: 3 });
  // @ts-expect-error An event only takes the data that it declares.
  toWin(LAMP.onLight, { lumens: 3 });
  expect(sent).toHaveLength(2);
});

test('answerPage throws for a handler whose call is not declared', () => {
  const answerWrong = () =>
    // @ts-expect-error The group has no call `trun`.
    answerPage({ handle() {} }, LAMP, { turn: () => ({ ok: true }), stop: () => true, trun: () => true });
  expect(answerWrong).toThrow(TypeError);
});

test('a handler that throws returns a message for the owner; only unexpected errors are logged', async () => {
  const handlers = new Map<string, CallHandler>();
  const logged: unknown[] = [];
  const handle = (channel: string, f: CallHandler) => void handlers.set(channel, f);
  const fault = new TypeError('x is undefined');
  answerSafely<{ dim(): void; blink(): void }>(
    { handle, log: (...parts) => void logged.push(parts) },
    'lamp',
    {
      dim: () => Promise.reject(new PlainError('The lamp is off.')),
      blink() {
        throw fault;
      },
    },
    { sorry: 'The lamp is broken.' },
  );
  const ask = (name: string) => handlers.get(`z48:lamp:${name}`)!({ url: '', reply() {} });
  expect(await ask('dim')).toEqual({ ok: false, error: 'The lamp is off.' });
  expect(await ask('blink')).toEqual({ ok: false, error: 'The lamp is broken.' });
  expect(logged).toEqual([['lamp blink', fault]]);
});
