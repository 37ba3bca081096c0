import { execFileSync } from 'node:child_process';
import { chmodSync, existsSync, mkdirSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { tempDir } from '../../base/fixtures/temp_dir.js';
import { unzipTo } from './unpack.js';

/**
 * Both behave like Windows' own programs: tar.exe fails on letters beyond its code page, PowerShell takes only ".zip".
 */
const TAR = `[ "$(printf %s "$*" | tr -d '\\000-\\177')" = '' ] && python3 -m zipfile -e "$2" "$4"`;
const POWERSHELL = `zip=$(printf %s "$4" | sed "s/.*-LiteralPath '\\([^']*\\)'.*/\\1/")
to=$(printf %s "$4" | sed "s/.*-DestinationPath '\\([^']*\\)'.*/\\1/")
case "$zip" in *.zip) python3 -m zipfile -e "$zip" "$to";; *) exit 1;; esac`;

test.each(['tar.exe', 'powershell.exe'])('%s unpacks the engine for Łukasz', async (program) => {
  const system = join(tempDir(), 'System32');
  const home = join(tempDir(), 'Łukasz');
  const into = join(home, 'unpack-1');
  for (const dir of [system, into]) mkdirSync(dir, { recursive: true });
  writeFileSync(join(system, program), `#!/bin/sh\n${program === 'tar.exe' ? TAR : POWERSHELL}\n`);
  chmodSync(join(system, program), 0o755);
  vi.stubEnv('SystemRoot', join(system, '..'));
  vi.stubEnv('PATH', `${system}:${process.env.PATH}`);

  const archive = join(home, 'engine.zip.part');
  writeFileSync(join(home, 'blender.exe'), 'x');
  execFileSync('python3', ['-m', 'zipfile', '-c', archive, 'blender.exe'], { cwd: home });
  await unzipTo(archive, into, 'win32').finally(() => vi.unstubAllEnvs());
  expect(readdirSync(into)).toEqual(['blender.exe']);
  expect(existsSync(archive)).toBe(true);
});
