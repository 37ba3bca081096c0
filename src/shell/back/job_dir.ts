import { existsSync } from 'node:fs';
import { join } from 'node:path';

/** A free, dated folder name for a new model: `2026-03-01 1430 cute-dragon`. The caller creates it. */
export function jobDir(models: string, task: string, now: () => number = Date.now): string {
  const slug = task
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, ' ')
    .trim()
    .split(' ')
    .slice(0, 6)
    .join('-')
    .slice(0, 48);
  const at = new Date(now());
  const two = (n: number) => String(n).padStart(2, '0');
  const day = `${at.getFullYear()}-${two(at.getMonth() + 1)}-${two(at.getDate())}`;
  const path = join(models, `${day} ${two(at.getHours())}${two(at.getMinutes())} ${slug || 'model'}`);
  for (let n = 1; ; n++) {
    const free = n === 1 ? path : `${path} (${n})`;
    if (!existsSync(free)) return free;
  }
}
