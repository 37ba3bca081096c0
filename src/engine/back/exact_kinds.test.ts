import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { realEngine } from '../fixtures/real_engine.js';

test('the page reads the same exact parts that the engine builds', async () => {
  const scripts = join(import.meta.dirname, '../blender');
  const out = join(tempDir(), 'kinds.json');
  const code = `import sys, json; sys.path.insert(0, ${JSON.stringify(scripts)}); sys.dont_write_bytecode = True
import exact; json.dump(exact.listed(), open(${JSON.stringify(out)}, 'w'))`;
  execFileSync(realEngine(), ['-b', '--factory-startup', '--python-exit-code', '1', '--python-expr', code]);
  const listed: unknown = JSON.parse(readFileSync(out, 'utf8'));
  // To update the file: `npx vitest run exact_kinds -u`.
  await expect(`${JSON.stringify(listed, null, 2)}\n`).toMatchFileSnapshot(
    join(scripts, 'exact/cad_kinds.json'),
  );
});
