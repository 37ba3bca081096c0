import { readdirSync, readFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { openModel } from '../../editor/fixtures/open_model.js';
import { Bridge } from '../../engine/back/api.js';
import type { GameFile, MotionFile } from '../core/channels.js';
import { register } from './motion.js';

vi.stubEnv('PLM_TEST_MOTION', '1');
// Other tests may be making videos on this computer, so use a separate temporary folder.
vi.stubEnv('TMPDIR', tempDir());
const { ctx, base, call, dir, events, session, setOnEvent, reset } = await openModel([
  { op: 'add', shape: 'box', size: [40, 30, 20] },
]);
register(ctx);
const copies = () => readdirSync(tmpdir()).filter((name) => name.startsWith('plm-motion-'));

test("the editor can be used while a video is made, but a second video can't be started", async () => {
  const before = copies();
  const making = call<MotionFile>('motion:make', 'open', base, [], { kind: 'drop', seconds: 1 });
  expect(await call('motion:game', 'open', base, [], { levels: ['light'] })).toMatchObject({
    error: 'A video or game export is already being made. Wait for it, or press Stop.',
  });
  expect((await session.apply(base, [{ op: 'add', shape: 'cone' }])).parts).toHaveLength(2);
  const made = await making;
  expect(made).toMatchObject({ ok: true, name: 'shelf bracket drop.mp4', frames: 24, still: false });
  expect(readFileSync(join(dir, 'videos', made.name)).toString('latin1', 4, 8)).toBe('ftyp');
  expect(events).toContainEqual({ text: 'Drawing frame 12 of 24', pct: 50 });
  expect(events.at(-1)).toEqual({ text: 'Video ready', pct: 100 });
  expect(await call('motion:busy')).toEqual({ ok: true, busy: false });
  expect(copies()).toEqual(before);
});

test('a video is started again if its engine dies', async () => {
  const send = vi.spyOn(Bridge.prototype, 'send');
  setOnEvent((data) => {
    if (!(data as { text: string }).text.startsWith('Drawing frame 9')) return;
    setOnEvent(() => {});
    (send.mock.contexts.at(-1) as Bridge).proc!.kill('SIGKILL');
  });
  const made = await call<MotionFile>('motion:make', 'open', base, [], { kind: 'logo', seconds: 1 });
  expect(made).toMatchObject({ ok: true, name: 'shelf bracket fly.mp4', frames: 24 });
  send.mockRestore();
});

test('a video is started again if its engine fails, and the log says at which command', async () => {
  const real = Bridge.prototype.send;
  const trouble = (Bridge.onTrouble = vi.fn());
  let films = 0;
  const send = vi.spyOn(Bridge.prototype, 'send').mockImplementation(function (this: Bridge, cmd, ...more) {
    const film = cmd.cmd === 'motion_render' && films++ === 0;
    return real.call(this, film ? { ...cmd, dir: '/nowhere/frames' } : cmd, ...more);
  });
  const made = await call<MotionFile>('motion:make', 'open', base, [], { kind: 'logo', seconds: 1 });
  send.mockRestore();
  expect([made, films]).toMatchObject([{ ok: true, frames: 24 }, 2]);
  expect(trouble.mock.calls).toEqual([
    ['failed over motion_render', expect.stringMatching(/Error: .*nowhere/)],
  ]);
});

test('a video ends at once on Stop and when the page reloads', async () => {
  const before = copies();
  for (const stop of [() => void call('motion:stop'), reset]) {
    setOnEvent((data) => {
      if ((data as { text: string }).text.startsWith('Drawing frame')) stop();
    });
    expect(await call('motion:make', 'open', base, [], { kind: 'logo' })).toEqual({
      ok: false,
      stopped: true,
      error: 'Stopped.',
    });
  }
  setOnEvent(() => {});
  expect(copies()).toEqual(before);
});

test('game files are made in two levels, and a photo of the model as it is shown', async () => {
  const { files } = await call<{ files: GameFile[] }>('motion:game', 'open', base, [], {
    levels: ['light', 'full'],
    tex: 512,
  });
  expect(files.map(({ level }) => level)).toEqual(['full', 'light']);
  for (const { name } of files)
    expect(readFileSync(join(dir, 'game', name)).toString('latin1', 0, 4)).toBe('glTF');
  const still = await call<MotionFile>('motion:make', 'open', base, [], { kind: 'still' });
  expect(still).toMatchObject({ name: 'shelf bracket photo.png', still: true });
  expect(await call('motion:make', 'open', base, [], { kind: 'Still' })).toMatchObject({
    error: 'Pick what to make.',
  });
  expect(await call('motion:game', 'open', base, [], { levels: [] })).toMatchObject({
    error: 'Pick at least one version.',
  });
});
