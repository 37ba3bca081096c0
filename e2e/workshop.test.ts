import { once } from 'node:events';
import { readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { expect, onTestFinished, test } from 'vitest';
import { tempDir } from '../src/base/fixtures/temp_dir.js';
import type { OfficeState } from '../src/office/core/state.js';
import { readGlb } from '../src/workshop/core/glb.js';
import { openApp } from './open_app.js';
import { ownersApp } from './owner.js';
import { startServices } from './services/services.js';

test('a model is started, moved, cut, painted, shaped like clay, undone, redone and saved', async () => {
  const { app } = await ownersApp({
    settings: { setupDone: true, biz: { type: 'printing3d', name: 'Juniper & Oak' } },
  });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#wsBtn').click();
  await page.getByRole('button', { name: 'Start an empty model' }).click();
  await page.locator('#workshop.editing').waitFor();
  for (const shape of ['Box', 'Sphere']) {
    await page.locator('#wsAddBtn').click();
    await page.getByRole('menuitem', { name: shape }).click();
    await page.locator('#wsParts [aria-pressed=true]', { hasText: shape }).waitFor();
  }
  const steps = () => page.locator('#wsMeta').textContent();

  // Dragging the arrow moves the part by whole millimeters and counts as one step.
  await page.keyboard.press('g');
  const left = page.getByLabel('Left, right');
  const before = Number(await left.inputValue());
  const arrow = (await page.locator('[data-handle=x] .tip').boundingBox())!;
  await page.mouse.move(arrow.x + 8, arrow.y + 8);
  await page.mouse.down();
  await page.mouse.move(arrow.x + 60, arrow.y + 12, { steps: 2 });
  await page.mouse.up();
  await expect.poll(async () => Number(await left.inputValue())).toBeGreaterThan(before + 2);
  expect(Number(await left.inputValue()) % 1).toBe(0);
  await page.keyboard.press('Control+z');
  await expect.poll(async () => Number(await left.inputValue())).toBe(before);

  // Cuts a round dent into the top of the box.
  await left.fill('0');
  await page.getByLabel('Up, down').fill('14');
  await page.keyboard.press('Enter');
  await page.locator('#wsCanvas').focus();
  await page.keyboard.press('Control+a');
  await page.getByRole('button', { name: 'Cut out' }).click();
  await expect.poll(() => page.locator('#wsParts li').count()).toBe(1);
  await page.locator('#wsFit').click();
  await rest(page);

  await mode(page, 'paint');
  await page.keyboard.press('Control+a');
  expect(await page.evaluate(() => getSelection()!.type)).not.toBe('Range');
  const { x, y } = await middle(page);
  await page.getByRole('button', { name: 'Green' }).click();
  // On a large face, the first click only divides it into faces as fine as the brush. The next click paints.
  const cut = await steps();
  await page.mouse.click(x, y);
  await page.getByText('Go on and paint.').waitFor();
  await page.mouse.click(x, y);
  await page.locator('#wsMeta', { hasText: 'changes' }).waitFor();
  await page.keyboard.press('Control+z');
  await page.keyboard.press('Control+z');
  await expect.poll(steps).toBe(cut);
  await page.getByRole('button', { name: 'Fill an area' }).click();
  await page.getByRole('button', { name: 'Add a color' }).click();
  await page.getByRole('button', { name: 'Teal' }).click();
  await page.mouse.click(x, y);
  await page.locator('#wsColors').getByText('Teal').waitFor();
  const painted = await steps();

  await mode(page, 'sculpt');
  // The first click divides large faces into finer ones.
  await page.mouse.click(x, y);
  await page.getByText('Go on and shape it.').waitFor();
  await page.getByRole('button', { name: 'Draw', exact: true }).click();
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 30, y, { steps: 3 });
  await page.mouse.up();
  await expect.poll(steps).not.toBe(painted);
  const shaped = await steps();
  await page.keyboard.press('Control+z');
  await expect.poll(steps).not.toBe(shaped);
  await page.keyboard.press('Control+Shift+Z');
  await expect.poll(steps).toBe(shaped);

  await page.keyboard.press('Control+s');
  await page.getByText('Saved as version 2.').waitFor();
  expect(await page.locator('#workshop.editing').count()).toBe(0);
  await app.close();
  const { inbox } = app.saved<OfficeState>('state.json');
  expect(inbox).toMatchObject([{ kind: '3d', by: 'you', task: 'Box', version: 2, model: { openEdges: 0 } }]);
  const [part] = readGlb(readFileSync(inbox[0].model!.glb));
  expect(part.surface.looks.map(({ color }) => color)).toContain('#1f7f80');
  // The brush has made the model larger than the box, which is 20 mm.
  expect(inbox[0].model!.size!.some((mm) => mm > 20.2)).toBe(true);
});

async function mode(page: Page, name: string): Promise<void> {
  await page.locator(`[data-mode=${name}]`).click();
  await page.locator(`[data-mode=${name}][aria-selected=true]`).waitFor();
}

/** Waits until the view has finished drawing. */
async function rest(page: Page): Promise<void> {
  const drawn = () => page.locator('#wsCanvas').getAttribute('data-drawn');
  let last = '';
  await expect
    .poll(
      async () => {
        const now = String(await drawn());
        const still = now === last;
        last = now;
        return still;
      },
      { interval: 150 },
    )
    .toBe(true);
}

