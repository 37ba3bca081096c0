import { existsSync } from 'node:fs';
import type { DataFolder } from '../../../base/back/data_folder.js';
import { setAside } from '../../../base/back/whole_file.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import { shop } from '../../../money/back/api.js';
import { SHOP_BOOK } from '../../../money/core/data.js';
import { OFFICE } from '../../../office/core/data.js';
import { heldIn, takingPlace } from '../../../sync/back/api.js';
import { DATA_FILES, type KeptFile } from '../../core/data_files.js';
import type { StateFile } from './state_file.js';

/** The office comes last: when the shop book can't be replaced, nothing has happened. */
const BACKED_UP = DATA_FILES.filter((file: KeptFile) => file.backup).toReversed();

/** What a backup keeps beside the office, which the page hands over. */
export function backupParts(data: Pick<DataFolder, 'readJSON'>): Fields {
  const parts = BACKED_UP.filter((file) => file !== OFFICE).map((file: KeptFile) => {
    const content = data.readJSON(file);
    // Put back, an empty shop book would take away a full one.
    const empty = !isRecord(content) || file.holds?.(content).every((line) => !line);
    return [file.backup!, empty ? undefined : content];
  });
  return Object.fromEntries(parts) as Fields;
}

const given = (backup: Fields) => BACKED_UP.filter((file: KeptFile) => isRecord(backup[file.backup!]));

/** What would be gone with this backup in place. Those of earlier versions hold the office alone. */
export const lostWith = (backup: Fields, dir: string): string[] => heldIn(dir, given(backup).toReversed());

export function putBack(backup: Fields, data: DataFolder, office: Pick<StateFile, 'saveNow'>): void {
  for (const file of given(backup) as KeptFile[]) {
    if (existsSync(data.file(file.name))) setAside(data.file(file.name), 'replaced', Date.now());
    const next = takingPlace(data.DATA(), file, backup[file.backup!] as Fields, 'backup');
    if (file === OFFICE) office.saveNow(JSON.stringify(next));
    else if (file === SHOP_BOOK) shop().putBack(next);
    else data.writeJSON(file, next);
  }
}
