/*
 * Runs sends to a paired test phone through a test relay: one that finishes, one that is stopped
 * and one for a closed editor. They share one open model, which is set up after the temporary
 * folder is redirected.
 */
import { readdirSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openModel } from '../../editor/fixtures/open_model.js';
import { computer, startRelay } from '../fixtures/computer.js';
import { glbInfo, glbPhoneReady } from './glb.js';

vi.stubEnv('PLM_TEST_MOTION', '1');
// The test needs a temporary folder to itself, because it checks that no files are left there.
vi.stubEnv('TMPDIR', tempDir());
const { ctx, base, session } = await openModel([{ op: 'add', shape: 'box', size: [40, 30, 20] }]);
const leftOver = () => readdirSync(tmpdir()).filter((name) => name.startsWith('plm-phone-'));

test('the model on screen is sent as a light copy, and Stop leaves no files behind', async () => {
  const { relay } = await startRelay();
  const { edits, inModels, ensureEngine } = ctx;
  const pc = computer(relay, undefined, { edits, inModels, ensureEngine });
  const phone = await pc.pair();

  const ops = [{ op: 'add', shape: 'box', size: [10, 10, 60] }];
  const sending = pc.call('send_edit', { sid: 'open', base, ops, title: 'Box <1>' });
  await expect.poll(pc.progress).toContain('Making a light copy for your phone');
  // The session has two parts, its own box and this cone, although a send is in progress. The box
  // in ops went only into the sent copy.
  expect((await session.apply(base, [{ op: 'add', shape: 'cone' }])).parts).toHaveLength(2);
  expect(await sending).toMatchObject({ ok: true, name: 'Box 1.glb', phones: ['Phone'] });
  const announced = await phone.next('file');
  const file = await phone.load(announced);
  expect(glbPhoneReady(file)).toMatchObject({ ok: true });
  expect(announced).toMatchObject({ kind: 'model', src: 'workshop', ...glbInfo(file) });
  // The tall box exists only in ops. The session's own box measures at most 40 along an edge, so
  // 60 shows that the unapplied edit was sent.
  expect((announced.mm as number[])[2]).toBeCloseTo(60, 0);

  const stopped = pc.call('send_model', { blend: session.src });
  // The first send already reported this text once, so the second occurrence belongs to the send
  // that is about to be stopped.
  await expect.poll(() => pc.progress().filter((text) => text === 'Starting the 3D engine')).toHaveLength(2);
  await pc.call('stop');
  expect(await stopped).toEqual({ ok: false, stopped: true, error: 'Stopped.' });
  expect(leftOver()).toEqual([]);
  expect(await pc.call('status')).toMatchObject({ busy: false, phones: [{ room: phone.room }] });
  expect(await pc.call('send_edit', { sid: 'closed', base })).toEqual({
    ok: false,
    error: 'The editor was closed. Open it again.',
  });
});
