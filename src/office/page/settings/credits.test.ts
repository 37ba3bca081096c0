import { readFileSync } from 'node:fs';
import { builtinModules } from 'node:module';
import { basename } from 'node:path';
import { expect, test } from 'vitest';
import { globSync } from '../../../../build/files.js';
import { CREDITS } from './credits.js';

test('every package that is part of the application is credited', () => {
  const used = new Set<string>();
  for (const file of globSync('src', (name) => /\.(ts|css)$/.test(name))) {
    if (/\.test\.|\/fixtures\//.test(file)) continue;
    const imports = readFileSync(file, 'utf8').matchAll(
      /^(?:import|export|} from|@import)\b(?:[^;'"]* from)? ['"]((?:@[\w.-]+\/)?[\w-][\w.-]*)/gm,
    );
    for (const [statement, name] of imports)
      if (!statement.startsWith('import type') && !builtinModules.includes(name!)) used.add(name!);
  }
  // The build adds this package itself, so no import statement names it.
  used.add('imagetracerjs');
  used.delete('node');
  const credited = new Set(CREDITS.map(({ pkg }) => pkg));
  expect([...used].filter((name) => !credited.has(name))).toEqual([]);
});

test('every font for models and cut files is credited', () => {
  const all = CREDITS.map(({ name }) => name.replaceAll(' ', '')).join();
  const fonts = globSync('src/engine/blender/fonts', (name) => name.endsWith('.ttf'));
  expect(fonts.length).toBeGreaterThan(5);
  expect(fonts.filter((file) => !all.includes(basename(file).replace(/[-.].*/, '')))).toEqual([]);
});
