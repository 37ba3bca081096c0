import { execFile, execFileSync } from 'node:child_process';
import { win32 } from 'node:path';

type Env = NodeJS.ProcessEnv;

const system32 = (env: Env) => win32.join(env.SystemRoot || 'C:\\Windows', 'System32');
export const regExe = (env: Env) => win32.join(system32(env), 'reg.exe');
export const powershell = (env: Env) =>
  win32.join(system32(env), 'WindowsPowerShell', 'v1.0', 'powershell.exe');

/** Runs one of Windows' own tools without a window. Returns its output, or null if it fails. */
export function runTool(program: string, args: string[], timeout: number): Promise<string | null> {
  return new Promise((done) => {
    execFile(
      program,
      args,
      { timeout, windowsHide: true, encoding: 'utf8', maxBuffer: 64 * 1024 },
      (error, output) => done(error ? null : output),
    );
  });
}

/**
 * The folder is passed as an environment variable. If it were part of the command, quotes in its name could break the
 * command.
 */
const FIND_PACKAGE =
  'Get-AppxPackage | Where-Object { $_.InstallLocation -eq $env:PLM_INSTALL_FOLDER } | ' +
  'Select-Object -First 1 -ExpandProperty PackageFamilyName';

/**
 * Returns the family of the package that is installed in this folder. Blocks until Windows has answered, because
 * nothing else has started yet.
 */
export function askWindows(folder: string, env: Env): string {
  return execFileSync(powershell(env), ['-NoProfile', '-NonInteractive', '-Command', FIND_PACKAGE], {
    env: { ...env, PLM_INSTALL_FOLDER: folder },
    timeout: 10_000,
    windowsHide: true,
    encoding: 'utf8',
    stdio: ['ignore', 'pipe', 'ignore'],
  }).trim();
}
