import { join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { Bridge } from './bridge.js';
import { enginePlace } from './place.js';
import { realEngine } from '../fixtures/real_engine.js';

const STAND_IN = join(import.meta.dirname, '..', 'fixtures', 'stand_in_engine.mjs');
const engines: Bridge[] = [];
function bridge(exe = STAND_IN): Bridge {
  const made = new Bridge(exe);
  engines.push(made);
  return made;
}
async function started(): Promise<Bridge> {
  const made = bridge();
  await made.start();
  return made;
}

afterEach(() => {
  for (const made of engines.splice(0)) made.kill();
  vi.unstubAllEnvs();
  Bridge.place = enginePlace();
  Bridge.onPhotos = undefined;
});

describe('lines from the engine', () => {
  test('replies may arrive in pieces, together, or between other output', async () => {
    const engine = await started();
    const split = engine.send({
      cmd: 'write',
      pieces: ['noise\n@@PLM@@{"id":ID,"o', 'k":true,"a":"ä"}\r\n'],
    });
    expect(await split).toEqual({ id: 1, ok: true, a: 'ä' });
    const two = [
      engine.send({ cmd: 'hang' }),
      engine.send({
        cmd: 'write',
        pieces: [
          '@@PLM@@{broken\n@@PLM@@{"id":99,"ok":true}\ntext @@PLM@@{"id":ID,"ok":false,"error":"no"}\n@@PLM@@{"id":2,"ok":true}\n',
        ],
      }),
    ];
    expect(await Promise.all(two)).toEqual([
      { id: 2, ok: true },
      { id: 3, ok: false, error: 'no' },
    ]);
  });

  test('half an emoji, which a shortened name may end in, is left out', async () => {
    const engine = await started();
    const { line } = await engine.send({ cmd: 'write', name: `C:\\ud83c 🌹 ${'🌹'[0]}` });
    expect(JSON.parse(String(line))).toMatchObject({ name: 'C:\\ud83c 🌹 ' });
  });

  test('progress reaches its own command, and a callback that throws does no harm', async () => {
    const engine = await started();
    const other = vi.fn();
    void engine.send({ cmd: 'hang' }, 9000, other).catch(() => {});
    const progress: string[] = [];
    const pieces = ['@@PLM@@{"id":ID,"progress":"half"}\n', '@@PLM@@{"id":ID,"ok":true,"progress":1}\n'];
    const answer = await engine.send({ cmd: 'write', pieces }, 9000, (text) => {
      progress.push(text);
      throw new Error('page gone');
    });
    expect(answer.ok).toBe(true);
    expect(progress).toEqual(['half']);
    expect(other).not.toHaveBeenCalled();
  });

  test('the photos of a model are reported with the path that we have sent', async () => {
    const engine = await started();
    const onPhotos = vi.fn();
    Bridge.onPhotos = onPhotos;
    const answer = (fields: string) => [`@@PLM@@{"id":ID,"path":"/evil",${fields}}\n`];
    await engine.send({ cmd: 'blend', path: '/m.blend', pieces: answer('"ok":true,"photos":["a.png"]') });
    await engine.send({ cmd: 'open', path: '/n.blend', pieces: answer('"ok":true') });
    await engine.send({ cmd: 'open', path: '/n.blend', pieces: answer('"ok":false,"photos":["b.png"]') });
    expect(onPhotos.mock.calls).toEqual([['/m.blend', ['a.png']]]);
  });
});

describe('an engine that ends', () => {
  test('a command that takes too long ends the engine, and all waiting commands fail', async () => {
    const engine = await started();
    const otherCommand = expect(engine.send({ cmd: 'hang' })).rejects.toThrow(
      'The 3D engine closed unexpectedly.',
    );
    await expect(engine.send({ cmd: 'hang' }, 50)).rejects.toThrow('took too long, so it was stopped');
    await otherCommand;
    await expect(engine.send({ cmd: 'write' })).rejects.toThrow('The 3D engine is not running.');
    await engine.quit();
  });

  test.each(['exit', 'flood'])('waiting commands fail after a crash or an endless line: %s', async (cmd) => {
    const engine = await started();
    await expect(engine.send({ cmd })).rejects.toThrow('closed unexpectedly');
    expect(engine.dead).toBe(true);
  });

  test.each([
    ['broken', STAND_IN, 'The 3D engine stopped before it was ready (code 7).'],
    ['silent', STAND_IN, 'The 3D engine took too long to start.'],
    ['', '/none/blender', 'The 3D engine is missing. Open Settings → 3D Workshop to set it up again.'],
    ['', import.meta.filename, 'The system blocked the 3D engine from starting.'],
  ])('a start that fails: %s %s', async (mood, exe, sentence) => {
    const { launch } = Bridge.place;
    vi.spyOn(Bridge.place, 'launch').mockImplementation((program) => {
      const made = launch(program);
      return { ...made, env: { ...made.env, STAND_IN: mood } };
    });
    const engine = bridge(exe);
    await expect(engine.start(mood === 'silent' ? 400 : 9000)).rejects.toThrow(sentence);
    expect(engine.dead).toBe(true);
  });
});

describe('the real engine', () => {
  beforeEach(() => vi.stubEnv('PLM_PINNED', '1'));
  test('an engine starts with our scripts, refuses unknown commands, and quits', async () => {
    const engine = bridge(realEngine());
    expect(await engine.start()).toMatchObject({ ready: true, blender: expect.stringMatching(/^[45]\.\d/) });
    expect(await engine.send({ cmd: 'no such thing' })).toMatchObject({ ok: false });
    const exitCode = new Promise((done) => engine.proc!.on('exit', done));
    await engine.quit();
    // 0: the engine quit by itself. null: it was killed.
    expect([0, null]).toContain(await exitCode);
  });
});
