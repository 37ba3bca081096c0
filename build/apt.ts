import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Whether this system installs programs with apt, as Debian and Ubuntu do. */
export const hasApt = (): boolean => existsSync('/usr/bin/apt-get');

/** The Python that apt installs packages for. Another Python may come first on the PATH. */
export const SYSTEM_PYTHON = hasApt() ? '/usr/bin/python3' : 'python3';

export function apt(...args: string[]): void {
  const sudo = process.getuid?.() === 0 ? [] : ['sudo'];
  const [program, ...rest] = [...sudo, 'env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', ...args];
  spawnSync(program, rest, { stdio: ['inherit', 'ignore', 'inherit'] });
}
