import { expect, test } from 'vitest';
import { monthKey } from '../src/base/core/dates.js';
import { ownersApp } from './owner.js';
import { Phone, readCode } from './services/phone.js';

const OFFICE = {
  settings: { setupDone: true, provider: 'anthropic', budget: 20 },
  usage: { month: monthKey(), cost: 2 },
  inbox: [{ uid: 'one', id: '02', task: 'Quote the oak shelf.', files: [], text: 'x'.repeat(500), at: 1 }],
};

test('from the code on the screen to a task given and answered on the phone', async () => {
  const { app, services } = await ownersApp(OFFICE);
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#settingsBtn').click();
  await page.locator('#pairPhone').click();
  const phone = await Phone.scan(
    await readCode(await page.locator('#pairQr').screenshot()),
    `${services.env.PLM_API}/relay`,
  );
  await page.locator('#pairCode').waitFor();
  expect(await page.locator('#pairCode').textContent()).toBe(phone.code);
  await page.keyboard.press('Enter');
  await page.getByText('Your phone is connected.').waitFor();
  await page.keyboard.press('Escape');
  await page.locator('#cancelSet').click();

  await phone.open();
  await phone.say('hello');
  const state = await phone.next('state');
  expect(state).toMatchObject({ spend: { budget: 20 }, inbox: [{ uid: 'one', full: false }] });
  expect(state.agents).toContainEqual(
    expect.objectContaining({ id: '02', label: 'At their desk', queue: 0 }),
  );
  const requestId = await phone.say('get', { uid: 'one' });
  expect(await phone.next(({ re }) => re === requestId)).toMatchObject({ item: { full: true } });

  const task = await phone.say('task', { agent: '02', task: 'Quote the Brightwater kitchen.' });
  expect(await phone.next(({ re }) => re === task)).toMatchObject({ ok: true });
  await page.getByText('From your phone:').waitFor();
  const { item } = await phone.next('new');
  expect(item).toMatchObject({ id: '02', task: 'Quote the Brightwater kitchen.', error: false });
  expect(phone.notices).toMatchObject([{ body: 'Quote the Brightwater kitchen.' }]);
  await phone.say('approve', { uid: 'one' });
  await page.getByRole('tab', { name: 'Inbox' }).click();
  await page.locator('[data-uid=one]').getByText('Approved').waitFor();

  // The owner's monthly limit also applies to tasks from the phone.
  await page.locator('#settingsBtn').click();
  await page.locator('#setBudget').fill('1');
  await page.locator('#saveSet').click();
  await page.getByText('Settings saved.').waitFor({ state: 'attached' });
  const spent = services.requests.length;
  for (const [t, more] of [
    ['task', { agent: '03', task: 'One more.' }],
    ['redo', { uid: 'one', feedback: 'Shorter.' }],
  ] as const) {
    const refused = await phone.say(t, more);
    const { error } = await phone.next(({ re }) => re === refused);
    expect(error).toContain('Monthly limit of $1');
  }
  expect(services.requests.slice(spent).filter(({ service }) => service === 'anthropic')).toEqual([]);
});
