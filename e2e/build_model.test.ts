import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import { teamFrom } from '../src/office/core/defaults.js';
import type { OfficeState } from '../src/office/core/state.js';
import { ownersApp } from './owner.js';

test('a keychain asked for in plain words grows in the Workshop and comes to the Inbox with its files and its cost', async () => {
  const { app } = await ownersApp({
    team: teamFrom('printing3d'),
    settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } },
  });
  const { page } = app;
  await page.evaluate(async () => {
    await plm.keys.set('anthropic', 'sk-ant-test');
    await plm.keys.set('meshy', 'msy-test');
  });
  await page.reload();
  await page.locator('#agentSel').selectOption('04');
  await page.locator('#task').fill('A keychain with a paw and the name Luna');
  await page.locator('#send').click();

  // While the model is built, the owner sees each step, including errors and their repair.
  const workshop = page.locator('#workshop');
  await workshop.getByText('Raised letters and a little paw').waitFor();
  // The model is saved before its photo is taken, so stopping now only leaves out the photo.
  await workshop.getByText('Taking a photo of the model').waitFor();
  await workshop.getByRole('button', { name: 'Stop' }).click();
  await workshop.getByText(/A keychain for Luna with a paw, 73 × 23 × 4 mm/).waitFor();
  expect(await workshop.textContent()).not.toMatch(/blender|bpy/i);
  await workshop.getByRole('button', { name: 'Open the model' }).click();
  await workshop.getByRole('button', { name: 'Edit model' }).waitFor();
  await page.keyboard.press('Escape');

  await page.locator('#unread').getByText('1').waitFor();
  await app.close();
  const { inbox, usage } = app.saved<OfficeState>('state.json');
  expect(inbox).toMatchObject([{ kind: '3d', model: { openEdges: 0 }, status: 'new' }]);
  const { model, cost = 0 } = inbox[0]!;
  for (const file of [model!.blend, model!.glb, model!.stl, model!.preview])
    expect(existsSync(file!)).toBe(true);
  expect(cost).toBeGreaterThan(0);
  expect(usage.cost).toBeCloseTo(cost);
});

test('"Watch live" shows the model so far, even if the Library was open before', async () => {
  const { app, services } = await ownersApp({ team: teamFrom('printing3d'), settings: { setupDone: true } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#libTopBtn').click();
  await page.locator('#wsHide').click();
  // The agent is still thinking after its first steps.
  services.always('anthropic', ({ body }) =>
    (body.messages as unknown[]).length > 3 ? { silent: true } : undefined,
  );
  await page.locator('#agentSel').selectOption('04');
  await page.locator('#task').fill('A keychain with a paw and the name Luna');
  await page.locator('#send').click();
  const size = page.locator('#wsDims');
  await size.waitFor();
  await page.locator('#wsHide').click();
  await page.getByRole('button', { name: 'Watch live' }).click();
  await size.waitFor();
  expect(await size.textContent()).toMatch(/mm$/);
});
