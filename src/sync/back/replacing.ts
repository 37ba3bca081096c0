import { join } from 'node:path';
import { BLOCKED } from '../../base/back/data_folder.js';
import { replaceTogether, type Parts } from '../../base/back/replace_together.js';
import { openText, SHORT_WAITS } from '../../base/back/whole_file.js';
import type { DataFile, Origin } from '../../base/core/data_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { reopenedPart } from './reopened.js';

/** What of the owner's would be gone with these files of the data folder, in their words. */
export function heldIn(dir: string, files: readonly DataFile[]): string[] {
  return files.flatMap((file) => file.holds?.(read(dir, file) ?? {}) ?? []).filter(Boolean);
}

/**
 * Every office that comes from outside takes its place here: all of its files or none. Each keeps what must stay of the
 * one in its place. Sync hears of it at the same moment, as it would otherwise take what is missing for removed, and
 * remove it on the owner's other computers. `more` are changes that belong to it.
 */
export function replaceOffice(
  dir: string,
  next: ReadonlyMap<DataFile, string>,
  origin: Origin,
  { more = {}, now = Date.now() }: { more?: Parts; now?: number } = {},
): void {
  const parts = [...next].map(([file, text]): Parts => {
    if (!file.merged && !file.sync) return { [file.name]: text };
    const here = read(dir, file);
    if (!here) throw new PlainError(BLOCKED);
    const content = fields(JSON.parse(text));
    const merged = file.merged?.(content, here, origin) ?? content;
    const how = origin === 'backup' ? 'restored' : 'older';
    return {
      [file.name]: JSON.stringify(merged),
      ...(file.sync && reopenedPart(dir, file.sync, how, merged)),
    };
  });
  const aside = `before-${origin === 'backup' ? 'restore' : 'import'}-${now}`;
  replaceTogether(dir, Object.assign({}, ...parts, more) as Parts, aside);
}

/** Null: it is there, but can't be opened now. What is damaged holds nothing. */
function read(dir: string, { name }: DataFile): Fields | null {
  const opened = openText(join(dir, name), SHORT_WAITS);
  if (opened.state === 'blocked') return null;
  try {
    return fields(opened.state === 'read' && JSON.parse(opened.text));
  } catch {
    return {};
  }
}
