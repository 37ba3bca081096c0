import { Matrix4 } from 'three';
import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import { box } from '../../fixtures/box.js';
import { workshop, whenRedrawn } from '../state.js';
import { exactSettings } from '../panels/maker.js';
import { textSettings } from './params.js';

vi.mock('../view/view.js', () => ({
  stage: () => ({ body: () => ({ matrix: new Matrix4().makeScale(1.5, 1, 1) }) }),
}));
vi.hoisted(() => {
  vi.stubGlobal('plm', { sync: { onStatus() {}, status: async () => ({}) } });
});

test('the field of a 3D text can be emptied before new words are typed', async () => {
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

test('an exact part that was made wider says that it no longer has the sizes of its settings', () => {
  const exact = { kind: 'plate', values: { wide: 60 } };
  const plate = box('plate', [0, 0, 0], [90, 40, 3], { kind: 'exact', exact });
  workshop.editing = { selected: [plate], now: {} } as unknown as typeof workshop.editing;
  draw(document.body, exactSettings());
  expect(document.body.textContent).toContain('You resized this part yourself');
});
