import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { build } from 'esbuild';
import { beforeAll, expect, test } from 'vitest';
import { takeBackCutOff } from '../../../base/back/replace_together.js';
import { tempDir } from '../../../base/fixtures/temp_dir.js';

/**
 * Restores a backup while something goes wrong. With "kill", the process is killed at the disk's change number `at`.
 * With "full", the disk is full from that change on. Any other word is the name of a file that another program holds.
 * Prints the error's code, or "done", and what My shop shows afterwards.
 */
const RESTORER = `
  import fs from 'node:fs';
  import { syncBuiltinESMExports } from 'node:module';
  import { join } from 'node:path';
  import { openDataFolder } from '../../../base/back/data_folder.js';
  import { takeBackCutOff } from '../../../base/back/replace_together.js';
  import { openStateFile } from './state_file.js';

  const [dir, how, at, backup] = process.argv.slice(2);
  const state = openStateFile(openDataFolder(() => dir), () => {});
  let changes = 0;
  const isDue = { kill: () => changes++ === Number(at), full: () => changes++ >= Number(at) };
  const fail = (code) => { throw Object.assign(new Error(code), { code }); };
  const change = (name, before) => {
    const real = fs[name];
    fs[name] = (...args) => (before(real, args), real(...args));
  };
  function breakDisk() {
    for (const name of ['writeFileSync', 'mkdirSync', 'renameSync', 'rmSync'])
      change(name, (real, args) => {
        const writes = name === 'writeFileSync';
        if (how === 'kill' && isDue.kill()) {
          if (writes) real(args[0], String(args[1]).slice(0, 9));
          process.kill(process.pid, 'SIGKILL');
        }
        if (how === 'full' && writes && isDue.full()) {
          real(args[0], String(args[1]).slice(0, 9));
          fail('ENOSPC');
        }
        const held = name === 'renameSync' ? args[1] : name === 'rmSync' && args[0];
        if (held === join(dir, how)) fail('EBUSY');
      });
    syncBuiltinESMExports();
  }

  if (backup) {
    const { good, openShop } = await import('../../../money/fixtures/open_shop.js');
    const { putBack } = await import('./backup_parts.js');
    const shop = openShop(dir);
    await shop.calls.state();
    breakDisk();
    let said = 'done';
    try {
      putBack(JSON.parse(backup), dir, state);
    } catch (error) {
      said = error.code;
    }
    changes = -Infinity;
    const { parts } = good(await shop.calls.state());
    fs.writeSync(1, JSON.stringify({ said, shows: parts[0].name }));
    process.exit();
  }
  breakDisk();
  takeBackCutOff(dir);
`;

const program = join(tempDir(), 'restorer.mjs');
beforeAll(() =>
  build({
    stdin: { contents: RESTORER, resolveDir: import.meta.dirname, sourcefile: 'restorer.ts', loader: 'ts' },
    outfile: program,
    bundle: true,
    platform: 'node',
    format: 'esm',
  }),
);

const office = (who: string) => ({
  state: { who, inbox: [] },
  money: { v: 2, parts: [{ id: who, name: who, qty: 1 }] },
  personalize: { v: 1, offers: [{ id: who, title: who }] },
});

/** Creates the data folder of an old office that syncs. */
function oldOffice(): string {
  const dir = tempDir();
  mkdirSync(join(dir, 'sync'));
  const { state, money, personalize } = office('old');
  for (const [name, content] of Object.entries({ state, 'state.bak': state, money, personalize }))
    writeFileSync(join(dir, `${name}.json`), JSON.stringify(content));
  return dir;
}

async function run(dir: string, how: string, at: number, backup = ''): Promise<string> {
  const child = spawn(process.execPath, [program, dir, how, `${at}`, backup], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  let said = '';
  child.stdout.on('data', (text) => (said += text));
  await once(child, 'close');
  return said;
}

const restore = async (dir: string, how: string, at = 0) => {
  const said = await run(dir, how, at, JSON.stringify(office('new')));
  return said === '' ? null : (JSON.parse(said) as { said: string; shows: string });
};

/** Returns "old" or "new" if all files belong to the same office, else "mixed". */
function whose(dir: string): string {
  const read = (name: string) => readFileSync(join(dir, name), 'utf8');
  const isNew = [
    read('state.json').includes('"new"'),
    read('money.json').includes('"new"'),
    read('personalize.json').includes('"new"'),
    !existsSync(join(dir, 'state.bak.json')),
    // These files tell sync that the office and the shop were replaced.
    existsSync(join(dir, 'sync', 'reopened-office')),
    existsSync(join(dir, 'sync', 'reopened-shop')),
  ];
  return isNew.every((part) => part) ? 'new' : isNew.some((part) => part) ? `mixed ${isNew}` : 'old';
}

test('after a kill at any change of the disk, and another while that is undone, an office is all old or all new', async () => {
  const found = new Set<string>();
  const lane = async (first: number) => {
    for (let at = first; ; at += 4) {
      const dir = oldOffice();
      const done = await restore(dir, 'kill', at);
      if (!done) await run(dir, 'kill', at % 9);
      expect(takeBackCutOff(dir)).toBe(true);
      expect(whose(dir), `change ${at}`).toMatch(/^(?:old|new)$/);
      found.add(whose(dir));
      if (done) return expect(done).toEqual({ said: 'done', shows: 'new' });
      expect(at).toBeLessThan(200);
    }
  };
  await Promise.all([0, 1, 2, 3].map(lane));
  expect([...found].toSorted()).toEqual(['new', 'old']);
});

test('if the disk gets full at any point, the owner reads what is true', async () => {
  for (let at = 0; ; at++) {
    const dir = oldOffice();
    const { said, shows } = (await restore(dir, 'full', at))!;
    expect([whose(dir), shows]).toEqual(said === 'ENOSPC' ? ['old', 'old'] : ['new', 'new']);
    if (said === 'done') return expect(at).toBeGreaterThan(3);
  }
});

test.each(['state.json', 'state.bak.json', 'money.json', 'personalize.json'])(
  'while another program holds %s, nothing is replaced',
  async (name) => {
    const dir = oldOffice();
    expect(await restore(dir, name)).toEqual({ said: 'EBUSY', shows: 'old' });
    expect(whose(dir)).toBe('old');
  },
);
