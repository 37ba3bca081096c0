import { join } from 'node:path';
import { openApp } from '../../e2e/open_app.js';
import { findEngine } from '../../src/engine/back/find.js';
import { demoFolder } from '../demo/folder.js';
import { middle, row, row60 } from './measure.js';

const STEPS = 15;

/** Times the 3D Workshop with a model of 300,000 faces. */
export async function workshop(temp: string): Promise<void> {
  if (!findEngine('')) return console.log("3D Workshop: skipped, the 3D engine isn't here");
  const dataDir = join(temp, 'workshop');
  const app = await openApp({ dataDir, env: await demoFolder(dataDir, false) });
  try {
    const { page } = app;
    page.setDefaultTimeout(120_000);
    await page.setViewportSize({ width: 1440, height: 900 });
    const glb = await page.evaluate(async () => {
      const created = await plm.parts.newEmpty('Large');
      if (!created.ok) throw new Error(created.error);
      const open = await plm.t3d.editOpen(created.files.blend);
      if (!open.ok) throw new Error(open.error);
      const ball = await plm.t3d.editApply(open.sid, 0, [
        { op: 'add', shape: 'sphere', size: [100, 100, 100] },
      ]);
      if (!ball.ok) throw new Error(ball.error);
      const fine = await plm.t3d.editApply(open.sid, ball.snap, [
        { op: 'sculpt_detail', id: ball.parts[0].id, size: 0.395 },
      ]);
      if (!fine.ok) throw new Error(fine.error);
      const saved = await plm.t3d.editSave(open.sid, fine.snap, []);
      if (!saved.ok) throw new Error(saved.error);
      await PLM_MODELS.add({ ...saved, task: 'Large' });
      return saved.files.glb;
    });
    const took = async (work: () => Promise<unknown>) => {
      const from = performance.now();
      await work();
      return performance.now() - from;
    };
    const drawn = () =>
      page.evaluate(() => document.querySelector('canvas#wsCanvas')!.getAttribute('data-drawn'));
    /** Waits until the view has been drawn again. */
    const answered = async (before: string | null) => {
      while ((await drawn()) === before);
    };
    await page.locator('#wsBtn').click();
    await page.locator('.model-card', { hasText: 'Large' }).click();
    await page.locator('#wsSpin').uncheck();
    const bare = await took(() =>
      page.evaluate(async (file) => {
        await plm.t3d.load(file);
      }, glb),
    );
    const ms = await took(async () => {
      await page.locator('#wsEdit').click();
      await page.locator('#workshop.editing').waitFor();
    });
    row('Edit a model of 300,000 faces', { ms, bare }, 'reading its file');

    const { x, y, width, height } = (await page.locator('#wsCanvas').boundingBox())!;
    const [cx, cy] = [x + width / 2, y + height / 2];
    const moves = async (fromX: number, fromY: number) => {
      const each: number[] = [];
      await page.mouse.move(fromX, fromY);
      await page.mouse.down();
      for (let i = 1; i <= STEPS; i++) {
        const before = await drawn();
        each.push(
          await took(async () => {
            await page.mouse.move(fromX + 6 * i, fromY);
            await answered(before);
          }),
        );
      }
      await page.mouse.up();
      return middle(each);
    };
    await page.mouse.click(cx, cy);
    // Clicks next to the model, where no panel covers the view, to clear the selection.
    await page.mouse.click(x + 20, cy);
    await page.locator('#wsProps').waitFor({ state: 'detached' });
    const click = await took(async () => {
      await page.mouse.click(cx, cy);
      await page.locator('#wsProps').waitFor();
    });
    row60('Click to selection', click);
    row60('A picture while turning it', await moves(x + 20, cy));
    await page.locator('[data-mode=sculpt]').click();
    await page.locator('[data-mode=sculpt][aria-selected=true]').waitFor();
    await page.keyboard.press('2');
    row60('A picture of a brush stroke', await moves(cx - 60, cy));
  } finally {
    await app.close();
  }
}
