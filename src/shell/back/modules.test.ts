import { existsSync } from 'node:fs';
import { build } from 'esbuild';
import { expect, test } from 'vitest';
import type { ModuleContext } from '../../base/back/context.js';
import { MODULES, registerModules } from './modules.js';

test('a missing or broken module is logged, and the others start in order', async () => {
  const started: string[] = [];
  const logged: unknown[][] = [];
  const failed = await registerModules(
    (name) => ({ DATA: () => name }) as ModuleContext,
    (...parts) => logged.push(parts),
    {
      names: ['printer', 'cad', 'money', 'watch'],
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
  expect(started).toEqual(['printer', 'watch']);
  expect(logged.map((parts) => parts.slice(0, 2))).toEqual([
    ['z48 module', 'cad'],
    ['z48 module', 'money'],
  ]);
});

test('every listed module exists', () => {
  expect(Object.keys(MODULES).filter((name) => !existsSync(`src/${name}/back/${name}.ts`))).toEqual([]);
});

test('Pelmora can start without any feature, because none is imported before it is registered', async () => {
  const { metafile } = await build({
    entryPoints: ['src/shell/back/pelmora.ts'],
    bundle: true,
    packages: 'external',
    platform: 'node',
    format: 'esm',
    write: false,
    metafile: true,
  });
  const reached = new Set(['src/shell/back/pelmora.ts']);
  for (const file of reached)
    for (const { path, kind } of metafile.inputs[file]?.imports ?? [])
      if (kind === 'import-statement') reached.add(path);
  expect(reached.size).toBeGreaterThan(50);
  const features = [...Object.keys(MODULES), 'phone'].map((name) => `src/${name}/back/${name}.ts`);
  expect(features.filter((file) => reached.has(file))).toEqual([]);
});
