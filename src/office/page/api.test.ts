import { expect, test, vi } from 'vitest';
import type { OfficeApi } from '../core/context.js';
import { addFeature, neighbours, startFeatures } from './api.js';

test('features can be added before and after the office is ready, and a broken one stops no other', () => {
  const reported = vi.fn();
  vi.stubGlobal('reportError', reported);
  const office = { pic: () => 'x' } as unknown as OfficeApi;
  const seen: OfficeApi[] = [];
  const studio = { open: async () => {} };
  const photos = { open() {} };

  addFeature({
    create() {
      throw new Error('broken');
    },
  });
  addFeature({ create: (given) => (seen.push(given), { studio }) });
  expect([seen, neighbours.studio]).toEqual([[], undefined]);
  startFeatures(office);
  addFeature({ create: (given) => (seen.push(given), { photos }) });

  expect(seen).toEqual([office, office]);
  expect([neighbours.studio, neighbours.photos]).toEqual([studio, photos]);
  expect(reported).toHaveBeenCalledOnce();
});

test('a header button is put into its place, and ignores clicks while its feature loads', async () => {
  document.body.innerHTML =
    '<nav><button id="wsBtn" hidden>3D Workshop</button><button id="settingsBtn"></button></nav>';
  let loaded = () => {};
  const open = vi.fn(() => new Promise<void>((done) => (loaded = done)));
  addFeature({
    buttons: [
      { id: 'wsBtn', label: '3D Workshop', open },
      { id: 'cutBtn', label: 'Cut', open },
    ],
  });

  const buttons = [...document.querySelectorAll('button')];
  expect(buttons.map(({ id, hidden }) => [id, hidden])).toEqual([
    ['wsBtn', false],
    ['cutBtn', false],
    ['settingsBtn', false],
  ]);
  buttons[0]!.click();
  buttons[0]!.click();
  expect(open).toHaveBeenCalledOnce();
  loaded();
  await expect.poll(() => buttons[0]!.ariaBusy).toBe(null);
  buttons[0]!.click();
  expect(open).toHaveBeenCalledTimes(2);
});
