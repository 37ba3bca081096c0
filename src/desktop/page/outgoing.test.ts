import { expect, test, vi } from 'vitest';
import type { FromPage } from '../core/messages.js';
import { inPieces } from '../core/wire.js';
import { outgoing } from './outgoing.js';

test('a short call may pass a long one that is being sent, but not one on the same channel', async () => {
  const sent: string[] = [];
  const clock = vi.spyOn(performance, 'now');
  let time = 0;
  // The clock advances whenever it is read, so that each piece is sent in a turn of its own.
  clock.mockImplementation(() => (time += 10));
  const tell = outgoing(
    (piece) => void sent.push(piece),
    (message) => inPieces([String(message.at(-1))], 2),
  );
  const call = (channel: string, text: string): FromPage => ['invoke', 1, channel, [text]];
  tell(call('save', 'abcdef'));
  tell(call('info', 'x'));
  tell(call('save', 'y'));
  tell(['send', 'log', ['z']]);
  await expect.poll(() => sent).toHaveLength(6);
  expect(sent).toEqual(['+ab', '!x', '+cd', '.ef', '.y', '.z']);
  clock.mockRestore();
});
