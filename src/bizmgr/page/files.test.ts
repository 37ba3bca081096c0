import { expect, test } from 'vitest';
import { fakeBack } from '../../office/page/testing/fake_back.js';
import { officeHtml } from '../../office/page/testing/office_html.js';
import type { Manager } from './manager.js';

officeHtml();
const { doPhotos } = await import('./files.js');
const { cardNow } = await import('./cards.js');

const NO_PHOTO = { ok: false, path: '', error: 'No internet.' };

test.each([
  [NO_PHOTO, true, /^The photos of mug are ready\. .*white.* No internet\. /, true],
  [NO_PHOTO, false, /^The photos of mug are ready\.$/, false],
  [{ ok: true, path: 'w.jpg', notice: 'Fast took over.' }, true, /ready\. Fast took over\.$/, false],
])(
  'the message about the photo on white fits the result %j (download allowed: %s)',
  async (white, photoDl, news, bad) => {
    fakeBack({
      't3d.photos': () => ({ ok: true, files: ['a.png', 'b.png', 'c.png'] }),
      't3d.image': () => ({ ok: false, error: 'Gone.' }),
      'z48:photo:cutout': () => white,
    });
    const card = { type: 'product', product: 'mug', alts: [], file: true, photos: false, modelUid: 'model' };
    const items: Record<string, object> = {
      card: { uid: 'card', biz: card },
      model: { uid: 'model', kind: '3d', model: { blend: 'mug.blend' }, version: 2 },
    };
    const notes: unknown[] = [];
    const m = {
      item: (uid: string) => items[uid],
      office: { changed() {}, note: (...note: unknown[]) => notes.push(note) },
      underWay: () => false,
      changed() {},
    } as unknown as Manager;
    const job = { task: '', files: [], started: 0, bizFor: { card: 'card', photoDl } };
    const end = await doPhotos(m, '18', job);
    if ('after' in end) end.after?.();
    expect(card).toMatchObject({ photos: true, photoCount: 3, clean: white.path });
    expect(cardNow(m, 'card')!.photos).toBe(true);
    Object.assign(items.model!, { version: 3 });
    expect(cardNow(m, 'card')!.photos).toBe(false);
    expect(notes).toEqual([[expect.stringMatching(news), bad]]);
  },
);

test('a model that is changed while its photos are taken keeps the thumbnail of its newest version', async () => {
  const card = { type: 'product', product: 'mug', alts: [], file: true, modelUid: 'model' };
  const model = { uid: 'model', kind: '3d', model: { blend: 'mug.blend' }, version: 1, thumb: 'v1' };
  let change: Partial<typeof model> = {};
  fakeBack({
    't3d.photos': () => Object.assign(model, change) && { ok: true, files: ['a.png'] },
    't3d.image': () => ({ ok: true, data: 'AAAA' }),
    'z48:photo:cutout': () => NO_PHOTO,
  });
  const items: Record<string, object> = { card: { uid: 'card', biz: card }, model };
  const office = { changed() {}, thumbOf: async () => 'photo' };
  const m = { item: (uid: string) => items[uid], office } as unknown as Manager;
  const job = { task: '', files: [], started: 0, bizFor: { card: 'card' } };
  await doPhotos(m, '18', job);
  expect(model.thumb).toBe('photo');
  change = { version: 2, thumb: 'v2' };
  await doPhotos(m, '18', job);
  expect(model.thumb).toBe('v2');
});
