import { expect, test, vi } from 'vitest';
import { draw } from '../../../base/page/draw.js';
import type { OfficeApi } from '../../../office/core/context.js';
import { box } from '../../fixtures/box.js';
import type { Editing } from '../editing.js';
import { whenRedrawn, workshop, type ShownModel } from '../state.js';
import { helper } from './helper.js';

vi.mock('../view/view.js', () => ({ stage: () => ({ sees: () => true }) }));
vi.mock('../library/stock.js', () => ({ stock: () => null, partOf: () => undefined }));
const steps = vi.hoisted(() => {
  const steps = [{ op: 'supports', on: true }];
  const call = async () => ({ ok: true, plan: { ok: true, steps }, raw: { steps } });
  vi.stubGlobal('plm', { z48: { on() {}, call }, sync: { onStatus() {}, status: async () => ({}) } });
  return steps;
});

vi.stubGlobal('PLM_REPORT', { on: () => false });
const pays = vi.fn((ask: () => Promise<object>) => ask());
vi.stubGlobal('PLM_AI', {
  pick: async () => ({ provider: 'anthropic', model: '' }),
  limit: () => '',
  rates() {},
  left() {},
  pays,
});
workshop.office = { atWork: () => () => {} } as unknown as OfficeApi;
const view = document.body;
const press = (words: string) =>
  [...view.querySelectorAll('button')].find((button) => button.textContent === words)!.click();

test('a plan is not offered for the next model, and a question that comes while the helper is closed is kept', async () => {
  const open = (uid: string) => {
    workshop.item = { uid } as ShownModel;
    workshop.editing = {
      parts: [box('a', [0, 0, 0], [1, 1, 1])],
      chosen: [],
      idle: async () => true,
    } as unknown as Editing;
  };
  const show = () => draw(view, helper());
  whenRedrawn(show);
  open('bowl');
  show();
  press('Ask');
  press('Make it 10 cm tall');
  await expect.poll(() => view.querySelector('#hpPlan')).not.toBeNull();
  open('cup');
  show();
  expect(view.querySelector('#hpPlan')).toBeNull();

  pays.mockResolvedValue({ ok: true, plan: { ok: false, kind: 'ask', say: 'Which side?' } });
  press('Make it 10 cm tall');
  press('Close');
  await expect.poll(() => pays.mock.settledResults).toHaveLength(2);
  press('Ask');
  expect(view.textContent).toContain('Which side?');
  press('Close');
});

test('a plan that fails at its second step says that the first is done', async () => {
  steps.push({ op: 'supports', on: false });
  const editing = {
    parts: [box('a', [0, 0, 0], [1, 1, 1])],
    chosen: [],
    unsaved: 0,
    idle: async () => true,
    apply: async () => (editing.unsaved ? { ok: false, error: 'Too thin.' } : { ok: ++editing.unsaved > 0 }),
  };
  workshop.item = { uid: 'box' } as ShownModel;
  workshop.editing = editing as unknown as Editing;
  whenRedrawn(() => draw(view, helper()));
  draw(view, helper());
  pays.mockImplementation((ask) => ask());
  press('Ask');
  press('Make it 10 cm tall');
  await expect.poll(() => view.querySelector('#hpPlan')).not.toBeNull();
  press('Do it');
  await expect.poll(() => view.textContent).toContain("That didn't work. Too thin.");
  expect(view.textContent).toContain('The steps before it are done.');
});
