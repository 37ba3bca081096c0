import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { taskName } from '../../base/core/task_name.js';

/**
 * Returns a free path for the folder of a new model, such as `2026-03-01 1430 cute-dragon k4m9t`. The caller creates
 * the folder, maybe much later.
 */
export function jobDir(models: string, task: string): string {
  for (;;) {
    const path = join(models, taskName(task, new Date(), 'model'));
    if (!existsSync(path)) return path;
  }
}
