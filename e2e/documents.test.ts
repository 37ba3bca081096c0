import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { ownersApp } from './owner.js';

test('a result becomes a PDF on Letter paper, and a Word price list becomes business facts', async () => {
  const { app } = await ownersApp({ settings: { setupDone: true } }, ({ desk, options }) => {
    if (desk === 'openFile') return [join(app.documents, 'prices.docx')];
    const [{ extensions }] = (options as { filters: { extensions: string[] }[] }).filters;
    return desk === 'saveFile' ? join(app.documents, `prices.${extensions[0]}`) : undefined;
  });
  const { page } = app;
  await page.evaluate(() => plm.keys.set('anthropic', 'sk-ant-test'));
  await page.reload();
  for (const kind of ['docx', 'pdf'] as const)
    expect(
      await page.evaluate((as) => plm.app.exportDoc(as, 'Prices', '- Mug: $24\n- Bowl: $38', ''), kind),
    ).toEqual({ ok: true, path: join(app.documents, `prices.${kind}`) });
  const pdf = readFileSync(join(app.documents, 'prices.pdf'), 'latin1');
  expect(pdf).toMatch(/^%PDF-/);
  expect(pdf).toMatch(/\/MediaBox\s*\[0 0 612 792\]/);

  await page.getByRole('button', { name: 'Settings' }).click();
  await page.getByRole('button', { name: 'About your business' }).click();
  await page.getByRole('button', { name: 'Add from a file' }).click();
  await page.getByText('Added prices.docx. Check it, then Save.').waitFor();
  expect(await page.getByLabel('Price list, policies and key facts').inputValue()).toMatch(
    /Mug: \$24\n.*Bowl: \$38/,
  );
});
