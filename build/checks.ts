import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { ROOT } from './build_app.js';

/** Runs one of the tools in node_modules, shows its output and returns its exit code. */
export function tool(name: string, args: string[], env: NodeJS.ProcessEnv = {}): Promise<number> {
  return new Promise((done) => {
    const child = spawn(join('node_modules', '.bin', name), args, {
      cwd: ROOT,
      stdio: 'inherit',
      env: { ...process.env, ...env },
      shell: process.platform === 'win32',
    });
    child.on('error', () => done(1));
    child.on('exit', (code) => done(code ?? 1));
  });
}

/** Checks types, lint and format, also of the Python scripts. */
export async function runChecks(): Promise<boolean> {
  const results = await Promise.all([
    tool('tsc', ['-b']),
    tool('oxlint', ['--type-aware', '--quiet']),
    tool('tsx', ['build/python.ts']),
    tool('prettier', ['--check', '--log-level', 'warn', '.']),
  ]);
  return results.every((code) => code === 0);
}
