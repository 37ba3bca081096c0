import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { OrderView, ShopState } from '../../core/channels.js';
import { own, ST } from '../state.js';
import { buyerPieces, cached, forgetCodes } from './buyer_pieces.js';

// `plm`, the bridge to the back end, has to exist before the imports: some modules subscribe to its events at once.
vi.hoisted(() => vi.stubGlobal('plm', { z48: { on() {} } }));

test('a failed request is repeated at the next redraw', async () => {
  own.redraw = vi.fn();
  const read = cached(vi.fn().mockResolvedValueOnce(null).mockResolvedValue('vase'));
  for (const answer of [null, null, 'vase']) {
    expect(read('a.stl')).toBe(answer);
    await Promise.resolve();
  }
});

test("buyers' codes are decoded again when My shop is opened again", async () => {
  const row = { ok: false, error: "Its offer isn't saved here." };
  const answers = { order_pieces: { pieces: [{ code: 'QX1', count: 1 }] }, decode: { rows: [row] } };
  const call = async (name: string) => ({ ok: true, ...answers[name.split(':')[2] as 'decode'] });
  vi.stubGlobal('plm', { z48: { call } });
  ST.d = { products: [], board: [] } as unknown as ShopState;
  const order = { id: 'a', items: [], codes: ['QX1'], file: null, status: 'new' } as unknown as OrderView;
  own.redraw = () => draw(document.body, buyerPieces(order));
  own.redraw();
  const shown = () => document.querySelector('.message.bad')?.textContent;
  await expect.poll(shown).toBe("Its offer isn't saved here.");
  answers.decode.rows = [{ ok: false, error: 'Its text is too long.' }];
  forgetCodes();
  own.redraw();
  await expect.poll(shown).toBe('Its text is too long.');
});
