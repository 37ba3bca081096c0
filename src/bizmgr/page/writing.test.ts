import { expect, test, vi } from 'vitest';
import { officeHtml } from '../../office/page/testing/office_html.js';
import type { LibraryPart } from '../../parts/core/catalogue.js';
import type { Manager } from './manager.js';

const { writeListing } = vi.hoisted(() => ({
  writeListing: vi.fn(async (..._asked: unknown[]) => ({ ok: false, cost: 0 })),
}));
vi.mock('../../kwresearch/page/api.js', () => ({
  checkMarket: async () => ({ ok: false, cost: 0 }),
  writeListing,
}));
officeHtml();
const { doListing } = await import('./writing.js');

test('for a changed set of coasters, the AI is told that the size includes all pieces', async () => {
  const coasters = { id: 'coasters', name: 'Coasters', params: [] } as unknown as LibraryPart;
  vi.stubGlobal('PLM_PARTS', { parts: [coasters] });
  const card = { type: 'product', product: 'coasters', alts: [], design: 'coasters', modelUid: 'model' };
  const items: Record<string, object> = {
    card: { uid: 'card', biz: card },
    model: { uid: 'model', kind: '3d', model: { size: [190, 190, 5.4] }, version: 2 },
  };
  const m = { item: (uid: string) => items[uid], looksUp: () => false } as unknown as Manager;
  await doListing(m, '18', {
    task: '',
    files: [],
    started: 0,
    bizFor: { card: 'card', product: 'coasters' },
  });
  expect(writeListing.mock.lastCall![2]).toMatchObject({
    facts: expect.stringMatching(/190 × 190 × 5\.4 mm .*all its pieces side by side/),
  });
});
