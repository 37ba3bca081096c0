import type { DataFolder } from '../../../base/back/data_folder.js';
import { isRecord, type Fields } from '../../../base/core/result.js';
import { shop } from '../../../money/back/api.js';
import { offersToKeep, putBackOffers } from '../../../personalize/back/api.js';

type Files = Pick<DataFolder, 'readJSON' | 'writeJSON'>;

/** What belongs to the office, but lies in files of its own: My shop's book and the personalized offers. */
export function backupParts(files: Files): Fields {
  return { money: shop().toKeep(), personalize: offersToKeep(files) ?? undefined };
}

/** Backups of earlier versions hold neither; then what is there stays. */
export function putBackParts(files: Files, { money, personalize }: Fields): void {
  if (isRecord(personalize)) putBackOffers(files, personalize);
  if (isRecord(money)) shop().putBack(money);
}
