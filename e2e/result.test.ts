import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { OfficeState } from '../src/office/core/state.js';
import { ownersApp } from './owner.js';

const RESULT = {
  uid: 'reply001',
  id: '01',
  task: 'Reply to Emma about the name sign',
  files: [],
  text: '# Reply\nHi **Emma**,\n<img src=x onerror="document.title=1">',
  at: Date.now() - 60_000,
  status: 'new',
};

test('a result is read, edited, followed up, approved, exported and removed', async () => {
  let path = '';
  const { app, services } = await ownersApp(
    { settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } }, inbox: [RESULT] },
    ({ desk }) => (desk === 'saveFile' ? path : undefined),
  );
  path = join(app.documents, 'reply.docx');
  await app.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await app.page.reload();
  const { page } = app;
  await page.getByRole('tab', { name: 'Inbox' }).click();
  await page.getByRole('button', { name: 'Open', exact: true }).click();

  const view = page.locator('#viewBox');
  await view.getByRole('heading', { name: 'Reply', exact: true }).waitFor();
  // HTML in an answer is shown as text.
  await view.getByText('<img src=x').waitFor();
  await view.getByRole('button', { name: 'Edit' }).click();
  await view.getByLabel('The answer').fill('Hi Emma, it costs $24.');
  await view.getByRole('button', { name: 'Save edits' }).click();
  await view.getByText('edited by you').waitFor();

  await view.getByRole('textbox', { name: /Ask .* for changes/ }).fill('Make it warmer');
  await page.keyboard.press('Control+Enter');
  await view.getByText('New answer above.').waitFor();
  const request = services.requests.findLast(({ path }) => path === '/v1/messages')!;
  expect(request.raw.toString()).toContain('it costs $24');

  await view.getByRole('button', { name: 'Approve' }).click();
  await view.getByRole('button', { name: 'Save as Word' }).click();
  await view.getByText('Saved reply.docx.').waitFor();
  expect(readFileSync(path).subarray(0, 2).toString()).toBe('PK');
  await page.keyboard.press('Escape');

  await page.getByPlaceholder('Search results').fill('WARMER');
  await page.getByText('Approved', { exact: true }).last().waitFor();
  await page.getByRole('button', { name: 'Remove' }).click();
  await page.getByText('Removed "Reply to Emma about the name sign".').waitFor();
  await page.getByRole('button', { name: 'Undo' }).click();
  await page.getByText('1 follow-up', { exact: true }).waitFor();

  await app.close();
  const { inbox } = app.saved<OfficeState>('state.json');
  expect(inbox).toHaveLength(1);
  expect(inbox[0]).toMatchObject({ uid: 'reply001', status: 'approved', first: 'Hi Emma, it costs $24.' });
});
