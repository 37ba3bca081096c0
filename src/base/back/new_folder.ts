import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { isRecord } from '../core/result.js';

/** Creates a new model folder for a task. If another job takes the name first, the next free name is used. */
export function newFolder(task: string, jobDir: (task: string) => string): string {
  for (let tries = 0; ; tries++) {
    const dir = jobDir(task);
    mkdirSync(dirname(dir), { recursive: true });
    try {
      mkdirSync(dir);
      return dir;
    } catch (error) {
      if (!isRecord(error) || error.code !== 'EEXIST' || tries >= 50) throw error;
    }
  }
}
