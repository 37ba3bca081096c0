import { join } from 'node:path';
import { BLOCKED } from '../../base/back/data_folder.js';
import { replaceTogether, type Parts } from '../../base/back/replace_together.js';
import { openText, SHORT_WAITS } from '../../base/back/whole_file.js';
import type { DataFile, Origin } from '../../base/core/data_file.js';
import { PlainError } from '../../base/core/plain_error.js';
import { fields } from '../../base/core/read.js';
import type { Fields } from '../../base/core/result.js';
import { reopenedPart } from './reopened.js';

/** What the owner would lose with these data files, in words for them, such as "150 orders". */
export function heldIn(dir: string, files: readonly DataFile[]): string[] {
  return files.flatMap((file) => file.holds?.(read(dir, file) ?? {}) ?? []).filter(Boolean);
}

/**
 * Replaces this computer's office by a restored backup or by the office of another installation: all of its files or
 * none. Each file keeps what must not be undone, such as this month's spending (see `DataFile.merged`).
 *
 * Sync is told in the same step. Otherwise it would take what the new office lacks for removed, and remove it on the
 * owner's other computers. `more` are other files that have to change in the same step.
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

/** Null: another program has the file open. A damaged file counts as empty. */
function read(dir: string, { name }: DataFile): Fields | null {
  const opened = openText(join(dir, name), SHORT_WAITS);
  if (opened.state === 'blocked') return null;
  try {
    return fields(opened.state === 'read' && JSON.parse(opened.text));
  } catch {
    return {};
  }
}
