import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import { box } from '../../fixtures/box.js';
import { workshop, whenRedrawn } from '../state.js';
import { textSettings } from './params.js';

vi.hoisted(() => {
  vi.stubGlobal('plm', { sync: { onStatus() {}, status: async () => ({}) } });
});

test('whoever empties the words of a 3D text types new ones into an empty field', async () => {
  const adjust = vi.fn(async () => ({ ok: false, error: 'Type some letters.' }));
  const name = box('name', [0, 0, 0], [10, 10, 4], {
    kind: 'text',
    letters: { text: 'Noël', font: 'bebas' },
  });
  workshop.editing = { selected: [name], now: {}, adjust } as unknown as typeof workshop.editing;
  const show = () => draw(document.body, textSettings());
  whenRedrawn(show);
  show();
  const field = document.querySelector<HTMLInputElement>('input.wl-text')!;
  field.value = '';
  field.dispatchEvent(new Event('input', { bubbles: true }));
  await vi.waitFor(() => expect(document.body.textContent).toContain('Nothing can be made without it.'));
  expect(field.value).toBe('');
  expect(adjust).not.toHaveBeenCalled();
});
