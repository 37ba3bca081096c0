import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, it, onTestFinished } from 'vitest';
import { openApp } from './open_app.js';

it('a model is begun, edited, undone, saved and kept as a print file; a reload leaves no engine', async () => {
  const app = await openApp();
  onTestFinished(async () => {
    await app.close();
  });
  const saved = await app.page.evaluate(async () => {
    const ok = <T extends { ok: boolean }>(answer: T) => {
      if (!answer.ok) throw new Error(JSON.stringify(answer));
      return answer as Extract<T, { ok: true }>;
    };
    const { files } = ok(await plm.parts.newEmpty('Door sign'));
    const { sid, snap } = ok(await plm.t3d.editOpen(files.blend));
    const box = (size: number) =>
      ({ op: 'add', shape: 'box', size: [size, size, size], color: '#ff0000' }) as const;
    const one = ok(await plm.t3d.editApply(sid, snap, [box(10)]));
    ok(await plm.t3d.editApply(sid, one.snap, [box(99)]));
    const undone = ok(await plm.t3d.editApply(sid, one.snap, [{ ...box(5), at: [0, 20, 0] }]));
    const version = ok(await plm.t3d.editSave(sid, undone.snap, []));
    const kept = await plm.slicer.open({ title: 'Door sign', files: [version.files.stl!] });
    const again = ok(await plm.t3d.editOpen(version.files.blend));
    return { version, kept, parts: again.parts.length, bytes: again.glb.length };
  });
  expect(saved).toMatchObject({
    version: { version: 2, openEdges: 0 },
    kept: { none: true, kept: true },
    parts: 2,
  });
  expect(readdirSync(join(app.documents, 'Pelmora', 'Print files'))).toEqual(['Door sign.3mf']);
  // The preview picture is saved after the call has returned.
  await expect
    .poll(() => readdirSync(saved.version.files.dir))
    .toEqual(expect.arrayContaining(['model.blend', 'model_v2.blend', 'model_v2.stl', 'preview_v2.png']));
  expect(existsSync(join(saved.version.files.dir, '.plm-draft'))).toBe(false);

  const { pid } = app.process;
  const engines = () =>
    readFileSync(`/proc/${pid}/task/${pid}/children`, 'utf8')
      .split(' ')
      .filter((child) => child && readFileSync(`/proc/${child}/cmdline`, 'utf8').includes('bridge.py'));
  await expect.poll(engines).toHaveLength(1);
  await app.page.reload();
  await expect.poll(engines).toEqual([]);
});
