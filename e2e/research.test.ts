import { expect, test } from 'vitest';
import { ownersApp } from './owner.js';

test('a pricing task is researched first and lists its sources, and Stop also stops the research', async () => {
  const { app, services } = await ownersApp({ settings: { setupDone: true } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();

  await page.locator('#settingsBtn').click();
  await page.locator('#rsKey').fill('pplx-test');
  await page.locator('#rsSet').getByRole('button', { name: 'Test' }).click();
  await page.getByText('Key works. Click Save to turn Live Research on.').waitFor();
  await page.locator('#saveSet').click();
  await page.getByText('Settings saved.').waitFor();

  const send = async (task: string) => {
    await page.getByRole('tab', { name: 'Assign' }).click();
    await page.locator('#agentSel').selectOption('02');
    await page.locator('#task').fill(task);
    await page.locator('#send').click();
  };
  services.next('perplexity', { silent: true });
  await send('What do others charge for a new gate valve?');
  await page.getByText('Looking it up on the web').waitFor();
  await expect.poll(() => services.requests.filter(({ path }) => path === '/v1/agent').length).toBe(1);
  await page.getByRole('button', { name: 'Stop', exact: true }).click();
  await page.getByText('Nobody is working on anything yet.').waitFor();
  expect(services.requests.filter(({ service }) => service === 'anthropic')).toHaveLength(0);

  await send('What is a fair price for a new gate valve? Ask ann@mail.example.');
  await page.locator('#unread').getByText('1').waitFor();
  await page.getByRole('tab', { name: 'Inbox' }).click();
  const request = services.requests.filter(({ path }) => path === '/v1/agent').at(-1);
  expect(request!.body.input).toMatch(/What is a fair price for a new gate valve\? Ask \[email\]/);
  const answered = services.requests.find(({ path }) => path === '/v1/messages');
  expect(answered!.raw.toString()).toContain('=== WEB RESEARCH NOTES');

  await page.getByRole('button', { name: '[1] example.com' }).click();
  await expect
    .poll(() => app.asked.map((question) => question.options))
    .toContain('https://www.example.com/guides/pricing-handmade-products');
});
