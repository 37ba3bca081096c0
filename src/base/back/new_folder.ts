import { mkdirSync } from 'node:fs';
import { dirname } from 'node:path';
import { isRecord } from '../core/result.js';

/** A model folder of its own, named and made in one go; should the name be taken all the same, the next one is. */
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
