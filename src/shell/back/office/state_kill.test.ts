import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { build } from 'esbuild';
import { expect, test } from 'vitest';
import { openDataFolder } from '../../../base/back/data_folder.js';
import { tempDir } from '../../../base/fixtures/temp_dir.js';
import { openStateFile } from './state_file.js';

const SAVER = `
  import { openDataFolder } from '../../../base/back/data_folder.js';
  import { openStateFile } from './state_file.js';
  import { stateThread } from './state_thread.js';

  const data = openDataFolder(() => process.argv[2]);
  const state = openStateFile(data, () => {}, process.argv[3] === 'thread' ? { write: stateThread() } : {});
  let n = state.load()?.data?.n ?? 0;
  const filler = 'x'.repeat(200_000);
  for (;;) {
    const text = JSON.stringify({ filler, n: ++n });
    if (n % 3 === 0) state.saveNow(text);
    else await state.save(text);
    process.stdout.write(n + '\\n');
  }
`;

/**
 * Lets the back end save without a pause, kills it, and returns the number of the last office that it reported as
 * saved.
 */
async function killWhileSaving(saver: string, dir: string, afterMs: number): Promise<number> {
  const child = spawn(process.execPath, [saver, dir, afterMs % 3 === 0 ? 'thread' : ''], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let output = '';
  child.stdout.on('data', (text) => (output += text));
  await Promise.race([once(child.stdout, 'data'), once(child, 'close')]);
  expect(output).not.toBe('');
  setTimeout(() => child.kill('SIGKILL'), afterMs);
  await once(child, 'close');
  return Number(output.split('\n').at(-2));
}

test('after a hundred kills while saving, the office is the last one saved or a newer one', async () => {
  const out = tempDir();
  await build({
    stdin: { contents: SAVER, resolveDir: import.meta.dirname, sourcefile: 'saver.ts', loader: 'ts' },
    outfile: join(out, 'saver.mjs'),
    bundle: true,
    platform: 'node',
    format: 'esm',
  });
  await build({
    entryPoints: [join(import.meta.dirname, 'state_worker.ts')],
    outfile: join(out, 'state_worker.js'),
    bundle: true,
    platform: 'node',
    format: 'cjs',
  });

  const owner = async (first: number) => {
    const dir = tempDir();
    for (let kill = first; kill < 100; kill += 4) {
      const reported = await killWhileSaving(join(out, 'saver.mjs'), dir, (kill * 7) % 19);
      const office = openStateFile(
        openDataFolder(() => dir),
        () => {},
      ).load();
      expect(office).toMatchObject({ from: 'file', data: { n: expect.any(Number) } });
      expect((office!.data as { n: number }).n).toBeGreaterThanOrEqual(reported);
    }
  };
  await Promise.all([0, 1, 2, 3].map(owner));
});
