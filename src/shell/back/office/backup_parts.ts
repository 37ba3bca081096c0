import type { DataFolder } from '../../../base/back/data_folder.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import { myShop } from '../../../money/back/api.js';
import { SHOP_BOOK } from '../../../money/core/data.js';
import { OFFICE, OFFICE_BACKUP } from '../../../office/core/data.js';
import { heldIn, replaceOffice } from '../../../sync/back/api.js';
import { DATA_FILES, type KeptFile } from '../../core/data_files.js';
import type { StateFile } from './state_file.js';

const BACKED_UP = DATA_FILES.filter((file: KeptFile) => file.backup);

/** What a backup keeps beside the office, which the page hands over. */
export function backupParts(data: Pick<DataFolder, 'readJSON'>): Fields {
  const parts = BACKED_UP.filter((file) => file !== OFFICE).map((file: KeptFile) => {
    const content = data.readJSON(file) ?? (file === SHOP_BOOK && myShop().book());
    // Put back, an empty shop book would take away a full one.
    const empty = !isRecord(content) || file.holds?.(content).every((line) => !line);
    return [file.backup!, empty ? undefined : content];
  });
  return Object.fromEntries(parts) as Fields;
}

const given = (backup: Fields) => BACKED_UP.filter((file: KeptFile) => isRecord(backup[file.backup!]));

/** What would be gone with this backup in place. Those of earlier versions hold the office alone. */
export const lostWith = (backup: Fields, dir: string): string[] => heldIn(dir, given(backup));

export function putBack(backup: Fields, dir: string, office: Pick<StateFile, 'replaced'>): void {
  const book = backup[SHOP_BOOK.backup!];
  if (isRecord(book)) myShop().checkNext(book);
  const next = given(backup).map((file: KeptFile) => [file, JSON.stringify(backup[file.backup!])] as const);
  // The copy of the office that was there goes with it.
  replaceOffice(dir, new Map(next), 'backup', { more: { [OFFICE_BACKUP.name]: null } });
  office.replaced();
  if (isRecord(book)) myShop().reread();
}
