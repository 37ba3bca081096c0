import { readdirSync } from 'node:fs';
import { join } from 'node:path';

export { existsSync } from 'node:fs';

const ROOT = join(import.meta.dirname, '..');

/** Files under a folder of the project, as paths from its root with forward slashes, in a stable order. */
export function globSync(folder: string, keep: (file: string) => boolean): string[] {
  return readdirSync(join(ROOT, folder), { recursive: true, withFileTypes: true })
    .filter((e) => e.isFile())
    .map((e) =>
      join(e.parentPath, e.name)
        .slice(ROOT.length + 1)
        .replaceAll('\\', '/'),
    )
    .filter(keep)
    .sort();
}
