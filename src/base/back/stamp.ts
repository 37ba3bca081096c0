import { statSync } from 'node:fs';

/** Changes with every write; without a file it is empty. A plain number can't hold the `ino` that Windows gives. */
export function stampOf(path: string): string {
  try {
    const { ino, size, mtimeNs } = statSync(path, { bigint: true });
    return [ino, size, mtimeNs].join();
  } catch {
    return '';
  }
}
