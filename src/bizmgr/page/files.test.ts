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
  'the news of the photo on white, %j; its download was agreed to: %s',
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
