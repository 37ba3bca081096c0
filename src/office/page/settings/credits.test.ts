import { readFileSync } from 'node:fs';
import { builtinModules } from 'node:module';
import { expect, test } from 'vitest';
import { globSync } from '../../../../build/files.js';
import { CREDITS } from './credits.js';

test('every package that the application is built with is credited', () => {
  const used = new Set<string>();
  for (const file of globSync('src', (name) => /\.(ts|css)$/.test(name))) {
    if (/\.test\.|\/fixtures\//.test(file)) continue;
    const imports = readFileSync(file, 'utf8').matchAll(
      /^(?:import|export|} from|@import)\b(?:[^;'"]* from)? ['"]((?:@[\w.-]+\/)?[\w-][\w.-]*)/gm,
    );
    for (const [statement, name] of imports)
      if (!statement.startsWith('import type') && !builtinModules.includes(name!)) used.add(name!);
  }
  used.delete('node');
  const credited = new Set(CREDITS.map(({ pkg }) => pkg));
  expect([...used].filter((name) => !credited.has(name))).toEqual([]);
});
