import { spawnSync } from 'node:child_process';
import { existsSync } from 'node:fs';

/** Debian, Ubuntu and their kin install programs with it. */
export const hasApt = (): boolean => existsSync('/usr/bin/apt-get');

export function apt(...args: string[]): void {
  const sudo = process.getuid?.() === 0 ? [] : ['sudo'];
  const [program, ...rest] = [...sudo, 'env', 'DEBIAN_FRONTEND=noninteractive', 'apt-get', ...args];
  spawnSync(program, rest, { stdio: ['inherit', 'ignore', 'inherit'] });
}
