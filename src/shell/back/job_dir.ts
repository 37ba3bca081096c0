import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { taskName } from '../../base/core/task_name.js';

/** Names given out whose folders may not be there yet: a build makes its folder once the engine is set up. */
const given = new Set<string>();

/** A free, dated folder name for a new model: `2026-03-01 1430 cute-dragon`. The caller creates it. */
export function jobDir(models: string, task: string, now: () => number = Date.now): string {
  const path = join(models, taskName(task, new Date(now()), 'model'));
  for (let n = 1; ; n++) {
    const free = n === 1 ? path : `${path} (${n})`;
    if (given.has(free) || existsSync(free)) continue;
    given.add(free);
    return free;
  }
}
