import { existsSync } from 'node:fs';
import { expect, test } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { registerModules, Z48_MODULES } from './modules.js';
import { MODULES_TO_COME } from './not_yet.js';

test('a missing and a broken module are logged, and the other twelve start in order', async () => {
  const started: string[] = [];
  const logged: unknown[][] = [];
  const failed = await registerModules(
    (name) => ({ DATA: () => name }) as ModuleContext,
    (...parts) => logged.push(parts),
    {
      loadModule: async (name) => {
        if (name === 'cad') throw new Error('no file');
        return (ctx) => {
          if (name === 'money') throw new Error('broken');
          started.push(ctx.DATA());
        };
      },
    },
  );
  expect(failed).toEqual(['cad', 'money']);
  expect(started).toEqual(Z48_MODULES.filter((name) => !failed.includes(name)));
  expect(logged.map((parts) => parts.slice(0, 2))).toEqual([
    ['z48 module', 'cad'],
    ['z48 module', 'money'],
  ]);
});

test('no module that is there counts as still to come', () => {
  const there = MODULES_TO_COME.filter((name) => existsSync(`src/${name}/back/${name}.ts`));
  expect(there).toEqual([]);
});
