import { expect, test, vi } from 'vitest';

const call = vi.fn().mockResolvedValueOnce({ ok: false });
call.mockResolvedValue({ ok: true, needs: [], over: '59 mm too wide' });
vi.useFakeTimers();
vi.stubGlobal('plm', { z48: { call, on() {} } });
const { printable } = await import('./printable.js');

test('a model whose file arrives later is looked at again', async () => {
  const over = () => printable({ stl: 'a.stl' }, () => {}).over;
  over();
  await vi.advanceTimersByTimeAsync(60_000);
  await vi.waitFor(() => expect(over()).toBe('59 mm too wide'));
});
