import { statSync } from 'node:fs';

/**
 * Returns a text that changes with every write to the file, or '' if there is no file. It reads bigints, because an
 * `ino` on Windows is too large for a number.
 */
export function stampOf(path: string): string {
  try {
    const { ino, size, mtimeNs } = statSync(path, { bigint: true });
    return [ino, size, mtimeNs].join();
  } catch {
    return '';
  }
}
