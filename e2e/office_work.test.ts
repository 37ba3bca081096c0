import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../src/base/back/temp_dir.js';
import type { OfficeState } from '../src/office/core/state.js';
import { openApp, type App } from './open_app.js';
import { startServices } from './services/services.js';

const DAY = 864e5;

test('a task with a file is answered, counted and kept, and a schedule that is due runs', async () => {
  const dataDir = tempDir();
  const stateFile = join(dataDir, 'state.json');
  const services = await startServices();
  onTestFinished(() => services.close());
  writeFileSync(stateFile, JSON.stringify({ settings: { setupDone: true } }));

  const open = async (): Promise<App> => {
    const app = await openApp({ dataDir, services });
    onTestFinished(async () => {
      await app.close();
    });
    return app;
  };

  let app = await open();
  await app.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await app.page.reload();
  await app.page.locator('#agentSel').selectOption('02');
  await app.page.locator('#task').fill('Write a quote from this price list.');
  await app.page
    .locator('input[type=file][multiple]')
    .setInputFiles({ name: 'prices.csv', mimeType: 'text/csv', buffer: Buffer.from('gate valve,49') });
  await app.page.getByText('prices.csv').waitFor();
  // A double click is one task.
  await app.page.locator('#send').dblclick();
  await app.page.locator('#unread').getByText('1').waitFor();
  await app.page.getByRole('tab', { name: 'Inbox' }).click();
  await app.page
    .locator('[role=tabpanel]:visible')
    .getByText('Write a quote from this price list.')
    .waitFor();
  const sent = services.requests.filter(({ path }) => path === '/v1/messages');
  expect(sent).toHaveLength(1);
  expect(sent[0]!.raw.toString()).toContain('gate valve,49');
  await app.close();

  const state = JSON.parse(readFileSync(stateFile, 'utf8')) as OfficeState;
  const [item] = state.inbox;
  expect(item).toMatchObject({ id: '02', files: ['prices.csv'], status: 'new' });
  expect(item!.cost).toBeGreaterThan(0);
  expect(state.usage).toMatchObject({ cost: item!.cost, agents: { '02': item!.cost } });

  const daily = { uid: 'plan', agent: '13', task: 'Plan my day.', freq: 'daily', time: '00:00', dow: '1' };
  state.schedules = [{ ...daily, freq: 'daily', created: Date.now() - 2 * DAY, lastRun: 0 }];
  writeFileSync(stateFile, JSON.stringify(state));
  app = await open();
  await app.page.locator('#unread').getByText('1').waitFor();
  await app.page.getByRole('tab', { name: 'Inbox' }).click();
  for (const task of ['Plan my day.', 'Write a quote from this price list.'])
    await app.page.locator('[role=tabpanel]:visible').getByText(task).waitFor();
});
