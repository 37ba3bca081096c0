import { readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import type { OfficeState } from '../src/office/core/state.js';
import { openApp, type App } from './open_app.js';
import { ownersApp } from './owner.js';
import { startServices } from './services/services.js';

const DAY = 864e5;
const TASK = 'Write a quote from this price list.';

test('an owner sets up the office, gets a task done and walked over, and has it repeated', async () => {
  const dataDir = tempDir();
  const stateFile = join(dataDir, 'state.json');
  const readState = () => JSON.parse(readFileSync(stateFile, 'utf8')) as OfficeState;
  const pdf = join(dataDir, 'Documents', 'quote.pdf');
  const services = await startServices();
  onTestFinished(() => services.close());
  const open = async (): Promise<App> => {
    const answer = ({ desk }: { desk: string }) => (desk === 'saveFile' ? pdf : undefined);
    const app = await openApp({ dataDir, services, answer });
    onTestFinished(async () => {
      await app.close();
    });
    return app;
  };

  let app = await open();
  let { page } = app;
  await setUp(page);

  await page.locator('#agentSel').selectOption('05');
  await page.locator('#task').fill(TASK);
  await page
    .locator('input[type=file][multiple]')
    .setInputFiles({ name: 'prices.csv', mimeType: 'text/csv', buffer: Buffer.from('gate valve,49') });
  await page.getByText('prices.csv').waitFor();
  // A double click sends the task only once.
  await page.locator('#send').dblclick();
  await page.locator('#unread').getByText('1').waitFor();
  const sent = services.requests.filter(({ raw }) => raw.includes(TASK));
  expect(sent).toHaveLength(1);
  expect(sent[0]!.raw.toString()).toContain('gate valve,49');

  // The result can be read while the agent is still walking to the owner with it.
  const working = page.locator('.working');
  await working.getByText('Bringing it to you').waitFor();
  await page.getByRole('tab', { name: 'Inbox' }).click();
  await page.getByRole('button', { name: 'Open', exact: true }).click();
  const view = page.locator('#viewBox');
  await view.getByRole('button', { name: 'Approve' }).click();
  await view.getByRole('button', { name: 'Save as PDF' }).click();
  await view.getByText('Saved quote.pdf.').waitFor();
  expect(readFileSync(pdf).subarray(0, 5).toString()).toBe('%PDF-');
  // On a busy computer, the agent may be back at the desk before the PDF is written.
  await working.getByText('Nobody is working on anything yet.').waitFor({ state: 'attached' });

  await view.getByRole('textbox', { name: /Ask .* for changes/ }).fill('Make it warmer');
  await page.keyboard.press('Control+Enter');
  await view.getByText('New answer above.').waitFor();
  await view.getByRole('button', { name: 'Approve' }).click();
  await page.keyboard.press('Escape');

  await page.getByRole('tab', { name: 'Assign' }).click();
  await page.locator('#task').fill(TASK);
  await page.locator('#repeat').selectOption('daily');
  await page.getByLabel('Time', { exact: true }).fill('00:00');
  await page.getByRole('button', { name: 'Save schedule' }).click();
  await page.getByText(/^Scheduled for .*: Every day at /).waitFor();
  await app.close();

  const before = readState();
  const [item] = before.inbox;
  expect(item).toMatchObject({ id: '05', files: ['prices.csv'], status: 'approved', turns: [{}] });
  expect(item!.cost).toBeGreaterThan(0);
  expect(before.usage.cost).toBeCloseTo(item!.cost!, 10);
  expect(before.usage.agents).toEqual({ '05': before.usage.cost });

  before.schedules[0]!.created -= DAY;
  writeFileSync(stateFile, JSON.stringify(before));
  app = await open();
  ({ page } = app);
  await page.locator('#unread').getByText('1').waitFor();
  expect(await page.locator('.modal:visible').count()).toBe(0);
  await app.close();
  const after = readState();
  expect(after.inbox).toMatchObject([{ id: '05', task: TASK, files: [] }, item!]);
  expect(after.settings).toEqual(before.settings);
  expect(after.team).toEqual(before.team);
});

async function setUp(page: Page): Promise<void> {
  const setup = page.locator('#setupBox');
  await setup.getByRole('button', { name: 'Next' }).click();
  await setup.getByRole('button', { name: 'Connect my AI' }).click();
  await setup.getByLabel('Paste your Gemini key here').fill('AIza-a-good-long-key-0123');
  await setup.getByText('✓ Connected.').waitFor();
  await setup.getByRole('button', { name: 'Next' }).click();
  await setup.getByRole('button', { name: "Skip, I'll explore first" }).click();
  await page.getByRole('button', { name: 'Later', exact: true }).click();
}

test('a picture that was still being made when Pelmora closed is counted, and the owner is told', async () => {
  const { app, services } = await ownersApp({
    settings: { setupDone: true, provider: 'openai', biz: { type: 'printing3d' } },
  });
  await app.page.evaluate(() => plm.keys.set('openai', 'sk-test'));
  await app.page.reload();
  services.always('openai', { silent: true });
  await app.page.locator('#agentSel').selectOption('17');
  await app.page.locator('#task').fill('A flyer for Sunday');
  await app.page.locator('#send').click();
  await expect.poll(() => services.requests.some(({ path }) => path === '/v1/images/generations')).toBe(true);
  await app.restart();
  await app.page.getByRole('tab', { name: 'Inbox' }).click();
  await app.page.getByText(/It may have been billed all the same/).waitFor();
  await app.page.getByText('This month $0.08').waitFor();
  await app.page.getByRole('button', { name: 'Try again' }).click();
  await app.page.getByText('The first try may have been billed too (about 8¢).').waitFor();
});

test('quitting neither starts nor charges a task that is queued behind an agent who delivers a result', async () => {
  const { app, services } = await ownersApp({ settings: { setupDone: true } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  // Stops the page's clock, so that the agent is still walking when Pelmora quits, even on a slow computer.
  await page.evaluate(() => void (performance.now = () => 0));
  await page.locator('#task').fill('Write to Ann');
  await page.locator('#send').click();
  await page.getByText('Bringing it to you').waitFor();
  await page.locator('#task').fill('Write to Ben');
  await page.locator('#send').click();
  await page.getByText('1 more in queue').waitFor();
  await app.restart();
  await app.page.getByRole('tab', { name: 'Inbox' }).click();
  expect(await app.page.getByText('Pelmora was closed before this was done.').textContent()).not.toContain(
    'billed',
  );
  await app.close();
  expect(services.requests.filter(({ raw }) => raw.includes('Write to Ben'))).toEqual([]);
  const { inbox, usage } = app.saved<OfficeState>('state.json');
  expect(usage.cost).toBe(inbox.find(({ task }) => task === 'Write to Ann')!.cost);
});

test('Ctrl+Z restores the text that a ready-made task has replaced', async () => {
  const { app } = await ownersApp({ settings: { setupDone: true } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  const box = page.locator('#task');
  const undo = page.getByRole('button', { name: 'Undo' });
  const ideas = page.locator('.assign-ideas .chip');
  await box.pressSequentially('Dear Ann,\nthe valve is in.');
  await ideas.first().click();
  const idea = await box.inputValue();
  await page.keyboard.press('ControlOrMeta+z');
  expect(await box.inputValue()).toBe('Dear Ann,\nthe valve is in.');
  expect(await undo.isVisible()).toBe(false);
  await page.keyboard.press('ControlOrMeta+Shift+z');
  expect(await box.inputValue()).toBe(idea);
  expect(await undo.isVisible()).toBe(true);

  // After looking at several ideas, the owner can still restore the original text.
  await ideas.nth(1).click();
  await page.keyboard.press('ControlOrMeta+z');
  expect(await box.inputValue()).toBe(idea);
  await undo.click();
  expect(await box.inputValue()).toBe('Dear Ann,\nthe valve is in.');

  // Selected text can be dragged to the end.
  await box.dblclick({ position: { x: 20, y: 16 } });
  await box.dragTo(box, { sourcePosition: { x: 20, y: 16 }, targetPosition: { x: 250, y: 40 } });
  await expect.poll(() => box.inputValue()).toBe(' Ann,\nthe valve is in.Dear');
});
