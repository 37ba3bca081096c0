import type { Stats } from 'node:fs';
import { lstat, readFile } from 'node:fs/promises';
import { whileHeld } from '../../base/back/copy_out.js';
import { isRecord } from '../../base/core/result.js';
import type { DataFile } from '../../base/core/data_file.js';

type Checked =
  { state: 'missing' } | { state: 'bad'; reason: string } | { state: 'fine'; text: string; content: unknown };

const bad = (reason: string): Checked => ({ state: 'bad', reason });

/**
 * Reads a JSON file of another installation. It may contain anything, so its size and content are checked. Links
 * aren't followed.
 */
export async function readChecked(
  path: string,
  { largest, accepts }: Pick<DataFile, 'largest' | 'accepts'>,
): Promise<Checked> {
  let text: string;
  try {
    const about = await lstat(path);
    if (!about.isFile()) return bad('not a plain file');
    if (about.size === 0) return bad('empty');
    if (about.size > largest) return bad('too big');
    text = await whileHeld(() => readFile(path, 'utf8'));
  } catch (error) {
    const code = isRecord(error) ? error.code : undefined;
    return code === 'ENOENT' ? { state: 'missing' } : bad(`couldn't be read${code ? ` (${code})` : ''}`);
  }
  try {
    const content: unknown = JSON.parse(text);
    return accepts(content) ? { state: 'fine', text, content } : bad('not what Pelmora expects');
  } catch {
    return bad('damaged');
  }
}

/** Returns the details of the file or folder at this path, or null if there is none. Links aren't followed. */
export function statWithoutLinks(path: string): Promise<Stats | null> {
  return lstat(path).catch(() => null);
}
