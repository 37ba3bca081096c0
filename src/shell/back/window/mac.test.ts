/*
 * Checks the Mac's menu bar as plain data, and the move offer with a simple object in place of the
 * preferences file. The offers share that object, so their order matters.
 */
import { expect, test } from 'vitest';
import { macMenuTemplate, offerMoveToApplications } from './mac.js';
import type { PrefsFile } from '../prefs.js';

test('an installed Mac copy has four menus and Command+W, but no reload and no developer tools', () => {
  const menus = (packaged: boolean) => macMenuTemplate(() => {}, packaged);
  expect(menus(true)).toHaveLength(4);
  expect(JSON.stringify(menus(true))).toContain('"role":"close"');
  expect(JSON.stringify(menus(true))).not.toMatch(/reload|DevTools/);
  expect(JSON.stringify(menus(false))).toMatch(/reload.*DevTools/);
});

test('the move to Applications is offered until it is declined', async () => {
  const kept: Record<string, unknown> = {};
  const file = {
    prefs: () => kept,
    change: (more: object) => Object.assign(kept, more),
  } as unknown as PrefsFile;
  const offer = (answer: number, moved: boolean) =>
    offerMoveToApplications(
      { packaged: true, ask: async () => answer, moveToApplications: () => moved },
      file,
      false,
      'darwin',
    );
  // Accepted, but the move failed: nothing is stored, so the next call asks again.
  expect(await offer(0, false)).toBe(false);
  expect(await offer(0, true)).toBe(true);
  expect(await offer(1, true)).toBe(false);
  // The answer would be yes, but `moveAsked`, stored by the refusal above, ends the call before it
  // asks.
  expect(await offer(0, true)).toBe(false);
});
