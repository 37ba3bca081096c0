import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Debian, Ubuntu and their kin install programs with it. */
export const hasApt = (): boolean => existsSync('/usr/bin/apt-get');

/** The one that apt's packages are for: another may come first on the PATH. */
export const SYSTEM_PYTHON = hasApt() ? '/usr/bin/python3' : 'python3';

export function apt(...args: string[]): void {
  const sudo = process.getuid?.() === 0 ? [] : ['sudo'];
  const [program, ...rest] = [...sudo, 'env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', ...args];
  spawnSync(program, rest, { stdio: ['inherit', 'ignore', 'inherit'] });
}
