import { readdirSync } from 'node:fs';
import { join } from 'node:path';

/** Copies that were being made when the application closed. */
export function halfMade(dir: string): string[] {
  try {
    return readdirSync(dir)
      .filter((name) => /^\.import-tmp-\d{1,16}$/.test(name))
      .map((name) => join(dir, name));
  } catch {
    return [];
  }
}
