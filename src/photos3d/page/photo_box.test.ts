import { expect, test, vi } from 'vitest';
import { h } from '../../base/page/dom.js';
import type { OfficeApi } from '../../office/core/context.js';
import type { InboxItem } from '../../office/core/state.js';

vi.mock('../../office/page/api.js', () => ({ neighbours: {} }));
const image = vi.fn(async () => ({ ok: true, data: 'AAAA' }));
vi.stubGlobal('plm', { t3d: { onPhoto() {}, image } });
document.body.append(h('div#app'));
const { openPhotos } = await import('./photo_box.js');

test('the photos of a model are shown even after the photos of many other models', async () => {
  const inbox = Array.from({ length: 6 }, (_, i) => ({
    uid: `m${i}`,
    task: 'Owl',
    photos: { look: 'studio', version: 1, files: ['a', 'b', 'c'].map((name) => `${i}${name}.png`) },
  })) as InboxItem[];
  const office = { S: { inbox }, whenChanged() {} } as unknown as OfficeApi;
  image.mockResolvedValueOnce({ ok: false, data: '' });
  openPhotos(office, inbox[0]!);
  for (const item of [...inbox, inbox[0]!]) {
    openPhotos(office, item);
    await vi.waitFor(() => expect(document.querySelectorAll('#phGrid img')).toHaveLength(3));
  }
});
