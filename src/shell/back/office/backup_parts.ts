import type { DataFolder } from '../../../base/back/data_folder.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import { myShop } from '../../../money/back/api.js';
import { SHOP_BOOK } from '../../../money/core/data.js';
import { OFFICE, OFFICE_BACKUP } from '../../../office/core/data.js';
import { heldIn, replaceOffice } from '../../../sync/back/api.js';
import { DATA_FILES, type KeptFile } from '../../core/data_files.js';
import type { StateFile } from './state_file.js';

const BACKED_UP = DATA_FILES.filter((file: KeptFile) => file.backup);

/** Collects what a backup contains besides the office itself, which the page provides. */
export function backupParts(data: Pick<DataFolder, 'readJSON'>): Fields {
  const parts = BACKED_UP.filter((file) => file !== OFFICE).map((file: KeptFile) => {
    const content = data.readJSON(file) ?? (file === SHOP_BOOK && myShop().book());
    // Empty files are left out: restoring an empty shop book would replace a full one.
    const empty = !isRecord(content) || file.holds?.(content).every((line) => !line);
    return [file.backup!, empty ? undefined : content];
  });
  return Object.fromEntries(parts) as Fields;
}

const given = (backup: Fields) => BACKED_UP.filter((file: KeptFile) => isRecord(backup[file.backup!]));

/**
 * Describes what the owner would lose by restoring this backup. Backups from earlier versions contain only the office.
 */
export const lostWith = (backup: Fields, dir: string): string[] => heldIn(dir, given(backup));

export function putBack(backup: Fields, dir: string, office: Pick<StateFile, 'replaced'>): void {
  const book = backup[SHOP_BOOK.backup!];
  if (isRecord(book)) myShop().checkNext(book);
  const next = given(backup).map((file: KeptFile) => [file, JSON.stringify(backup[file.backup!])] as const);
  // The backup copy of the old office is deleted as well.
  replaceOffice(dir, new Map(next), 'backup', { more: { [OFFICE_BACKUP.name]: null } });
  office.replaced();
  if (isRecord(book)) myShop().reread();
}