async function middle(page: Page): Promise<{ x: number; y: number }> {
  const { x, y, width, height } = (await page.locator('#wsCanvas').boundingBox())!;
  return { x: x + width / 2, y: y + height * 0.55 };
}

test('a resized part keeps its size while its rounded edges are previewed', async () => {
  const { app } = await ownersApp({ settings: { setupDone: true } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#wsBtn').click();
  await page.getByRole('button', { name: 'Start an empty model' }).click();
  await page.locator('#wsAddBtn').click();
  await page.getByRole('menuitem', { name: 'Box' }).click();
  await page.getByLabel('Width').fill('60');
  await page.keyboard.press('Enter');
  await page.getByRole('button', { name: 'Round edges' }).click();
  await page.getByRole('slider', { name: 'Size' }).fill('12');
  // The note comes with the preview.
  await page.getByText("doesn't fit there").waitFor();
  expect(await page.locator('#wsDims').textContent()).toBe('60 × 20 × 20 mm');
});

test('a mini is printed alone, and its figure can be posed again after saving', async () => {
  const { app } = await ownersApp({ settings: { setupDone: true } });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  await page.locator('#libTopBtn').click();
  await page.locator('[data-tab="s:bodies"]').click();
  await page.locator('[data-id=body_child]').click();
  // The figure is finished while the owner types a task. It must not open or take the focus.
  await page.locator('#wsHide').click();
  await page.locator('#task').click();
  await page.waitForFunction(() => PLM_MODELS.list(80, () => {}).listed.length > 0);
  await page.keyboard.type('Reply to Ann');
  expect(await page.locator('#task').inputValue()).toBe('Reply to Ann');
  await page.locator('#wsBtn').click();
  await page.locator('#wsPoseBtn').click();
  const size = () => page.locator('#wsDims').textContent();
  const large = await size();
  await page.getByText('Mini', { exact: true }).click();
  await page.getByRole('button', { name: 'Make the mini' }).click();
  await page.getByText('Your mini is ready to print.').waitFor();
  expect(await size()).toMatch(/× 32 mm$/);

  await page.keyboard.press('Control+s');
  await page.getByText(/^Saved as version/).waitFor();
  await page.locator('#wsEdit').click();
  await page.locator('#wsPoseBtn').click();
  await page.getByRole('button', { name: 'Bring the figure back' }).click();
  await page.getByText('Here is your figure again.').waitFor();
  expect(await size()).toBe(large);
  await page.locator('#wsUndo').click();
  await expect.poll(size).toMatch(/× 32 mm$/);
});

test('after a crash the owner can continue with a model that was never saved', async () => {
  const services = await startServices();
  onTestFinished(() => services.close());
  const dataDir = tempDir();
  writeFileSync(join(dataDir, 'state.json'), JSON.stringify({ settings: { setupDone: true } }));
  const app = await openApp({ dataDir, services });
  await app.page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await app.page.reload();
  await app.page.locator('#wsBtn').click();
  await app.page.getByRole('button', { name: 'Start an empty model' }).click();
  await app.page.locator('#wsAddBtn').click();
  await app.page.getByRole('menuitem', { name: 'Sphere' }).click();
  await app.page.locator('#wsParts [aria-pressed=true]', { hasText: 'Sphere' }).waitFor();
  // The editor hasn't sent this change to the engine yet.
  await app.page.getByLabel('Left, right').fill('33');
  await app.page.keyboard.press('Enter');
  const kept = join(dataDir, 'unsaved models');
  const moved = () => {
    const dir = join(kept, readdirSync(kept)[0]!);
    const { ops } = JSON.parse(readFileSync(join(dir, 'model.json'), 'utf8')) as { ops: string };
    return readFileSync(join(dir, ops), 'latin1').includes('xform');
  };
  await expect.poll(moved).toBe(true);
  app.process.kill('SIGKILL');
  await once(app.process, 'exit');

  // Setup isn't finished, so it opens first, and the model must not open behind it.
  const office = join(dataDir, 'state.json');
  const state = JSON.parse(readFileSync(office, 'utf8')) as { settings: object };
  writeFileSync(office, JSON.stringify({ ...state, settings: { ...state.settings, setupDone: false } }));
  const again = await openApp({ dataDir, services });
  onTestFinished(async () => {
    await again.close();
  });
  const { page } = again;
  const setup = page.locator('#setupBox');
  await setup.getByRole('button', { name: 'Next' }).click();
  await setup.getByRole('button', { name: 'Connect my AI' }).click();
  expect(await page.locator('#unsavedModel').count()).toBe(0);
  await setup.getByRole('button', { name: "I'll do this later" }).click();
  await page.locator('#unsavedModel').getByRole('button', { name: 'Not now' }).click();
  await page.locator('#wsBtn').click();
  await page.locator('#wsUnsaved').getByRole('button', { name: 'Go on' }).click();
  await page.getByText('as you left it').waitFor();
  await page.locator('#wsParts').getByRole('button', { name: 'Sphere' }).first().click();
  await expect.poll(() => page.getByLabel('Left, right').inputValue()).toBe('33');
  await page.keyboard.press('Control+s');
  await page.getByText('Saved as version 2.').waitFor();
  await expect.poll(() => readdirSync(kept)).toEqual([]);
});
